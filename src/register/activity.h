#pragma once

#include <QDateTime>
#include <QString>

/// The activity log: one row for every operation on a document. Durations are days.

inline const QString registeredHere = QStringLiteral("Document Registered");  ///< a reason

/// Adds a row for the person logged on. A log that can't be written is reported and answers False;
/// the work that it is about goes on.
[[nodiscard]] bool AddLogEntry(const QString& number, const QString& sheet, const QString& partNo,
                               const QString& reason, const QString& operation, double duration = 0);

/// The time that people had the document open for editing; the user "ALL" stands for everybody.
[[nodiscard]] double GetDocUsageTime(const QString& number, const QString& sheet,
                                     const QString& user = "ALL");
/// The same for every document of a project in the main register.
[[nodiscard]] double GetProjectUsageTime(const QString& project);
/// Who had the document open at that time, and has checked it in. Empty when nobody had.
[[nodiscard]] QString whoWorkedOn(const QString& number, const QString& sheet, const QDateTime& then);
