#pragma once

#include "platform/values/values.h"
#include "support/data_set.h"
#include "support/database_server.h"

/// A test's data set on a database server: the registers, and what else is named, as they were when they
/// moved there. Goes after whatever still uses the databases.
class ServerDataSet {
public:
    explicit ServerDataSet(TestDataSet& data, const QStringList& tables = {}) {
        database::Connection direct(database::Kind::Server);
        direct.open(m_server.source());
        for (const char* source : {"MAIN", "SCAN", "ARCH"}) copy(data, source, "NEWMAIN", direct);
        for (const QString& table : QStringList{"SECPROJECT", "SECURITYTBL"} + tables)
            copy(data, "MAIN", table, direct);
        CloseAllConnections();
        glb_strDbKind = "ADOSQL";
        fnSaveProvider(m_server.source(), "%", "_", "AUTO");
        OpenDatabases();
    }
    ~ServerDataSet() {
        CloseAllConnections();
        glb_strProvider.clear();
    }
    ServerDataSet(const ServerDataSet&) = delete;
    ServerDataSet& operator=(const ServerDataSet&) = delete;

private:
    static void copy(TestDataSet& data, const QString& source, const QString& table,
                     database::Connection& to) {
        const QString name = singleDatabaseName(source, table);
        const auto columns = data.databases.columns(source, table);
        to.catalogue().createTable(name, columns);
        auto row = data.databases.connection(source).read("SELECT * FROM [" + table + "]");
        while (row.next()) {
            database::Values values;
            for (int i = 0; i < row.columns(); ++i) values.append(row.value(i));
            to.execute(
                "INSERT INTO [" + name + "] VALUES (" + QStringList(values.size(), "?").join(',') + ')',
                values);
        }
    }

    ServerDatabase m_server;
};
