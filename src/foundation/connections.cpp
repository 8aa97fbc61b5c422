#include "foundation/connections.h"

#include <array>

#include "foundation/state.h"
#include "platform/database/background_read.h"
#include "platform/database/data_file.h"
#include "platform/settings/installation.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"

namespace {

struct Known {
    QStringView fileName;
    std::array<QStringView, 3> aliases;
};
// In the order of LogicalDb.
constexpr std::array<Known, 8> databases = {
    {{u"CRVDB.MDB", {u"CRVDB", u"MAIN", u"MAINDB"}},
     {u"ARCHDB.MDB", {u"ARCH", u"ARCHDB"}},
     {u"SCANDB.MDB", {u"SCAN", u"SCANDB"}},
     {u"ZIZIDIZ.MDB", {u"PARTS", u"PARTSDB"}},
     {u"CRVLOG.MDB", {u"LOG", u"LOGDB"}},
     {u"PLINTH.MDB", {u"PLINTH", u"PLINTHDB"}},
     {u"TESSER.MDB", {u"TESSER", u"TESSERDB"}},
     {u"DESKTOP2000.MDB", {u"DESKTOP", u"DESKTOPDB", u"DESKTOP2000"}}}};

std::array<QString, databases.size()> paths;

database::Connection& server() {
    static database::Connection connection(database::Kind::Server);
    return connection;
}

database::Connection& file(LogicalDb which) {
    static std::array<std::unique_ptr<database::Connection>, databases.size()> connections;
    auto& connection = connections[size_t(which)];
    if (!connection) connection = std::make_unique<database::Connection>(database::Kind::File);
    return *connection;
}

}  // namespace

bool singleDatabase() {
    return values::same(glb_strDbKind, u"ADOSQL");
}

std::optional<LogicalDb> databaseOfAlias(const QString& alias) {
    if (alias.isEmpty()) return LogicalDb::Main;
    for (size_t which = 0; which < databases.size(); ++which)
        for (const QStringView word : databases[which].aliases)
            if (values::same(alias, word)) return LogicalDb(which);
    return std::nullopt;
}

QString databaseFileName(LogicalDb which) {
    return databases[size_t(which)].fileName.toString();
}

QString databaseFile(LogicalDb which) {
    return paths[size_t(which)];
}

void setDatabaseFile(LogicalDb which, const QString& path) {
    if (path == databaseFile(which)) return;
    file(which).close();
    paths[size_t(which)] = path;
}

database::Connection& connectionTo(LogicalDb which) {
    return singleDatabase() && which != LogicalDb::Desktop ? server() : file(which);
}

database::Connection& openedConnectionTo(LogicalDb which) {
    auto& connection = connectionTo(which);
    if (connection.isOpen()) return connection;
    connection.setDialect({glb_strWildcard, glb_strDateFormat, glb_strDateDelim});
    if (&connection == &server())
        connection.open();
    else
        connection.open(databaseFile(which), "Admin",
                        which == LogicalDb::Main ? settings::databasePassword() : QString());
    return connection;
}

void releaseConnectionTo(LogicalDb which) {
    if (singleDatabase() || which == LogicalDb::Main || which == LogicalDb::Desktop) return;
    connectionTo(which).close();
}

void CloseAllConnections() {
    waits::paint();
    for (size_t which = 0; which < databases.size(); ++which)
        if (LogicalDb(which) != LogicalDb::Submissions) file(LogicalDb(which)).close();
    server().close();
    database::closeBackgroundConnection();
    database::releaseFiles();
    waits::paint();
}
