#include "register/distribution.h"

#include "foundation/db_access.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/database/record_set.h"
#include "platform/mail/message.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"

using database::RecordSet;

namespace {

bool reported(const std::function<void()>& work) {
    return attempt("An error occured updating the distribution\r\n", work, ask::Icon::Exclamation,
                   "Vellumark Error");
}

void requireName(const DistributionItem& item) {
    if (item.Name.trimmed() == allRecipients)
        throw Failure("The name \"" + allRecipients + "\" stands for every recipient and can't be added");
}

const QString allColumns =
    QStringLiteral("[Dwgno],[Sheetno],[Name],[Date],[Comment],[Returned],[Actioned],[TransID]");

database::Values valuesOf(const DocKey& document, const DistributionItem& item) {
    return {document.DWGNO.trimmed(),
            document.SHEETNO.trimmed(),
            item.Name.trimmed(),
            item.Date.trimmed(),
            item.Comment.trimmed(),
            item.Returned,
            item.Actioned,
            item.TransID};
}

/// Whoever has been sent documents no longer waits for them. What was noted for him stays.
void endWaiting(const BorrowedTable& table, const QList<database::Values>& sent, const DistributionItem& item,
                const QStringList& calledBesides) {
    QStringList names{item.Name.trimmed()};
    for (const QString& other : calledBesides)
        if (!other.trimmed().isEmpty()) names += other.trimmed();
    QStringList numbers;
    QSet<QString> documents;
    for (const database::Values& row : sent) {
        numbers += row[0].toString();
        documents += matchKey(row[0].toString(), row[1].toString());
    }
    QVariantList plain, noted;
    rowsOf(table, "[Dwgno],[Sheetno],[Name],[Comment],[Actioned],[ID]", "Dwgno", numbers,
           [&](const database::Reader& row) {
               const QString listed = mail::addressesIn(row.text(2).trimmed()).join(';');
               if (!row.boolean(4) && names.contains(listed, Qt::CaseInsensitive) &&
                   documents.contains(matchKey(row.text(0), row.text(1))))
                   (row.text(3).trimmed().isEmpty() ? plain : noted).append(row.integer(5));
           });
    const auto change = [&](const QString& statement, const QVariantList& ids, const QVariantList& values) {
        if (!ids.isEmpty())
            table->execute(statement + " WHERE [Actioned] = 0 AND [ID] IN (" +
                               QStringList(ids.size(), "?").join(',') + ')',
                           values + ids);
    };
    change("DELETE FROM " + table.quoted(), plain, {});
    change("UPDATE " + table.quoted() + " SET [Actioned] = -1, [Date] = ?", noted, {item.Date.trimmed()});
}

/// Whoever was sent a document while its next revision was issued isn't among the recipients that were taken
/// over from it.
void waitForReplacement(const DocKey& document, const DistributionItem& item,
                        const QStringList& calledBesides) {
    const std::optional<DocKey> next = replacementsOf({document}).first();
    if (!next) return;
    const BorrowedTable table("DISTRIBUTION", next->DBSOURCE);
    const auto isHim = [&](const DistributionItem& one) {
        return values::same(one.Name, item.Name.trimmed()) ||
               calledBesides.contains(one.Name, Qt::CaseInsensitive);
    };
    if (std::ranges::none_of(LoadDistributionList(table, *next), isHim))
        addRows(table, allColumns, {valuesOf(*next, {item.Name, item.Date})});
}

/// A document may have been archived since it was read, such as by the issue of its next revision, and its
/// list with it. What is gone has none, which the next document of its number would take for its own.
void followDocuments(const QList<DocKey>& documents, const DistributionItem& item,
                     const QStringList& calledBesides, const QList<DocKey>& drafts) {
    const QList<std::optional<DocRecord>> found = findDocuments(documents);
    for (qsizetype at = 0; at < documents.size(); ++at) {
        const DocKey& key = documents[at];
        const bool wasIssued = found[at] && isIssued(*found[at]) && drafts.contains(key);
        if (found[at] && !wasIssued) continue;
        const BorrowedTable here("DISTRIBUTION", key.DBSOURCE);
        if (wasIssued) {
            addRows(here, allColumns, {valuesOf(key, {item.Name, item.Date})});
            continue;
        }
        const auto left =
            here->execute("DELETE FROM " + here.quoted() +
                              " WHERE [DWGNO] = ? AND [SHEETNO] = ? AND [NAME] = ? AND [TRANSID] = ?",
                          {key.DWGNO.trimmed(), key.SHEETNO.trimmed(), item.Name.trimmed(), item.TransID});
        const QString source = FindDocRegister(key.DWGNO, key.SHEETNO);
        if (source.isEmpty()) continue;
        const BorrowedTable there("DISTRIBUTION", source);
        const QList<database::Values> sent{valuesOf(key, item)};
        if (left > 0) addRows(there, allColumns, sent);  // otherwise it has gone along with the list
        endWaiting(there, sent, item, calledBesides);
        waitForReplacement(key, item, calledBesides);
    }
}

}  // namespace

QList<DistributionItem> LoadDistributionList(const DocKey& document) {
    return LoadDistributionList(BorrowedTable("DISTRIBUTION", document.DBSOURCE), document);
}

QList<DistributionItem> LoadDistributionList(const BorrowedTable& table, const DocKey& document) {
    auto row = table->read("SELECT [NAME],[DATE],[COMMENT],[RETURNED],[ACTIONED],[TRANSID],[ID] FROM " +
                               table.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ? ORDER BY [NAME],[ID]",
                           {document.DWGNO, document.SHEETNO});
    QList<DistributionItem> entries;
    while (row.next())
        entries.append({row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed(), row.boolean(3),
                        row.boolean(4), row.text(5).trimmed(), qint32(row.integer(6))});
    return entries;
}

QList<DistributionItem> recipientsOf(const DocKey& document) {
    QList<DistributionItem> entries = LoadDistributionList(document);
    if (registerKey(document.DBSOURCE) == u"ARCH")
        entries += LoadDistributionList({document.DWGNO, document.SHEETNO, "MAIN"});
    return entries;
}

bool AddDistributionItem(const DocKey& document, const DistributionItem& item) {
    if (item.ID < 0) return AddDistributionItems({document}, item);
    return reported([&] {
        requireName(item);
        const BorrowedTable distribution("DISTRIBUTION", document.DBSOURCE);
        RecordSet rows(*distribution, distribution.name(),
                       "[DWGNO] = ? AND [SHEETNO] = ? AND [Name] = ? AND [ID] = ?",
                       {document.DWGNO, document.SHEETNO, item.Name, item.ID});
        if (rows.count() == 0) rows.add();
        rows.set({{u"Dwgno", document.DWGNO.trimmed()},
                  {u"Sheetno", document.SHEETNO.trimmed()},
                  {u"Name", item.Name.trimmed()},
                  {u"Date", item.Date.trimmed()},
                  {u"Comment", item.Comment.trimmed()},
                  {u"Returned", item.Returned},
                  {u"Actioned", item.Actioned},
                  {u"TransID", item.TransID}});
        rows.update();
    });
}

bool AddDistributionItems(const QList<DocKey>& documents, const DistributionItem& item,
                          const QStringList& calledBesides, const QList<DocKey>& drafts) {
    return reported([&] {
        requireName(item);
        QMap<QString, QList<database::Values>> rows;  // by register
        for (const DocKey& document : documents) rows[document.DBSOURCE].append(valuesOf(document, item));
        for (const auto& [source, some] : rows.asKeyValueRange()) {
            const BorrowedTable table("DISTRIBUTION", source);
            addRows(table, allColumns, some);
            if (item.Actioned) endWaiting(table, some, item, calledBesides);
        }
        if (item.Actioned) followDocuments(documents, item, calledBesides, drafts);
    });
}

bool addFromElsewhere(const DocKey& document, const QList<DistributionItem>& list) {
    if (list.isEmpty()) return true;
    return reported([&] {
        const auto waitsIn = [](const QList<DistributionItem>& items, const QString& name) {
            return std::ranges::any_of(items, [&](const DistributionItem& one) {
                return !one.Actioned && values::same(one.Name, name);
            });
        };
        const QList<DistributionItem> here = LoadDistributionList(document);
        const BorrowedTable table("DISTRIBUTION", document.DBSOURCE);
        for (DistributionItem item : list) {
            if (!item.Actioned && waitsIn(here, item.Name)) continue;
            item.TransID.clear();  // here it is the number of another transmittal
            const QList<database::Values> row{valuesOf(document, item)};
            addRows(table, allColumns, row);
            // Whoever was sent it and waits all the same has had a draft.
            if (item.Actioned && !waitsIn(list, item.Name)) endWaiting(table, row, item, {});
        }
    });
}

void DeleteDistributionItem(const DocKey& document, const QString& name) {
    const BorrowedTable distribution("DISTRIBUTION", document.DBSOURCE);
    QString condition = " WHERE [DWGNO] = ? AND [SHEETNO] = ?";
    QVariantList values = {document.DWGNO, document.SHEETNO};
    if (name != allRecipients) {
        condition += " AND [Name] = ?";
        values.append(name);
    }
    distribution->execute("DELETE FROM " + distribution.quoted() + condition, values);
}

bool HasRecipients(const QString& before, const DocKey& issued) {
    return rowsAreThere({{"DISTRIBUTION",
                          issued.DBSOURCE,
                          {},
                          "([DWGNO] = ? OR ([DWGNO] = ? AND [ACTIONED] <> 0)) AND [SHEETNO] = ?",
                          {before, issued.DWGNO, issued.SHEETNO}}})
        .first();
}

bool DistDupe(const DocKey& document, const DocKey& successor) {
    return attempt("DistDupe:\r\n", [&] {
        const DocKey next{successor.DWGNO, successor.SHEETNO, "MAIN"};
        const QString today = values::format(clocks::now(), u"dd/mm/yyyy");
        const QList<DistributionItem> own = LoadDistributionList(next);
        QList<DistributionItem> waiting = own;
        waiting.removeIf([](const DistributionItem& item) { return item.Actioned; });
        QList<database::Values> added;
        // Whoever has several rows waits once, unless they say different things.
        const auto add = [&](const QString& name, const QString& comment) {
            for (const DistributionItem& one : std::as_const(waiting))
                if (values::same(one.Name, name) && (comment.isEmpty() || one.Comment == comment)) return;
            waiting.append({name, today, comment});
            added.append(valuesOf(next, waiting.last()));
        };
        const QList<DistributionItem> old = recipientsOf(document);
        // What was said of a copy that has gone out isn't said of the next one.
        for (const DistributionItem& item : old)
            if (!item.Actioned) add(item.Name, item.Comment);
        for (const DistributionItem& item : old + own)
            if (item.Actioned) add(item.Name, {});
        addRows(BorrowedTable("DISTRIBUTION", "MAIN"), allColumns, added);
    });
}

void handBackRecipients(const DocKey& deleted, const DocKey& before) {
    QList<DistributionItem> listed = recipientsOf(before);
    QList<database::Values> added;
    for (const DistributionItem& item : LoadDistributionList(deleted)) {
        // Who has got the deleted one would take it for the later. He gets the one that counts again.
        const auto isSettled = [&](const DistributionItem& other) {
            return values::same(other.Name, item.Name) && !(item.Actioned && other.Actioned);
        };
        if (std::ranges::any_of(listed, isSettled)) continue;
        // What was said of a copy that has gone out isn't said of the next one.
        listed.append({item.Name, values::format(clocks::now(), u"dd/mm/yyyy"),
                       item.Actioned ? QString() : item.Comment});
        added.append(valuesOf(before, listed.last()));
    }
    addRows(BorrowedTable("DISTRIBUTION", before.DBSOURCE), allColumns, added);
}

void AddTreeGroup(const QString& number, const QString& sheet, const QString& container) {
    const BorrowedTable groups("TREEGROUP", "CRVDB");
    RecordSet rows(*groups, groups.name(), "[DWGNO] = ? AND [SHEETNO] = ? AND [CONTAINER] = ?",
                   {number, sheet, container});
    if (rows.count() > 0) return;
    rows.add();
    rows.set({{u"Dwgno", number}, {u"Sheetno", sheet}, {u"Container", container}});
    rows.update();
}

void SaveTransHeader(TransHeader& header) {
    if (!header.Date.isValid() || header.Date.date().year() == 1899) header.Date = clocks::now();
    if (header.By.isEmpty()) header.By = glb_strUserName;
    // Whoever compares it later with what is stored must find it the same.
    for (const auto text : {&TransHeader::Company, &TransHeader::FAO, &TransHeader::By,
                            &TransHeader::Comments1, &TransHeader::Comments2})
        header.*text = (header.*text).trimmed();
    fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true);

    const BorrowedTable transmittals("TRANSTBL", "CRVDB");
    RecordSet rows(*transmittals, transmittals.name(), "[TRANSID] = ?", {header.Transid});
    if (rows.count() == 0) {
        rows.add();
        rows.set(u"Transid", header.Transid.trimmed());
    }
    rows.set({{u"Company", header.Company},
              {u"FAO", header.FAO},
              {u"By", header.By},
              {u"Comments1", header.Comments1},
              {u"Comments2", header.Comments2},
              {u"Date", header.Date},
              {u"Commited", header.Commited}});
    rows.update();
}
