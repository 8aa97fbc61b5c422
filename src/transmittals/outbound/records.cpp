#include "transmittals/outbound/records.h"

#include "foundation/db_access.h"
#include "foundation/schema_upkeep.h"
#include "platform/database/record_set.h"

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

void DeleteTransEntry(qint64 entryId) {
    const BorrowedTable table("TRANSENTRIES", "CRVDB");
    table->execute("DELETE FROM " + table.quoted() + " WHERE [ID] = ?", {entryId});
}

void storeTransmittal(TransHeader header, const QList<TransEntry>& entries) {
    // On a server a change to a table ends the transaction, so an older table is brought up to date first.
    fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true);
    const BorrowedTable headers("TRANSTBL", "CRVDB");
    database::Transaction whole(*headers);
    for (const TransEntry& entry : entries) SaveTransEntry(header.Transid, entry);
    SaveTransHeader(header);
    whole.commit();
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
