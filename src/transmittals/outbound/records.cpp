#include "transmittals/outbound/records.h"

#include <algorithm>

#include "foundation/db_access.h"
#include "foundation/schema_upkeep.h"
#include "platform/database/record_set.h"

namespace {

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
        if (now.Commited && !read.Commited)
            throw sentMeanwhile(now.document.DWGNO + " Sht. " + now.document.SHEETNO);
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

void storeEntries(const QString& id, const QList<TransEntry>& entries, const QList<TransEntry>& read) {
    const QList<TransEntry> stored = LoadTransEntries(id);
    for (const TransEntry& entry : entries) {
        const TransEntry* before = entryOf(read, entry.ID);
        if (before && *before == entry) continue;  // somebody else may have changed or removed it
        const TransEntry* now = entryOf(stored, entry.ID);
        SaveTransEntry(id, before && now ? merged(*before, entry, *now) : entry);
    }
}

}  // namespace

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

qint64 SaveTransEntry(const QString& id, const TransEntry& entry) {
    const QString number = entry.document.DWGNO.trimmed(), sheet = entry.document.SHEETNO.trimmed();
    if (number == u"....") return 0;
    if (id.isEmpty()) throw Failure("The transmittal has no id", failures::invalidArgument);

    const BorrowedTable table("TRANSENTRIES", "CRVDB");
    const QString key = "[Transid] = ? AND [Dwgno] = ? AND [Sheetno] = ?";
    database::RecordSet rows(*table, table.name(), key, {id, number, sheet});
    if (rows.count() == 0) {
        rows.add();
        rows.set({{u"Transid", id}, {u"Dwgno", number}, {u"Sheetno", sheet}});
    }
    rows.set({{u"dbSource", entry.document.DBSOURCE.trimmed()},
              {u"Rev", fnSafeTrim(entry.Rev)},
              {u"title", entry.title.trimmed()},
              {u"Comment", entry.Comment.trimmed()},
              {u"Copies", int(entry.Copies)},
              {u"Doctype", entry.Doctype},
              {u"Commited", entry.Commited},
              {u"SendMethod", entry.SendMethod},
              {u"SendFormat", entry.SendFormat},
              {u"Compression", entry.Compression}});
    rows.update();
    return table->value("SELECT [ID] FROM " + table.quoted() + " WHERE " + key, {id, number, sheet})
        .toLongLong();
}

void DeleteTransEntry(const TransEntry& read) {
    const BorrowedTable table("TRANSENTRIES", "CRVDB");
    const QString row = " FROM " + table.quoted() + " WHERE [ID] = ?";
    if (table->execute("DELETE" + row + (read.Commited ? "" : " AND [Commited] = 0"), {read.ID}) == 0 &&
        table->value("SELECT COUNT(*)" + row, {read.ID}).toInt() > 0)
        throw sentMeanwhile(read.document.DWGNO + " Sht. " + read.document.SHEETNO);
}

void requireUnsent(const QString& id, const ReadTransmittal& read) {
    if (read.header && read.header->Commited) return;
    const BorrowedTable headers("TRANSTBL", "CRVDB");
    const QString sent =
        "SELECT COUNT(*) FROM " + headers.quoted() + " WHERE [Transid] = ? AND [Commited] <> 0";
    if (headers->value(sent, {id}).toInt() > 0) throw sentMeanwhile("Transmittal " + id);
}

TransHeader storeTransmittal(TransHeader header, const QList<TransEntry>& entries,
                             const ReadTransmittal& read) {
    // On a server a change to a table ends the transaction, so an older table is brought up to date first.
    fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true);
    const QString id = header.Transid;
    const BorrowedTable headers("TRANSTBL", "CRVDB");
    database::Transaction whole(*headers);
    // Whoever sends it or changes it meanwhile waits until this is stored.
    headers->execute("UPDATE " + headers.quoted() + " SET [Commited] = [Commited] WHERE [Transid] = ?", {id});
    requireUnsent(id, read);
    const auto now = readTransHeader(id);
    // What somebody else has deleted meanwhile is stored anew as a whole.
    const bool deleted = read.header && !now;
    storeEntries(id, entries, deleted ? QList<TransEntry>() : read.entries);
    if (now && read.header)
        for (const auto member : {&TransHeader::Company, &TransHeader::FAO, &TransHeader::By,
                                  &TransHeader::Comments1, &TransHeader::Comments2})
            if (header.*member == (*read.header).*member) header.*member = (*now).*member;
    const QList<TransEntry> stored = LoadTransEntries(id);
    header.Commited = !stored.isEmpty() && std::ranges::all_of(stored, &TransEntry::Commited);
    SaveTransHeader(header);
    whole.commit();
    return header;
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
