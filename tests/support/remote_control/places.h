#pragma once

#include <QJsonValue>
#include <QModelIndex>
#include <QWidget>

/// Why something can't be done now.
struct NotYet {
    QString reason;
};

/// Something that a person sees and can point at: a control, a tab, a menu entry or a cell.
struct Place {
    QString name;  ///< its text, what a screen reader calls it, or a tool button's tip
    QWidget* widget;
    QRect rect{};  ///< within the widget; a cell has one only once it is scrolled into sight
    bool enabled = true;
    QModelIndex cell{};
};

/// What a screen reader calls it.
[[nodiscard]] QString nameOf(QWidget& widget);

/// The one place of that name in a window, a popup or a list, on a widget of that class. The cells of a list
/// are not found from its window.
[[nodiscard]] Place placeIn(QWidget& area, const QString& name, const QString& kind);

/// The heading "[x]" stands for the first column of ticks.
[[nodiscard]] Place cellIn(QWidget& list, int row, const QString& heading);

/// Where to click, in its window. Refuses what is disabled, covered or out of sight.
[[nodiscard]] QPoint pointOf(const Place& place);

/// A control's text; of a list its rows, each with its cells by their headings, and its ticks under "[x]".
[[nodiscard]] QJsonValue contentOf(QWidget& control);

/// The title and the names of all places, for the message of a failed test.
[[nodiscard]] QString describe(QWidget& window);
