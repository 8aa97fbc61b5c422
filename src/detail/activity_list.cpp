#include "detail/activity_list.h"

#include <QHash>

#include "foundation/db_access.h"
#include "foundation/text.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"

namespace {

QString shownDuration(double days) {
    const qint64 seconds = qRound64(std::abs(days) * 24 * 60 * 60);
    return QString::asprintf("%02lld:%02lld:%02lld", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

}  // namespace

QStringList activityPeriods() {
    return {"My Activity", "Today", "In the last 2 days", "In the last week", "In the last month", "Ever"};
}

QList<QStringList> LoadActivityTab(const DocKey& document, const QString& user, const QString& period) {
    static const QHash<QString, int> daysBack = {{"Today", 1},
                                                 {"In the last 2 days", 2},
                                                 {"In the last week", 7},
                                                 {"In the last month", 31},
                                                 {"In the last 3 months", 90}};
    QString condition = " WHERE [DWGNO] = ? AND [SHEETNO] = ?";
    database::Values bound = {document.DWGNO, document.SHEETNO};
    if (daysBack.contains(period)) {
        const QDate today = clocks::now().date();
        condition += " AND [ETIME] >= ? AND [ETIME] <= ?";
        bound << today.addDays(-daysBack[period]).startOfDay() << today.addDays(1).startOfDay();
    }
    // A condition on the user would tempt the database to walk through all that this user ever did.
    const bool onlyUser = period.isEmpty() || period == "My Activity";

    const BorrowedTable log("LOGTBL", "LOGDB");
    auto row = log->read(
        "SELECT [OPID],[DWGNO],[SHEETNO],[PARTNO],[USER],[ETIME],[REASON],[OPERATION],[DURATION]"
        " FROM " +
            log.quoted() + condition + " ORDER BY [ETIME],[OPID]",
        bound);
    const auto text = [&](int column) { return fnSafeTrim(row.text(column)); };
    QList<QStringList> rows;
    while (row.next()) {
        if (onlyUser && !values::same(text(4), user)) continue;
        rows.append({QString::number(row.integer(0)), text(1), text(2), text(3), text(4),
                     row.null(5) ? QString() : values::format(row.date(5), u"dd/mm/yyyy hh:nn:ss"), text(6),
                     text(7), text(7) == "TIMING" ? shownDuration(row.number(8)) : "n/a"});
    }
    return rows;
}
