#include "newdataset/workstation.h"

#include <QUuid>

#include "desktop/kept_trays.h"
#include "docfiles/session/session_data_set.h"
#include "foundation/state.h"
#include "newdataset/password_prompt.h"
#include "newdataset/places.h"
#include "newdataset/schema.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "startup/data_sets.h"

namespace {

bool isFound(database::Connection& connection, const QString& table) {
    try {
        (void)connection.read("SELECT 1 FROM " + table + " WHERE 1 = 0");
        return true;
    } catch (const Failure& failure) {
        if (failure.number() != database::errors::noTable) throw;
        return false;
    }
}

/// A server that keeps the names of tables in small letters writes them so into its dumps. One that tells
/// letters apart, as they usually do on Linux, finds such a table only once it has its name again.
void giveTablesTheirNames(Databases& databases) {
    database::Connection& server = databases.connection("CRVDB");
    const QStringList present = server.catalogue().tables();
    for (const schema::Table& described : schema::tables())
        for (const QString& alias : described.databases) {
            const QString name = databases.table(alias, described.name);  // in brackets
            const auto isIt = [&](const QString& one) { return values::same('[' + one + ']', name); };
            const auto written = std::ranges::find_if(present, isIt);
            if (std::ranges::count_if(present, isIt) > 1)
                throw Failure("The server's database has the table " + *written +
                              " twice, in small and in large letters: a dump was restored beside earlier "
                              "tables. Restore it into an empty database, or delete the tables that nobody "
                              "works with any more");
            if (alias == u"DESKTOP" || written == present.end() || isFound(server, name)) continue;
            server.execute("ALTER TABLE " + database::Connection::quoted(*written) + " RENAME TO " + name);
        }
}

/// By this a data set is known wherever it lies. Early ones have none before they are completed.
QString idOf(Databases& databases, const DataSet& set) {
    const QString settings = databases.table("CRVDB", "SERVERSETTINGS");
    return hasTable(databases, set, "CRVDB", "SERVERSETTINGS") &&
                   databases.connection("CRVDB").catalogue().column(settings.mid(1).chopped(1), "DataSetId")
               ? databases.connection("CRVDB")
                     .value("SELECT [DataSetId] FROM " + settings)
                     .toString()
                     .trimmed()
               : QString();
}

/// Which data set has a name here.
void remember(Databases& databases, const DataSet& set) {
    databases.connection("CRVDB").execute(
        "UPDATE " + databases.table("CRVDB", "SERVERSETTINGS") +
            " SET [DataSetId] = ? WHERE [DataSetId] IS NULL OR [DataSetId] = ''",
        {QUuid::createUuid().toString(QUuid::WithoutBraces)});
    database::Connection& own = databases.connection("DESKTOP");
    if (!own.catalogue().table("KNOWNSETS"))
        own.catalogue().createTable("KNOWNSETS",
                                    {{"NAME", database::Type::Text, 50}, {"ID", database::Type::Text, 40}});
    database::Transaction whole(own);
    own.execute("DELETE FROM [KNOWNSETS] WHERE [NAME] = ?", {set.name});
    own.execute("INSERT INTO [KNOWNSETS] ([NAME],[ID]) VALUES (?,?)", {set.name, idOf(databases, set)});
    whole.commit();
}

/// A workstation's own stays.
void writeFirstLayout(const DataSet& set) {
    const auto write = [&](const QString& name, const QStringList& lines) {
        const QString file = set.localPath + '\\' + name;
        if (!files::exists(file)) files::writeLines(file, lines);
    };
    // The desktop's place is left to the program (four zeros); the panes' shares follow.
    write("SCREEN.DAT", {"0", "0", "0", "0", "0.4", "0.64", "0.6", "0.64", "0.36"});
    // Left, top, width and height in twips, and whether Document Info is shown. The window is fitted to the
    // screen, and so fills any.
    write("Vm2kView.cfg", {"Vellumark - Viewer Settings", "0", "0", "60000", "45000", "False"});
}

}  // namespace

bool isAnother(Databases& databases, const DataSet& set) {
    database::Connection& own = databases.connection("DESKTOP");
    const QString id = idOf(databases, set),
                  known =
                      own.catalogue().table("KNOWNSETS")
                          ? own.value("SELECT [ID] FROM [KNOWNSETS] WHERE [NAME] = ?", {set.name}).toString()
                          : QString();
    return !id.isEmpty() && !known.isEmpty() && !values::same(id, known);
}

void agreeToReplace(const DataSet& set, const Offered& before) {
    if (!askYes(
            "This workstation has a data set \"" + set.name + "\" already, in\n  " + before.central +
            "\nand this seems to be another one. It would get the deliveries that wait here for that.\n"
            "Answer yes if it was made from an early backup of that. Is it to take its place (yes or no)? "))
        throw Failure("Nothing was changed. Give this one another name with --name.");
}

void requireDataSet(Databases& databases, const DataSet& set) {
    const auto there = [&] {
        if (!files::exists(set.dataPath + '\\' + databaseFileName(LogicalDb::Main))) return false;
        database::Connection& main = databases.connection("CRVDB");
        const QStringList tables = main.catalogue().tables();
        for (const char* table : {"NAMESTBL", "NEWMAIN", "PROJECTBL"})
            if (!tables.contains(table, Qt::CaseInsensitive)) return false;
        if (set.onServer()) giveTablesTheirNames(databases);
        // Its manager comes last: without one it was never made whole.
        return main.value("SELECT count(*) FROM [NAMESTBL]").toInt() > 0;
    };
    if (!there())
        throw Failure("There is no data set in " + set.centralPath +
                      (set.onServer() ? " and on that server" : "; one on a server needs --server"));
}

QStringList lostTables(Databases& databases, const DataSet& set) {
    const bool current = isCurrent(databases);
    QStringList lost;
    for (const QString& alias : Databases::aliases()) {
        if (alias == u"DESKTOP") continue;
        const QString file = databaseFileName(*databaseOfAlias(alias));
        if (!set.onServer() && !files::exists(set.dataPath + '\\' + file)) {
            if (current || alias == u"ARCHDB" || alias == u"SCANDB") lost.append(file);
            continue;
        }
        const QStringList present = databases.connection(alias).catalogue().tables();
        for (const schema::Table& described : schema::tables())
            // Every version had the registers of documents.
            if (const QString name = databases.table(alias, described.name).mid(1).chopped(1);
                described.databases.contains(alias) && (current || described.name == u"NEWMAIN") &&
                !present.contains(name, Qt::CaseInsensitive))
                lost.append(set.onServer() ? name : file + ": " + name);
    }
    return lost;
}

bool offersAny(Databases& databases) {
    return databases.connection("DESKTOP").value("SELECT count(*) FROM [DATASET2K]").toInt() > 0;
}

std::optional<Offered> offeredBefore(const DataSet& set) {
    Databases databases(set);
    if (!hasTable(databases, set, "DESKTOP", "DATASET2K")) return {};
    auto row = databases.connection("DESKTOP").read(
        "SELECT [CENTRALPATH], [DATAPATH], [PROVIDER] FROM [DATASET2K] WHERE [NAME] = ?", {set.name});
    if (!row.next()) return {};
    const Offered before{row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed()};
    if (files::folderExists(before.central) && !isSameFolder(set.centralPath, before.central))
        throw Failure(
            "This workstation has a data set \"" + set.name + "\" already, in " + before.central +
            ". If it has moved from there, rename that folder, or people would go on working in it. "
            "If this is another one, give it another name with --name.");
    return before;
}

bool isChosen(const DataSet& set, const Offered& offered) {
    glb_strLocalPath = set.localPath;
    const DataSetChoice choice = presentChoice();
    // A path with a comma stands in quotation marks.
    return values::same(choice.workstation.value(2).remove('"').trimmed(), offered.data) &&
           choice.provider.value(0).trimmed() == offered.server;
}

void joinDataSet(Databases& databases, const DataSet& set, const std::optional<Offered>& before) {
    writeFirstLayout(set);
    remember(databases, set);
    if (before && values::same(before->central, set.centralPath) &&
        values::same(before->data, set.dataPath) && before->server == set.server)
        return;
    const bool chosen = before && isChosen(set, *before);
    database::Connection& own = databases.connection("DESKTOP");
    database::Transaction whole(own);
    offerDataSet(databases, set);
    if (before)
        for (const auto& [table, columns] :
             {std::pair<QString, QStringList>{"ImportMain", {"FileDesc", "SeedFile"}},
              {"ImportFile", {"PATH"}}})
            replaceFolder(own, table, columns, before->central, set.centralPath, {"DataSet", set.name});
    if (before) {
        moveTrays(own, before->data, set.dataPath);
        moveSession(before->central, set.centralPath);
    }
    // Only what is still offered in its old place is known to be chosen, should this be interrupted.
    if (chosen) chooseDataSet(set);
    whole.commit();
}
