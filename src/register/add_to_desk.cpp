#include "register/add_to_desk.h"

#include "foundation/db_access.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "register/desk_list.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"

bool AddRecToDesktop(const DocRecord& document, const QString& table) {
    const bool toFirst = glb_strDeskKind == "MAINT" || glb_IntCurrentDesktop >= partsDesk;
    const int tray = toFirst ? 0 : glb_IntCurrentDesktop;
    const DocKey key = GetDocKey(document);
    const bool added = AddToDeskTable(
        {key.DWGNO, key.SHEETNO, fnSafeTrim(document.PARTNO), key.DBSOURCE, fnSafeTrim(document.PROJECT), -1},
        table.isEmpty() ? deskTable(tray) : table);
    if (!added)
        ask::message("Document " + key.DWGNO + " Sht " + key.SHEETNO + "\r\nCouldn't be put on the desktop",
                     ask::Icon::Exclamation);
    else if (table.isEmpty() && tray == glb_IntCurrentDesktop)
        RefreshDesktopRow(document);
    return added;
}

QString AddDocToDesktop(const QString& number, const QString& sheet, const QString& source) {
    if (fnSafeTrim(number).isEmpty() || number == "....") return {};
    for (const QString& where : {registerKey(source), QStringLiteral("ARCH")})
        if (const auto document = ReadRdb(number, sheet, where))
            return AddRecToDesktop(*document) ? where : QString();
    ask::message("Document " + number + " Sht " + sheet + "\r\nCouldn't be located", ask::Icon::Information);
    return {};
}

bool addRevisionToDesk(const DocRecord& revision) {
    const DeskRow row{revision.DWGNO, revision.SHEETNO, {}, "MAIN", fnSafeTrim(revision.PROJECT), 1};
    if (glb_IntCurrentDesktop == recentTray) (void)AddToDeskTable(row, deskTable(recentTray));
    return AddToDeskTable(row, deskTable(glb_IntCurrentDesktop < recentTray ? glb_IntCurrentDesktop : 0));
}

void replaceOnDesk(const DocKey& earlier, const DocRecord& revision) {
    if (glb_IntCurrentDesktop >= partsDesk) return;
    const QString tray = deskTable(glb_IntCurrentDesktop);
    const bool liesThere = desktopDb()
                               .read("SELECT 1 FROM [" + tray + "] WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                                     {earlier.DWGNO, earlier.SHEETNO})
                               .next();
    if (!liesThere || !RemoveFromDeskTray(earlier.DWGNO, earlier.SHEETNO, {})) return;
    const DocKey key = GetDocKey(revision);
    (void)AddToDeskTable({key.DWGNO, key.SHEETNO, {}, "MAIN", fnSafeTrim(revision.PROJECT), -1}, tray);
}
