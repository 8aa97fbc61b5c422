#include "register/activity.h"

#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"

bool AddLogEntry(const QString& number, const QString& sheet, const QString& partNo, const QString& reason,
                 const QString& operation, double duration) {
    const QString dwgno = fnSafeTrim(number);
    if (dwgno.isEmpty()) return false;
    const QString kept = operation.trimmed().size() > 30 ? operation.left(30) : operation;
    try {
        const BorrowedTable log("LOGTBL", "LOGDB");
        log->execute("INSERT INTO " + log.quoted() +
                         " ([DWGNO],[SHEETNO],[PARTNO],[USER],[ETIME],[REASON],[OPERATION],[DURATION])"
                         " VALUES (?,?,?,?,?,?,?,?)",
                     {dwgno, sheet, fnSafeTrim(partNo), glb_strUserName.trimmed(), clocks::now(),
                      reason.trimmed(), kept.trimmed(), duration});
        return true;
    } catch (const Failure& failure) {
        ask::message(
            "Vellumark has been unable to write to the log database. The operating system noted :-\r\n" +
                failure.description() +
                "\r\nYou may wish to advise your system manager. Make a note of this message",
            ask::Icon::Information, "Vellumark");
        return false;
    }
}

double GetDocUsageTime(const QString& number, const QString& sheet, const QString& user) {
    ChangeWaitMessage("Looking For Usage times \r\nFor " + number + " Sht. " + sheet);
    const BorrowedTable log("LOGTBL", "LOGDB");
    QString condition = " WHERE [OPERATION] = 'TIMING' AND [DWGNO] = ? AND [SHEETNO] = ?";
    QVariantList values = {number, sheet};
    if (user != "ALL") {
        condition += " AND [USER] = ?";
        values.append(user);
    }
    return log->value("SELECT SUM([DURATION]) FROM " + log.quoted() + condition, values).toDouble();
}

double GetProjectUsageTime(const QString& project) {
    const struct Message {
        explicit Message(const QString& of) {
            Displaymes("Looking For Usage times \r\nFor project " + of, "SEARCH");
        }
        ~Message() { Displaymes({}); }
    } message(project);
    double total = 0;
    const BorrowedTable documents("NEWMAIN", "CRVDB");
    auto row = documents->read("SELECT [DWGNO],[SHEETNO] FROM " + documents.quoted() + " WHERE [PROJECT] = ?",
                               {project});
    while (row.next()) {
        total += GetDocUsageTime(row.text(0).trimmed(), row.text(1).trimmed());
        waits::paint();
    }
    return total;
}

QString whoWorkedOn(const QString& number, const QString& sheet, const QDateTime& then) {
    if (!then.isValid()) return {};
    constexpr qint64 day = 24 * 60 * 60, tolerance = 60;  // disks and databases tell the time only roughly
    const BorrowedTable log("LOGTBL", "LOGDB");
    auto row = log->read("SELECT [USER],[ETIME],[DURATION] FROM " + log.quoted() +
                             " WHERE [OPERATION] = 'TIMING' AND [DWGNO] = ? AND [SHEETNO] = ?",
                         {number, sheet});
    while (row.next()) {
        const QDateTime end = row.date(1), begin = end.addSecs(-qint64(row.number(2) * day));
        if (then >= begin.addSecs(-tolerance) && then <= end.addSecs(tolerance)) return row.text(0).trimmed();
    }
    return {};
}
