#include "places.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QComboBox>
#include <QJsonArray>
#include <QJsonObject>
#include <QListView>
#include <QMenu>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QTabBar>
#include <QToolButton>

namespace {

QString asRead(QString text) {
    return text.remove('&').simplified();
}

template <class Menu>
void addEntries(Menu& menu, QList<Place>& places) {
    for (QAction* entry : menu.actions())
        if (entry->isVisible() && !entry->isSeparator())
            places += {asRead(entry->text()), &menu, menu.actionGeometry(entry), entry->isEnabled()};
}

void addTabs(QTabBar& bar, QList<Place>& places) {
    for (int tab = 0; tab < bar.count(); ++tab)
        if (bar.isTabVisible(tab))
            places += {asRead(bar.tabText(tab)), &bar, bar.tabRect(tab), bar.isTabEnabled(tab)};
}

int columnsOf(const QAbstractItemView& list) {
    return qobject_cast<const QListView*>(&list) ? 1 : list.model()->columnCount();
}

void addCells(QAbstractItemView& list, QList<Place>& places) {
    for (int row = 0; row < list.model()->rowCount(); ++row)
        for (int column = 0; column < columnsOf(list); ++column) {
            const QModelIndex cell = list.model()->index(row, column);
            places += {.name = cell.data().toString().simplified(), .widget = &list, .cell = cell};
        }
}

void addPlaces(QWidget& area, bool withCells, QList<Place>& places) {
    if (auto* bar = qobject_cast<QMenuBar*>(&area)) return addEntries(*bar, places);
    if (auto* menu = qobject_cast<QMenu*>(&area)) return addEntries(*menu, places);
    if (auto* tabs = qobject_cast<QTabBar*>(&area)) return addTabs(*tabs, places);
    if (qobject_cast<QComboBox*>(&area)) return;
    if (auto* list = qobject_cast<QAbstractItemView*>(&area)) {
        if (withCells) addCells(*list, places);
        return;
    }
    for (QWidget* child : area.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (!child->isVisible() || child->isWindow()) continue;
        if (!qobject_cast<QTabBar*>(child)) places += {nameOf(*child), child, child->rect()};
        if (qobject_cast<QToolButton*>(child) && asRead(child->toolTip()) != nameOf(*child))
            places += {asRead(child->toolTip()), child, child->rect()};
        addPlaces(*child, withCells, places);
    }
}

QList<Place> placesIn(QWidget& area) {
    QList<Place> places;
    addPlaces(area, !area.isWindow() || area.windowType() == Qt::Popup, places);
    places.removeIf([](const Place& place) { return place.name.isEmpty(); });
    return places;
}

QJsonArray rowsOf(const QAbstractItemView& list) {
    const QAbstractItemModel& model = *list.model();
    QJsonArray rows;
    for (int row = 0; row < model.rowCount(); ++row) {
        QJsonObject cells;
        QString ticks;
        for (int column = 0; column < columnsOf(list); ++column) {
            const QModelIndex cell = model.index(row, column);
            cells[model.headerData(column, Qt::Horizontal).toString().trimmed()] =
                cell.data().toString().trimmed();
            if (const QVariant tick = cell.data(Qt::CheckStateRole); !tick.isNull())
                ticks += tick.toInt() == Qt::Checked ? 'x' : '-';
        }
        if (!ticks.isEmpty()) cells["[x]"] = ticks;
        rows += cells;
    }
    return rows;
}

}  // namespace

QString nameOf(QWidget& widget) {
    const QAccessibleInterface* accessible = QAccessible::queryAccessibleInterface(&widget);
    return accessible ? asRead(accessible->text(QAccessible::Name)) : QString();
}

Place placeIn(QWidget& area, const QString& name, const QString& kind) {
    QList<Place> found = placesIn(area);
    found.removeIf(
        [&](const Place& place) { return place.name != name || !place.widget->inherits(qPrintable(kind)); });
    // A field shares its name with its caption, and with a panel around it.
    if (found.size() > 1)
        found.removeIf([](const Place& place) { return place.widget->focusPolicy() == Qt::NoFocus; });
    if (found.size() != 1) throw NotYet{QString("%1 things are called \"%2\"").arg(found.size()).arg(name)};
    return found.first();
}

Place cellIn(QWidget& list, int row, const QString& heading) {
    const QAbstractItemModel& model = *static_cast<QAbstractItemView&>(list).model();
    for (int column = 0; column < model.columnCount(); ++column)
        if (const QModelIndex cell = model.index(row, column);
            heading == u"[x]" ? !cell.data(Qt::CheckStateRole).isNull()
                              : model.headerData(column, Qt::Horizontal).toString().trimmed() == heading)
            return {.name = heading, .widget = &list, .cell = cell};
    throw NotYet{QString("There is no \"%1\" in row %2").arg(heading).arg(row)};
}

QPoint pointOf(const Place& place) {
    if (!place.enabled || !place.widget->isEnabled()) throw NotYet{'"' + place.name + "\" is disabled"};
    QWidget* widget = place.widget;
    QPoint point = place.rect.center();
    if (place.cell.isValid()) {
        auto* list = static_cast<QAbstractItemView*>(widget);
        list->scrollTo(place.cell);
        widget = list->viewport();
        point = list->visualRect(place.cell).intersected(widget->rect()).center();
    } else if (qobject_cast<QComboBox*>(widget)) {
        point.setX(place.rect.right() - 8);  // on its arrow
    }
    QWidget* window = widget->window();
    point = widget->mapTo(window, point);
    const QWidget* hit = window->childAt(point);
    if (!window->rect().contains(point) || !widget->isAncestorOf(hit ? hit : window))
        throw NotYet{'"' + place.name + "\" is covered or out of sight"};
    return point;
}

QJsonValue contentOf(QWidget& control) {
    if (const auto* list = qobject_cast<QAbstractItemView*>(&control)) return rowsOf(*list);
    if (const auto* text = qobject_cast<QPlainTextEdit*>(&control)) return text->toPlainText();
    return control.accessibleDescription();
}

QString describe(QWidget& window) {
    QStringList names;
    for (const Place& place : placesIn(window)) {
        names += place.name;
        if (place.cell.isValid() || !qobject_cast<QAbstractItemView*>(place.widget)) continue;
        QStringList cells;
        for (const Place& cell : placesIn(*place.widget)) cells += cell.name;
        names.last() += " (" + cells.join(", ") + ')';
    }
    if (QWidget* focus = window.focusWidget()) names += "(the focus is in " + nameOf(*focus) + ')';
    return '"' + window.windowTitle() + "\": " + names.join(" | ");
}
