#include "transmittals/inbound/records.h"

#include "config/condition.h"
#include "foundation/db_access.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/database/record_set.h"
#include "platform/values/day_begin.h"
#include "platform/values/values.h"
#include "startup/result_security.h"

using database::RecordSet;

namespace {

QString cutToFit(const RecordSet& rows, QStringView name, const QString& text) {
    for (const database::Column& column : rows.columns())
        if (column.width > 0 && values::same(column.name, name)) return text.left(column.width);
    return text;
}

void requireId(const QString& id) {
    if (id.trimmed().isEmpty()) throw Failure("The inbound transmittal has no ID", failures::invalidArgument);
}

QList<InTransRecord> headersWhere(const Condition& wanted) {
    const BorrowedTable table("INTRANSTBL", "CRVDB");
    auto row = table->read(
        "SELECT * FROM " + table.quoted() + (wanted.isEmpty() ? "" : " WHERE " + wanted.text), wanted.values);
    const auto text = [&](QStringView column) { return row.text(column).trimmed(); };
    QList<InTransRecord> found;
    while (row.next())
        found.append({.TransID = text(u"TransID"),
                      .ExternalID = text(u"EXTERNALID"),
                      .From = text(u"From"),
                      .Comments = text(u"Comments"),
                      .Project = text(u"Project"),
                      .Date = row.date(u"Date"),
                      .Register = text(u"Register"),
                      .FileOptions = text(u"FileOptions"),
                      .ImportTo = text(u"ImportTo"),
                      .ImportedBy = text(u"ImportedBy"),
                      .Complete = row.boolean(u"Complete")});
    return found;
}

QList<InTransEntry> entriesWhere(const QString& column, const QString& value) {
    const BorrowedTable table("INTRANSENTRIES", "CRVDB");
    auto row = table->read("SELECT * FROM " + table.quoted() + " WHERE " +
                               database::Connection::quoted(column) + " = ? ORDER BY [ID]",
                           {value});
    const auto text = [&](QStringView name) { return row.text(name).trimmed(); };
    QList<InTransEntry> entries;
    while (row.next())
        entries.append({text(u"TransID"), text(u"Dwgno"), text(u"Sheetno"), text(u"Revd"), text(u"origfile"),
                        text(u"Doctype"), row.boolean(u"Actioned"), text(u"action"), row.date(u"received"),
                        row.integer(u"ID")});
    return entries;
}

}  // namespace

std::optional<InTransRecord> ReadTransmittalInRec(const QString& id) {
    const QList<InTransRecord> found = headersWhere(columnIs("TransID", id));
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

void SaveTranmittalInRec(InTransRecord& header) {
    requireId(header.TransID);
    const BorrowedTable table("INTRANSTBL", "CRVDB");
    RecordSet rows(*table, table.name(), "[TransID] = ?", {header.TransID});
    if (rows.count() == 0) {
        rows.add();
        rows.set(u"TransID", header.TransID);
    }
    header.From = cutToFit(rows, u"From", header.From);
    const auto filled = [](const QString& text) { return text.isEmpty() ? QString("N/A") : text; };
    rows.set({{u"Complete", header.Complete},
              {u"From", filled(header.From)},
              {u"ImportedBy", header.ImportedBy},
              {u"FileOptions", header.FileOptions},
              {u"Comments", filled(header.Comments)},
              {u"Date", header.Date.isValid() ? header.Date : values::unsetDate()},
              {u"Project", header.Project},
              {u"Register", header.Register},
              {u"ImportTo", header.ImportTo},
              {u"EXTERNALID", header.ExternalID}});
    rows.update();
}

void errAddTransInEntry(const InTransEntry& entry) {
    requireId(entry.TransID);
    const BorrowedTable table("INTRANSENTRIES", "CRVDB");
    RecordSet rows(*table, table.name(), "[TransID] = ? AND [Dwgno] = ? AND [Sheetno] = ? AND [Revd] = ?",
                   {entry.TransID, entry.Dwgno, entry.Sheetno, entry.Revd});
    if (rows.count() == 0) rows.add();
    rows.set({{u"TransID", entry.TransID},
              {u"Dwgno", entry.Dwgno},
              {u"Sheetno", entry.Sheetno},
              {u"Revd", entry.Revd},
              {u"origfile", cutToFit(rows, u"origfile", entry.origfile)},
              {u"Doctype", cutToFit(rows, u"Doctype", entry.Doctype)},
              {u"Actioned", entry.Actioned},
              {u"action", entry.action},
              {u"received", clocks::now()}});
    rows.update();
}

QList<InTransEntry> LoadTransInEntries(const QString& id) {
    return entriesWhere("TransID", id);
}

QList<InTransEntry> entriesToShow(const QString& id) {
    QList<InTransEntry> entries = LoadTransInEntries(id);
    for (const char* source : {"MAIN", "ARCH"}) {
        QList<DocKey> documents;
        for (const InTransEntry& entry : std::as_const(entries))
            documents.append({entry.Dwgno, entry.Sheetno, source});
        const QList<bool> known = mayKnowOf(documents);
        for (qsizetype at = 0; at < entries.size(); ++at)
            if (!known[at]) entries[at].origfile.clear();
    }
    return entries;
}

QList<InTransEntry> receiptsOf(const QString& fileName) {
    return entriesWhere("origfile", fileName);
}

QList<InTransRecord> DoTransInSearch(const InTransCriteria& criteria) {
    Condition wanted;
    for (const auto& [column, text] :
         {std::pair("TransID", criteria.TransID), std::pair("From", criteria.From),
          std::pair("EXTERNALID", criteria.ExternalID)})
        if (!text.trimmed().isEmpty()) wanted = wanted && columnFits(column, '*' + text.trimmed() + '*');

    if (criteria.first.isValid() || criteria.last.isValid()) {
        QDate first = criteria.first.isValid() ? criteria.first : QDate(1899, 1, 1);
        QDate last = criteria.last.isValid() ? criteria.last : clocks::now().date().addDays(5);
        if (last < first) {
            ask::message("The dates you entered are out of order so are being swapped",
                         ask::Icon::Exclamation);
            std::swap(first, last);
        }
        wanted = wanted && columnWithin("Date", first, last);
    }
    return headersWhere(wanted);
}

QString generalDate(const QDateTime& when) {
    if (values::isUnset(when)) return {};
    return values::format(when,
                          values::writtenTime(when) == QTime(0, 0) ? u"dd/mm/yyyy" : u"dd/mm/yyyy hh:nn:ss");
}
