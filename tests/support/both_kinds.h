#pragma once

#include <gtest/gtest.h>

#include "newdataset/schema.h"
#include "support/data_set.h"
#include "support/database_server.h"

/// A test's data set, moved with every table and row to a database server. From then on the rules work there:
/// reach the tables through BorrowedTable, since the data set's own connections still lead to the files.
class MovedToServer {
public:
    explicit MovedToServer(TestDataSet& data) {
        DataSet set = data.set;
        set.server = m_server.source();
        Databases there(set);
        for (const QString& alias : Databases::aliases())
            if (alias != u"DESKTOP") there.createTables(alias);
        database::Transaction whole(there.connection("CRVDB"));
        for (const schema::Table& table : schema::tables())
            for (const QString& alias : table.databases)
                if (alias != u"DESKTOP") copy(data.databases, there, alias, table.name);
        whole.commit();
        CloseAllConnections();
        CloseTesser();
        glb_strDbKind = "ADOSQL";
        // A data set that came from files may go on with their wildcard, which no server knows.
        fnSaveProvider(m_server.source(), "*", "_", "AUTO");
        OpenDatabases();
    }
    ~MovedToServer() {
        CloseAllConnections();
        glb_strProvider.clear();
    }
    MovedToServer(const MovedToServer&) = delete;
    MovedToServer& operator=(const MovedToServer&) = delete;

    [[nodiscard]] QString source() const { return m_server.source(); }

private:
    static void copy(Databases& from, Databases& to, const QString& alias, const QString& table) {
        auto row = from.connection(alias).read("SELECT * FROM " + from.table(alias, table));
        while (row.next()) {
            QStringList names;
            database::Values values;
            for (int column = 0; column < row.columns(); ++column) {
                names.append(row.name(column));
                values.append(row.null(column) ? QVariant() : row.value(column));
            }
            to.insert(alias, table, names, values);
        }
    }

    ServerDatabase m_server;
};

/// For the tests that must hold on files and on a server. Making the server's tables takes a second or two.
///     class IssueOnBoth : public OnBothKinds {};
///     TEST_P(IssueOnBoth, ...) { ... }
///     ON_FILES_AND_SERVER(IssueOnBoth);
class OnBothKinds : public testing::TestWithParam<const char*> {
protected:
    OnBothKinds() {
        if (onServer()) server.emplace(data);
    }
    [[nodiscard]] static bool onServer() { return QLatin1String(GetParam()) == u"Server"; }

    TestDataSet data;
    std::optional<MovedToServer> server;
};

#define ON_FILES_AND_SERVER(Fixture)                                          \
    INSTANTIATE_TEST_SUITE_P(On, Fixture, testing::Values("Files", "Server"), \
                             [](const auto& kind) { return std::string(kind.param); })
