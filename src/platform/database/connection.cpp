#include "platform/database/connection.h"

#include <QStringBuilder>

using namespace database;

Connection::Connection(Kind kind) : m_kind(kind) {}

Connection::~Connection() {
    close();
}

void Connection::open(const QString& source, const QString& user, const QString& password) {
    // What follows would be stored without what came before.
    if (m_transactions > 0)
        throw Error(errors::general,
                    QStringLiteral("The database can't be opened again in the middle of a change"));
    close();
    if (!m_driver) m_driver = m_kind == Kind::File ? fileDriver() : serverDriver();
    m_driver->setDialect(m_dialect);
    m_source = source;
    m_user = user;
    m_password = password;
    m_driver->open(source, user, password);
    m_open = true;
}

void Connection::open() {
    open(QString(m_source), QString(m_user), QString(m_password));
}

void Connection::close() {
    if (!m_open) return;
    m_open = false;
    m_driver->close();
}

void Connection::setDialect(const Dialect& dialect) {
    m_dialect = dialect;
    if (m_driver) m_driver->setDialect(dialect);
}

std::unique_ptr<Connection> Connection::another() const {
    auto connection = std::make_unique<Connection>(m_kind);
    connection->m_dialect = m_dialect;
    connection->m_source = m_source;
    connection->m_user = m_user;
    connection->m_password = m_password;
    return connection;
}

qint64 Connection::execute(const QString& statement, const Values& values) {
    return driver().run(statement, values)->affected();
}

Reader Connection::read(const QString& statement, const Values& values) {
    return Reader(driver().run(statement, values));
}

Reader Connection::readFirst(int rows, const QString& statement, const Values& values) {
    return read(driver().first(rows, statement), values);
}

QVariant Connection::value(const QString& statement, const Values& values) {
    Reader rows = read(statement, values);
    return rows.next() ? rows.value(0) : QVariant();
}

Catalogue Connection::catalogue() {
    return Catalogue(driver());
}

qint64 Connection::nextNumber(const QString& table, const QString& column) {
    return driver().draw(table, column);
}

QString Connection::quoted(const QString& name) {
    if (name.isEmpty() || name.contains(']') || name.contains(QChar(0)))
        throw Error(errors::invalidArgument, "'" + name + "' can't be the name of a table or column");
    return '[' % name % ']';
}

QString Connection::quoted(const QStringList& names) {
    QStringList each;
    for (const QString& name : names) each.append(quoted(name));
    return each.join(", ");
}

Driver& Connection::driver() {
    if (!m_open) throw Error(errors::closed, QStringLiteral("The database is not open"));
    return *m_driver;
}

Transaction::Transaction(Connection& connection) : m_connection(connection) {
    if (connection.m_transactions == 0) {
        connection.driver().begin();
        connection.m_undone = false;
    }
    ++connection.m_transactions;
}

Transaction::~Transaction() {
    if (m_done) return;
    m_connection.m_undone = true;
    if (--m_connection.m_transactions > 0 || !m_connection.m_open) return;
    try {
        m_connection.driver().rollBack();
    } catch (const Failure&) {
        // The database undoes by itself what was never committed.
    }
}

void Transaction::commit() {
    if (m_connection.m_undone)
        throw Error(errors::general, QStringLiteral("A part of the change failed, so none of it is stored"));
    if (m_connection.m_transactions == 1) m_connection.driver().commit();
    --m_connection.m_transactions;
    m_done = true;
    m_noEvents.end();
}
