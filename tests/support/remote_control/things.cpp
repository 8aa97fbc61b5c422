#include "things.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QHeaderView>
#include <QInputDialog>
#include <QJsonArray>
#include <QLineEdit>
#include <QListView>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QSplitterHandle>
#include <QStatusBar>
#include <QTabBar>
#include <QTableView>
#include <QTextEdit>
#include <QTreeView>

namespace {

constexpr int rowsOfList = 3, rowsOfSheet = 40;

QString kindOf(const QWidget& window) {
    if (qobject_cast<const QMessageBox*>(&window)) return "box";
    if (qobject_cast<const QInputDialog*>(&window)) return "input";
    if (qobject_cast<const QFileDialog*>(&window)) return "files";
    if (window.inherits("QAbstractPrintDialog")) return "printer";
    if (qobject_cast<const QMenu*>(&window)) return "menu";
    return window.windowType() == Qt::Popup || window.windowType() == Qt::ToolTip ? "popup" : "window";
}

QString textOf(const QWidget& window) {
    if (const auto* box = qobject_cast<const QMessageBox*>(&window)) return box->text();
    if (const auto* box = qobject_cast<const QInputDialog*>(&window)) return box->labelText();
    if (const auto* files = qobject_cast<const QFileDialog*>(&window))
        return files->fileMode() == QFileDialog::Directory       ? "folder"
               : files->fileMode() == QFileDialog::ExistingFiles ? "files"
                                                                 : "file";
    return {};
}

/// What can be typed into; nothing for other controls.
std::optional<QString> typedIn(const QWidget* control) {
    if (const auto* list = qobject_cast<const QComboBox*>(control))
        return list->isEditable() ? std::optional(list->currentText()) : std::nullopt;
    if (const auto* line = qobject_cast<const QLineEdit*>(control))
        return line->isReadOnly() ? std::nullopt : std::optional(line->text());
    if (const auto* text = qobject_cast<const QPlainTextEdit*>(control))
        return text->isReadOnly() ? std::nullopt : std::optional(text->toPlainText());
    if (const auto* text = qobject_cast<const QTextEdit*>(control))
        return text->isReadOnly() ? std::nullopt : std::optional(text->toPlainText());
    return std::nullopt;
}

QString nameOrClass(QWidget& control) {
    const QString name = nameOf(control), tip = control.toolTip().simplified();
    return !name.isEmpty()                   ? name
           : !tip.isEmpty()                  ? tip
           : !control.objectName().isEmpty() ? control.objectName()
                                             : QString(control.metaObject()->className());
}

QString cellText(const QModelIndex& cell) {
    return cell.data().toString().simplified();
}

/// With its tick, if it has one.
QString valueOf(const QModelIndex& cell) {
    const QVariant tick = cell.data(Qt::CheckStateRole);
    return cell.data().toString() + (tick.isNull() ? "" : tick.toInt() == Qt::Checked ? "[x]" : "[ ]");
}

bool isSheet(const QAbstractItemView& list) {
    const auto* table = qobject_cast<const QTableView*>(&list);
    return table && !table->horizontalHeader()->isVisible();
}

/// A sheet's cells go by their labels, those of a list by their headings.
QString nameOfCell(const QAbstractItemView& list, const QModelIndex& cell) {
    if (!cell.isValid() || isSheet(list)) return cellText(cell.siblingAtColumn(0));
    return cell.model()->headerData(cell.column(), Qt::Horizontal).toString().simplified() + " of row " +
           QString::number(cell.row() + 1);
}

/// What the keys go to: a control, or a cell.
QString placeOfKeys(QWidget& focus) {
    for (QWidget* widget = &focus; widget; widget = widget->parentWidget())
        if (const auto* list = qobject_cast<QAbstractItemView*>(widget))
            return nameOrClass(*widget) + ": " + nameOfCell(*list, list->currentIndex());
    return nameOrClass(focus);
}

QString statusOf(const QWidget& window) {
    QStringList texts;
    for (const QStatusBar* bar : window.findChildren<QStatusBar*>())
        for (QWidget* panel : bar->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (panel->isVisible() && !nameOf(*panel).isEmpty()) texts += nameOf(*panel);
    return texts.join(" | ");
}

void addTextsOf(const QAbstractItemModel& model, bool isTree, const QModelIndex& parent, QStringList& texts) {
    for (int row = 0; row < model.rowCount(parent); ++row)
        for (int column = 0; column < model.columnCount(parent); ++column) {
            const QModelIndex cell = model.index(row, column, parent);
            texts << cell.data().toString() << cell.data(Qt::ToolTipRole).toString();
            if (isTree && column == 0 && model.hasChildren(cell)) addTextsOf(model, isTree, cell, texts);
        }
}

/// All that it holds, also what is out of sight.
QStringList textsOf(const QWidget& control) {
    QStringList texts{control.toolTip(), control.windowTitle(), textOf(control)};
    const auto* list = qobject_cast<const QAbstractItemView*>(&control);
    if (list && list->model() && !qobject_cast<const QHeaderView*>(list))
        addTextsOf(*list->model(), qobject_cast<const QTreeView*>(list), {}, texts);
    if (const auto* choice = qobject_cast<const QComboBox*>(&control))
        addTextsOf(*choice->model(), false, {}, texts);
    for (const char* property : {"text", "plainText", "title"})
        texts += control.property(property).toString();
    for (const QAction* entry : control.actions()) texts += entry->text();
    return texts;
}

}  // namespace

QJsonArray placesOf(const QString& word, const QWidgetList& windows) {
    QJsonArray places;
    for (QWidget* window : windows) {
        const QWidgetList controls = QWidgetList{window} + window->findChildren<QWidget*>();
        for (QWidget* control : controls)
            for (const QString& text : textsOf(*control))
                if (text.contains(word, Qt::CaseInsensitive))
                    places += window->windowTitle() + '/' + nameOrClass(*control) + ": " + text.left(200);
    }
    return places;
}

void Things::look(QWidget& window) {
    m_things.clear();
    m_names = {};
    m_rows = {};
    m_pages.clear();
    if (qobject_cast<QMenu*>(&window))
        addEntries(window, "entry");
    else if (auto* list = qobject_cast<QAbstractItemView*>(&window))
        addCellsOf(*list);
    else
        addAllIn(window);
    m_seen = {{"window", window.windowTitle()}, {"kind", kindOf(window)}, {"text", textOf(window)}};
    if (QWidget* focus = window.focusWidget())
        if (const auto text = typedIn(focus))
            m_seen["focus"] = QJsonObject{{"name", nameOrClass(*focus)}, {"text", *text}};
    if (QWidget* focus = window.focusWidget()) m_seen["at"] = placeOfKeys(*focus);
    m_seen["status"] = statusOf(window);
    m_seen["rows"] = m_rows;
    m_seen["pages"] = m_pages;
    m_seen["things"] = m_names;
}

std::optional<Place> Things::at(int number) const {
    const Thing thing = m_things.value(number);
    if (!thing.widget || !thing.widget->isVisible()) return std::nullopt;
    Place place = thing.place;
    if (place.cell.isValid() && !thing.cell.isValid()) return std::nullopt;
    place.cell = thing.cell;
    return place;
}

void Things::add(const QString& name, const QString& kind, const Place& place, const QString& value) {
    m_things += {place, place.widget, place.cell};
    m_names += QJsonObject{{"name", name}, {"kind", kind}, {"value", value}};
}

void Things::addEntries(QWidget& menu, const QString& kind) {
    const auto* bar = qobject_cast<QMenuBar*>(&menu);
    const auto* dropped = qobject_cast<QMenu*>(&menu);
    for (QAction* entry : menu.actions()) {
        if (!entry->isVisible() || !entry->isEnabled() || entry->isSeparator()) continue;
        const QRect rect = bar ? bar->actionGeometry(entry) : dropped->actionGeometry(entry);
        add(entry->text().remove('&').simplified(), entry->menu() ? "menu" : kind,
            {.name = entry->text(), .widget = &menu, .rect = rect});
    }
}

void Things::addCellsOf(QAbstractItemView& list) {
    const QString name = nameOrClass(list);
    const QAbstractItemModel& model = *list.model();
    const auto addCell = [&](const QString& cellName, const QModelIndex& cell) {
        if (cell.flags() & Qt::ItemIsEnabled)
            add(name + ": " + cellName, "cell", {.name = cellName, .widget = &list, .cell = cell},
                valueOf(cell));
    };
    if (auto* tree = qobject_cast<QTreeView*>(&list)) {
        int left = rowsOfSheet;
        for (QModelIndex row = model.index(0, 0); row.isValid() && left > 0;
             row = tree->indexBelow(row), --left)
            addCell(cellText(row), row);
    } else if (auto* table = qobject_cast<QTableView*>(&list)) {
        const bool sheet = isSheet(list), takesText = table->property("editable").toBool();
        const int rows = !sheet ? rowsOfList : takesText ? rowsOfSheet : 1;
        for (int row = 0; row < std::min(model.rowCount(), rows); ++row) {
            if (table->isRowHidden(row)) continue;
            for (int column = sheet ? 1 : 0; column < model.columnCount(); ++column)
                if (!table->isColumnHidden(column) && (sheet || (row == 0 && takesText) || column == 0))
                    addCell(nameOfCell(list, model.index(row, column)), model.index(row, column));
        }
    } else {
        for (int row = 0; row < std::min(model.rowCount(), rowsOfSheet); ++row)
            addCell(cellText(model.index(row, 0)), model.index(row, 0));
    }
    QStringList row;
    for (int column = 0; list.currentIndex().isValid() && column < model.columnCount(); ++column)
        row += cellText(list.currentIndex().siblingAtColumn(column));
    m_rows[name] = row.join('\t');
    if (list.windowType() != Qt::Popup)
        add(name, "context",
            {.name = name, .widget = &list, .rect = list.rect(), .cell = list.currentIndex()});
}

/// False for what only holds others.
bool Things::addControl(QWidget& control) {
    const auto point = [&](const QString& kind, const QString& value = {}) {
        add(nameOrClass(control), kind, {nameOrClass(control), &control, control.rect()}, value);
        return true;
    };
    if (qobject_cast<QMenuBar*>(&control)) return addEntries(control, "menu"), true;
    if (auto* tabs = qobject_cast<QTabBar*>(&control)) {
        for (int tab = 0; tab < tabs->count(); ++tab)
            if (tabs->isTabVisible(tab) && tabs->isTabEnabled(tab))
                add(tabs->tabText(tab).remove('&').simplified(), "tab",
                    {tabs->tabText(tab), tabs, tabs->tabRect(tab)});
        m_pages += tabs->tabText(tabs->currentIndex()) + '/';
        return true;
    }
    if (auto* list = qobject_cast<QAbstractItemView*>(&control)) return addCellsOf(*list), true;
    if (const auto* button = qobject_cast<QAbstractButton*>(&control))
        return point("button", !button->isCheckable() ? "" : button->isChecked() ? "[x]" : "[ ]");
    if (const auto* choice = qobject_cast<QComboBox*>(&control))
        return point("choice", choice->currentText());
    if (qobject_cast<QAbstractSpinBox*>(&control) || typedIn(&control))
        return point("field", typedIn(&control).value_or(QString()));
    return false;
}

void Things::addAllIn(QWidget& area) {
    const QWidget* window = area.window();
    for (QWidget* child : area.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (!child->isVisible() || child->isWindow() || !child->isEnabled()) continue;
        if (qobject_cast<QStatusBar*>(child) || qobject_cast<QSplitterHandle*>(child)) continue;
        const qsizetype before = m_things.size();
        if (!addControl(*child)) addAllIn(*child);
        // A bare surface, such as a drawing, has a menu of its own.
        if (m_things.size() == before && !qobject_cast<QLineEdit*>(child) &&
            child->focusPolicy() != Qt::NoFocus && !child->focusProxy() &&
            window->rect().contains(child->mapTo(window, child->rect().center())))
            add(nameOrClass(*child), "context", {nameOrClass(*child), child, child->rect()});
    }
}
