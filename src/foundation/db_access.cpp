#include "foundation/db_access.h"

#include "foundation/connections.h"
#include "foundation/logs.h"
#include "foundation/report.h"
#include "platform/values/values.h"

void OpenDBTable(QString& table, const QString& alias, database::Connection*& connection, qint16& wasOpen) {
    auto which = databaseOfAlias(alias);
    if (singleDatabase())
        which = LogicalDb::Main;
    else if (!which || which == LogicalDb::Desktop || values::same(alias, u"MAINDB"))
        return;
    try {
        wasOpen = connectionTo(*which).isOpen();
        connection = &openedConnectionTo(*which);
        table = MapTableName(alias, table);
    } catch (const Failure& failure) {
        WriteErrorLog("OpenDBTable", failure, alias + ":" + table);
        throw;
    }
}

void CloseDBTable(database::Connection*, const QString& alias) {
    if (const auto which = databaseOfAlias(alias)) releaseConnectionTo(*which);
}

QString MapTableName(const QString& alias, const QString& table) {
    return singleDatabase() ? singleDatabaseName(alias, table) : table;
}

QString singleDatabaseName(const QString& alias, const QString& table) {
    enum Group { Register, Parts, Other };
    static const QStringList registerTables = {"NEWMAIN",   "HISTORY",   "DEVHISTORY",   "DISTRIBUTION",
                                               "FOLDERTBL", "REFERENCE", "WORKFLOWDOCS", "WORKFLOWENTRIES",
                                               "TREEGROUP", "ALIAS",     "CHECKTBL"};
    const QString name = table.toUpper();
    const Group group = registerTables.contains(name)              ? Register
                        : name == "PARTS" || name == "PARTSLISTBL" ? Parts
                                                                   : Other;

    // What each word adds to a table's name, by the table's group; no entry: the name stays as it is, letter
    // case included. The words of one database differ on purpose: the tables were named this way.
    struct Suffixes {
        QStringView word, ofGroup[3];
    };
    static constexpr Suffixes suffixes[] = {
        {u"MAIN", {u"", u"", u""}},
        {u"CRVDB", {u"", u"", u""}},
        {u"ARCH", {u"-ARCH", u"-ARCH", u"-ARCH"}},
        {u"ARCHDB", {u"-ARCH", u"-ARCH", u"-ARCH"}},
        {u"SCAN", {u"-SCAN", {}, u"-SCAN"}},
        {u"SCANDB", {u"-SCAN", {}, u"-SCAN"}},
        {u"PLIN", {u"-PLIN", {}, {}}},
        {u"PLINTH", {u"-PLIN", {}, u"-PLIN"}},
        {u"PLINTHDB", {u"-PLIN", {}, u"-PLIN"}},
        {u"LOGDB", {{}, {}, u"-LOG"}},
        {u"PARTSDB", {{}, u"-PARTS", u"-PARTS"}},
        {u"PARTS", {{}, u"", {}}},
        {u"TESSER", {{}, {}, u"-TESSER"}},
        {u"TESSERDB", {{}, {}, u"-TESSER"}},
    };
    for (const auto& [word, ofGroup] : suffixes)
        if (values::same(alias, word))
            return ofGroup[group].isNull() ? table : name + ofGroup[group].toString();
    return table;
}

BorrowedTable::BorrowedTable(const QString& table, const QString& alias) : m_name(table), m_alias(alias) {
    OpenDBTable(m_name, m_alias, m_connection, m_wasOpen);
    if (!m_connection)
        throw Failure("There is no database \"" + alias + "\" of " + table, database::errors::closed);
}

BorrowedTable::BorrowedTable(const QString& table, database::Connection& connection)
    : m_name(table), m_connection(&connection), m_wasOpen(1) {}

BorrowedTable::~BorrowedTable() {
    if (!m_wasOpen) CloseDBTable(m_connection, m_alias);
}

database::Connection& desktopDb() {
    return openedConnectionTo(LogicalDb::Desktop);
}

void OpenTesser() {
    if (singleDatabase()) return;
    try {
        openedConnectionTo(LogicalDb::Submissions);
    } catch (const database::Error& error) {
        if (error.number() != database::errors::general) {
            ask::message(QString("OpenTesser:%1\r\n%2").arg(error.description()).arg(error.number()),
                         ask::Icon::Information, "Vellumark Error");
            return;
        }
        QString reports;
        for (const auto& report : error.reports()) reports += report.description + "\r\n";
        ask::message(reports.isEmpty() ? error.description() : reports);
        throw EndProgram();
    }
}

void CloseTesser() {
    releaseConnectionTo(LogicalDb::Submissions);
}
