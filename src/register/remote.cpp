#include "register/remote.h"

#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/database/record_set.h"
#include "register/document_marks.h"
#include "register/links.h"
#include "register/read.h"

namespace {

DocKey located(const DocKey& document) {
    return {document.DWGNO, document.SHEETNO, registerKey(document.DBSOURCE)};
}

}  // namespace

BorrowedTable portableTable(const QString& table, const QString& source, database::Connection& portable) {
    const bool single = portable.kind() == database::Kind::Server;
    return {single ? singleDatabaseName(registerKey(source), table) : table, portable};
}

QString returnedCopies(const QString& session) {
    return "RETURNED " + session;
}

bool beganThere(const QString& session, const BorrowedTable& remoteFiles) {
    return remoteFiles->catalogue().table(remoteFiles.name()) &&
           remoteFiles
               ->read("SELECT 1 FROM " + remoteFiles.quoted() + " WHERE [SESSION] IN (?,?)",
                      {session, returnedCopies(session)})
               .next();
}

std::optional<DocRecord> fnRW_ReadRdb(const QString& number, const QString& sheet, const QString& source,
                                      database::Connection& portable) {
    return findDocument(portableTable("NEWMAIN", source, portable), number, sheet, source);
}

std::optional<QString> fnRW_GetProjectPath(const QString& project, database::Connection& portable) {
    auto row = portable.read("SELECT [PATH] FROM [PROJECTBL] WHERE [PROJECT] = ?", {project.trimmed()});
    return row.next() ? std::optional(row.text(0).trimmed()) : std::nullopt;
}

bool fnRW_CopyProjectInfo(const QString& project, const QString& path, database::Connection& portable) {
    const std::optional<ProjectInfo> info = GetProjectInfo(project);
    if (!info) return false;
    database::RecordSet rows(portable, "PROJECTBL", "[PROJECT] = ?", {project});
    if (rows.count() == 0) rows.add();
    rows.set({{u"PROJECT", project},
              {u"DESCRIPTION", info->DESCRIPTION},
              {u"PATH", path},
              {u"CODE", info->CODE},
              {u"REGISTER", info->REGISTER},
              {u"CUSTOMER", info->CUSTOMER},
              {u"DELIVERYDATE", info->DELIVERYDATE.isEmpty() ? "01-01-1899" : info->DELIVERYDATE},
              {u"WORKFLOW", info->WORKFLOW},
              {u"ENABLED", info->ENABLED}});
    rows.update();
    return true;
}

QStringList fnRW_LoadRedlineExts(database::Connection& portable) {
    return redlineExtsOf(BorrowedTable("NAMESTBL", portable));
}

bool fnRW_Createfold(const DocKey& folder, const QString& project, database::Connection& portable,
                     StatusLine* form) {
    return attempt("fnRW_Createfold:", [&] {
        const BorrowedTable folders = portableTable("FOLDERTBL", folder.DBSOURCE, portable);
        if (links::addFolder(folders, located(folder), project)) return;
        // It stays there from an earlier journey, when it may have had another project, or none.
        folders->execute("UPDATE " + folders.quoted() +
                             " SET [FPROJECT] = ? WHERE [FDWGNO] = ? AND [FSHEETNO] = ? AND [CDWGNO] = ? AND "
                             "[CSHEETNO] = ?",
                         {project, folder.DWGNO, folder.SHEETNO, folder.DWGNO, folder.SHEETNO});
        if (form) form->show("Folder already exists");
    });
}

void fnRW_Addtofold(const DocKey& folder, const DocKey& member, database::Connection& portable) {
    links::addMember(portableTable("FOLDERTBL", folder.DBSOURCE, portable), located(folder), located(member));
}

QList<DocKey> ReturnRWFolderSubEntries(const DocKey& folder, database::Connection& portable) {
    return links::contents(portableTable("FOLDERTBL", folder.DBSOURCE, portable), folder);
}

QStringList fnRW_LoadRemoteSessions(database::Connection& portable, const QString& source) {
    QStringList sessions;
    auto row = portable.read("SELECT DISTINCT [LOCATION] FROM " +
                                 portableTable("NEWMAIN", source, portable).quoted() +
                                 " WHERE [LOCATION] LIKE ? ORDER BY [LOCATION]",
                             {remoteLocation + '%'});
    while (row.next()) sessions.append(row.text(0).mid(remoteLocation.size()));
    return sessions;
}

QList<DocKey> fnRW_LoadRemoteSessionDocs(const QString& session, database::Connection& portable,
                                         const QString& source) {
    QList<DocKey> documents =
        links::documents(portableTable("NEWMAIN", source, portable), "[DWGNO],[SHEETNO],[DBSOURCE]",
                         "[LOCATION] = ? ORDER BY [DWGNO],[SHEETNO]", {remoteLocation + session});
    for (DocKey& document : documents) document.DBSOURCE = registerKey(source);
    return documents;
}
