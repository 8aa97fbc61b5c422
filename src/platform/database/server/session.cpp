#include "platform/database/server/session.h"

#include <QRegularExpression>

#include "platform/database/reach.h"
#include "platform/database/server/rows.h"
#include "platform/database/silence.h"
#include "platform/trips/trips.h"
#include "platform/values/values.h"

using namespace database;
using namespace database::server;

namespace {

constexpr std::chrono::seconds longestConnect(10);
/// Whoever has waited longer than that for a connection that is lost may have met a silent server.
constexpr std::chrono::seconds noticeable(1);

/// Our number for a failure that the driver tells by its five-letter state.
int numberFor(const QString& state) {
    if (state == "IM002" || state == "IM003") return errors::providerNotFound;
    if (state == "42S02") return errors::noTable;
    if (state == "42S22") return errors::itemNotFound;
    // A text that is no date or no number, and a number too large for its column.
    if (state == "22007" || state == "22018" || state == "22003") return errors::wrongType;
    return errors::general;
}

/// Why a connection was not made: nobody answers there. MariaDB's driver tells that by its numbers alone.
bool saysUnreachable(const QString& state, int number) {
    static const QList<int> ofMariaDb = {2002, 2003, 2005, 2006, 2013};
    return state.startsWith("08") || state.startsWith("HYT") || ofMariaDb.contains(number);
}

QString text(const SQLWCHAR* characters, SQLSMALLINT length) {
    return QString::fromUtf16(reinterpret_cast<const char16_t*>(characters), length);
}

bool hasKeyword(const QString& source, const QString& names) {
    const QRegularExpression keyword("(^|;)\\s*(" + names + ")\\s*=",
                                     QRegularExpression::CaseInsensitiveOption);
    // What stands in braces is a value, whatever it looks like.
    static const QRegularExpression braces(QStringLiteral("\\{([^}]|\\}\\})*\\}"));
    return QString(source).remove(braces).contains(keyword);
}

std::chrono::seconds connectLimit() {
    return std::min(longestConnect, timeLimit);
}

/// MariaDB's driver leaves the limit of a statement to the server, which is no help when that is silent, and
/// takes no notice of the usual limit for connecting. Without that option it counts no row that a change has
/// found but left as it was, so it would seem to be gone. Other drivers pass over keywords that they don't
/// know.
QString withOurKeywords(QString source) {
    const std::pair<QString, qint64> ours[] = {{"CONN_TIMEOUT", connectLimit().count()},
                                               {"READ_TIMEOUT", timeLimit.count()},
                                               {"WRITE_TIMEOUT", timeLimit.count()},
                                               {"OPTION", 2}};
    for (const auto& [keyword, value] : ours)
        if (!hasKeyword(source, keyword))
            source += (source.endsWith(';') ? "" : ";") + keyword + '=' + QString::number(value);
    source += ";CHARSET=utf8mb4";  // in which texts are handed to it; the last one counts
    // One number stands for several options.
    static const QRegularExpression options(
        R"(\{(?:[^}]|\}\})*\}(*SKIP)(*FAIL)|(?:^|;)\s*OPTION\s*=\s*(\d+))",
        QRegularExpression::CaseInsensitiveOption);
    if (const auto given = options.match(source); given.hasMatch())
        source.replace(given.capturedStart(1), given.capturedLength(1),
                       QString::number(given.captured(1).toLongLong() | 2));
    return source;
}

}  // namespace

std::chrono::seconds server::timeLimit(25);

QString server::withLogin(const QString& source, const QString& user, const QString& password) {
    QString result = source;
    const auto add = [&](const QString& names, const QString& name, QString value) {
        if (value.isEmpty() || hasKeyword(source, names)) return;
        if (!result.isEmpty() && !result.endsWith(';')) result += ';';
        static const QRegularExpression special(QStringLiteral("[^\\w.\\\\-]"));
        result += name + '=' + (value.contains(special) ? "{" + value.replace("}", "}}") + "}" : value);
    };
    add("UID|USER|USER ID|USERNAME", "UID", user);
    add("PWD|PASSWORD", "PWD", password);
    return result;
}

Session::Session(const QString& source, const QString& user, const QString& password)
    : m_server(source),
      m_again([=] { const Session another(source, user, password); }),
      m_silences(silence::times()),
      m_asked(std::chrono::steady_clock::now()) {
    silence::refuse(m_server);
    SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &m_environment);
    SQLSetEnvAttr(m_environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
    SQLAllocHandle(SQL_HANDLE_DBC, m_environment, &m_connection);
    SQLSetConnectAttr(m_connection, SQL_ATTR_LOGIN_TIMEOUT, SQLPOINTER(SQLULEN(connectLimit().count())), 0);
    SQLSetConnectAttr(m_connection, SQL_ATTR_CONNECTION_TIMEOUT, SQLPOINTER(SQLULEN(timeLimit.count())), 0);
    try {
        trips::made(trips::Kind::Connection, {});
        std::u16string login = withOurKeywords(withLogin(source, user, password)).toStdU16String();
        check(SQLDriverConnectW(m_connection, nullptr, reinterpret_cast<SQLWCHAR*>(login.data()),
                                SQLSMALLINT(login.size()), nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT));
        m_connected = true;
        m_engine = recognised();
        if (m_engine == &mariaDb()) m_idle = newStatement();
    } catch (...) {
        free();
        throw;
    }
}

Session::~Session() {
    free();
}

void Session::free() {
    if (m_inTransaction || m_lost) SQLEndTran(SQL_HANDLE_DBC, m_connection, SQL_ROLLBACK);
    if (m_idle) SQLFreeHandle(SQL_HANDLE_STMT, m_idle);
    if (m_connected) SQLDisconnect(m_connection);
    SQLFreeHandle(SQL_HANDLE_DBC, m_connection);
    SQLFreeHandle(SQL_HANDLE_ENV, m_environment);
}

const Engine* Session::recognised() {
    SQLWCHAR name[128] = {};
    SQLSMALLINT bytes = 0;
    check(SQLGetInfoW(m_connection, SQL_DBMS_NAME, name, sizeof name, &bytes));
    const QString product = text(name, SQLSMALLINT(bytes / sizeof(SQLWCHAR)));
    if (product.contains("SQL Server", Qt::CaseInsensitive)) return &sqlServer();
    if (product.contains("MariaDB", Qt::CaseInsensitive)) return &mariaDb();
    throw Error(errors::providerNotFound, "Databases of the kind '" + product + "' are not supported");
}

SQLHANDLE Session::newStatement() const {
    SQLHANDLE statement = nullptr;
    SQLAllocHandle(SQL_HANDLE_STMT, m_connection, &statement);
    if (m_engine == &sqlServer())
        SQLSetStmtAttr(statement, SQL_ATTR_QUERY_TIMEOUT, SQLPOINTER(SQLULEN(timeLimit.count())), 0);
    return statement;
}

void Session::begin() {
    makeReady();
    trips::made(trips::Kind::Transaction, {});
    check(SQLSetConnectAttr(m_connection, SQL_ATTR_AUTOCOMMIT, SQLPOINTER(SQL_AUTOCOMMIT_OFF), 0));
    m_inTransaction = true;
    m_begun = false;
}

void Session::commit() {
    makeReady();
    try {
        leaveTransaction();
    } catch (const Error&) {
        leftInDoubt();
        throw;
    }
}

void Session::rollBack() {
    m_doubtful = m_undone = false;
    if (!m_lost) try {
            makeReady();
            check(SQLEndTran(SQL_HANDLE_DBC, m_connection, SQL_ROLLBACK));
            leaveTransaction();
        } catch (const Error&) {
            m_lost = true;  // else what it holds would be committed with what comes next
            throw;
        }
    m_inTransaction = false;
}

/// Commits what the transaction still holds: a commit before it would be one more trip to the server.
void Session::leaveTransaction() {
    check(SQLSetConnectAttr(m_connection, SQL_ATTR_AUTOCOMMIT, SQLPOINTER(SQL_AUTOCOMMIT_ON), 0));
    m_inTransaction = m_begun = false;
}

bool Session::lost() const {
    return m_lost || (!m_inTransaction && m_silences != silence::times());
}

void Session::makeReady() {
    silence::refuse(m_server);
    if (lost()) throw unreachable(QStringLiteral("The connection to the database server was lost"));
    if (reading) reading->keepRest();
    m_asked = std::chrono::steady_clock::now();
    if (std::exchange(m_doubtful, false)) m_undone = !stillInTransaction();
    if (m_undone)
        throw Error(errors::general,
                    QStringLiteral("A part of the change failed, and the database server has "
                                   "undone all of it. Please try again"));
}

void Session::running(SQLHANDLE statement) {
    const std::scoped_lock lock(m_cancelling);
    m_running = statement;
}

/// MariaDB's driver has the server leave whatever the connection works on. But it also clears the errors of
/// the statement that it is given, and may close it, while the other thread still reads from it.
void Session::interrupt() {
    const std::scoped_lock lock(m_cancelling);
    if (m_running) SQLCancel(m_idle ? m_idle : m_running);
}

bool Session::stillInTransaction() {
    const SQLHANDLE statement = newStatement();
    trips::made(trips::Kind::Statement, m_engine->transactionCount());
    std::u16string text = m_engine->transactionCount().toStdU16String();
    SQLINTEGER count = 0;
    SQLLEN length = 0;
    const bool known = SQL_SUCCEEDED(SQLExecDirectW(statement, reinterpret_cast<SQLWCHAR*>(text.data()),
                                                    SQLINTEGER(text.size()))) &&
                       SQL_SUCCEEDED(SQLFetch(statement)) &&
                       SQL_SUCCEEDED(SQLGetData(statement, 1, SQL_C_SLONG, &count, sizeof count, &length));
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
    return known && count > 0;
}

Error Session::problem(SQLSMALLINT kind, SQLHANDLE handle, const QString& statement) {
    QList<Report> reports;
    QString firstState;
    SQLWCHAR state[6] = {}, message[1024] = {};
    SQLINTEGER number = 0;
    SQLSMALLINT length = 0;
    while (SQL_SUCCEEDED(SQLGetDiagRecW(kind, handle, SQLSMALLINT(reports.size() + 1), state, &number,
                                        message, SQLSMALLINT(std::size(message)), &length))) {
        if (reports.isEmpty()) firstState = text(state, 5);
        length = std::min(length, SQLSMALLINT(std::size(message) - 1));
        reports.append({number, readable(text(message, length), statement)});
    }
    if (reports.isEmpty()) reports.append({0, QStringLiteral("The database driver gives no reason")});

    int ours = m_engine ? m_engine->error(reports.first().number) : 0;
    if (ours == 0) ours = numberFor(firstState);
    // The driver manager's way to say that it can't load the driver.
    if (!m_connected && firstState == "01000") ours = errors::providerNotFound;

    if (m_begun) m_doubtful = true;
    SQLUINTEGER dead = SQL_CD_FALSE;
    if (m_connected) SQLGetConnectAttr(m_connection, SQL_ATTR_CONNECTION_DEAD, &dead, 0, nullptr);
    if (m_connected && (dead == SQL_CD_TRUE || firstState.startsWith("08"))) m_lost = true;
    const bool noConnection = !m_connected && saysUnreachable(firstState, reports.first().number);
    const bool timeUp = firstState.startsWith("HYT");
    if ((m_lost || noConnection || timeUp) && std::chrono::steady_clock::now() - m_asked > noticeable)
        silence::suspect(m_server, m_again);
    if (m_lost)
        return unreachable("The connection to the database server was lost: " + reports.first().description,
                           reports);
    if (noConnection) return unreachable(reports.first().description, reports);
    if (ours == errors::notWritable)
        return {ours, "Another program has been changing the database for too long. Try again", reports};
    if (firstState == "45000")  // the text is that of whoever has written the trigger
        return {ours, "A trigger in the database has refused this: " + reports.first().description, reports};
    return {ours, reports.first().description, reports};
}

QString Session::readable(QString text, const QString& statement) const {
    // First come, in brackets, the parts of the driver that handed the text on.
    static const QRegularExpression origin(QStringLiteral("^(\\[[^\\]]*\\]\\s*)+"));
    static const QRegularExpression table(QStringLiteral("\\[([^\\]]+)\\]"));
    static const QRegularExpression column(QStringLiteral("\\b(column|field) '([^'.]+)'"),
                                           QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression login(QStringLiteral("\\buser '[^']*'"));
    text.remove(origin);
    const QString name = table.match(statement).captured(1);
    if (!name.isEmpty()) text.replace(column, "\\1 '" + name + ".\\2'");
    // Servers name the login that they refuse; it is nobody else's business.
    text.replace(login, "user '...'");
    return text;
}
