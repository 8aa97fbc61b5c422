#include "register/folders.h"

#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "register/links.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

DocKey located(const DocKey& document) {
    return {document.DWGNO, document.SHEETNO, registerKey(document.DBSOURCE)};
}

bool exists(const QString& source, const QString& condition, const QVariantList& values) {
    const BorrowedTable folders("FOLDERTBL", registerKey(source));
    return folders->read("SELECT 1 FROM " + folders.quoted() + " WHERE " + condition, values).next();
}

QList<DocKey> foldersOf(const DocKey& document, const QString& which = {}) {
    return links::documents(BorrowedTable("FOLDERTBL", registerKey(document.DBSOURCE)),
                            "[FDWGNO],[FSHEETNO],[FDBSOURCE]",
                            "[CDWGNO] = ? AND [CSHEETNO] = ?" + which + " ORDER BY [FDWGNO] DESC",
                            {document.DWGNO, document.SHEETNO});
}

}  // namespace

bool Createfold(const QString& number, const QString& sheet, const QString& project, const QString& source) {
    const DocKey folder = located({number, sheet, source});
    const bool made = links::addFolder(BorrowedTable("FOLDERTBL", folder.DBSOURCE), folder, project);
    if (!made) showStatus("Folder already exists");
    return made;
}

bool Addtofold(const DocKey& folder, const DocKey& member) {
    return attempt("Addtofold:", [&] {
        const DocKey where = located(folder);
        links::addMember(BorrowedTable("FOLDERTBL", where.DBSOURCE), where, located(member));
    });
}

DocKey folderNow(const DocKey& folder) {
    DocKey now = folder;
    if (folder.DWGNO.isEmpty()) return now;
    attempt("folderNow:", [&] {
        const bool isOfMain = registerKey(folder.DBSOURCE) == u"MAIN";
        if (isOfMain && findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE)) return;
        now = replacementsOf({folder}).first().value_or(isOfMain ? DocKey() : folder);
        if (now.DWGNO.isEmpty())
            ask::message(folder.DWGNO + " Sht. " + folder.SHEETNO +
                             " has been archived meanwhile, or has another number.\r\nWhat you are adding to "
                             "it is registered, but lies in no folder.",
                         ask::Icon::Exclamation);
    });
    return now;
}

void replaceInFolders(const DocKey& document, const DocKey& successor) {
    const BorrowedTable folders("FOLDERTBL", "MAIN");
    // Somebody may have archived it before its successor came. A scan can share its number.
    const QString notScanned = " AND ([CDBSOURCE] IS NULL OR [CDBSOURCE] NOT IN ('SCAN','EXTERNAL'))";
    for (const DocKey& folder : foldersOf({document.DWGNO, document.SHEETNO, "MAIN"}, notScanned)) {
        const QString key = matchKey(folder.DWGNO, folder.SHEETNO);
        if (key == matchKey(document.DWGNO, document.SHEETNO) ||
            key == matchKey(successor.DWGNO, successor.SHEETNO))
            continue;
        links::addMember(folders, folder, successor);
        folders->execute("DELETE FROM " + folders.quoted() +
                             " WHERE [FDWGNO] = ? AND [FSHEETNO] = ? AND [CDWGNO] = ? AND [CSHEETNO] = ?",
                         {folder.DWGNO, folder.SHEETNO, document.DWGNO, document.SHEETNO});
    }
}

bool fnIsFolder(const QString& number, const QString& sheet, const QString& source) {
    return exists(source, "[FDWGNO] = ? AND [CDWGNO] = ? AND [FSHEETNO] = ? AND [CSHEETNO] = ?",
                  {number, number, sheet, sheet});
}

bool fnHasDwgGotChildren(const QString& number, const QString& sheet, const QString& source) {
    bool has = true;
    attempt("fnHasDwgGotChildren:", [&] {
        has = exists(source, "[FDWGNO] = ? AND [FSHEETNO] = ?", {number, sheet});
    });
    return has;
}

QList<DocKey> ReturnFolderSubEntries(const DocKey& folder) {
    QList<DocKey> entries;
    attempt("ReturnFolderSubEntries:", [&] {
        entries = links::contents(BorrowedTable("FOLDERTBL", registerKey(folder.DBSOURCE)), folder);
    });
    return entries;
}

QList<DocKey> ReturnParentFolders(const DocKey& document) {
    QList<DocKey> folders;
    attempt("ReturnParentFolders:", [&] { folders = foldersOf(document); });
    return folders;
}

QList<DocKey> ReturnFolderEntries(const DocKey& document) {
    QList<DocKey> entries;
    attempt("ReturnFolderEntries:", [&] {
        for (const DocKey& folder : foldersOf(document))
            entries += links::documents(
                BorrowedTable("FOLDERTBL", registerKey(folder.DBSOURCE)), "[CDWGNO],[CSHEETNO],[CDBSOURCE]",
                "[FDWGNO] = ? AND [FSHEETNO] = ? ORDER BY [CDWGNO] DESC", {folder.DWGNO, folder.SHEETNO});
    });
    return entries;
}
