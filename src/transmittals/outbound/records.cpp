#include "transmittals/outbound/records.h"

#include <algorithm>

#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "foundation/text.h"
#include "platform/database/record_set.h"
#include "transmittals/send/recipients.h"

namespace {

/// What an entry holds beside its key.
const QStringList entryColumns = {"dbSource", "Rev",      "title",      "Comment",    "Copies",
                                  "Doctype",  "Commited", "SendMethod", "SendFormat", "Compression"};

Failure sentMeanwhile(const QString& what) {
    return Failure(what + " has been sent by somebody else meanwhile, and can't be changed any more");
}

const TransEntry* entryOf(const QList<TransEntry>& entries, qint64 id) {
    const auto found = std::ranges::find(entries, id, &TransEntry::ID);
    return id == 0 || found == entries.end() ? nullptr : &*found;
}

/// Puts the changes into the entry as it is stored now.
TransEntry merged(const TransEntry& read, const TransEntry& wanted, TransEntry now) {
    const auto take = [&](auto member) {
        if (wanted.*member == read.*member) return;
        const QString name = now.document.DWGNO + " Sht. " + now.document.SHEETNO;
        if (now.Commited && !read.Commited) throw sentMeanwhile(name);
        if (now.*member != read.*member && now.*member != wanted.*member)
            throw Failure("Somebody else has changed " + name +
                          " in this transmittal at the same time. Nothing was saved. Please save again");
        now.*member = wanted.*member;
    };
    take(&TransEntry::Copies);
    for (const auto member :
         {&TransEntry::Rev, &TransEntry::title, &TransEntry::Doctype, &TransEntry::Comment,
          &TransEntry::SendFormat, &TransEntry::SendMethod, &TransEntry::Compression})
        take(member);
    if (wanted.Commited != read.Commited) now.Commited = wanted.Commited;
    return now;
}

/// All documents of a transmittal mostly go out together.
void markSent(const QVariantList& entries) {
    if (entries.isEmpty()) return;
    const BorrowedTable table("TRANSENTRIES", "CRVDB");
    table->execute("UPDATE " + table.quoted() + " SET [Commited] = ? WHERE [ID] IN (" +
                       QStringList(entries.size(), "?").join(',') + ")",
                   QVariantList{true} + entries);
}

void storeEntries(const QString& id, const QList<TransEntry>& entries, const QList<TransEntry>& read) {
    // One that is as it was read may have been changed or removed by somebody else.
    const auto isAsRead = [&](const TransEntry& entry) {
        const TransEntry* before = entryOf(read, entry.ID);
        return before && *before == entry;
    };
    if (std::ranges::all_of(entries, isAsRead)) return;
    const QList<TransEntry> stored = LoadTransEntries(id);
    QList<TransEntry> changed;
    QVariantList sent;
    for (const TransEntry& entry : entries) {
        if (isAsRead(entry)) continue;
        const TransEntry *before = entryOf(read, entry.ID), *now = entryOf(stored, entry.ID);
        changed.append(before && now ? merged(*before, entry, *now) : entry);
        if (!now || now->Commited) continue;
        TransEntry ifSent = *now;
        ifSent.Commited = true;
        if (changed.last() == ifSent) sent.append(changed.takeLast().ID);
    }
    markSent(sent);
    if (!changed.isEmpty()) SaveTransEntries(id, changed);
}

}  // namespace

bool sameSheet(const DocKey& one, const DocKey& other) {
    return values::same(one.DWGNO, other.DWGNO) && values::same(one.SHEETNO, other.SHEETNO);
}

std::optional<TransHeader> readTransHeader(const QString& id) {
    const BorrowedTable headers("TRANSTBL", "CRVDB");
    auto row = headers->read("SELECT * FROM " + headers.quoted() + " WHERE [Transid] = ?", {id});
    if (!row.next()) return std::nullopt;
    return TransHeader{row.text(u"Transid").trimmed(),
                       row.text(u"Company"),
                       row.text(u"FAO"),
                       row.date(u"Date"),
                       row.text(u"By"),
                       row.text(u"Comments1"),
                       row.text(u"Comments2"),
                       row.boolean(u"Commited")};
}

QList<TransEntry> LoadTransEntries(const QString& id) {
    const BorrowedTable table("TRANSENTRIES", "CRVDB");
    auto row = table->read(
        "SELECT * FROM " + table.quoted() + " WHERE [Transid] = ? ORDER BY [Dwgno],[Sheetno]", {id});
    const auto text = [&](QStringView column) { return row.text(column).trimmed(); };
    QList<TransEntry> entries;
    while (row.next()) {
        const QString source = text(u"dbSource");
        entries.append({.ID = row.integer(u"ID"),
                        .document = {text(u"Dwgno"), text(u"Sheetno"), source.isEmpty() ? "MAIN" : source},
                        .Rev = text(u"Rev"),
                        .title = text(u"title"),
                        .Doctype = row.null(u"Doctype") ? "n/a" : text(u"Doctype"),
                        .Comment = text(u"Comment"),
                        .Copies = qint16(row.integer(u"Copies")),
                        .Commited = row.boolean(u"Commited"),
                        .SendFormat = text(u"SendFormat"),
                        .SendMethod = text(u"SendMethod"),
                        .Compression = text(u"Compression")});
    }
    return entries;
}

std::optional<TransHeader> unsentTransmittalOf(const DocKey& document, const QStringList& recipients) {
    const BorrowedTable entries("TRANSENTRIES", "CRVDB");
    QStringList ids;
    auto row = entries->read("SELECT [Transid] FROM " + entries.quoted() +
                                 " WHERE [Dwgno] = ? AND [Sheetno] = ? AND [Commited] = 0 ORDER BY [ID] DESC",
                             {document.DWGNO, document.SHEETNO});
    while (row.next()) ids += row.text(0).trimmed();
    for (const QString& id : std::as_const(ids)) {
        const auto header = readTransHeader(id);
        const bool isForThem = header && !header->Commited &&
                               std::ranges::any_of(splitRecipients(header->FAO), [&](const QString& name) {
                                   return recipients.contains(name, Qt::CaseInsensitive);
                               });
        // Whoever is added to it would get all that it brings.
        if (isForThem && LoadTransEntries(id).size() == 1) return header;
    }
    return std::nullopt;
}

void insertInOrder(QList<TransEntry>& entries, const TransEntry& entry) {
    const auto later = std::ranges::find_if(entries, [&](const TransEntry& other) {
        const int order = entry.document.DWGNO.compare(other.document.DWGNO, Qt::CaseInsensitive);
        return (order ? order : entry.document.SHEETNO.compare(other.document.SHEETNO, Qt::CaseInsensitive)) <
               0;
    });
    entries.insert(later, entry);
}

void SaveTransEntries(const QString& id, QList<TransEntry>& entries) {
    if (id.isEmpty()) throw Failure("The transmittal has no id", failures::invalidArgument);
    const BorrowedTable table("TRANSENTRIES", "CRVDB");
    database::RecordSet rows(*table, table.name(), "[Transid] = ?", {id});
    QHash<QString, int> places;
    for (int row = rows.count() - 1; row >= 0; --row) {
        rows.go(row);
        places.insert(matchKey(rows.text(u"Dwgno"), rows.text(u"Sheetno")), row);
    }
    QMap<QString, database::Values> added;
    for (const TransEntry& entry : std::as_const(entries)) {
        const QString number = entry.document.DWGNO.trimmed(), sheet = entry.document.SHEETNO.trimmed();
        if (number == u"....") continue;
        const database::Values values = {entry.document.DBSOURCE.trimmed(),
                                         fnSafeTrim(entry.Rev),
                                         entry.title.trimmed(),
                                         entry.Comment.trimmed(),
                                         int(entry.Copies),
                                         entry.Doctype,
                                         entry.Commited,
                                         entry.SendMethod,
                                         entry.SendFormat,
                                         entry.Compression};
        const int row = places.value(matchKey(number, sheet), -1);
        if (row < 0) {
            added[matchKey(number, sheet)] = database::Values{id, number, sheet} + values;
            continue;
        }
        rows.go(row);
        for (qsizetype at = 0; at < values.size(); ++at) rows.set(entryColumns[at], values[at]);
        rows.update();
    }
    addRows(table, "[Transid],[Dwgno],[Sheetno],[" + entryColumns.join("],[") + ']', added.values());

    QHash<QString, qint64> ids;
    auto row =
        table->read("SELECT [ID],[Dwgno],[Sheetno] FROM " + table.quoted() + " WHERE [Transid] = ?", {id});
    while (row.next()) ids.insert(matchKey(row.text(1), row.text(2)), row.integer(0));
    for (TransEntry& entry : entries)
        entry.ID = ids.value(matchKey(entry.document.DWGNO, entry.document.SHEETNO));
}

void DeleteTransEntry(const TransEntry& read) {
    const BorrowedTable table("TRANSENTRIES", "CRVDB");
    const QString row = " FROM " + table.quoted() + " WHERE [ID] = ?";
    if (table->execute("DELETE" + row + (read.Commited ? "" : " AND [Commited] = 0"), {read.ID}) == 0 &&
        table->value("SELECT COUNT(*)" + row, {read.ID}).toInt() > 0)
        throw sentMeanwhile(read.document.DWGNO + " Sht. " + read.document.SHEETNO);
}

void requireUnsent(const std::optional<TransHeader>& now, const ReadTransmittal& read) {
    if (read.header && read.header->Commited) return;
    if (now && now->Commited) throw sentMeanwhile("Transmittal " + now->Transid);
}

ReadTransmittal storeTransmittal(TransHeader header, const QList<TransEntry>& entries,
                                 const ReadTransmittal& read) {
    // On a server a change to a table ends the transaction, so an older table is brought up to date first.
    fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true);
    const QString id = header.Transid;
    const BorrowedTable headers("TRANSTBL", "CRVDB");
    database::Transaction whole(*headers);
    // Whoever sends it or changes it meanwhile waits until this is stored.
    headers->execute("UPDATE " + headers.quoted() + " SET [Commited] = [Commited] WHERE [Transid] = ?", {id});
    const auto now = readTransHeader(id);
    requireUnsent(now, read);
    // What somebody else has deleted meanwhile is stored anew as a whole.
    const bool deleted = read.header && !now;
    storeEntries(id, entries, deleted ? QList<TransEntry>() : read.entries);
    if (now && read.header)
        for (const auto member : {&TransHeader::Company, &TransHeader::FAO, &TransHeader::By,
                                  &TransHeader::Comments1, &TransHeader::Comments2})
            if (header.*member == (*read.header).*member) header.*member = (*now).*member;
    QList<TransEntry> stored = LoadTransEntries(id);
    if (!stored.isEmpty()) header.Commited = std::ranges::all_of(stored, &TransEntry::Commited);
    SaveTransHeader(header);
    whole.commit();
    return {std::move(header), std::move(stored)};
}

bool deleteTransmittal(const QString& id) {
    const BorrowedTable headers("TRANSTBL", "CRVDB"), entries("TRANSENTRIES", "CRVDB");
    database::Transaction whole(*headers);
    qint64 removed = 0;
    for (const BorrowedTable* table : {&headers, &entries}) {
        const QString rows = " FROM " + table->quoted() + " WHERE [Transid] = ?";
        removed += (*table)->execute("DELETE" + rows + " AND [Commited] = 0", {id});
        if ((*table)->value("SELECT COUNT(*)" + rows, {id}).toInt() > 0) return false;
    }
    whole.commit();
    return removed > 0;
}
