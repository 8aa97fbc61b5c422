#include "register/folders.h"

#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "register/links.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

constexpr const char* ofFolder = "[FDWGNO] = ? AND [FSHEETNO] = ?";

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

/// Only A to Z: database files take "ü" and "Ü" for two letters, and "ß" would become "SS".
QString inCapitals(QString text) {
    for (QChar& sign : text)
        if (sign >= 'a' && sign <= 'z') sign = sign.toUpper();
    return text;
}

QList<DocKey> membersOf(const BorrowedTable& folders, const QString& number, const QString& sheet) {
    return links::documents(folders, "[CDWGNO],[CSHEETNO],[CDBSOURCE]", ofFolder, {number, sheet});
}

/// Gives a folder its members. Its own row comes first: a folder that has rows gets none any more.
void fillFolder(const DocKey& folder, const QString& project, const DocKey& before, QList<DocKey> members) {
    const BorrowedTable folders("FOLDERTBL", folder.DBSOURCE);
    const QString own = matchKey(before.DWGNO, before.SHEETNO);
    if (members.removeIf([&](const DocKey& key) { return matchKey(key.DWGNO, key.SHEETNO) == own; }) > 0)
        (void)links::addFolder(folders, folder, project);
    for (const DocKey& member : members) links::addMember(folders, folder, member);
}

/// An archived folder goes on listing what was filed in it, though that has been replaced since. Its own row
/// stays.
void bringUpToDate(QList<DocKey>& members, const DocKey& folder) {
    const QString own = matchKey(folder.DWGNO, folder.SHEETNO);
    QList<DocKey> archived;
    std::ranges::copy_if(members, std::back_inserter(archived), [&](const DocKey& member) {
        return member.DBSOURCE == u"ARCH" && matchKey(member.DWGNO, member.SHEETNO) != own;
    });
    const QList<std::optional<DocKey>> now = replacementsOf(archived);
    for (qsizetype at = 0; at < archived.size(); ++at)
        if (now[at]) std::ranges::replace(members, archived[at], *now[at]);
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

void replaceInFolders(const DocKey& document, const DocKey& successor, const QString& source) {
    const BorrowedTable folders("FOLDERTBL", source);
    // Somebody may have archived it before its successor came. A scan can share its number.
    const QString notScanned = " AND ([CDBSOURCE] IS NULL OR [CDBSOURCE] NOT IN ('SCAN','EXTERNAL'))";
    for (const DocKey& folder : foldersOf({document.DWGNO, document.SHEETNO, source}, notScanned)) {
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

bool ArchiveFolder(const QString& number, const QString& sheet) {
    const auto move = [&] {
        const BorrowedTable folders("FOLDERTBL", "MAIN");
        const QList<DocKey> members = membersOf(folders, number, sheet);
        if (members.isEmpty()) return;
        const QString rows = " FROM " + folders.quoted() + " WHERE " + ofFolder;
        const QString project = folders->value("SELECT MAX([FPROJECT])" + rows, {number, sheet}).toString();
        fillFolder({number, sheet, "ARCH"}, project.trimmed(), {number, sheet, "MAIN"}, members);
        folders->execute("DELETE" + rows, {number, sheet});
    };
    return attempt("ArchiveFolder:", move, ask::Icon::Exclamation);
}

bool DupeFolder(const DocKey& folder, const DocKey& successor, const QString& project) {
    const auto copy = [&] {
        const QString source = registerKey(folder.DBSOURCE);
        QList<DocKey> members = membersOf(BorrowedTable("FOLDERTBL", source), folder.DWGNO, folder.SHEETNO);
        for (DocKey& member : members)
            member = {inCapitals(member.DWGNO), inCapitals(member.SHEETNO), registerKey(member.DBSOURCE)};
        if (source == u"ARCH") bringUpToDate(members, folder);
        fillFolder(successor, project, folder, members);
    };
    return attempt("DupeFolder:", copy, ask::Icon::Exclamation);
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
        const QString source = registerKey(folder.DBSOURCE);
        entries = links::contents(BorrowedTable("FOLDERTBL", source), folder);
        // An archived document may have left its folder in the main register.
        if (source != u"ARCH") return;
        const QList<DocKey> left =
            links::contents(BorrowedTable("FOLDERTBL", "MAIN"), {folder.DWGNO, folder.SHEETNO, "MAIN"});
        for (const DocKey& entry : left)
            if (!entries.contains(entry)) entries += entry;  // the next revision of a paper lies in both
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
