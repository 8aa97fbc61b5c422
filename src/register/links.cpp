#include "register/links.h"

#include <QSet>

#include "foundation/rows_of.h"
#include "platform/database/record_set.h"
#include "register/read.h"

QList<DocKey> links::documents(const BorrowedTable& table, const QString& columns, const QString& rest,
                               const database::Values& values) {
    QList<DocKey> found;
    auto row = table->read("SELECT " + columns + " FROM " + table.quoted() + " WHERE " + rest, values);
    while (row.next()) found.append({row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed()});
    return found;
}

bool links::addFolder(const BorrowedTable& folders, const DocKey& folder, const QString& project) {
    database::RecordSet rows(*folders, folders.name(), "[FDWGNO] = ? AND [FSHEETNO] = ?",
                             {folder.DWGNO, folder.SHEETNO});
    if (rows.count() > 0) return false;
    rows.add();
    rows.set({{u"FDWGNO", folder.DWGNO},
              {u"FSHEETNO", folder.SHEETNO},
              {u"FPROJECT", project},
              {u"FDBSOURCE", folder.DBSOURCE},
              {u"CDWGNO", folder.DWGNO},
              {u"CSHEETNO", folder.SHEETNO},
              {u"CDBSOURCE", folder.DBSOURCE}});
    rows.update();
    return true;
}

void links::addMember(const BorrowedTable& folders, const DocKey& folder, const DocKey& member) {
    database::RecordSet rows(*folders, folders.name(),
                             "[FDWGNO] = ? AND [FSHEETNO] = ? AND [CDWGNO] = ? AND [CSHEETNO] = ?",
                             {folder.DWGNO, folder.SHEETNO, member.DWGNO, member.SHEETNO});
    if (rows.count() > 0) return;
    rows.add();
    rows.set({{u"FDWGNO", folder.DWGNO},
              {u"FSHEETNO", folder.SHEETNO},
              {u"FPROJECT", ""},
              {u"FDBSOURCE", folder.DBSOURCE},
              {u"CDWGNO", member.DWGNO},
              {u"CSHEETNO", member.SHEETNO},
              {u"CDBSOURCE", member.DBSOURCE}});
    rows.update();
}

QList<DocKey> links::contents(const BorrowedTable& folders, const DocKey& folder) {
    QList<DocKey> entries;
    QSet<QString> seen = {matchKey(folder.DWGNO, folder.SHEETNO)};
    for (const DocKey& entry :
         documents(folders, "[CDWGNO],[CSHEETNO],[CDBSOURCE]",
                   "[FDWGNO] = ? AND [FSHEETNO] = ? ORDER BY [CDWGNO] DESC", {folder.DWGNO, folder.SHEETNO}))
        if (const QString key = matchKey(entry.DWGNO, entry.SHEETNO); !seen.contains(key)) {
            seen.insert(key);
            entries.append(entry);
        }
    return entries;
}

void links::deleteMember(const BorrowedTable& folders, const DocKey& member) {
    // A scan of the same number stays where it is filed.
    const bool isScan = registerKey(member.DBSOURCE) == u"SCAN";
    folders->execute("DELETE FROM " + folders.quoted() + " WHERE [CDWGNO] = ? AND [CSHEETNO] = ? AND " +
                         (isScan ? "[CDBSOURCE] = 'SCAN'" : "([CDBSOURCE] IS NULL OR [CDBSOURCE] <> 'SCAN')"),
                     {member.DWGNO, member.SHEETNO});
}

void links::deleteAllOf(const DocKey& document,
                        const std::function<BorrowedTable(const QString& name)>& table) {
    for (const QString name :
         {"HISTORY", "DEVHISTORY", "DISTRIBUTION", "REFERENCE", "TREEGROUP", "FOLDERTBL"}) {
        const BorrowedTable rows = table(name);
        const QString prefix = name == u"FOLDERTBL" ? "F" : "";
        rows->execute(
            QString("DELETE FROM %1 WHERE [%2DWGNO] = ? AND [%2SHEETNO] = ?").arg(rows.quoted(), prefix),
            {document.DWGNO, document.SHEETNO});
    }
    deleteMember(table("FOLDERTBL"), document);
}
