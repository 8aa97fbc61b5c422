#include "startup/data_sets.h"

#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/settings/installation.h"
#include "startup/databases.h"
#include "startup/workstation.h"

namespace {

const QString table = QStringLiteral("DATASET2K");

/// A character by its decimal code, as the table keeps it.
QString character(const QString& code) {
    const int value = int(values::number(code));
    return value > 0 && value <= 0xFFFF ? QString(QChar(value)) : QString();
}

DataSetRecord read(database::Reader& rows) {
    DataSetRecord set;
    set.PROVIDER = fnSafeTrim(rows.text(u"PROVIDER"));
    set.DATABASE = fnSafeTrim(rows.text(u"DATABASE"));
    set.DATAPATH = fnSafeTrim(rows.text(u"DATAPATH"));
    set.CENTRALPATH = fnSafeTrim(rows.text(u"CENTRALPATH"));
    set.TEMP = fnSafeTrim(rows.text(u"TEMP"));
    set.REMDRIVE = fnSafeTrim(rows.text(u"REMDRIVE"));
    set.PRODUCTTYPE = fnSafeTrim(rows.text(u"PRODUCTTYPE"));
    set.wildcard = character(rows.text(u"WILDCARD"));
    set.numWildcard = character(rows.text(u"NUMWILDCARD"));
    set.DATEFORMAT = fnSafeTrim(rows.text(u"DATEFORMAT"));
    return set;
}

/// Older workstations have the table without these.
void addDialectColumns() {
    using database::Type;
    for (const database::Column& column : {database::Column{"WILDCARD", Type::Text, 5},
                                           {"NUMWILDCARD", Type::Text, 5},
                                           {"DATEFORMAT", Type::Text, 10}})
        fnDoesFieldExist("DESKTOP", table, column, true);
}

/// The first row that fits, or nothing.
template <typename Fits>
std::optional<DataSetRecord> find(Fits fits) {
    const auto search = [&]() -> std::optional<DataSetRecord> {
        if (!DoesTableExist("DESKTOP", table)) return std::nullopt;
        auto rows = desktopDb().read("SELECT * FROM [DATASET2K]");
        while (rows.next())
            if (fits(rows.text(u"NAME"), rows.text(u"DATAPATH").trimmed())) return read(rows);
        return std::nullopt;
    };
    try {
        return search();
    } catch (const database::Error& error) {
        if (error.number() != database::errors::itemNotFound) throw;
    }
    addDialectColumns();
    return search();
}

template <typename Fits>
DataSetRecord load(const QString& name, Fits fits) {
    DataSetRecord set;
    attempt(
        "Error Loading Dataset ",
        [&] {
            if (const auto found = find(fits))
                set = *found;
            else
                set.error = "Data Set " + name + " does not exist";
        },
        ask::Icon::Exclamation);

    const bool files = set.DATABASE.contains("ACCESS");
    if (set.wildcard.isEmpty()) set.wildcard = "%";
    if (set.numWildcard.isEmpty()) set.numWildcard = files ? "#" : "'";
    if (set.DATEFORMAT.isEmpty()) set.DATEFORMAT = files ? "DD/MM/YYYY" : "MM/DD/YYYY";
    return set;
}

/// The kind as the table holds it.
QString storedKind(const QString& kind) {
    if (values::same(kind, u"ADOACCESS")) return "ADO-ACCESS";
    if (values::same(kind, u"ADOSQL")) return "ADO-SQL";
    return kind;
}

}  // namespace

DataSetRecord LoadDataset(const QString& name) {
    return load(name, [&name](const QString& found, const QString&) { return values::same(found, name); });
}

DataSetRecord LoadLocalDataset() {
    // An office may be called "Local Planning".
    return load("LOCAL", [](const QString& found, const QString& dataPath) {
        return found.contains("LOCAL", Qt::CaseInsensitive) &&
               dataPath.startsWith("C:", Qt::CaseInsensitive) &&
               !values::same(dataPath, glb_strDataPath.trimmed());
    });
}

QString FindDataSet(const QString& central, const QString& data, const QString& kind,
                    const QString& productType) {
    QString name;
    attempt(
        "Error Finding Data Sets ",
        [&] {
            if (!DoesTableExist("DESKTOPDB", table)) return;
            QString statement =
                "SELECT [NAME] FROM [DATASET2K] WHERE [CENTRALPATH] = ? AND [DATAPATH] = ? AND [DATABASE] = "
                "?";
            database::Values values = {central, data, storedKind(kind)};
            if (!productType.isEmpty()) {
                statement += " AND [PRODUCTTYPE] = ?";
                values += productType;
            }
            name = desktopDb().value(statement, values).toString().trimmed();
        },
        ask::Icon::Exclamation);
    return name;
}

QStringList LoadDataSetList(const QString& leaveOut) {
    QStringList names;
    attempt(
        "Error Loading Data Sets ",
        [&] {
            if (!DoesTableExist("DESKTOP", table)) return AddDataSetTable();
            auto rows = desktopDb().read("SELECT [NAME] FROM [DATASET2K] ORDER BY [NAME]");
            while (rows.next())
                if (const QString name = rows.text(0).trimmed(); !values::same(name, leaveOut)) names += name;
        },
        ask::Icon::Exclamation);
    return names;
}

void AddDataSetTable() {
    QList<database::Column> columns;
    for (const char* name : {"NAME", "CENTRALPATH", "DATAPATH", "PRODUCTTYPE", "TEMP", "REMDRIVE", "DATABASE",
                             "PROVIDER", "SHOWERRORS", "WILDCARD", "NUMWILDCARD", "DATEFORMAT"})
        columns += {name, database::Type::Text, 255};
    desktopDb().catalogue().createTable(table, columns);
}

void UseDataSet(const DataSetRecord& dataSet) {
    // Whether a workstation has one at all is told by the file that is written last.
    fnSaveProvider(dataSet.PROVIDER, dataSet.wildcard, dataSet.numWildcard, dataSet.DATEFORMAT);
    SaveLocalCfg({glb_strLocalPath, dataSet.CENTRALPATH, dataSet.DATAPATH, dataSet.PRODUCTTYPE, dataSet.TEMP,
                  dataSet.REMDRIVE, dataSet.DATABASE});
}

DataSetChoice presentChoice() {
    const auto lines = [](const QString& file) {
        return fnFileExists(file) ? files::readLines(file) : QStringList();
    };
    return {lines(localCfgFile()), lines(providerFile())};
}

void goBackTo(const DataSetChoice& choice) {
    const own_settings::Writing own;
    files::writeLines(localCfgFile(), choice.workstation);
    files::writeLines(providerFile(), choice.provider);
}

std::unique_ptr<database::Connection> OpenConnection(const DataSetRecord& dataSet, LogicalDb which) {
    const bool files = values::same(storedKind(dataSet.DATABASE), u"ADO-ACCESS");
    auto connection =
        std::make_unique<database::Connection>(files ? database::Kind::File : database::Kind::Server);
    connection->setDialect({dataSet.wildcard, dataSet.DATEFORMAT, files ? "#" : "'"});
    const QString file = dataSet.DATAPATH.trimmed() + "\\" + databaseFileName(which);
    try {
        if (!files)
            connection->open(dataSet.PROVIDER, settings::serverLogin(), settings::databasePassword());
        else if (fnFileExists(file))
            connection->open(file, {}, which == LogicalDb::Main ? settings::databasePassword() : QString());
    } catch (const Failure& failure) {
        if (failure.number() == database::errors::general)
            ask::message("Cant access Database " + file, ask::Icon::Exclamation);
    }
    return connection->isOpen() ? std::move(connection) : nullptr;
}

QString OpenRWDBTable(const QString& table, const QString& alias, database::Connection& connection) {
    if (!connection.isOpen()) connection.open();
    return connection.kind() == database::Kind::Server ? singleDatabaseName(alias, table) : table;
}
