#pragma once

#include <QList>

#include "platform/values/failure.h"

namespace database {

/// What callers tell database failures apart by.
namespace errors {
inline constexpr int itemNotFound = 3265;      ///< a column that the rows or the table don't have
inline constexpr int pathNotValid = 3044;      ///< the file or folder can't be reached
inline constexpr int providerNotFound = 3706;  ///< no driver for this kind of database
inline constexpr int closed = 3704;            ///< the connection is not open
inline constexpr int noRow = 3021;             ///< a record set without a current row
inline constexpr int notWritable = 3027;       ///< locked for too long, read-only, or the disk is full
inline constexpr int invalidArgument = int(0x80070057);
inline constexpr int general = int(0x80004005);           ///< among others a text longer than its column
inline constexpr int wrongType = int(0x80040E07);         ///< a value that can't become the column's type
inline constexpr int severalSteps = int(0x80040E21);      ///< a value refused by its column (a Null, say)
inline constexpr int duplicate = int(0x80040E2F);         ///< a row with the same key is there already
inline constexpr int changedMeanwhile = int(0x80040E38);  ///< somebody else changed or deleted the row
inline constexpr int noTable = int(0x80040E37);
}  // namespace errors

/// One line of what the database itself reported.
struct Report {
    int number = 0;
    QString description;
};

class Error : public Failure {
public:
    Error(int number, const QString& description, QList<Report> reports = {})
        : Failure(description, number), m_reports(std::move(reports)) {}
    [[nodiscard]] const QList<Report>& reports() const { return m_reports; }

private:
    QList<Report> m_reports;
};

}  // namespace database
