#include "register/trays.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "platform/database/record_set.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "register/state.h"

namespace {

constexpr const char* ofSheet = "[DWGNO] = ? AND [SHEETNO] = ?";

/// Adds a row for a sheet that the tray doesn't have. The row of one that has been archived since would be
/// taken for that of a lost document.
bool addOnce(const QString& table, const DeskRow& row) {
    database::RecordSet rows(desktopDb(), table, ofSheet, {row.DWGNO, row.SHEETNO});
    if (const QString before = rows.count() > 0 ? rows.text(u"DBSOURCE") : row.DBSOURCE;
        before != row.DBSOURCE) {
        // Whoever has ticked a drawing hasn't ticked the scan that has its number.
        if (isScan({{}, {}, before}) != isScan({{}, {}, row.DBSOURCE})) rows.set(u"SELECTED", false);
        rows.set(u"DBSOURCE", row.DBSOURCE);
        rows.update();
    }
    if (rows.count() > 0) return false;
    rows.add();
    rows.set({{u"DWGNO", row.DWGNO},
              {u"SHEETNO", row.SHEETNO},
              {u"PARTNO", row.PARTNO},
              {u"DBSOURCE", row.DBSOURCE},
              {u"PROJECT", row.PROJECT},
              {u"SELECTED", false},
              {u"DISPLAY", row.DISPLAY},
              {u"ACCESS", row.ACCESS}});
    rows.update();
    return true;
}

/// Puts a part that the catalogue has on the list of parts.
void addPart(const QString& partNo) {
    const BorrowedTable parts("PARTS", "PARTSDB");
    const QVariant found =
        parts->value("SELECT [PARTNO] FROM " + parts.quoted() + " WHERE [PARTNO] = ?", {fnSafeTrim(partNo)});
    if (found.isValid()) desktopDb().execute("INSERT INTO [Desktop] ([PARTNO]) VALUES (?)", {found});
}

}  // namespace

bool isScan(const DocKey& document) {
    return registerKey(document.DBSOURCE) == u"SCAN";
}

QString deskTable(int desk) {
    if (desk == 4) return "PARTSEARCH";
    if (desk == 5) return "DESKMAINT";
    return "DESKTABLE" + QString::number(desk);
}

bool AddToDeskTray(const QString& number, const QString& sheet, const QString& partNo, QString& source) {
    if (!number.isEmpty() && source.isEmpty()) source = "MAIN";
    bool added = false;
    quietly([&] {
        if (!number.isEmpty())
            added = addOnce("DESKTABLE" + QString::number(glb_IntCurrentDesktop),
                            {number, sheet, partNo, source, {}});
        else if (!fnSafeTrim(partNo).isEmpty())
            addPart(partNo);
    });
    return added;
}

bool AddToDeskTable(DeskRow row, QString table) {
    if (row.DWGNO.isEmpty()) return false;
    if (row.DBSOURCE == "CRVDB" || row.DBSOURCE == "MAINDB") row.DBSOURCE = "MAIN";
    if (row.DBSOURCE == "ARCHDB") row.DBSOURCE = "ARCH";
    if (row.DBSOURCE == "SCANDB") row.DBSOURCE = "SCAN";
    // A document added while the parts are on the screen goes to the first tray.
    if (table == "DESKTABLE4") table = "DESKTABLE0";
    return quietly([&] {
        if (row.DBSOURCE.isEmpty()) row.DBSOURCE = FindDocRegister(row.DWGNO, row.SHEETNO);
        if (row.DBSOURCE.isEmpty()) row.DBSOURCE = "MAIN";
        addOnce(table, row);
    });
}

void ClearDeskTray(int tray) {
    EmptyDeskTable("DESKTABLE" + QString::number(tray));
}

void EmptyDeskTable(const QString& table) {
    if (table.isEmpty()) return;
    const auto found = desktopDb().catalogue().table(table);
    if (!found) throw Failure("There is no list \"" + table + "\" in the desktop database");
    desktopDb().execute("DELETE FROM " + database::Connection::quoted(*found));
}

bool RemoveFromDeskTray(const QString& number, const QString& sheet, const QString& partNo) {
    const QString heading = "An error occured\r\n", title = "Vellumark Error";
    const bool removed = attempt(
        heading,
        [&] {
            const QString from = "DELETE FROM [" + deskTable(glb_IntCurrentDesktop) + "] WHERE ";
            if (!number.isEmpty())
                desktopDb().execute(from + ofSheet, {number, sheet});
            else if (!partNo.isEmpty())
                desktopDb().execute(from + "[PARTNO] = ?", {partNo});
        },
        ask::Icon::Critical, title);
    waits::paint();
    return removed;
}
