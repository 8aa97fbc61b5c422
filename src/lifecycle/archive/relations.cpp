#include "lifecycle/archive/relations.h"

#include "config/state.h"
#include "docfiles/backups.h"
#include "foundation/attempt_rest.h"
#include "foundation/db_access.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "lifecycle/gates.h"
#include "parts/lists.h"
#include "platform/database/record_set.h"
#include "platform/values/failure.h"
#include "register/distribution.h"
#include "register/doc_key_list.h"
#include "register/links.h"
#include "register/read.h"
#include "register/trustees.h"

namespace {

constexpr const char* ofFolder = "[FDWGNO] = ? AND [FSHEETNO] = ?";
constexpr const char* ofSheet = " WHERE [DWGNO] = ? AND [SHEETNO] = ?";

bool isSheet(const DocKey& key, const QString& number, const QString& sheet) {
    return matchKey(key.DWGNO, key.SHEETNO) == matchKey(number, sheet);
}

QStringList containersOf(const QString& number, const QString& sheet, const QString& source) {
    const BorrowedTable groups("TREEGROUP", source);
    QStringList containers;
    auto row = groups->read("SELECT [Container] FROM " + groups.quoted() + ofSheet, {number, sheet});
    while (row.next()) containers.append(row.text(0).trimmed());
    return containers;
}

void linksFollow(const BorrowedTable& table, const QString& prefix, const DocKey& from, const DocKey& to,
                 const QString& further = {}) {
    const QString leadsThere =
        from.DBSOURCE == u"MAIN" ? links::ofMain : " AND [%2DBSOURCE] = '" + from.DBSOURCE + '\'';
    table->execute(("UPDATE %1 SET [%2DWGNO] = ?, [%2DBSOURCE] = ? WHERE [%2DWGNO] = ? AND [%2SHEETNO] = ?" +
                    leadsThere + further)
                       .arg(table.quoted(), prefix),
                   {to.DWGNO, to.DBSOURCE, from.DWGNO, from.SHEETNO});
}

/// What may be published, what the submission server has still to do and in place of what, what is on the web
/// site, and what was taken off. All but the first come with the first request.
QStringList publishingTables() {
    QStringList tables = {"PublishTag", "PublishRequest", "PublishInstead", "PublishOn", "PublishOff"};
    tables.removeIf([](const QString& name) { return !DoesTableExist("MAIN", name); });
    return tables;
}

/// An open change request must hold the document under its new name, too, and whoever was sent a message
/// opens it from there.
void listsFollow(const QString& table, const QString& id, const QString& list, const DocKey& from,
                 const DocKey& to) {
    const BorrowedTable lists(table, "MAIN");
    QList<std::pair<QString, QList<DocKey>>> naming;
    {
        auto row = lists->read(
            "SELECT [" + id + "],[" + list + "] FROM " + lists.quoted() + " WHERE [" + list + "] LIKE ?",
            {DocKeyList::likePattern(from.DWGNO, from.SHEETNO)});
        while (row.next())
            if (const DocKeyList keys = ParseDocList(row.text(1)); keys.contains(from))
                naming.append({row.text(0), keys.keys()});
    }
    for (auto& [one, keys] : naming) {
        for (DocKey& key : keys)
            if (isSheet(key, from.DWGNO, from.SHEETNO) && values::same(key.DBSOURCE, from.DBSOURCE)) key = to;
        lists->execute("UPDATE " + lists.quoted() + " SET [" + list + "] = ? WHERE [" + id + "] = ?",
                       {DocKeyList(keys).text(), one});
    }
}

}  // namespace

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

void linksFollow(const DocKey& from, const DocKey& to) {
    for (const char* source : {"MAIN", "ARCH", "SCAN"}) {
        linksFollow(BorrowedTable("FOLDERTBL", source), "C", from, to);
        linksFollow(BorrowedTable("REFERENCE", source), "REF", from, to);
    }
    // What is to be taken off the web site has the number of before there.
    const bool isOfNumber = !values::same(from.DWGNO, to.DWGNO);
    for (const QString& name : publishingTables())
        linksFollow(BorrowedTable(name, "MAIN"), {}, from, to,
                    isOfNumber && name == u"PublishRequest" ? " AND [UNPUB] = 0" : "");
}

void linksFollowToArchive(const QString& number, const QString& sheet) {
    QList<TableQuestion> links;
    const auto add = [&](const QString& name, const QString& source, const QString& prefix) {
        links.append({name,
                      source,
                      prefix,
                      QString("[%1DWGNO] = ? AND [%1SHEETNO] = ?").arg(prefix) + links::ofMain.arg(prefix),
                      {number, sheet}});
    };
    for (const char* source : {"MAIN", "ARCH", "SCAN"}) {
        add("FOLDERTBL", source, "C");
        add("REFERENCE", source, "REF");
    }
    for (const QString& name : publishingTables()) add(name, "MAIN", {});
    const QList<bool> there = rowsAreThere(links);
    for (qsizetype at = 0; at < links.size(); ++at) {
        if (!there[at]) continue;
        const BorrowedTable table(links[at].table, links[at].alias);
        table->execute("UPDATE " + table.quoted() + " SET [" + links[at].columns +
                           "DBSOURCE] = 'ARCH' WHERE " + links[at].condition,
                       links[at].values);
    }
}

void rowsFollow(const QString& name, const QString& prefix, const DocKey& from, const DocKey& to) {
    const BorrowedTable here(name, from.DBSOURCE);
    const QString ofDocument = QString("[%1DWGNO] = ? AND [%1SHEETNO] = ?").arg(prefix);
    if (from.DBSOURCE == to.DBSOURCE) {
        here->execute("UPDATE " + here.quoted() + " SET [" + prefix + "DWGNO] = ? WHERE " + ofDocument,
                      {to.DWGNO, from.DWGNO, from.SHEETNO});
        return;
    }
    database::RecordSet rows(*here, here.name(), ofDocument, {from.DWGNO, from.SHEETNO});
    if (rows.count() == 0) return;
    const BorrowedTable there(name, to.DBSOURCE);
    database::RecordSet moved(*there, there.name(), "1 = 0");
    const QString lies = prefix + "DBSOURCE";  // older tables lack it
    for (int row = 0; row < rows.count(); ++row) {
        rows.go(row);
        moved.add();
        for (const database::Column& column : rows.columns())
            if (!values::same(column.name, u"ID") && !values::same(column.name, lies))
                moved.set(column.name, rows.value(column.name));
        moved.set(prefix + "DWGNO", to.DWGNO);
        if (moved.has(lies)) moved.set(lies, to.DBSOURCE);
        moved.update();
    }
    here->execute("DELETE FROM " + here.quoted() + " WHERE " + ofDocument, {from.DWGNO, from.SHEETNO});
}

void folderFollows(const DocKey& folder, const QString& project) {
    const BorrowedTable folders("FOLDERTBL", registerKey(folder.DBSOURCE));
    folders->execute(
        "UPDATE " + folders.quoted() + " SET [FPROJECT] = ? WHERE " + ofFolder + " AND [FPROJECT] <> ''",
        {project, folder.DWGNO, folder.SHEETNO});
}

void CopyTreeGroups(const DocKey& document, const DocKey& successor) {
    for (const QString& container :
         containersOf(document.DWGNO, document.SHEETNO, registerKey(document.DBSOURCE)))
        AddTreeGroup(successor.DWGNO, successor.SHEETNO, container);
}

bool sharesNumber(const DocKey& document) {
    const QStringList others =
        registerKey(document.DBSOURCE) == u"SCAN" ? QStringList{"MAIN", "ARCH"} : QStringList("SCAN");
    return std::ranges::any_of(others, [&](const QString& source) {
        return findDocument(document.DWGNO, document.SHEETNO, source).has_value();
    });
}

void relationsFollow(const DocKey& before, const DocKey& now) {
    const DocKey from{before.DWGNO, before.SHEETNO, registerKey(before.DBSOURCE)},
        to{now.DWGNO, now.SHEETNO, registerKey(now.DBSOURCE)};
    const bool renumbered = !values::same(from.DWGNO, to.DWGNO);
    for (const char* table : {"HISTORY", "DEVHISTORY", "DISTRIBUTION", "TREEGROUP", "REFERENCE"})
        rowsFollow(table, {}, from, to);
    rowsFollow("FOLDERTBL", "F", from, to);
    linksFollow(from, to);
    listsFollow("WORKFLOWDOCS", "DocId", "Document", from, to);
    listsFollow("MAILTBL", "ID", "Attachment", from, to);
    if (!renumbered) return;
    // The main database keeps these of all registers.
    const auto follow = [&](const char* table) {
        rowsFollow(table, {}, {from.DWGNO, from.SHEETNO, "MAIN"}, {to.DWGNO, to.SHEETNO, "MAIN"});
    };
    if (sharesNumber(from))
        takeOverTrustees(from, to);
    else
        follow("SECURITYTBL");
    if (from.DBSOURCE != u"SCAN") follow("INTRANSENTRIES");  // no delivery brings scans
    if (glb_ServerSettings.PartsEnabled && !CopyPartsListToNewRev(from, to))
        throw Failure("The parts list could not be copied");
}

void transmittalsFollow(const DocRecord& before, const DocRecord& now) {
    const DocKey from = GetDocKey(before), to = GetDocKey(now);
    const QString source = registerKey(from.DBSOURCE),
                  leadsThere = source == u"MAIN" ? links::ofMain.arg(QString())
                                                 : " AND [DBSOURCE] = '" + source + '\'',
                  waiting = " WHERE [DWGNO] = ? AND [SHEETNO] = ? AND [COMMITED] = 0" + leadsThere;
    const BorrowedTable entries("TRANSENTRIES", "MAIN");
    // Whoever was sending it may not have come to enter that.
    QSet<QString> sentUnder;
    for (const DistributionItem& item : LoadDistributionList(to))
        if (item.Actioned && !item.TransID.isEmpty()) sentUnder += item.TransID;
    if (!sentUnder.isEmpty())
        entries->execute("UPDATE " + entries.quoted() + " SET [COMMITED] = ?" + waiting +
                             " AND [TRANSID] IN (" + QStringList(sentUnder.size(), "?").join(',') + ')',
                         database::Values{true, from.DWGNO, from.SHEETNO} +
                             database::Values(sentUnder.begin(), sentUnder.end()));
    entries->execute(
        "UPDATE " + entries.quoted() + " SET [DWGNO] = ?, [DBSOURCE] = ?, [REV] = ?" + waiting,
        {to.DWGNO, registerKey(to.DBSOURCE), fnSafeTrim(now.REVDESCRIPTION), from.DWGNO, from.SHEETNO});
}

void leaveOldNumber(const DocKey& before, const DocKey& now) {
    requestsFollow(before, now);
    attemptRest("The parts list or the backups of " + now.DWGNO + " are still kept as those of " +
                    before.DWGNO + "\r\n",
                [&] {
                    if (sharesNumber(before)) return;
                    if (glb_ServerSettings.PartsEnabled) (void)DeletePartsList(before.DWGNO, before.SHEETNO);
                    renumberDocBackups(before.DWGNO, before.SHEETNO, now.DWGNO);
                });
}
