#include "platform/database/file/driver.h"

#include <sqlite3.h>

#include <QStringBuilder>

#include "platform/database/connection.h"
#include "platform/database/file/rows.h"
#include "platform/database/file/sql.h"
#include "platform/database/reach.h"
#include "platform/files/files.h"
#include "platform/values/values.h"

using namespace database;
using namespace database::file;

std::unique_ptr<Driver> database::fileDriver() {
    return std::make_unique<FileDriver>();
}

FileDriver::~FileDriver() {
    close();
}

void FileDriver::open(const QString& source, const QString&, const QString&) {
    m_session = Session::borrow(files::native(source));
}

void FileDriver::close() {
    if (!m_session) return;
    if (inTransaction()) rollBack();
    Session::giveBack(std::move(m_session));
}

void FileDriver::followFile(bool writes) {
    if (!inTransaction() && (m_session->replaced() || (writes && m_session->canWriteAgain())))
        m_session = Session::borrow(m_session->path());
}

std::unique_ptr<Statement> FileDriver::run(const QString& statement, const Values& values) {
    const bool reads = statement.startsWith(QLatin1String("SELECT"), Qt::CaseInsensitive);
    if (!reads || m_session->mayBeReplaced()) followFile(!reads);
    m_session->use(dialect());
    return std::make_unique<Rows>(m_session, statement, values);
}

void FileDriver::interrupt() {
    sqlite3_interrupt(m_session->database());
}

void FileDriver::execute(const QString& statement, const Values& values) {
    const Rows done(m_session, statement, values);
}

QVariant FileDriver::value(const QString& statement, const Values& values) {
    Reader rows(std::make_unique<Rows>(m_session, statement, values));
    return rows.next() ? rows.value(0) : QVariant();
}

void FileDriver::begin() {
    followFile(true);
    // A transaction that only later found out that it writes could be refused then.
    m_session->settle();
    execute(QStringLiteral("BEGIN IMMEDIATE"));
}

void FileDriver::commit() {
    try {
        execute(QStringLiteral("COMMIT"));
    } catch (const Error& error) {
        if (isUnreachable(error)) leftInDoubt();  // the share may have gone before it said so
        throw;
    }
}

void FileDriver::rollBack() {
    m_session->settle();
    if (inTransaction()) execute(QStringLiteral("ROLLBACK"));
}

bool FileDriver::inTransaction() const {
    return sqlite3_get_autocommit(m_session->database()) == 0;
}

void FileDriver::asOne(const std::function<void()>& change) {
    const bool part = inTransaction();
    if (part)
        execute(QStringLiteral("SAVEPOINT [change]"));
    else
        begin();
    try {
        change();
        execute(part ? QStringLiteral("RELEASE [change]") : QStringLiteral("COMMIT"));
    } catch (...) {
        if (!part) {
            rollBack();
        } else if (inTransaction()) {
            execute(QStringLiteral("ROLLBACK TO [change]"));
            execute(QStringLiteral("RELEASE [change]"));
        }
        throw;
    }
}

QString FileDriver::rowKey(const QString&) {
    return QStringLiteral("rowid");
}

QVariant FileDriver::insertedKey(const QString&) {
    return qint64(sqlite3_last_insert_rowid(m_session->database()));
}

QString FileDriver::unchanged(const Column& column) const {
    return Connection::quoted(column.name) % QLatin1String(" = ? COLLATE BINARY");
}

qint64 FileDriver::draw(const QString& table, const QString& column) {
    followFile(true);
    const QString number = Connection::quoted(column), name = Connection::quoted(table);
    return value("UPDATE " + name + " SET " + number + " = coalesce(" + number +
                 ", 0) + 1 WHERE rowid = (SELECT min(rowid) FROM " + name + ") RETURNING " + number)
        .toLongLong();
}
