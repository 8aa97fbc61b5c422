// What people do with a row of the desk: select it, tick it, open it, ask for its menu, take it elsewhere.

#include <QDropEvent>
#include <QKeyEvent>
#include <algorithm>

#include "desktop/desk_documents.h"
#include "desktop/state.h"
#include "desktop/windows/desk_panel.h"
#include "docfiles/app_table.h"
#include "docfiles/services.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/windows/banner.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"

void DeskPanel::listen() {
    connect(m_banner, &Banner::pictureClicked, this, [this] { m_context.run("mnuDeskUpdate"); });
    connect(m_trays, &TabStrip::switching, this, [](int, int, bool& refuse) { refuse = glb_blnBusy; });
    connect(m_trays, &TabStrip::switched, this, [this](int, int tray) { showTray(tray); });
    m_trays->bar()->setAcceptDrops(true);
    m_trays->bar()->installEventFilter(this);

    connect(m_grid, &Grid::cellClicked, this, [this](int row) { select(row); });
    connect(m_grid, &Grid::currentRowChanged, this, [this](int row, Grid::By by) {
        if (by != Grid::By::Click) select(row);
    });
    connect(m_grid, &Grid::cellDoubleClicked, this, [this](int row, int column) {
        if (column >= DeskColumns::Data) open(row);
    });
    connect(m_grid, &Grid::menuWanted, this, &DeskPanel::showMenu);
    connect(m_grid, &Grid::rowOpened, m_grid, &DeskGrid::fit);
    connect(m_grid, &Grid::rowOpened, this, [this](int row, bool open) {
        if (!open && !otherDesk()) quietly([&] { keepTicksInSight(row); });
    });
    connect(m_grid, &Grid::beforeMouseDown, this,
            [this](QMouseEvent* event, bool& refuse) { mouseDown(*event, refuse); });
    connect(m_grid, &Grid::keyDown, this,
            [this](const QKeyEvent* event, bool& refuse) { keyDown(*event, refuse); });
}

void DeskPanel::select(int row, CurrentDocument::By by) {
    if (row < m_grid->firstRow()) return;
    m_place = row;
    if (OtherDesk* desk = otherDesk()) return desk->select(*m_grid, row);
    const DocKey document = m_grid->documentAt(row);
    m_last[m_trays->current()] = document;
    // A colleague may have changed it since the list was read.
    if (m_context.document.select(document, by) && !m_grid->shows(row, glb_CurrentDoc, m_columns))
        refresh(glb_CurrentDoc);
}

/// For what acts on the marked row: mostly its document is the current one already.
void DeskPanel::selectIfOther(int row) {
    if (otherDesk() || m_grid->documentAt(row) != CurrentDocument::key()) select(row);
}

void DeskPanel::tick(int row) {
    if (row < m_grid->firstRow()) return;
    const bool ticked = !m_grid->isTicked(row, DeskColumns::Select);
    if (OtherDesk* desk = otherDesk()) {
        m_grid->setTick(row, DeskColumns::Select, ticked ? GridTick::Ticked : GridTick::Unticked);
        return desk->saveTick(*m_grid, row, ticked);
    }
    const DocKey document = m_grid->documentAt(row);
    SaveDeskDocMark(document, ticked);
    // Its scan, or the drawing that it is a scan of, may have given way to it.
    const DocKey other{document.DWGNO, document.SHEETNO, isScan(document) ? "MAIN" : "SCAN"};
    for (const DocKey& one : {document, other}) m_grid->tick(one, fnIsDeskDocSelected(one));
}

void DeskPanel::open(int row) {
    selectIfOther(row);
    const desk::Situation now = m_context.situation();
    if (now.hosted) {
        ask::message("Please use the open button to use this document", ask::Icon::Information);
        return;
    }
    // A part's drawing is opened like any other document.
    if (OtherDesk* desk = otherDesk(); desk && desk->openCommand() != "editdrawpull")
        return m_context.run(desk->openCommand());
    const desk::State edit = desk::rules::edit(now);
    const bool edits = edit.visible && edit.enabled && m_context.commands.has("editdrawpull");
    const bool hasEditor =
        edits && ReadAppsEntry(fnSafeTrim(glb_CurrentDoc.APP), fnSafeTrim(glb_CurrentDoc.EXT), "EDIT");
    if (hasEditor || !edits) return m_context.run(edits ? "editdrawpull" : "mnuDocView");
    if (!ask::confirmed("No editor found, Open in Vadaz Evev ?")) return;
    if (auto* viewer = provided<FullView>())
        viewer->subLoadFullView(glb_CurrentDoc);
    else
        m_context.run("mnuDocView");
}

void DeskPanel::mouseDown(QMouseEvent& event, bool& refuse) {
    if (event.button() != Qt::LeftButton) return;
    if (event.modifiers() == Qt::ShiftModifier) return m_grid->startRowDrag();
    const QPoint place = event.position().toPoint();
    if (event.modifiers() != Qt::NoModifier || m_grid->columnAt(place.x()) != DeskColumns::Select) return;
    // A tick says nothing about which document people work on: the marked row stays.
    refuse = true;
    tick(m_grid->rowAt(place));
}

void DeskPanel::keyDown(const QKeyEvent& event, bool& refuse) {
    if (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)) return;
    const int row = m_grid->currentRow();
    switch (event.key()) {
        case Qt::Key_Space:
            refuse = true;
            return tick(row);
        case Qt::Key_Return:
        case Qt::Key_Enter:
            refuse = true;
            if (row != Grid::noRow) open(row);
            return;
        case Qt::Key_Up:
        case Qt::Key_Down:
            if (row != Grid::noRow || m_grid->lastRow() < m_grid->firstRow()) return;
            refuse = true;
            m_grid->setCurrentRow(std::clamp(m_place, m_grid->firstRow(), m_grid->lastRow()));
            return select(m_grid->currentRow());
        default:
            break;
    }
    static const QHash<QString, QString> letters = {
        {"F", "SHOWFOLDERS"}, {"R", "SHOWREFS"}, {"P", "SHOWPARTS"}};
    const QString command = desk::commandOfKey(letters.value(event.text().toUpper()));
    if (!m_context.commands.state(command, m_context.situation()).visible) return;
    refuse = true;
    m_context.run(command);
}

/// The menu depends on what the column shows.
void DeskPanel::showMenu(int row, int column, QPoint place) {
    if (row == Grid::noRow) return m_context.popUp("mnuDeskTop", place);
    selectIfOther(row);
    const QString key = m_grid->columnKey(column);
    static const QHash<QString, QString> menus = {{"PUBLISHABLE", "mnuDocPublishSingle"},
                                                  {"SELECT", "mnuDeskTop"},
                                                  {"TREE", "mnuhdrQuickDisplay"},
                                                  {"ACCESS", "mnuhdrAccess"},
                                                  {"APPSICON", "mnuPopupPrint"},
                                                  {"EXT", "mnuPopupPrint"},
                                                  {"PARTNO", {}}};
    const QString usual = !otherDesk() ? "editpull" : m_trays->current() == 5 ? "Itemhead" : QString();
    const QString menu = menus.value(key, usual);
    if (!menu.isEmpty()) m_context.popUp(menu, place);
}

// --- rows that are taken to another tray

/// The tray whose tab a document of the list can be dropped on; -1 for none.
int DeskPanel::trayUnder(const QDropEvent& event) const {
    if (Grid::draggedFrom(&event) != m_grid || otherDesk()) return -1;
    const int tab = m_trays->bar()->tabAt(event.position().toPoint());
    // Documents don't lie among the parts: dropped there, they come into the first tray.
    const int tray = tab == partsDesk ? 0 : tab;
    return tray <= recentTray && tray != m_trays->current() ? tray : -1;
}

bool DeskPanel::eventFilter(QObject* watched, QEvent* event) {
    const QEvent::Type type = event->type();
    if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop)
        return QWidget::eventFilter(watched, event);
    auto& drop = static_cast<QDropEvent&>(*event);
    const int tray = trayUnder(drop);
    // Entering is always taken: only then do the moves that follow tell over which tab the row is.
    drop.setAccepted(tray >= 0 || (type == QEvent::DragEnter && Grid::draggedFrom(&drop) == m_grid));
    if (type != QEvent::Drop || tray < 0) return true;
    const DocKey document = m_grid->documentAt(m_grid->currentRow());
    if (const auto found = ReadRdb(document.DWGNO, document.SHEETNO, document.DBSOURCE))
        AddDocToDeskTray(*found, tray);
    return true;
}
