#include "register/folders.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "register/read.h"

namespace {

QString sourceOf(const QString& source) {
    return fnSafeTrim(source).isEmpty() ? "MAIN" : source;
}

bool exists(const QString& table, const QString& source, const QString& condition,
            const QVariantList& values) {
    const BorrowedTable links(table, source);
    return links->read("SELECT 1 FROM " + links.quoted() + " WHERE " + condition, values).next();
}

/// Documents named by three columns of a table.
QList<DocKey> keys(const QString& table, const QString& source, const QString& columns, const QString& rest,
                   const QVariantList& values) {
    QList<DocKey> found;
    const BorrowedTable links(table, source);
    auto row = links->read("SELECT " + columns + " FROM " + links.quoted() + " WHERE " + rest, values);
    while (row.next()) found.append({row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed()});
    return found;
}

bool sameSheet(const DocKey& one, const DocKey& other) {
    return values::same(one.DWGNO, other.DWGNO) && values::same(one.SHEETNO, other.SHEETNO);
}

QList<DocKey> entriesOf(const DocKey& folder) {
    return keys("FOLDERTBL", sourceOf(folder.DBSOURCE), "[CDWGNO],[CSHEETNO],[CDBSOURCE]",
                "[FDWGNO] = ? AND [FSHEETNO] = ? ORDER BY [CDWGNO] DESC", {folder.DWGNO, folder.SHEETNO});
}

QList<DocKey> foldersOf(const DocKey& document) {
    return keys("FOLDERTBL", sourceOf(document.DBSOURCE), "[FDWGNO],[FSHEETNO],[FDBSOURCE]",
                "[CDWGNO] = ? AND [CSHEETNO] = ? ORDER BY [FDWGNO] DESC", {document.DWGNO, document.SHEETNO});
}

}  // namespace

bool Createfold(const QString& number, const QString& sheet, const QString& project, const QString& source) {
    const BorrowedTable links("FOLDERTBL", source);
    database::RecordSet rows(*links, links.name(), "[FDWGNO] = ? AND [FSHEETNO] = ?", {number, sheet});
    if (rows.count() > 0) {
        showStatus("Folder already exists");
        return false;
    }
    rows.add();
    for (const auto& [column, value] : {std::pair{u"FDWGNO", number},
                                        {u"CDWGNO", number},
                                        {u"FSHEETNO", sheet},
                                        {u"CSHEETNO", sheet},
                                        {u"FPROJECT", project},
                                        {u"FDBSOURCE", source},
                                        {u"CDBSOURCE", source}})
        rows.set(column, value);
    rows.update();
    return true;
}

void Addtofold(const DocKey& folder, const DocKey& member) {
    attempt("Addtofold:", [&] {
        const QString folderSource = sourceOf(folder.DBSOURCE);
        const BorrowedTable links("FOLDERTBL", folderSource);
        database::RecordSet rows(*links, links.name(),
                                 "[FDWGNO] = ? AND [FSHEETNO] = ? AND [CDWGNO] = ? AND [CSHEETNO] = ?",
                                 {folder.DWGNO, folder.SHEETNO, member.DWGNO, member.SHEETNO});
        if (rows.count() > 0) return;
        rows.add();
        for (const auto& [column, value] : {std::pair{u"FDWGNO", folder.DWGNO},
                                            {u"FSHEETNO", folder.SHEETNO},
                                            {u"FPROJECT", QString("")},
                                            {u"FDBSOURCE", folderSource},
                                            {u"CDWGNO", member.DWGNO},
                                            {u"CSHEETNO", member.SHEETNO},
                                            {u"CDBSOURCE", sourceOf(member.DBSOURCE)}})
            rows.set(column, value);
        rows.update();
    });
}

bool fnIsFolder(const QString& number, const QString& sheet, const QString& source) {
    return exists("FOLDERTBL", source, "[FDWGNO] = ? AND [CDWGNO] = ? AND [FSHEETNO] = ? AND [CSHEETNO] = ?",
                  {number, number, sheet, sheet});
}

bool fnHasDwgGotChildren(const QString& number, const QString& sheet, const QString& source) {
    bool has = true;
    attempt("fnHasDwgGotChildren:", [&] {
        has = exists("FOLDERTBL", source, "[FDWGNO] = ? AND [FSHEETNO] = ?", {number, sheet});
    });
    return has;
}

QList<DocKey> ReturnFolderSubEntries(const DocKey& folder) {
    QList<DocKey> entries;
    attempt("ReturnFolderSubEntries:", [&] {
        for (const DocKey& entry : entriesOf(folder)) {
            const auto same = [&](const DocKey& other) { return sameSheet(entry, other); };
            if (!same(folder) && std::none_of(entries.begin(), entries.end(), same)) entries.append(entry);
        }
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
        for (const DocKey& folder : foldersOf(document)) entries += entriesOf(folder);
    });
    return entries;
}

QList<DocKey> ReturnRefs(const DocKey& document) {
    QList<DocKey> references;
    attempt("ReturnRefs:", [&] {
        references = keys("REFERENCE", sourceOf(document.DBSOURCE), "[REFDWGNO],[REFSHEETNO],[REFDBSOURCE]",
                          "[DWGNO] = ? AND [SHEETNO] = ? ORDER BY [REFDWGNO] DESC",
                          {document.DWGNO, document.SHEETNO});
    });
    // Old rows don't say where the document lies: it is where it can be found.
    for (DocKey& one : references)
        if (one.DBSOURCE.isEmpty() && !values::same(one.DWGNO, u"EXTERNAL"))
            one.DBSOURCE = FindDocRegister(one.DWGNO, one.SHEETNO);
    return references;
}

void AddReference(const DocKey& document, DocKey referenced) {
    if (document.DWGNO.isEmpty() || referenced.DWGNO.isEmpty()) return;
    if (referenced.DBSOURCE.isEmpty()) referenced.DBSOURCE = "MAIN";
    const BorrowedTable links("REFERENCE", sourceOf(document.DBSOURCE));
    database::RecordSet rows(*links, links.name(),
                             "[DWGNO] = ? AND [SHEETNO] = ? AND [REFDWGNO] = ? AND [REFSHEETNO] = ?",
                             {document.DWGNO, document.SHEETNO, referenced.DWGNO, referenced.SHEETNO});
    if (rows.count() == 0) {
        rows.add();
        rows.set(u"DWGNO", document.DWGNO);
        rows.set(u"SHEETNO", document.SHEETNO);
        rows.set(u"REFDWGNO", referenced.DWGNO);
        rows.set(u"REFSHEETNO", referenced.SHEETNO);
    }
    rows.set(u"REFDBSOURCE", referenced.DBSOURCE);
    rows.update();
}
