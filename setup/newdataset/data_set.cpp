#include "newdataset/data_set.h"

#include "foundation/passwords.h"
#include "newdataset/schema.h"
#include "platform/clock/clock.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"

using database::Connection;
using database::Type;

namespace {

/// Which file a database lies in and which schemas describe its tables.
struct Logical {
    QString alias, file;
    QStringList schemas;
};

const QList<Logical>& logicals() {
    static const QList<Logical> all = {{"CRVDB", "CRVDB.MDB", {"register", "main"}},
                                       {"ARCHDB", "ARCHDB.MDB", {"register"}},
                                       {"SCANDB", "SCANDB.MDB", {"register"}},
                                       {"PARTSDB", "ZIZIDIZ.MDB", {"parts"}},
                                       {"LOGDB", "CRVLOG.MDB", {"log"}},
                                       {"DESKTOP", "DESKTOP2000.MDB", {"desktop"}}};
    return all;
}

const Logical& logical(const QString& alias) {
    for (const Logical& one : logicals())
        if (one.alias == alias) return one;
    throw Failure("There is no database named " + alias);
}

QString pathOf(const DataSet& set, const Logical& one) {
    return (one.alias == QLatin1String("DESKTOP") ? set.localPath : set.dataPath) + '\\' + one.file;
}

QString dateFormat(const DataSet& set) {
    return set.onServer() ? QStringLiteral("MM/DD/YYYY") : QStringLiteral("DD/MM/YYYY");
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

Connection& Databases::connection(const QString& alias) {
    auto& open = m_open[alias];
    if (!open) {
        open = std::make_unique<Connection>(database::Kind::File);
        open->open(pathOf(m_set, logical(alias)));
    }
    return *open;
}

QString Databases::table(const QString& alias, const QString& name) const {
    Q_UNUSED(alias)
    return Connection::quoted(name);
}

void Databases::create() {
    for (const Logical& one : logicals()) {
        database::createFile(pathOf(m_set, one));
        Connection& made = connection(one.alias);
        database::Transaction whole(made);
        for (const QString& file : one.schemas)
            for (const schema::Table& table : schema::tables(file)) {
                made.catalogue().createTable(table.name, table.columns);
                for (const QStringList& columns : table.indexes) {
                    QStringList quoted;
                    for (const QString& column : columns) quoted.append(Connection::quoted(column));
                    made.execute("CREATE INDEX " + Connection::quoted(table.name + '_' + columns.join('_')) +
                                 " ON " + Connection::quoted(table.name) + " (" + quoted.join(", ") + ")");
                }
            }
        whole.commit();
    }
}

void Databases::insert(const QString& alias, const QString& name, const QStringList& columns,
                       const database::Values& values) {
    QStringList quoted;
    for (const QString& column : columns) quoted.append(Connection::quoted(column));
    connection(alias).execute("INSERT INTO " + table(alias, name) + " (" + quoted.join(", ") + ") VALUES (?" +
                                  QStringLiteral(", ?").repeated(columns.size() - 1) + ")",
                              values);
}

void Databases::insert(const QString& alias, const rows::Table& rows) {
    const auto columns = connection(alias).catalogue().columns(rows.name);
    const auto column = [&](const QString& name) {
        for (const database::Column& one : columns)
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
    for (const char* folder : {"", "\\BORDERS", "\\ICONS", "\\Inifiles", "\\MOVIES", "\\OLDIDG", "\\Projects",
                               "\\Recycle", "\\REGS", "\\REPORTS", "\\TRANSMIT", "\\ViewSet"})
        files::createFolder(set.centralPath + folder);
    files::createFolder(set.dataPath);
    files::createFolder(set.temp);
}

void chooseDataSet(const DataSet& set, const QString& drive) {
    files::writeLines(set.localPath + "\\Provider.Cfg", {set.provider, "%", "_", dateFormat(set)});
    files::writeLines(
        drive + "\\FOLPATW" + qEnvironmentVariable("FOLNUM") + ".CFG",
        {set.localPath, set.centralPath, set.dataPath, "VELLUMARK", set.temp, set.removableDrive,
         set.onServer() ? QStringLiteral("ADO-SQL") : QStringLiteral("ADO-ACCESS")});
}

void offerDataSet(Databases& databases, const DataSet& set) {
    databases.insert("DESKTOP", "DATASET2K",
                     {"NAME", "CENTRALPATH", "DATAPATH", "PRODUCTTYPE", "TEMP", "REMDRIVE", "DATABASE",
                      "PROVIDER", "WILDCARD", "NUMWILDCARD", "DATEFORMAT"},
                     {set.name, set.centralPath, set.dataPath, "VELLUMARK", set.temp, set.removableDrive,
                      set.onServer() ? "ADO-SQL" : "ADO-ACCESS", set.provider, QString::number('%'),
                      QString::number('_'), dateFormat(set)});
}

void fillStart(Databases& databases) {
    for (const rows::Table& table : rows::read("start/main")) databases.insert("CRVDB", table);
    for (const rows::Table& table : rows::read("start/desktop")) databases.insert("DESKTOP", table);
}

void addManager(Databases& databases, const QString& password) {
    QStringList rights;
    for (const database::Column& column : databases.connection("CRVDB").catalogue().columns("NAMESTBL"))
        if (column.name.startsWith("Sec") && column.name != "SecIssuedDocOnly") rights.append(column.name);
    databases.insert(
        "CRVDB",
        {"NAMESTBL",
         {"Name", "Full Name", "UserType", "Password", "Interface", "InterfaceStyle", "RedlineExt",
          "ENABLEREFERENCES", "ON"},
         {{"MANAGER", "Manager", "VMUSER", password, "DRAW", "DRAWING", ".XCM", "True", rights.join(' ')}}});
}
