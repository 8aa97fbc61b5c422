#include "lifecycle/archive/relations.h"

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "parts/lists.h"
#include "platform/values/failure.h"
#include "register/distribution.h"
#include "register/doc_key_list.h"
#include "register/links.h"
#include "register/read.h"

namespace {

constexpr const char* ofFolder = "[FDWGNO] = ? AND [FSHEETNO] = ?";
constexpr const char* ofSheet = " WHERE [DWGNO] = ? AND [SHEETNO] = ?";

bool isSheet(const DocKey& key, const QString& number, const QString& sheet) {
    return matchKey(key.DWGNO, key.SHEETNO) == matchKey(number, sheet);
}

DocKey inCapitals(const DocKey& key) {
    return {key.DWGNO.toUpper(), key.SHEETNO.toUpper(), registerKey(key.DBSOURCE)};
}

QList<DocKey> membersOf(const BorrowedTable& folders, const QString& number, const QString& sheet) {
    return links::documents(folders, "[CDWGNO],[CSHEETNO],[CDBSOURCE]", ofFolder, {number, sheet});
}

QStringList containersOf(const QString& number, const QString& sheet, const QString& source) {
    const BorrowedTable groups("TREEGROUP", source);
    QStringList containers;
    auto row = groups->read("SELECT [Container] FROM " + groups.quoted() + ofSheet, {number, sheet});
    while (row.next()) containers.append(row.text(0).trimmed());
    return containers;
}

/// Gives a folder its members. Its own row comes first: a folder that has rows gets none any more.
void fillFolder(const DocKey& folder, const QString& project, const DocKey& before, QList<DocKey> members) {
    const BorrowedTable folders("FOLDERTBL", folder.DBSOURCE);
    if (members.removeIf([&](const DocKey& key) { return isSheet(key, before.DWGNO, before.SHEETNO); }) > 0)
        (void)links::addFolder(folders, folder, project);
    for (const DocKey& member : members) links::addMember(folders, folder, member);
}

/// An open change request must hold the document under its new number too.
void renumberInNotes(const DocKey& from, const QString& newNumber) {
    const BorrowedTable notes("WORKFLOWDOCS", "MAIN");
    QList<std::pair<QString, QList<DocKey>>> naming;
    {
        auto row =
            notes->read("SELECT [DocId],[Document] FROM " + notes.quoted() + " WHERE [Document] LIKE ?",
                        {DocKeyList::likePattern(from.DWGNO, from.SHEETNO)});
        while (row.next())
            if (const DocKeyList list = DocKeyList::parse(row.text(1)); list.contains(from))
                naming.append({row.text(0), list.keys()});
    }
    for (auto& [id, keys] : naming) {
        for (DocKey& key : keys)
            if (isSheet(key, from.DWGNO, from.SHEETNO) && values::same(key.DBSOURCE, from.DBSOURCE))
                key.DWGNO = newNumber;
        notes->execute("UPDATE " + notes.quoted() + " SET [Document] = ? WHERE [DocId] = ?",
                       {DocKeyList(keys).text(), id});
    }
}

}  // namespace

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
        QList<DocKey> members = membersOf(BorrowedTable("FOLDERTBL", "MAIN"), folder.DWGNO, folder.SHEETNO);
        for (DocKey& member : members) member = inCapitals(member);
        fillFolder(successor, project, folder, members);
    };
    return attempt("DupeFolder:", copy, ask::Icon::Exclamation);
}

int ArchiveTreeGroup(const QString& number, const QString& sheet) {
    const QStringList containers = containersOf(number, sheet, "MAIN");
    if (containers.isEmpty()) return 0;
    int present = 0;
    for (const QString& container : containers) present += !AddArchiveTreeGroup(number, sheet, container);
    const BorrowedTable groups("TREEGROUP", "MAIN");
    groups->execute("DELETE FROM " + groups.quoted() + ofSheet, {number, sheet});
    return present;
}

bool AddArchiveTreeGroup(const QString& number, const QString& sheet, const QString& container) {
    if (containersOf(number, sheet, "ARCH").contains(container, Qt::CaseInsensitive)) return false;
    const BorrowedTable groups("TREEGROUP", "ARCH");
    groups->execute("INSERT INTO " + groups.quoted() + " ([Dwgno],[Sheetno],[Container]) VALUES (?,?,?)",
                    {number, sheet, container});
    return true;
}

void linksFollowToArchive(const QString& number, const QString& sheet) {
    QList<TableQuestion> links;
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        for (const auto& [name, prefix] : {std::pair("FOLDERTBL", "C"), {"REFERENCE", "REF"}})
            links.append(
                {name,
                 source,
                 prefix,
                 QString("[%1DWGNO] = ? AND [%1SHEETNO] = ?").arg(prefix) + links::ofMain.arg(prefix),
                 {number, sheet}});
    const QList<bool> there = rowsAreThere(links);
    for (qsizetype at = 0; at < links.size(); ++at) {
        if (!there[at]) continue;
        const BorrowedTable table(links[at].table, links[at].alias);
        table->execute("UPDATE " + table.quoted() + " SET [" + links[at].columns +
                           "DBSOURCE] = 'ARCH' WHERE " + links[at].condition,
                       links[at].values);
    }
}

void archiveDistribution(const QString& number, const QString& sheet) {
    const QString columns = "[Dwgno],[Sheetno],[Name],[Date],[Comment],[Returned],[Actioned],[TransID]";
    const BorrowedTable from("DISTRIBUTION", "MAIN"), to("DISTRIBUTION", "ARCH");
    QList<database::Values> rows;
    {
        auto row = from->read("SELECT " + columns + " FROM " + from.quoted() + ofSheet, {number, sheet});
        while (row.next()) {
            database::Values values;
            for (int column = 0; column < row.columns(); ++column)
                values.append(row.null(column) ? QVariant() : row.value(column));
            rows.append(values);
        }
    }
    if (rows.isEmpty()) return;
    for (const database::Values& row : std::as_const(rows))
        to->execute("INSERT INTO " + to.quoted() + " (" + columns + ") VALUES (?,?,?,?,?,?,?,?)", row);
    from->execute("DELETE FROM " + from.quoted() + ofSheet, {number, sheet});
}

void CopyTreeGroups(const QString& number, const QString& newNumber, const QString& sheet) {
    for (const QString& container : containersOf(number, sheet, "MAIN"))
        AddTreeGroup(newNumber, sheet, container);
}

void renumberRelations(const QString& number, const QString& newNumber, const QString& sheet) {
    const auto follow = [&](const QString& alias, const QString& name, const QString& prefix = {}) {
        const BorrowedTable table(name, alias);
        QString statement = "UPDATE %1 SET [%2DWGNO] = ? WHERE [%2DWGNO] = ? AND [%2SHEETNO] = ?";
        if (!prefix.isEmpty()) statement += links::ofMain;
        table->execute(statement.arg(table.quoted(), prefix), {newNumber, number, sheet});
    };
    for (const char* table :
         {"SECURITYTBL", "HISTORY", "DEVHISTORY", "DISTRIBUTION", "TREEGROUP", "REFERENCE"})
        follow("MAIN", table);
    for (const char* table : {"PublishTag", "PublishRequest"})
        if (DoesTableExist("MAIN", table)) follow("MAIN", table);
    follow("MAIN", "FOLDERTBL", "F");
    for (const char* source : {"MAIN", "ARCH", "SCAN"}) {
        follow(source, "FOLDERTBL", "C");
        follow(source, "REFERENCE", "REF");
    }
    renumberInNotes({number, sheet, "MAIN"}, newNumber);
    if (glb_ServerSettings.PartsEnabled && !CopyPartsListToNewRev(number, newNumber, sheet))
        throw Failure("The parts list could not be copied");
}
