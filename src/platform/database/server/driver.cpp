#include <QHash>

#include "platform/database/connection.h"
#include "platform/database/far_driver.h"
#include "platform/database/reach.h"
#include "platform/database/server/rows.h"

using namespace database;
using namespace database::server;

namespace {

/// Servers have no table without columns: one that begins without any has this one until it gets its first.
const QString noColumnYet = QStringLiteral("no column yet");

class ServerDriver : public Driver, public FarDriver {
public:
    void open(const QString& source, const QString& user, const QString& password) override {
        close();
        m_connect = [=] { return std::make_shared<Session>(source, user, password); };
        connect();
    }
    void close() override { m_session.reset(); }
    bool lost() const override { return m_session->lost(); }

    std::unique_ptr<Statement> run(const QString& statement, const Values& values) override;
    void interrupt() override {
        const std::scoped_lock lock(m_changing);
        m_session->interrupt();
    }
    void begin() override {
        renewForChange();
        m_session->begin();
    }
    void commit() override { m_session->commit(); }
    void rollBack() override { m_session->rollBack(); }

    QStringList tables() override;
    QList<Column> columns(const QString& table) override;
    void createTable(const QString& name, const QList<Column>& columns) override;
    void addColumn(const QString& table, const Column& column) override;
    void renameColumn(const QString& table, const QString& from, const QString& to) override {
        apply(engine().renameColumn(table, from, to));
    }
    void dropColumn(const QString& table, const QString& name) override;
    void setNullable(const QString& table, const QString& column, bool nullable) override;
    void addIndex(const QString& table, const QString& name, const QStringList& columns) override {
        apply(engine().addIndex(table, name, columns));
    }

    QStringList seenTables() const override { return m_tables; }
    QList<Column> seenColumns(const QString& table) const override { return m_columns.value(table); }

    QString rowKey(const QString& table) override;
    QString lastKey() const override { return engine().insertedKey(); }
    QString unchanged(const Column& column) const override { return engine().exactly(column); }
    QString onlyOne(const QString& statement) override { return engine().first(1, statement); }
    QString first(int rows, const QString& statement) override { return engine().first(rows, statement); }
    qint64 draw(const QString& table, const QString& column) override;

private:
    void connect() {
        auto session = m_connect();
        {
            const std::scoped_lock lock(m_changing);
            m_session.swap(session);
        }
        forget();
        m_rulesOfTexts.reset();
        apply(engine().greeting(dialect()));
        reached();
    }
    void forget() {
        m_tables.clear();
        m_columns.clear();
    }
    /// Before something begins on a connection that is known to be lost: nothing has been sent on it yet.
    void renew() {
        if (m_session->lost() && !m_session->inTransaction()) connect();
    }
    /// For what only reads. That a server was away meanwhile shows only at the next statement, which then
    /// fails at once: it is tried once more on a new connection.
    template <typename Read>
    auto reading(Read read) {
        const auto began = std::chrono::steady_clock::now();
        try {
            return read();
        } catch (const Error&) {
            const bool atOnce = std::chrono::steady_clock::now() - began < timeLimit / 2.0;
            if (!atOnce || !m_session->lost() || m_session->inTransaction()) throw;
        }
        connect();
        return read();
    }
    /// Before a change, which can't be tried twice: the server may have been restarted since it was last
    /// asked.
    void renewForChange() {
        constexpr std::chrono::seconds longEnough(5);
        renew();
        if (m_session->inTransaction() || m_session->idle() < longEnough) return;
        (void)reading([this] { return started(QStringLiteral("SELECT 1")); });
    }
    [[nodiscard]] const Engine& engine() const { return m_session->engine(); }
    [[nodiscard]] std::unique_ptr<server::Rows> started(const QString& text, const Values& values = {});
    void apply(const Engine::Commands& commands) {
        for (const Engine::Command& command : commands) (void)started(command.statement, command.values);
    }
    [[nodiscard]] QList<Column> described(const QString& table) {
        return run("SELECT * FROM " + Connection::quoted(table) + " WHERE 1 = 0", {})->description();
    }
    [[nodiscard]] QString rulesOfTexts();
    void addPlainly(const QString& table, const Column& column) {
        (void)started("ALTER TABLE " + Connection::quoted(table) + " ADD " + engine().definition(column));
    }

    std::function<std::shared_ptr<Session>()> m_connect;
    std::mutex m_changing;  ///< guards m_session against the thread that interrupts
    std::shared_ptr<Session> m_session;
    std::optional<QString> m_rulesOfTexts;    ///< once a table has been made
    QStringList m_tables;                     ///< as they were last read, like the columns of each
    QHash<QString, QList<Column>> m_columns;  ///< by the name of their table
};

std::unique_ptr<server::Rows> ServerDriver::started(const QString& text, const Values& values) {
    // Whatever else a statement does may be done to tables.
    static const QStringList onRows = {"SELECT", "INSERT", "UPDATE", "DELETE"};
    if (!onRows.contains(text.section(' ', 0, 0), Qt::CaseInsensitive)) forget();
    try {
        return std::make_unique<server::Rows>(m_session, engine().withPlainPatterns(text), values);
    } catch (...) {
        forget();  // it may have named what somebody else has removed
        throw;
    }
}

std::unique_ptr<Statement> ServerDriver::run(const QString& statement, const Values& values) {
    if (!isQuestion(statement)) {
        renewForChange();
        return started(statement, values);
    }
    renew();
    return reading([&] { return started(statement, values); });
}

QStringList ServerDriver::tables() {
    QStringList names;
    const auto rows = run(engine().tables(), {});
    while (rows->next()) names.append(rows->text(0));
    m_tables = names;
    return names;
}

QList<Column> ServerDriver::columns(const QString& table) {
    QList<Column> columns = described(table);
    if (columns.size() == 1 && columns.first().name == noColumnYet) columns.clear();
    m_columns.insert(table, columns);
    return columns;
}

QString ServerDriver::rulesOfTexts() {
    if (!m_rulesOfTexts) {
        const QString question = engine().rulesOfTexts();
        const auto answer = question.isEmpty() ? nullptr : started(question);
        m_rulesOfTexts = answer && answer->next() ? answer->text(0) : QString();
    }
    return *m_rulesOfTexts;
}

void ServerDriver::createTable(const QString& name, const QList<Column>& columns) {
    QStringList definitions;
    for (const Column& column : columns) definitions.append(engine().definition(column));
    if (definitions.isEmpty()) definitions.append(engine().definition({noColumnYet, Type::Integer}));
    (void)started("CREATE TABLE " + Connection::quoted(name) + " (" + definitions.join(", ") + ")" +
                  rulesOfTexts());
}

void ServerDriver::addColumn(const QString& table, const Column& column) {
    const bool first = columns(table).isEmpty();
    addPlainly(table, column);
    if (first) apply(engine().dropColumn(table, noColumnYet));
}

void ServerDriver::dropColumn(const QString& table, const QString& name) {
    if (columns(table).size() == 1) addPlainly(table, {noColumnYet, Type::Integer});
    apply(engine().dropColumn(table, name));
}

void ServerDriver::setNullable(const QString& table, const QString& column, bool nullable) {
    for (Column found : columns(table)) {
        if (found.name != column || found.nullable == nullable) continue;
        if (found.type == Type::Boolean || found.autoIncrement) continue;  // these are never Null
        found.nullable = nullable;
        apply(engine().changeColumn(table, found));
    }
}

QString ServerDriver::rowKey(const QString& table) {
    for (const Column& column : m_columns.contains(table) ? m_columns[table] : columns(table))
        if (column.autoIncrement) return Connection::quoted(column.name);
    return {};
}

qint64 ServerDriver::draw(const QString& table, const QString& column) {
    renewForChange();
    for (const Engine::Command& command : engine().draw(table, column)) {
        const auto statement = started(command.statement, command.values);
        if (statement->columns() > 0) return statement->next() ? statement->integer(0) : 0;
        if (statement->affected() == 0) break;
    }
    return 0;
}

}  // namespace

std::unique_ptr<Driver> database::serverDriver() {
    return std::make_unique<ServerDriver>();
}
