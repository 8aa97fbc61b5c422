// What people do with the whole list of the desk.

#include <QScopeGuard>

#include "desktop/desk_documents.h"
#include "desktop/folfound_settings.h"
#include "desktop/row_colour.h"
#include "desktop/state.h"
#include "desktop/switches.h"
#include "desktop/tray_loader.h"
#include "desktop/windows/desk_panel.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/ask/ask.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"

void DeskPanel::addCommands() {
    // None of them while a list is on its way: the rows would change under the loader.
    using Needs = desk::Command::Needs;
    const auto add = [this](const QString& name, const desk::Rule& rule, const desk::Work& command,
                            Needs needs = Needs::Nothing) {
        const auto run = [command](const DocRecord& document) {
            if (!glb_blnBusy) command(document);
        };
        m_context.commands.add({name, rule, run, needs});
    };
    add("mnuDesktopSelectAll", desk::rules::always, [this] {
        SubSelectAllDeskDocs();
        showTicks();
        tellOfHiddenTicks();
    });
    add("mnuDesktopClearSel", desk::rules::always, [this] {
        SubClearAllDeskDocs();
        showTicks();
    });
    add("mnuDeskLeaveSel", desk::rules::always, [this] {
        leaveOnlySelected(m_trays->current());
        load();
    });
    add("mnuDeskRemSel", desk::rules::always, [this] {
        removeSelected(m_trays->current());
        load();
    });
    add("mnuDocRefresh", desk::rules::always, [this] {
        if (otherDesk()) return load();
        RefreshDeskEntries();
        leaveRow();
    });
    add("mnuDeskUpdate", desk::rules::always, [this] { load(); });
    // A part or an item need not have a document.
    add("ClearJob",
        {desk::always, [](desk::Facts now) { return now.selected || !desk::onDocumentDesk(now); }},
        [this] { removeCurrent(); });
    const std::pair<const char*, const desk::Rule&> subitems[] = {
        {"mnuShowParts", desk::rules::parts},
        {"mnuShowRefs", desk::rules::referencesSwitch},
        {"mnuShowFolder", desk::rules::always},
        {"mnuWhereUsed", desk::rules::whereUsedSwitch},
        {"mnuShowWhereRef", desk::rules::referencesSwitch}};
    for (const auto& [name, rule] : subitems)
        add(name, rule, [this, name = name] {
            desk::switchOf(name)->turn();
            loadAndReturnTo(CurrentDocument::key());
        });
    add("mnuDeskTopShowRootFolder", desk::rules::always,
        [] { desk::switchOf("mnuDeskTopShowRootFolder")->turn(); });
    // A part's row selects its drawing, but has no rows below it.
    const auto opensOut = [](desk::Facts now) { return now.selected && desk::onDocumentDesk(now); };
    const desk::Rule partsBelow{desk::seesParts, opensOut}, documentsBelow{desk::always, opensOut};
    add("mnuQuickShowParts", partsBelow, [this] { openOut(Subitem::Parts); });
    add("mnuQuickShoWused", partsBelow, [this] { openOut(Subitem::WhereUsed); });
    add("mnuQuickShowRefs", documentsBelow, [this] { openOut(Subitem::References); });
    add("mnuQuickShowFolder", documentsBelow, [this] { openOut(Subitem::Folders); });
    add("mnuQuickShowReffed", documentsBelow, [this] { openOut(Subitem::WhereReferenced); });
    for (int tray = 0; tray < 3; ++tray)
        add(
            "mnuAddToDeskTop" + QString::number(tray), desk::rules::withDocument,
            [this, tray](const DocRecord& document) { AddDocToDeskTray(document, tray); }, Needs::Document);
}

/// The ticks as the desk's table has them; everything else in the list stays as it is.
void DeskPanel::showTicks() {
    if (otherDesk()) return load();
    showTicks(m_grid->firstRow(), m_grid->lastRow());
}

void DeskPanel::showTicks(int first, int last) {
    const DeskTicks ticks;
    for (int row = first; row <= last; ++row)
        m_grid->setTick(row, DeskColumns::Select,
                        ticks.has(m_grid->documentAt(row)) ? GridTick::Ticked : GridTick::Unticked);
}

/// What is ticked in a folder that somebody closes gets a row of its own: commands on ticked documents work
/// on it.
void DeskPanel::keepTicksInSight(int closed) {
    const DeskTicks ticks;
    QList<DocKey> hidden, shown;
    for (int row = closed + 1; row < m_grid->endOf(closed); ++row)
        if (const DocKey document = m_grid->documentAt(row);
            ticks.has(document) && !hidden.contains(document))
            hidden.append(document);
    if (hidden.isEmpty()) return;
    for (int row = m_grid->firstRow(); row <= m_grid->lastRow();
         row = m_grid->isRowOpen(row) ? row + 1 : m_grid->endOf(row))
        shown.append(m_grid->documentAt(row));
    for (const DocKey& document : std::as_const(hidden))
        if (const auto found = shown.contains(document)
                                   ? std::nullopt
                                   : ReadRdb(document.DWGNO, document.SHEETNO, document.DBSOURCE))
            if (const auto alone = deskRow(*found, m_columns, true)) m_grid->add({*alone});
    m_grid->fit();
}

/// People may have only the first documents of a long tray shown.
void DeskPanel::tellOfHiddenTicks() const {
    QList<DocKey> shown, hidden;
    for (int row = m_grid->firstRow(); row <= m_grid->lastRow(); ++row) shown.append(m_grid->documentAt(row));
    const bool read = quietly([&] {
        hidden = GetDeskDocs(DeskDocs::Selected);
        hidden.removeIf([listed = DeskTicks(shown)](const DocKey& document) { return listed.has(document); });
        if (!hidden.isEmpty()) hidden = onlyKnown(hidden);
    });
    if (read && !hidden.isEmpty())
        ask::message(QString("Ticked documents that are not shown: %1\r\n"
                             "What is done to ticked documents is done to them, too.\r\n\r\n"
                             "To untick them, choose Desktop > Select None.")
                         .arg(hidden.size()),
                     ask::Icon::Exclamation);
}

void DeskPanel::openOut(Subitem kind) {
    const int row = m_grid->currentRow();
    if (row == Grid::noRow || otherDesk()) return;
    const int level = m_grid->rowOutlineLevel(row);
    const QList<TrayRow> below =
        m_outlines.open(kind, glb_CurrentDoc, level, glb_FolfoundSettings.showRootFolder, m_columns);
    bool shown = below.isEmpty();
    for (int other = row + 1; !shown && other < m_grid->endOf(row); ++other)
        shown = m_grid->documentAt(other) == below.first().document &&
                m_grid->backColour(other, 0) == softened(below.first().back);
    if (!shown) {
        // After the rows of folders, which are deeper and would otherwise belong to the last new row.
        int at = row + 1;
        while (kind != Subitem::Folders && m_grid->rowOutlineLevel(at) > level + 1) ++at;
        m_grid->add(below, at);
        showTicks(at, at + int(below.size()) - 1);
    }
    m_grid->setRowOpen(row, true);
    m_grid->fit();
}

void DeskPanel::removeCurrent() {
    const int tray = m_trays->current();
    if (otherDesk()) {
        removeFromDesk(tray, m_grid->text(m_grid->currentRow(), DeskColumns::Configured));
        return load();
    }
    const DocKey document = CurrentDocument::key();
    removeFromDesk(tray, QList{document});
    takeRowsOut(document, 0);
    m_grid->tick(document, false);  // it may still stand below others
    leaveRow();
}

void DeskPanel::takeRowsOut(const DocKey& document, int deepest) {
    const QList<int> rows = m_grid->rowsOf(document);
    for (auto row = rows.crbegin(); row != rows.crend(); ++row)
        if (m_grid->rowOutlineLevel(*row) <= deepest) takeOut(*row);
}

/// With all that stands below it. What lies in the tray itself, such as a reference that was ticked there,
/// gets a row of its own: commands on ticked documents work on it.
void DeskPanel::takeOut(int row) {
    QList<DocKey> below;
    for (int one = row + 1; one < m_grid->endOf(row); ++one) below.append(m_grid->documentAt(one));
    const int marked = m_grid->currentRow();
    const bool markedGoes = marked > row && marked < m_grid->endOf(row);
    // The list marks the next row instead, and commands would work on another document than that.
    if (marked == row) m_grid->setCurrentRow(Grid::noRow);
    m_grid->takeOut(row);
    if (below.isEmpty()) return;
    const QList<DocKey> tray = GetDeskDocs(DeskDocs::All);
    for (const DocKey& document : std::as_const(below))
        if (tray.contains(document) && m_grid->rowsOf(document).isEmpty())
            if (const auto found = ReadRdb(document.DWGNO, document.SHEETNO, document.DBSOURCE))
                refresh(*found);
    if (markedGoes && !selectRowOf(CurrentDocument::key(), CurrentDocument::By::List)) leaveRow();
}

void DeskPanel::AddDocToDeskTray(const DocRecord& document, int tray) {
    const QString number = document.DWGNO.trimmed();
    const bool lies = AddToDeskTable({.DWGNO = number,
                                      .SHEETNO = document.SHEETNO.trimmed(),
                                      .PARTNO = document.PARTNO,
                                      .DBSOURCE = document.DBSOURCE,
                                      .PROJECT = document.PROJECT,
                                      .ACCESS = -1},
                                     deskTable(tray));
    if (!lies) {
        ask::message("Document " + number + " could not be added to the tray", ask::Icon::Exclamation);
        return;
    }
    if (tray == m_trays->current()) refresh(document);
    showStatus(number + " lies in " + m_trays->caption(tray));
}

/// A document that has gone leaves the list, and the revision that has replaced it comes to its end. Those of
/// a register that can't be read stay as they are.
void DeskPanel::RefreshDeskEntries() {
    if (otherDesk()) return;
    constexpr int atOnce = 400;
    const QString message = "Refreshing Desktop Entries ";
    const auto done = qScopeGuard([before = std::exchange(glb_blnBusy, true)] { glb_blnBusy = before; });
    DeskRows rows(m_columns);
    QList<DocKey> gone;
    // From the end: rows that go don't move those that are still to come.
    for (int last = m_grid->lastRow(), turn = 0; last >= m_grid->firstRow(); last -= atOnce, ++turn) {
        showStatus(message + QString("|/-\\").at(turn % 4));
        gone += RefreshDeskEntries(rows, std::max(m_grid->firstRow(), last - atOnce + 1), last);
        waits::paint();
    }
    if (!gone.isEmpty())
        for (const std::optional<DocKey>& later : replaceGone(m_trays->current(), gone))
            if (const auto found =
                    later ? ReadRdb(later->DWGNO, later->SHEETNO, later->DBSOURCE) : std::nullopt)
                refresh(*found);
    m_grid->fit();
    showStatus("Finished " + message);
}

/// Gives what has gone, without what only stood below others.
QList<DocKey> DeskPanel::RefreshDeskEntries(DeskRows& rows, int first, int last) {
    QList<ListedDocument> documents;
    QList<DocKey> gone;
    for (int row = first; row <= last; ++row)
        documents.append(
            {.document = m_grid->documentAt(row), .ticked = m_grid->isTicked(row, DeskColumns::Select)});
    rows.ReadRdbForGrid(documents);
    QList<TrayRow> now = rows.BuildDeskRowText(documents);
    for (int row = last; row >= first; --row) {
        const ListedDocument::State state = documents[row - first].state;
        if (state == ListedDocument::Found) m_grid->refresh(row, now.takeLast());
        if (state != ListedDocument::Missing && state != ListedDocument::Hidden) continue;
        const DocKey document = m_grid->documentAt(row);
        if (state == ListedDocument::Missing && m_grid->rowOutlineLevel(row) == 0) gone.append(document);
        const bool wasCurrent = CurrentDocument::is(document);
        takeOut(row);
        if (wasCurrent) leaveRow();
    }
    return gone;
}

/// No row is marked, and no document is current. The arrow keys go on from the same place.
void DeskPanel::leaveRow() {
    m_grid->setCurrentRow(Grid::noRow);
    m_context.document.clear();
}
