#include "newdataset/data_set.h"

#include <algorithm>

#include "docfiles/backups.h"
#include "foundation/db_access.h"
#include "foundation/passwords.h"
#include "foundation/state.h"
#include "newdataset/schema.h"
#include "platform/clock/clock.h"
#include "platform/database/data_file.h"
#include "platform/database/record_set.h"
#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/programs/associations.h"
#include "platform/settings/installation.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "startup/data_sets.h"
#include "startup/databases.h"

using database::Type;

namespace {

LogicalDb logical(const QString& alias) {
    const auto which = databaseOfAlias(alias);
    if (!which) throw Failure("There is no database named " + alias);
    return *which;
}

QString pathOf(const DataSet& set, LogicalDb which) {
    return (which == LogicalDb::Desktop ? set.localPath : set.dataPath) + '\\' + databaseFileName(which);
}

/// A table that has first rows has this column until they are all there: servers store each new table at
/// once, so whoever is interrupted leaves one without them.
const QString notFilledYet = QStringLiteral("not filled yet");

/// Other tools leave blanks behind a name, and in a file it is then another one: nobody would find the
/// person, the project or the drawing by it. So do spreadsheets with line ends, and web pages with blanks of
/// their own. Where there is one without them already, both stay.
void trimNames(database::Connection& files) {
    const struct {
        const char *table, *column;
        bool isItsOwnName;
    } names[] = {{"NAMESTBL", "[Name]", true},           {"PROJECTBL", "[PROJECT]", true},
                 {"NEWMAIN", "[DWGNO]", true},           {"GROUPTABLE", "[GroupName]", false},
                 {"GROUPTABLE", "[GroupMember]", false}, {"WORKFLOWPATHS", "[StateSignGroup]", false}};
    const QString blanks = "char(9, 10, 13, 32, 160)";
    for (const auto& [table, column, isItsOwnName] : names) {
        if (!files.catalogue().table(table)) continue;
        QString trim = "UPDATE [%1] SET %2 = rtrim(%2, %3) WHERE %2 <> rtrim(%2, %3)";
        if (isItsOwnName)
            trim += " AND NOT EXISTS (SELECT 1 FROM [%1] AS [other] WHERE [other].%2 = rtrim([%1].%2, %3))";
        files.execute(trim.arg(table, column, blanks));
    }
}

DataSetRecord record(const DataSet& set) {
    DataSetRecord record;
    record.DATABASE = set.onServer() ? "ADO-SQL" : "ADO-ACCESS";
    record.PROVIDER = set.server;
    record.DATAPATH = set.dataPath;
    record.CENTRALPATH = set.centralPath;
    record.TEMP = set.temp;
    record.REMDRIVE = "D:";
    record.PRODUCTTYPE = "VELLUMARK";
    record.wildcard = "%";
    record.numWildcard = "_";
    record.DATEFORMAT = set.onServer() ? "MM/DD/YYYY" : "DD/MM/YYYY";
    return record;
}

}  // namespace

DataSet DataSet::in(const QString& folder, const QString& name) {
    DataSet set;
    set.name = name;
    set.localPath = folder + "\\Local";
    set.centralPath = folder + "\\Central";
    set.dataPath = folder + "\\Central\\Data";
    set.temp = folder + "\\Temp";
    return set;
}

Databases::Databases(const DataSet& set) : m_set(set) {}

database::Connection& Databases::connection(const QString& alias) {
    LogicalDb which = logical(alias);
    const bool server = m_set.onServer() && which != LogicalDb::Desktop;
    if (server) which = LogicalDb::Main;
    auto& open = m_open[which];
    if (!open) {
        auto made =
            std::make_unique<database::Connection>(server ? database::Kind::Server : database::Kind::File);
        if (server)
            made->open(m_set.server, settings::serverLogin(), settings::databasePassword());
        else
            made->open(pathOf(m_set, which));
        open = std::move(made);
    }
    return *open;
}

QString Databases::tableName(const QString& alias, const QString& name) const {
    return m_set.onServer() && logical(alias) != LogicalDb::Desktop ? singleDatabaseName(alias, name) : name;
}

QString Databases::table(const QString& alias, const QString& name) const {
    return database::Connection::quoted(tableName(alias, name));
}

QStringList Databases::aliases() {
    QStringList all;
    for (const schema::Table& table : schema::tables()) all += table.databases;
    all.removeDuplicates();
    return all;
}

void Databases::create() {
    if (holdWork())
        throw Failure("There is a data set already in " +
                      (m_set.onServer() ? "that server's database" : m_set.dataPath) +
                      ". To let this workstation work with it, give the same command with --join.");
    complete();
}

void Databases::complete() {
    const QList<rows::Table> firstRows = rows::readAll("start");
    for (const QString& alias : aliases()) {
        createMissingFile(alias);
        database::Connection& own = connection(alias);
        database::Transaction whole(own);
        QHash<QString, QList<rows::Table>> filled;  // by the table that they go into
        for (const rows::Table& rows : firstRows)
            if (logical(rows.database) == logical(alias)) filled[tableName(alias, rows.name)].append(rows);
        for (const schema::Table& described : schema::tables())
            if (const QString name = tableName(alias, described.name);
                described.databases.contains(alias) && filled.contains(name) && !own.catalogue().table(name))
                own.catalogue().createTable(
                    name, described.columns + QList<database::Column>{{notFilledYet, Type::Integer}});
        createTables(alias);
        for (const auto& [name, tables] : filled.asKeyValueRange()) {
            const bool isNew = own.catalogue().column(name, notFilledYet).has_value();
            const QString quoted = database::Connection::quoted(name);
            // Early versions left lists of parts empty, and then no part can be created with its drawing.
            const bool isLacking = tables.first().database == u"PARTSDB" &&
                                   own.value("SELECT count(*) FROM " + quoted).toInt() == 0;
            if (!isNew && !isLacking) continue;
            own.execute("DELETE FROM " + quoted);
            for (const rows::Table& rows : tables) insert(alias, rows);
            if (isNew) own.catalogue().dropColumn(name, notFilledYet);
        }
        if (own.kind() == database::Kind::File) trimNames(own);
        whole.commit();
    }
}

bool Databases::holdWork() {
    const QList<rows::Table> firstRows = rows::readAll("start");
    for (const QString& alias : aliases()) {
        const LogicalDb which = logical(alias);
        if (which == LogicalDb::Desktop || (!m_set.onServer() && !files::exists(pathOf(m_set, which))))
            continue;
        const QStringList present = connection(alias).catalogue().tables();
        for (const schema::Table& described : schema::tables()) {
            const auto fillsIt = [&](const rows::Table& rows) {
                return logical(rows.database) == which && values::same(rows.name, described.name);
            };
            if (described.databases.contains(alias) &&
                present.contains(tableName(alias, described.name), Qt::CaseInsensitive) &&
                std::ranges::none_of(firstRows, fillsIt) &&
                connection(alias).value("SELECT count(*) FROM " + table(alias, described.name)).toInt() > 0)
                return true;
        }
    }
    return false;
}

void Databases::createMissingFile(const QString& alias) const {
    const LogicalDb which = logical(alias);
    // The programs look for the main database's file in the server kind too.
    if (m_set.onServer() && which != LogicalDb::Desktop && which != LogicalDb::Main) return;
    const QString path = pathOf(m_set, which);
    if (!files::exists(path))
        database::createFile(
            path, which == LogicalDb::Desktop ? database::Use::ThisMachine : database::Use::Shared);
    else if (which != LogicalDb::Desktop)
        disk::shareWithFolder(files::native(path));  // a restored one may be writable for its restorer alone
}

QStringList Databases::createTables(const QString& alias) {
    database::Transaction whole(connection(alias));
    database::Catalogue catalogue = connection(alias).catalogue();
    const QStringList present = catalogue.tables();
    QStringList added;
    for (const schema::Table& described : schema::tables()) {
        if (!described.databases.contains(alias)) continue;
        const QString name = tableName(alias, described.name);
        if (present.contains(name, Qt::CaseInsensitive)) {
            QStringList columns;
            for (const database::Column& column : catalogue.columns(name)) columns.append(column.name);
            for (const database::Column& column : described.columns)
                if (!columns.contains(column.name, Qt::CaseInsensitive)) catalogue.addColumn(name, column);
        } else {
            catalogue.createTable(name, described.columns);
            added.append(described.name);
        }
        for (const QStringList& columns : described.indexes) catalogue.addIndex(name, columns);
    }
    whole.commit();
    return added;
}

void Databases::insert(const QString& alias, const QString& name, const QStringList& columns,
                       const database::Values& values) {
    connection(alias).execute("INSERT INTO " + table(alias, name) + " (" +
                                  database::Connection::quoted(columns) + ") VALUES (?" +
                                  QStringLiteral(", ?").repeated(columns.size() - 1) + ")",
                              values);
}

QList<database::Column> Databases::columns(const QString& alias, const QString& table) {
    return connection(alias).catalogue().columns(tableName(alias, table));
}

void Databases::insert(const QString& alias, const rows::Table& rows) {
    const auto all = columns(alias, rows.name);
    const auto column = [&](const QString& name) {
        for (const database::Column& one : all)
            if (values::same(one.name, name)) return one;
        throw Failure("The table " + rows.name + " has no column " + name);
    };
    for (const QStringList& row : rows.rows) {
        QStringList names;
        database::Values values;
        for (qsizetype n = 0; n < row.size(); ++n) {
            if (rows.columns[n] != QLatin1String("ON")) {
                names.append(rows.columns[n]);
                values.append(typed(column(rows.columns[n]), row[n]));
                continue;
            }
            for (const QString& name : row[n].split(' ', Qt::SkipEmptyParts)) {
                names.append(column(name).name);
                values.append(true);
            }
        }
        insert(alias, rows.name, names, values);
    }
}

QVariant Databases::typed(const database::Column& column, QString value) const {
    switch (column.type) {
        case Type::Integer:
        case Type::Long:
            return value.isEmpty() ? QVariant() : QVariant(int(values::number(value)));
        case Type::Double:
            return values::number(value);
        case Type::Boolean:
            return !value.isEmpty() && values::boolean(value);
        case Type::Date:
            return value.isEmpty() ? values::unsetDate()
                                   : clocks::now().date().addDays(qint64(values::number(value))).startOfDay();
        default:
            break;
    }
    if (values::same(column.name, u"Password")) return fnScramblePassword(value);
    return value.replace("<LOCAL>", m_set.localPath).replace("<CENTRAL>", m_set.centralPath);
}

void createFolders(const DataSet& set) {
    for (const char* folder : {"", "\\IniFiles", "\\TEMP", "\\Orphans"})
        files::createFolder(set.localPath + folder);
    for (const char* folder : {"", "\\BORDERS", "\\help", "\\ICONS", "\\Inifiles", "\\MOVIES", "\\OLDIDG",
                               "\\Projects", "\\Recycle", "\\REGS", "\\REPORTS", "\\TRANSMIT", "\\ViewSet"})
        files::createFolder(set.centralPath + folder);
    files::createFolder(set.dataPath);
    files::createFolder(set.temp);
    createBackupStore(set.centralPath, set.dataPath);
}

void addMissingTypes(Databases& databases) {
    for (rows::Table& types : rows::read("start/desktop")) {
        const qsizetype type = types.columns.indexOf("EXT");
        types.rows.removeIf([&](const QStringList& row) {
            return databases.connection("DESKTOP")
                       .value("SELECT count(*) FROM [AppsTable] WHERE [EXT] = ?", {row[type]})
                       .toInt() > 0;
        });
        databases.insert("DESKTOP", types);
    }
}

void findApplications(Databases& databases) {
    database::RecordSet rows(databases.connection("DESKTOP"), "AppsTable", "[AppRunfile] IS NULL");
    for (int row = 0; row < rows.count(); ++row) {
        rows.go(row);
        const auto application = programs::associated(rows.text(u"EXT"));
        const QString path =
            application ? files::system(programs::find(application->command.program)) : QString();
        const qsizetype end = path.lastIndexOf('\\');
        // A program that needs switches is left to the association, which is asked when a file is opened.
        if (end < 0 || application->command.arguments.size() > 1) continue;
        rows.set(u"AppPath", path.left(end));
        rows.set(u"AppRunfile", path.mid(end + 1));
        rows.update();
    }
}

/// Colleagues reach him inside the system, until he has an address.
void addManager(Databases& databases, const QString& password) {
    const QString table = "NAMESTBL";
    QStringList rights;
    for (const database::Column& column : databases.columns("CRVDB", table))
        if (column.name.startsWith("Sec") && column.name != "SecIssuedDocOnly") rights.append(column.name);
    databases.insert(
        "CRVDB", {table,
                  {"Name", "Full Name", "UserType", "Password", "Interface", "InterfaceStyle", "RedlineExt",
                   "REDLINECOLOUR", "REDLINEWIDTH", "REDLINELAYER", "ENABLEREFERENCES", "MailType", "ON"},
                  {{"MANAGER", "Manager", "VMUSER", password, "DRAW", "DRAWING", ".XCM", "255", "2", "1",
                    "True", "VELLUMARK", rights.join(' ')}}});
}

void markVersion(Databases& databases) {
    if (isCurrent(databases)) return;
    database::Transaction whole(databases.connection("CRVDB"));
    databases.connection("CRVDB").execute("DELETE FROM [DATASETVERSION]");
    databases.insert("CRVDB", "DATASETVERSION", {"VERSION"}, {schema::version()});
    whole.commit();
}

bool isCurrent(Databases& databases) {
    try {
        return databases.connection("CRVDB").value("SELECT [VERSION] FROM [DATASETVERSION]") ==
               schema::version();
    } catch (const Failure&) {
        return false;
    }
}

void offerDataSet(Databases& databases, const DataSet& set) {
    const DataSetRecord row = record(set);
    const auto code = [](const QString& character) { return QString::number(character[0].unicode()); };
    database::Connection& own = databases.connection("DESKTOP");
    // One that is offered already has moved.
    const qint64 present = own.execute(
        "UPDATE [DATASET2K] SET [CENTRALPATH] = ?, [DATAPATH] = ?, [DATABASE] = ?, [PROVIDER] = ?, "
        "[DATEFORMAT] = ? WHERE [NAME] = ?",
        {row.CENTRALPATH, row.DATAPATH, row.DATABASE, row.PROVIDER, row.DATEFORMAT, set.name});
    if (present == 0)
        databases.insert(
            "DESKTOP", "DATASET2K",
            {"NAME", "CENTRALPATH", "DATAPATH", "PRODUCTTYPE", "TEMP", "REMDRIVE", "DATABASE", "PROVIDER",
             "SHOWERRORS", "WILDCARD", "NUMWILDCARD", "DATEFORMAT"},
            {set.name, row.CENTRALPATH, row.DATAPATH, row.PRODUCTTYPE, row.TEMP, row.REMDRIVE, row.DATABASE,
             row.PROVIDER, "", code(row.wildcard), code(row.numWildcard), row.DATEFORMAT});
    if (!protectStoredPasswords(own))
        throw Failure("The desktop database holds a password, and can't be kept from other accounts");
}

void chooseDataSet(const DataSet& set) {
    glb_strLocalPath = set.localPath;
    UseDataSet(record(set));
}
