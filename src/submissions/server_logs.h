#pragma once

#include <QDateTime>
#include <optional>

/// What the submission server has recorded; the desktop only reads it. A column that a table lacks reads as
/// empty.

/// A submission as it was received.
struct SubLogRecord {
    QString SUBID, MAILFROM, MAILADDRESS, MAILSUBJECT;
    QDateTime MAILDATE;
    QString MAILTEXT, SAPREF, RECEIPTREF;
    qint16 NUMDOCS = 0;
    bool SubApproved = false, SubComplete = false;
    QString BCREF, PPREF;
};
/// Finds it by its back-office reference if one is given, else by its id. Failures aren't shown.
[[nodiscard]] std::optional<SubLogRecord> LoadSubLog(const QString& subId, const QString& reference = {});

struct ErrorLogRecord {
    QString ERRORID, SUBID, ERRORTYPE, ERRORDESCRIPTION, ERRORACTION;
    QDateTime ERRORTIME;
};
/// The newest entry of a type. Reports its own failure.
[[nodiscard]] std::optional<ErrorLogRecord> fnCheckErrorLog(const QString& type);
