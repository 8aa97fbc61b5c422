#include "bench.h"
#include "config/settings.h"
#include "desktop/windows/detail_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "program/windows/subsystems.h"
#include "startup/workstation.h"
#include "support/data_set.h"

namespace {

/// Documents, each with a row in every table that the detail panel reads.
void addDocuments(int from, int to) {
    const struct {
        QString table, alias, columns, values;
    } tables[] = {{"NEWMAIN", "MAIN", "[TITLE],[ISSUE],[PROJECT],[PARTNO],[EXT],[FILEDESC]",
                   "'Plan', 'ISSUED', 'BRIDGE', 'N' || i, '.PDF', 'C:\\D' || i"},
                  {"HISTORY", "MAIN", "[REVFROM],[REVTO],[REVDATE]", "'A', 'B', '01-02-2020'"},
                  {"DISTRIBUTION", "MAIN", "[NAME],[DATE]", "'READER', '01/02/2020'"},
                  {"LOGTBL", "LOGDB", "[USER],[ETIME],[OPERATION]", "'MANAGER', datetime('now'), 'VIEW'"},
                  {"PARTSLISTBL", "PARTSDB", "[PARTNO],[DWLABEL],[QUANTITY]", "'N' || (i + 1), '1', 2"}};
    for (const auto& one : tables)
        BorrowedTable(one.table, one.alias)
            ->execute(
                QString("INSERT INTO [%1] ([DWGNO],[SHEETNO],%2) WITH RECURSIVE n(i) AS (SELECT %3 UNION ALL "
                        "SELECT i + 1 FROM n WHERE i < %4) SELECT 'P-' || i, '01', ")
                    .arg(one.table, one.columns)
                    .arg(from)
                    .arg(to - 1) +
                one.values + " FROM n");
}

Folfound& openDesktop() {
    ReadScreenLayout();
    LoadDataFields();
    LoadUserProfile("MANAGER");
    LoadUserSettings("MANAGER");
    glb_ServerSettings.PartsEnabled = glb_blnSecViewPart = glb_blnSecViewPartL = true;
    glb_UserDeskSettings.AutoView = glb_UserDeskSettings.simpledesktop = false;
    auto& desktop = Form::of<Folfound>();
    desktop.open();
    return desktop;
}

/// Selecting with each tab open, measured against a fixed piece of work: the two registers can't take turns.
double costOfSelecting(Folfound& desktop, int documents) {
    const auto walk = [&] {
        for (int tab = DetailPanel::Distribution; tab <= DetailPanel::Activity; ++tab) {
            desktop.detail().tabs().showTab(tab);
            for (int step = 0; step < 20; ++step)
                desktop.context().document.select(
                    {"P-" + QString::number(step * (documents / 20)), "01", "MAIN"});
        }
    };
    return bench::ratio(walk, [] {
        (void)desktopDb().value(
            "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 300000) SELECT "
            "COUNT(*) FROM n");
    });
}

}  // namespace

BENCH("Detail panel: selecting in a register of 500,000, against one of 500", 1.3) {
    const TestDataSet data;
    Installer installer;
    installSubsystems(installer);
    Folfound& desktop = openDesktop();
    addDocuments(0, 500);
    const double small = costOfSelecting(desktop, 500);
    addDocuments(500, 500'000);
    const double large = costOfSelecting(desktop, 500'000);
    desktop.unload();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return large / small;
}
