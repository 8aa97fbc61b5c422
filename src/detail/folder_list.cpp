#include "detail/folder_list.h"

#include <QHash>

#include "docfiles/application_papers.h"
#include "foundation/provided.h"
#include "foundation/rows_of.h"
#include "lifecycle/gates.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/operations.h"
#include "startup/result_security.h"
#include "startup/state.h"

namespace {

QString keyOf(const DocKey& document) {
    return matchKey(document.DWGNO, document.SHEETNO);
}

QList<DocKey> foldersOf(const BorrowedTable& links, const QString& project, const QString& source) {
    const bool all = project == allProjects;
    auto row =
        links->read("SELECT DISTINCT [FDWGNO],[FSHEETNO] FROM " + links.quoted() + " WHERE [FPROJECT]" +
                        (all ? " <> ?" : " = ?") + " ORDER BY [FDWGNO],[FSHEETNO]",
                    {all ? QString("") : project});
    QList<DocKey> folders;
    while (row.next()) folders.append({row.text(0).trimmed(), row.text(1).trimmed(), source});
    return folders;
}

/// By their folders' keys, in the order of their numbers.
QHash<QString, QList<DocKey>> entriesOf(const BorrowedTable& links, const QList<DocKey>& folders) {
    QStringList numbers;
    for (const DocKey& folder : folders) numbers.append(folder.DWGNO);
    QHash<QString, QList<DocKey>> entries;
    rowsOf(links, "[FDWGNO],[FSHEETNO],[CDWGNO],[CSHEETNO],[CDBSOURCE]", "FDWGNO", numbers,
           [&](const database::Reader& row) {
               const QString folder = matchKey(row.text(0), row.text(1));
               const DocKey entry{row.text(2).trimmed(), row.text(3).trimmed(),
                                  registerKey(row.text(4).trimmed())};
               if (keyOf(entry) != folder) entries[folder].append(entry);
           });
    for (QList<DocKey>& some : entries)
        std::sort(some.begin(), some.end(),
                  [](const DocKey& one, const DocKey& other) { return keyOf(one) < keyOf(other); });
    return entries;
}

QList<FolderRow> withoutHidden(const QList<FolderRow>& rows) {
    QList<DocKey> documents;
    for (const FolderRow& row : rows) documents.append(row.document);
    const QList<bool> known = mayKnowOf(documents);
    QList<FolderRow> shown;
    bool folderKnown = false;
    for (qsizetype i = 0; i < rows.size(); ++i) {
        if (!rows[i].isEntry) folderKnown = known[i];
        if (folderKnown && known[i]) shown.append(rows[i]);
    }
    return shown;
}

/// Older archives also list folders whose documents lie in the main register.
bool isSoughtIn(const QString& source, const FolderRow& row) {
    return row.title.isEmpty() && (row.document.DBSOURCE == source || (!row.isEntry && source == u"MAIN"));
}

void addTitles(QList<FolderRow>& rows) {
    for (const QString source : {"MAIN", "ARCH", "SCAN"}) {
        QStringList numbers;
        for (const FolderRow& row : rows)
            if (isSoughtIn(source, row)) numbers.append(row.document.DWGNO);
        if (numbers.isEmpty()) continue;
        QHash<QString, QString> titles;
        rowsOf(BorrowedTable("NEWMAIN", source), "[DWGNO],[SHEETNO],[TITLE]", "DWGNO", numbers,
               [&](const database::Reader& row) {
                   titles[matchKey(row.text(0), row.text(1))] = row.text(2).trimmed();
               });
        for (FolderRow& row : rows)
            if (isSoughtIn(source, row)) row.title = titles.value(keyOf(row.document));
    }
}

/// A folder can outlive its document. What trustees say of its number still holds then.
QString objectionToChanging(const DocKey& folder) {
    const DocRecord gone{.DWGNO = folder.DWGNO, .SHEETNO = folder.SHEETNO, .DBSOURCE = folder.DBSOURCE};
    return objectionTo(Operation::Change,
                       findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE).value_or(gone));
}

/// Under which reference a paper may be on the web site, and can be taken off. Most papers of an application
/// are found there by that of its folder. One of our own letters may lie in those of several.
QString referenceOnSite(const DocKey& paper, const DocKey& folder = {}) {
    auto* publishing = provided<Publishing>();
    const auto find = [](const DocKey& one) { return findDocument(one.DWGNO, one.SHEETNO, one.DBSOURCE); };
    const auto document = glb_blnTesser && publishing ? find(paper) : std::nullopt;
    if (!document || !publishing->mayBePublic({paper})) return {};
    const auto form = folder.DWGNO.isEmpty() ? std::nullopt : find(folder);
    const bool isExample = form && isOfOtherSubmission(*document, *form);
    return publishing->backOfficeId(*document, true, form && !isExample ? backOfficeIdOf(*form) : QString());
}

/// A colleague may have archived or deleted it since the list was read.
bool fileWhereItIs(const DocKey& folder, const DocKey& document) {
    const auto& [number, sheet, source] = document;
    const QString now = findDocument(number, sheet, source) ? source : FindDocRegister(number, sheet);
    if (!now.isEmpty()) return Addtofold(folder, {number, sheet, now});
    ask::message("Document " + number + " Sht " + sheet + " is no longer there", ask::Icon::Exclamation);
    return true;  // the others still come into the folder
}

}  // namespace

QList<FolderRow> Loadfolders(const QString& project, const QString& source) {
    if (project.isEmpty()) return {};
    const BorrowedTable links("FOLDERTBL", source);
    const QList<DocKey> folders = foldersOf(links, project, source);
    const auto entries = entriesOf(links, folders);
    QList<FolderRow> rows;
    for (const DocKey& folder : folders) {
        rows.append({folder, folder});
        for (const DocKey& entry : entries.value(keyOf(folder))) rows.append({folder, entry, true});
    }
    rows = withoutHidden(rows);
    addTitles(rows);
    return rows;
}

bool addToFolder(const DocKey& folder, const QList<DocKey>& documents) {
    // With its document's next revision, or at its end, a folder gets another name or goes.
    const auto& [number, sheet, source] = folder;
    const QString gone = fnHasDwgGotChildren(number, sheet, source)
                             ? QString()
                             : "Folder " + number + " Sht " + sheet + " is no longer there";
    if (refused(objectionToChanging(folder)) || refused(gone)) return false;
    const bool filed = std::all_of(documents.begin(), documents.end(), [&](const DocKey& document) {
        return document.DWGNO.isEmpty() || keyOf(document) == keyOf(folder) ||
               fileWhereItIs(folder, document);
    });
    tellOfOtherApplication(folder, documents);
    return filed;
}

void removeFolderRow(const FolderRow& row) {
    const DocKey& folder = row.folder;
    if (refused(objectionToChanging(folder))) return;
    if (!row.isEntry) {
        const auto document = findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE);
        const QString question = "Are you sure you wish to delete the folder\r\n" + folder.DWGNO + " sht " +
                                 folder.SHEETNO + "\r\nwith all its entries? The documents stay.\r\n" +
                                 (document ? noteOnPapersLeftPublic(*document) : "");
        if (!ask::confirmed(question.trimmed(), ask::Icon::Question, "Confirm Deletion", 2)) return;
    }
    const BorrowedTable links("FOLDERTBL", folder.DBSOURCE);
    QString condition = " WHERE [FDWGNO] = ? AND [FSHEETNO] = ?";
    database::Values bound = {folder.DWGNO, folder.SHEETNO};
    if (row.isEntry) {
        condition += " AND [CDWGNO] = ? AND [CSHEETNO] = ?";
        bound << row.document.DWGNO << row.document.SHEETNO;
    }
    const QString reference = row.isEntry ? referenceOnSite(row.document, folder) : QString();
    links->execute("DELETE FROM " + links.quoted() + condition, bound);
    if (!reference.isEmpty() && !values::same(reference, referenceOnSite(row.document)))
        ask::message(row.document.DWGNO + " Sht. " + row.document.SHEETNO + " may be on the web site under " +
                         reference +
                         ".\r\nTo take it off, put it back into this folder and choose UnPublish.",
                     ask::Icon::Information);
}
