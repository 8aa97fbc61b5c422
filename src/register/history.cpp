#include "register/history.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "platform/database/record_set.h"
#include "platform/wait/wait.h"

using database::RecordSet;

namespace {

const QString errorTitle = QStringLiteral("Vellumark Error");
constexpr const char* ofSheet = "[DWGNO] = ? AND [SHEETNO] = ?";

HistoryItem itemOf(const RecordSet& rows) {
    const auto text = [&](QStringView name) { return rows.text(name).trimmed(); };
    return {text(u"Revfrom"), text(u"Revto"),  text(u"revDate"),
            text(u"Revby"),   text(u"reason"), text(u"WfId")};
}

void setTrimmed(RecordSet& rows, std::initializer_list<std::pair<QStringView, QString>> columns) {
    for (const auto& [name, value] : columns) rows.set(name, value.trimmed());
}

/// Hands each row to a copier and deletes it when the copy is there.
template <typename Copy>
void moveRows(const QString& table, const QString& number, const QString& sheet, Copy&& copy) {
    const BorrowedTable history(table, "CRVDB");
    RecordSet rows(*history, history.name(), ofSheet, {number, sheet});
    int row = 0;
    while (row < rows.count()) {
        rows.go(row);
        if (copy(rows))
            rows.remove();
        else
            ++row;
    }
}

}  // namespace

bool AddHistoryItem(const DocKey& document, const HistoryItem& item) {
    const bool stored = attempt(
        "AddHistoryItem\r\n",
        [&] {
            const BorrowedTable history("HISTORY", document.DBSOURCE);
            RecordSet rows(*history, history.name(), "[DWGNO] = ? AND [SHEETNO] = ? AND [REVTO] = ?",
                           {document.DWGNO, document.SHEETNO, item.Revto});
            if (rows.count() == 0) {
                rows.add();
                setTrimmed(rows, {{u"Dwgno", document.DWGNO},
                                  {u"Sheetno", document.SHEETNO},
                                  {u"Revfrom", item.Revfrom},
                                  {u"Revto", item.Revto}});
            }
            setTrimmed(rows, {{u"revDate", item.revDate},
                              {u"Revby", item.Revby},
                              {u"reason", item.reason},
                              {u"WfId", item.WfId}});
            rows.update();
        },
        ask::Icon::Exclamation, errorTitle);
    waits::yield();
    return stored;
}

QList<HistoryItem> historyOf(const DocKey& document) {
    const BorrowedTable history("HISTORY", document.DBSOURCE);
    RecordSet rows(*history, history.name(), ofSheet, {document.DWGNO, document.SHEETNO}, "[REVFROM]");
    QList<HistoryItem> items;
    for (int row = 0; row < rows.count(); ++row) {
        rows.go(row);
        items.append(itemOf(rows));
    }
    return items;
}

bool AddDevHistoryItem(const DocKey& document, const DevHistoryItem& item) {
    return attempt(
        "An error occured updating the development history\r\n",
        [&] {
            const BorrowedTable history("DEVHISTORY", document.DBSOURCE);
            RecordSet rows(*history, history.name(), "[DWGNO] = ? AND [SHEETNO] = ? AND [REVFROM] = ?",
                           {document.DWGNO, document.SHEETNO, item.Revfrom});
            if (rows.count() > 0) return;
            rows.add();
            setTrimmed(rows, {{u"Dwgno", document.DWGNO},
                              {u"Sheetno", document.SHEETNO},
                              {u"Revfrom", item.Revfrom},
                              {u"revDate", item.revDate},
                              {u"revtime", item.revtime},
                              {u"Revby", item.Revby},
                              {u"reason", item.reason}});
            rows.update();
        },
        ask::Icon::Exclamation, errorTitle);
}

void HistDupe(const QString& number, const QString& sheet, const QString& newNumber) {
    attempt(
        "HistDupe:\r\n",
        [&] {
            for (const HistoryItem& item : historyOf({number, sheet, "CRVDB"}))
                AddHistoryItem({newNumber, sheet, "MAIN"}, item);
        },
        ask::Icon::Critical, errorTitle);
}

void HistArch(const QString& number, const QString& sheet) {
    attempt(
        "HistArch:",
        [&] {
            moveRows("HISTORY", number, sheet, [&](const RecordSet& rows) {
                return AddHistoryItem({number, sheet, "ARCH"}, itemOf(rows));
            });
        },
        ask::Icon::Critical);
}

void DevHistArch(const QString& number, const QString& sheet) {
    attempt(
        "DevHistArch:",
        [&] {
            moveRows("DEVHISTORY", number, sheet, [&](const RecordSet& rows) {
                return AddDevHistoryItem({number, sheet, "ARCH"},
                                         {rows.text(u"Revfrom"), rows.text(u"revDate"), rows.text(u"revtime"),
                                          rows.text(u"Revby"), rows.text(u"reason")});
            });
        },
        ask::Icon::Critical);
}
