#pragma once

#include <QAbstractItemDelegate>
#include <QString>
#include <functional>
#include <optional>

class QKeyEvent;

/// What every editor that opens in a cell can do; each is a widget too.
class GridEditor {
public:
    /// Ends the edit: takes the text over unless the hint is RevertModelCache.
    using End = std::function<void(QWidget*, QAbstractItemDelegate::EndEditHint)>;

    virtual ~GridEditor() = default;
    virtual void setText(const QString& text) = 0;
    /// Nothing when the user chose nothing: the cell then keeps its text.
    [[nodiscard]] virtual std::optional<QString> text() const = 0;
    /// Why the cell can't take what has been typed; empty when it can.
    [[nodiscard]] virtual QString objection() const { return {}; }
    /// The key that started the edit.
    virtual void type(QKeyEvent& key) = 0;
    /// Comes before the usual meaning of a key. True when there is no more to do.
    virtual bool takesKey(const QKeyEvent&) { return false; }
    virtual void openList() {}

    [[nodiscard]] static QWidget* forText(QWidget* parent, bool severalLines, const End& end);
    /// A list as Grid::setComboList describes it.
    [[nodiscard]] static QWidget* forList(QWidget* parent, const QStringList& list, const End& end);
    /// A calendar that opens below the cell. Enter may take the day at which it has opened.
    [[nodiscard]] static QWidget* forDate(QWidget* parent, bool enterTakesDay, const End& end);

    /// Puts the editor over the cell; it may be wider than a narrow one.
    static void place(QWidget* editor, const QRect& cell, const QWidget* viewport);
};
