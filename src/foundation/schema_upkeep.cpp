#include "foundation/schema_upkeep.h"

#include "foundation/connections.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/report.h"
#include "platform/values/values.h"
#include "platform/wait/no_events.h"

namespace {

/// A table and the catalogue of the database that an alias names, for a scope.
class Listed {
public:
    Listed(const QString& alias, const QString& logicalTable) {
        const auto which = databaseOfAlias(alias);
        if (!which) throw Failure("\"" + alias + "\" names no database");
        m_which = *which;
        m_wasOpen = connectionTo(m_which).isOpen();
        m_connection = &openedConnectionTo(m_which);
        table = m_which == LogicalDb::Desktop ? logicalTable : MapTableName(alias, logicalTable);
    }
    ~Listed() {
        if (!m_wasOpen) releaseConnectionTo(m_which);
    }
    Listed(const Listed&) = delete;
    Listed& operator=(const Listed&) = delete;

    QString table;
    [[nodiscard]] database::Catalogue catalogue() { return m_connection->catalogue(); }
    database::Connection* operator->() { return m_connection; }

private:
    LogicalDb m_which = LogicalDb::Main;
    database::Connection* m_connection = nullptr;
    bool m_wasOpen = false;
};

QString typeWord(database::Type type) {
    switch (type) {
        case database::Type::Text:
            return "STRING";
        case database::Type::Memo:
            return "MEMO";
        case database::Type::Integer:
            return "INTEGER";
        case database::Type::Long:
            return "LONG";
        case database::Type::Double:
            return "DOUBLE";
        case database::Type::Boolean:
            return "BOOLEAN";
        case database::Type::Date:
            return "DATE";
        case database::Type::Binary:
            break;
    }
    return "BINARY";
}

void reportColumn(const QString& table, const database::Column& column, const Failure& failure) {
    if (failure.number() == database::errors::general) {
        ask::message("An attempt to add Field " + column.name + "\r\nto table " + table + "\r\nof Type " +
                         typeWord(column.type) + "\r\nLength " + QString::number(column.width) +
                         "\r\nfailed. As this could not be performed you may need to add it manually",
                     ask::Icon::Exclamation);
        return;
    }
    ask::message("Error checking if field " + column.name + " from Table " + table + " Exists\r\n" +
                 failure.description());
    WriteErrorLog("fnDoesFieldExist", failure, "Resuming next");
}

}  // namespace

bool DoesTableExist(const QString& alias, const QString& table, bool create) {
    try {
        Listed listed(alias, table);
        if (listed.catalogue().table(listed.table)) return true;
        if (create) listed.catalogue().createTable(listed.table, {});
    } catch (const Failure& failure) {
        WriteErrorLog("vmDBFunctions.DoesTableExist", failure,
                      "Checking for table " + table + " in " + alias);
        if (create && singleDatabase() && alias == "TESSER" &&
            !ask::confirmed("The SQL database you have connected to, is not populated for Tesser Server\r\n"
                            "Continue ? (Many errors)",
                            ask::Icon::Exclamation, ask::productName, 2))
            throw EndProgram();
    }
    return false;
}

bool fnDoesFieldExist(const QString& alias, const QString& table, const database::Column& column, bool add) {
    try {
        Listed listed(alias, table);
        auto catalogue = listed.catalogue();
        if (const auto found = catalogue.column(listed.table, column.name)) {
            if (add && found->type != database::Type::Memo && column.width != 0 &&
                column.width != found->width)
                fnRedefineFieldSize(alias, table, found->name, column.width);
            return true;
        }
        if (!add) return false;
        if (catalogue.table(listed.table))
            catalogue.addColumn(listed.table, column);
        else
            catalogue.createTable(listed.table, {column});
    } catch (const Failure& failure) {
        if (waits::inTransaction()) throw;  // others would wait until the person has answered
        reportColumn(table, column, failure);
    }
    return false;
}

void addMissingFields(const QString& alias, const QString& table, const QList<database::Column>& columns) {
    QStringList present;
    quietly([&] {
        Listed listed(alias, table);
        for (const database::Column& column : listed.catalogue().columns(listed.table))
            present.append(column.name);
    });
    for (const database::Column& column : columns)
        if (!present.contains(column.name, Qt::CaseInsensitive)) fnDoesFieldExist(alias, table, column, true);
}

void fnRedefineFieldSize(const QString& alias, const QString& table, const QString& column, int width) {
    try {
        Listed listed(alias, table);
        listed.catalogue().resizeColumn(listed.table, column, width);
    } catch (const Failure& failure) {
        WriteErrorLog("fnRedefineFieldSize", failure, "Resizing " + alias + "-" + table + "-" + column);
    }
}

void fnSetFieldProperty(const QString& alias, const QString& table, const QString& column, bool nullable) {
    quietly([&] {
        Listed listed(alias, table);
        listed.catalogue().setNullable(listed.table, column, nullable);
    });
}

void fnRenameField(const QString& alias, const QString& table, const QString& from, const QString& to) {
    quietly([&] {
        Listed listed(alias, table);
        listed.catalogue().renameColumn(listed.table, from, to);
    });
}

bool fnCopyColumn(const QString& alias, const QString& table, const QString& source, const QString& target) {
    qint64 changed = 0;
    quietly([&] {
        Listed listed(alias, table);
        changed = listed->execute("UPDATE " + database::Connection::quoted(listed.table) + " SET " +
                                  database::Connection::quoted(target) + " = " +
                                  database::Connection::quoted(source));
    });
    return changed != 0;
}
