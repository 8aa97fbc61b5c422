#include "platform/database/file/problems.h"

#include <sqlite3.h>

#include <QRegularExpression>
#include <cerrno>

#include "platform/database/file/held_place.h"
#include "platform/database/file/sql.h"
#include "platform/database/reach.h"
#include "platform/files/disk.h"
#include "platform/files/files.h"

using namespace database;

namespace {

/// A condition that a column's definition puts on its values was not met.
Error refused(const QString& condition, const QString& statement) {
    static const QRegularExpression column(QStringLiteral("\\[[^\\]]+\\]|\"[^\"]+\""));
    const QString name =
        "'" + file::target(statement) + "." + file::unquoted(column.match(condition).capturedView()) + "'";
    if (condition.startsWith("length("))
        return {errors::general, "The text is too long for " + name + ", which holds " +
                                     condition.section(' ', -1) + " characters"};
    return {errors::wrongType, "The value does not fit the type of " + name};
}

/// What the system said last about the database's own file: an errno.
int reasonOf([[maybe_unused]] sqlite3* database) {
    int reason = 0;
#ifndef Q_OS_WIN
    sqlite3_file_control(database, "main", SQLITE_FCNTL_LAST_ERRNO, &reason);
#endif
    return reason;
}

/// The engine calls a file damaged when its disk or share fails to read it. Whoever believed that would put
/// an old backup in its place. And it doesn't know that a person's share of a disk can be used up.
int trueCode(sqlite3* database) {
    const int code = sqlite3_extended_errcode(database), kind = code & 0xFF, reason = reasonOf(database);
    if (kind == SQLITE_CORRUPT && (reason == EIO || reason == ENXIO)) return SQLITE_IOERR;
    const bool isFull = disk::isFull(reason) || disk::isFull(sqlite3_system_errno(database));
    return isFull && (code == SQLITE_IOERR_WRITE || code == SQLITE_IOERR_FSYNC) ? SQLITE_FULL : code;
}

/// File says which of the databases it is, so that an administrator knows what to look at.
Error known(int code, const QString& file, const QString& text, const QString& statement) {
    const QString detail = text.section(": ", 1);
    switch (code) {
        case SQLITE_CONSTRAINT_CHECK:
            return refused(detail, statement);
        case SQLITE_CONSTRAINT_NOTNULL: {
            const QString description = "'" + detail + "' must have a value";
            return {errors::severalSteps, description, {{errors::severalSteps, description}}};
        }
        case SQLITE_CONSTRAINT_TRIGGER:  // whoever may write to the file can have it say anything
            return {errors::general, "A trigger in the database file " + file + " has refused this: " + text};
        case SQLITE_READONLY_DBMOVED:
            return {
                errors::notWritable,
                QStringLiteral("Somebody has just put another file in the place of the database. Try again")};
        case SQLITE_CONSTRAINT_UNIQUE:
        case SQLITE_CONSTRAINT_PRIMARYKEY:
        case SQLITE_CONSTRAINT_ROWID:
            return {errors::duplicate, "There is a row with the same '" + detail + "' already"};
        default:
            break;
    }
    switch (code & 0xFF) {
        case SQLITE_CANTOPEN:
            return unreachable("The database file " + file + ", or the journal beside it, can't be opened");
        case SQLITE_IOERR:  // as when the share has gone
            return unreachable("The database file " + file + " can't be read or written: " + text);
        case SQLITE_BUSY:
        case SQLITE_LOCKED:
            return {errors::notWritable,
                    QStringLiteral("Another program has been changing the database for too long. Try again")};
        case SQLITE_READONLY:
        case SQLITE_PERM:
            return {errors::notWritable, "The database file " + file + " is read-only"};
        case SQLITE_FULL:
            return {errors::notWritable, "The disk of the database file " + file + " is full"};
        case SQLITE_INTERRUPT:
            return {errors::general, "The change was broken off. A trigger in " + file + " may have no end"};
        case SQLITE_NOTADB:
        case SQLITE_CORRUPT:
            return {errors::general, "The database file " + file + " is damaged"};
        case SQLITE_ERROR:
            if (text.startsWith("no such table"))
                return {errors::noTable, "There is no table '" + detail.section('.', -1) + "'"};
            if (text.startsWith("no such column") || text.contains("has no column named"))
                return {errors::itemNotFound,
                        "There is no column '" + (detail.isEmpty() ? text.section(' ', -1) : detail) + "'"};
            [[fallthrough]];
        default:
            return {errors::general, text};
    }
}

}  // namespace

Error file::problem(sqlite3* database, const QString& statement) {
    const int code = trueCode(database);
    const QString text = QString::fromUtf8(sqlite3_errmsg(database));
    const Error error = known(code, files::system(placeOf(database)), text, statement);
    if (!error.reports().isEmpty()) return error;
    return {error.number(), error.description(), {{code, text}}};
}
