#pragma once

#include <QFont>
#include <QRect>

#include "platform/windows/grid/model.h"

/// Where things stand inside a cell: the +/- box of an outline row, the tick box, the picture and the text.
class GridLayout {
public:
    static constexpr int beside = 6;  ///< space beside a text
    static constexpr int pictureSize = 16;
    static constexpr int tickSize = 16;
    static constexpr int openerSize = 11;

    struct Places {
        QRect opener;  ///< null where there is none, as the others
        QRect tick;
        QRect picture;
        QRect text;
    };

    explicit GridLayout(const GridModel& model) : m_model(model) {}

    /// A row higher than usual begins all its cells at the top.
    [[nodiscard]] Places places(const QRect& cell, const GridRow& row, int column) const;
    /// The middle of the +/- box of a row that belongs to this many others.
    [[nodiscard]] static int openerMiddle(const QRect& cell, int depth);
    /// The width of all but the text.
    [[nodiscard]] int widthBesideText(const GridRow& row, int column) const;
    /// What a cell shows of a text: the lines of a book would keep the window from answering.
    [[nodiscard]] static QString legible(const QString& text);
    /// A text that is wrapped goes on in the next line also within a path or a file's name.
    [[nodiscard]] static QString breakable(QString text);
    /// The height that a cell's text asks for when it is wrapped at this width.
    [[nodiscard]] int wrappedHeight(const GridRow& row, int column, int width, const QFont& font) const;

    int usualHeight = 0;  ///< of a row that was given no height of its own
    int above = 0;        ///< space above and below a text in it

private:
    [[nodiscard]] int indent(const GridRow& row, int column) const;

    const GridModel& m_model;
};
