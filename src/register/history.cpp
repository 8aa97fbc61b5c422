#include "register/history.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "register/like_text.h"
#include "register/move_rows.h"
#include "register/read.h"
#include "register/revisions.h"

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

/// Each step comes after the one that led to its first legend. Where there is none, legends or days tell.
QList<HistoryItem> inOrder(QList<HistoryItem> steps, const QString& drawingRegister) {
    // Each is compared with each, for each. Thousands, which no document really has, would take minutes.
    constexpr qsizetype most = 500;
    if (steps.size() > most) return steps;
    std::optional<RevisionOrder> order;
    const auto isEarlier = [&](const HistoryItem& one, const HistoryItem& other) {
        if (!order) order.emplace(drawingRegister);
        const auto legends = order->legends(one.Revto, other.Revto);
        return legends < 0 || (!(legends > 0) && values::date(one.revDate) < values::date(other.revDate));
    };
    const auto waits = [&](const HistoryItem& one) {
        return std::ranges::any_of(steps, [&](const HistoryItem& other) {
            return values::same(one.Revfrom, other.Revto) && !values::same(one.Revto, other.Revto);
        });
    };
    QList<HistoryItem> ordered;
    while (!steps.isEmpty()) {
        std::optional<qsizetype> next;
        for (qsizetype at = 0; at < steps.size(); ++at)
            if (!waits(steps[at]) && (!next || isEarlier(steps[at], steps[*next]))) next = at;
        ordered.append(steps.takeAt(next.value_or(0)));
    }
    return ordered;
}

/// Adds a development revision. One that is there already may stay the only one of its number.
bool addDevHistory(const DocKey& document, const DevHistoryItem& item, bool once) {
    return attempt(
        "An error occured updating the development history\r\n",
        [&] {
            const BorrowedTable history("DEVHISTORY", document.DBSOURCE);
            RecordSet rows(*history, history.name(), "[DWGNO] = ? AND [SHEETNO] = ? AND [REVFROM] = ?",
                           {document.DWGNO, document.SHEETNO, item.Revfrom});
            if (once && rows.count() > 0) return;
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

/// A release may cite more change notes than their column holds. The reason names the others.
HistoryItem withRoomForNotes(HistoryItem item, const BorrowedTable& history) {
    const auto column = history->catalogue().column(history.name(), "WfId");
    const qsizetype room = column && column->width > 0 ? column->width : item.WfId.size();
    if (item.WfId.size() <= room) return item;
    const qsizetype end = item.WfId.lastIndexOf(';', room);
    item.reason += "\r\nFurther change notes: " + item.WfId.mid(end + 1);
    item.WfId = item.WfId.left(std::max<qsizetype>(end, 0));
    return item;
}

}  // namespace

bool AddHistoryItem(const DocKey& document, const HistoryItem& wanted) {
    return attempt(
        "AddHistoryItem\r\n",
        [&] {
            const BorrowedTable history("HISTORY", document.DBSOURCE);
            const HistoryItem item = withRoomForNotes(wanted, history);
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
}

bool addIssueStep(const DocRecord& issued, const QString& legendBefore) {
    const DocKey key = GetDocKey(issued);
    const QString legend = fnSafeTrim(issued.REVDESCRIPTION);
    if (std::ranges::any_of(historyOf(key),
                            [&](const HistoryItem& step) { return values::same(step.Revto, legend); }))
        return true;
    const bool isFirst = legendBefore.isEmpty() && !fnBaseDwgHasHistory(issued);
    QString reason = isFirst ? "First Issue" : "Issued";
    // A file from outside may say itself who has issued it. Who let it come in force stays on record, too.
    const QString user = fnSafeTrim(glb_strUserName);
    if (!values::same(fnSafeTrim(issued.ISSUEBY), user)) reason += " (registered by " + user + ')';
    return AddHistoryItem(key, {isFirst ? "0" : legendBefore,
                                legend,
                                values::format(issued.ISSDATE, u"dd-mm-yyyy"),
                                fnSafeTrim(issued.ISSUEBY),
                                reason,
                                {}});
}

QList<HistoryItem> historyOf(const DocKey& document, const QString& drawingRegister) {
    return historyOf(BorrowedTable("HISTORY", document.DBSOURCE), document, drawingRegister);
}

QList<HistoryItem> historyOf(const BorrowedTable& history, const DocKey& document,
                             const QString& drawingRegister) {
    RecordSet rows(*history, history.name(), ofSheet, {document.DWGNO, document.SHEETNO}, "[REVFROM]");
    QList<HistoryItem> items;
    for (int row = 0; row < rows.count(); ++row) {
        rows.go(row);
        items.append(itemOf(rows));
    }
    return inOrder(items, drawingRegister);
}

bool AddDevHistoryItem(const DocKey& document, const DevHistoryItem& item) {
    return addDevHistory(document, item, true);
}

bool HistDupe(const DocKey& document, const DocKey& successor) {
    bool all = true;
    const auto copy = [&] {
        for (const HistoryItem& item :
             historyOf({document.DWGNO, document.SHEETNO, registerKey(document.DBSOURCE)}))
            all &= AddHistoryItem({successor.DWGNO, successor.SHEETNO, "MAIN"}, item);
    };
    return attempt("HistDupe:\r\n", copy, ask::Icon::Critical, errorTitle) && all;
}

bool HistArch(const QString& number, const QString& sheet) {
    bool all = false;
    const auto move = [&] {
        all = moveRows("HISTORY", number, sheet, [&](const RecordSet& rows) {
            return AddHistoryItem({number, sheet, "ARCH"}, itemOf(rows));
        });
    };
    return attempt("HistArch:", move, ask::Icon::Critical) && all;
}

bool DevHistArch(const QString& number, const QString& sheet) {
    bool all = false;
    const auto move = [&] {
        all = moveRows("DEVHISTORY", number, sheet, [&](const RecordSet& rows) {
            // An earlier life of the number may have left its own notes there.
            return addDevHistory({number, sheet, "ARCH"},
                                 {rows.text(u"Revfrom"), rows.text(u"revDate"), rows.text(u"revtime"),
                                  rows.text(u"Revby"), rows.text(u"reason")},
                                 false);
        });
    };
    return attempt("DevHistArch:", move, ask::Icon::Critical) && all;
}

bool fnBaseDwgHasHistory(const DocRecord& document) {
    const QString number = fnSafeTrim(document.DWGNO), legend = fnSafeTrim(document.REVDESCRIPTION);
    if (number.isEmpty()) return false;
    const bool revised = !legend.isEmpty() && number.endsWith(legend, Qt::CaseInsensitive);
    const QString stem = revised ? number.chopped(legend.size()) : number;

    const BorrowedTable history("HISTORY", "CRVDB");
    auto row = history->read("SELECT DISTINCT [DWGNO],[REVTO] FROM " + history.quoted() +
                                 " WHERE [DWGNO] LIKE ? AND [SHEETNO] = ?",
                             {likeText(stem) + '%', fnSafeTrim(document.SHEETNO)});
    while (row.next()) {
        // Longer numbers begin alike without being revisions of this one.
        const QString found = row.text(0).trimmed();
        if (values::same(found, number) || (revised && values::same(found, stem + row.text(1).trimmed())))
            return true;
    }
    return false;
}
