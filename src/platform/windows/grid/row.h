#pragma once

#include <QIcon>
#include <QString>
#include <vector>

#include "platform/windows/grid/cells.h"

/// What a cell has beyond its text. Each thing may be left unset; then the row's own look holds.
struct GridLook {
    static constexpr qint8 unset = -1;

    QRgb back = 0;
    QRgb ink = 0;
    qint8 bold = unset;
    qint8 underline = unset;
    qint8 tick = unset;
    Qt::Alignment pictureAlignment;
    QIcon picture;
    QString pictureName;  ///< read out where there is no text
};

/// One row of a grid. Its texts lie behind one another in one string: a list of plain texts costs no memory
/// of its own for each cell.
class GridRow {
public:
    explicit GridRow(const QString& tabbedTexts) { setTexts(tabbedTexts); }
    explicit GridRow(const QStringList& cells) { setTexts(cells); }

    [[nodiscard]] QStringView text(int column) const;
    void setText(int column, QStringView text);
    void setTexts(const QString& tabbedTexts);
    void setTexts(const QStringList& cells);

    /// What was set for the cell itself, or for the whole row with column -1; nullptr when nothing was.
    [[nodiscard]] const GridLook* look(int column) const;
    GridLook& changeLook(int column);
    /// The cell's look with the row's own filled in.
    [[nodiscard]] GridLook wholeLook(int column) const;
    template <typename Change>
    void changeLooks(Change change) {
        for (Place& place : m_looks) change(place.look);
    }

    int height = 0;  ///< set for this row; 0: as high as its texts ask for
    int fitted = 0;  ///< what wrapped texts ask for
    int level = 0;
    bool open = true;

    // Worked out by the model from the levels of all rows.
    bool wanted = true;    ///< no row that it belongs to is closed
    bool shown = false;    ///< views have it
    bool parent = false;   ///< others belong to it
    int depth = 0;         ///< how many it belongs to
    quint32 followed = 0;  ///< bit n: on depth n another row follows, beside this one or one it belongs to
    int position = 0;

private:
    struct Place {
        int column;
        GridLook look;
    };

    QString m_texts;
    std::vector<int> m_ends;
    std::vector<Place> m_looks;
};
