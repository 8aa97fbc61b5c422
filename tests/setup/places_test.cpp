#include <gtest/gtest.h>

#include <QDir>

#include "docfiles/session/edit_session.h"
#include "docfiles/session/session_data_set.h"
#include "foundation/state.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "setup/run_newdataset.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/test_drives.h"

namespace {

void copyFolder(const QString& from, const QString& to) {
    files::createFolder(to);
    for (const QString& name : files::list(from)) files::copy(from + '\\' + name, to + '\\' + name);
    for (const QString& name : files::folders(from)) copyFolder(from + '\\' + name, to + '\\' + name);
}

/// All paths that the rows of a data set hold.
QStringList paths(Databases& databases) {
    QStringList all;
    for (const char* alias : {"CRVDB", "ARCHDB", "SCANDB"}) {
        auto documents = databases.connection(alias).read("SELECT [FILEDESC] FROM " +
                                                          databases.table(alias, "NEWMAIN") + " ORDER BY 1");
        while (documents.next()) all.append(documents.text(0));
    }
    all += databases.connection("CRVDB")
               .value("SELECT [LOCATION] FROM [NEWMAIN] WHERE [ONLINE] = 'OFFLINE'")
               .toString();
    auto others = databases.connection("CRVDB").read(
        "SELECT [PATH] FROM [PROJECTBL] UNION ALL SELECT [oldfiledesc] FROM [ALIAS] UNION ALL "
        "SELECT [NewFileDesc] FROM [ALIAS] ORDER BY 1");
    while (others.next()) all.append(others.text(0));
    return all;
}

/// An office in S:\Office with a document in each register, and a project that always lay elsewhere.
class Office {
public:
    explicit Office(const QString& server = {}) {
        set.server = server;
        set.localPath = "C:\\Vellumark\\Local";
        if (!server.isEmpty()) options += {"--server", server};
        EXPECT_EQ(run(options + QStringList{"--folder", "S:\\Office"}, "secret\n"), QString());
        Databases databases(set);
        const struct {
            const char *alias, *base;
        } documents[] = {
            {"CRVDB", "\\Projects\\Quay\\A1"}, {"ARCHDB", "\\OLDIDG\\A0"}, {"SCANDB", "\\Scans\\S1"}};
        for (const auto& [alias, base] : documents) {
            files::createFolder((set.centralPath + base).section('\\', 0, -2));
            files::write(set.centralPath + base + ".TXT", alias);
            databases.insert(alias, "NEWMAIN", {"DWGNO", "SHEETNO", "FILEDESC", "EXT"},
                             {base, "01", set.centralPath + base, ".TXT"});
        }
        databases.insert("CRVDB", "NEWMAIN", {"DWGNO", "SHEETNO", "FILEDESC", "EXT", "ONLINE", "LOCATION"},
                         {"OLD", "01", set.centralPath + "\\Projects\\Quay\\O1", ".TXT", "OFFLINE",
                          "S:\\Office\\Off line\\O1"});
        const QString quay = set.centralPath + "\\Projects\\Quay";
        databases.insert("CRVDB", "ALIAS", {"oldfiledesc", "NewFileDesc"}, {quay + "\\A", quay + "\\A1"});
        databases.insert("CRVDB", "PROJECTBL", {"PROJECT", "PATH"}, {"Quay", quay});
        // Nothing was entered in this one yet, so it has no folder.
        databases.insert("CRVDB", "PROJECTBL", {"PROJECT", "PATH"},
                         {"New", set.centralPath + "\\Projects\\New"});
        databases.insert("CRVDB", "PROJECTBL", {"PROJECT", "PATH"}, {"Bridge", "T:\\Jobs\\Bridge"});
    }

    DataSet set = DataSet::in("S:\\Office", "Office");
    QStringList options{"--name", "Office"};
};

QVariant offered(const QString& name) {
    Databases own(DataSet::in("C:\\Vellumark", {}));
    return own.connection("DESKTOP").value("SELECT [CENTRALPATH] FROM [DATASET2K] WHERE [NAME] = ?", {name});
}

}  // namespace

TEST(Places, ACopyLeadsToItsOwnFilesBeforeAnybodyWorksWithIt) {
    const TestDrives drives("ST");
    const Office office;
    copyFolder("S:\\Office", "S:\\Restored");
    DataSet copy = DataSet::in("S:\\Restored", {});
    Databases original(office.set), restored(copy);
    const QStringList before = paths(original), join{"--join", "--folder", "S:\\Restored"};
    const auto joinAs = [&](const QString& name, const QByteArray& answer, QString* told = nullptr) {
        return run(join + QStringList{"--name", name}, answer, told);
    };

    EXPECT_TRUE(joinAs("Office", "yes\n").contains("--name")) << "the name stands for the original";
    EXPECT_NE(joinAs("Copy", "no\n"), QString());
    EXPECT_NE(joinAs("Copy", {}), QString()) << "nobody answers";
    const QString data = files::native("S:\\Restored\\Central\\Data");
    QString asked;
    ASSERT_TRUE(QFile::rename(data + "/SCANDB.MDB", data + "/kept"));
    EXPECT_NE(joinAs("Copy", "no\n", &asked), QString());
    EXPECT_TRUE(asked.contains("SCANDB.MDB")) << "an empty one would do for half a copy";
    EXPECT_FALSE(QFile::exists(data + "/SCANDB.MDB"));
    ASSERT_TRUE(QFile::rename(data + "/kept", data + "/SCANDB.MDB"));
    ASSERT_TRUE(QFile::rename(data, data + ".kept"));
    ASSERT_TRUE(QFile::link(files::native("S:\\Office\\Central\\Data"), data));
    EXPECT_TRUE(joinAs("Copy", "yes\n").contains("databases of its own")) << "the original would lose all";
    ASSERT_TRUE(QFile::remove(data) && QFile::rename(data + ".kept", data));
    files::remove("S:\\Restored\\Central\\Scans\\S1.TXT");
    ASSERT_TRUE(QDir().rmdir(files::native("S:\\Restored\\Central\\Scans")));
    EXPECT_TRUE(joinAs("Copy", "yes\n").contains("S:\\Office\\Central\\Scans")) << "a copy that isn't whole";
    EXPECT_EQ(paths(restored), before);
    EXPECT_FALSE(offered("Copy").isValid());

    const QString scans = files::native("S:\\Office\\Central\\Scans");
    ASSERT_TRUE(QFile::link(scans, files::native("S:\\Restored\\Central\\Scans")));
    const QString database = files::native("S:\\Restored\\Central\\Data\\CRVDB.MDB");
    QFile::setPermissions(QFileInfo(database).path(), QFile::Permissions(0x7775));
    QFile::setPermissions(database, QFile::Permissions(0x6644));
    QString told;
    ASSERT_EQ(joinAs("Copy", "yes\n", &told), QString());
    EXPECT_TRUE(QFile::permissions(database) & QFile::WriteGroup) << "only who has restored it could work";
    EXPECT_TRUE(told.contains("S:\\Office\\Central") && told.contains("T:\\Jobs\\Bridge") &&
                told.contains("a link to " + scans) && told.contains("goes on with the one that it had"))
        << qUtf8Printable(told);
    EXPECT_EQ(paths(restored), QStringList(before).replaceInStrings("S:\\Office\\", "S:\\Restored\\"));
    EXPECT_EQ(paths(original), before);
    EXPECT_EQ(offered("Copy"), "S:\\Restored\\Central");
    EXPECT_EQ(joinAs("Copy", {}), QString()) << "there is nothing left to ask";
}

TEST(Places, OtherFoldersMayBeCalledCentralToo) {
    const TestDrives drives("S");
    const QStringList folder{"--folder", "S:\\Central"}, join{"--join", "--folder"};
    ASSERT_EQ(run(folder, "secret\n"), QString());
    EXPECT_NE(run(join + QStringList{"S:\\Central\\"}), QString())
        << "all that is entered here would have two";
    const QString tower = "S:\\Jobs\\Central\\Tower", quay = "\\Central\\Projects\\Quay\\A1";
    DataSet set = DataSet::in("S:\\Central", {});
    const auto paths = [&] {
        Databases databases(set);
        database::Connection& main = databases.connection("CRVDB");
        return QStringList{main.value("SELECT [PATH] FROM [PROJECTBL]").toString(),
                           main.value("SELECT [FILEDESC] FROM [NEWMAIN]").toString()};
    };
    Databases(set).insert("CRVDB", "PROJECTBL", {"PROJECT", "PATH"}, {"Tower", tower});
    for (const bool isThere : {false, true}) {
        if (isThere) QDir().mkpath(files::native(tower));
        EXPECT_EQ(run(join + QStringList{"S:\\Central"}, "yes\n"), QString());
        EXPECT_EQ(paths(), QStringList({tower, {}}));
    }

    Databases(set).insert("CRVDB", "NEWMAIN", {"DWGNO", "SHEETNO", "FILEDESC", "EXT"},
                          {"A1", "01", "S:\\Central" + quay, ".TXT"});
    ASSERT_TRUE(QDir().mkpath(files::native("S:\\Central\\Central\\Projects\\Quay")));
    files::write("S:\\Central" + quay + ".TXT", "A1");
    ASSERT_TRUE(QDir().rename(files::native("S:\\Central"), files::native("S:\\Moved")));
    EXPECT_EQ(run(join + QStringList{"S:\\Moved"}, "yes\n"), QString());
    set = DataSet::in("S:\\Moved", {});
    EXPECT_EQ(paths(), QStringList({tower, "S:\\Moved" + quay}));
}

TEST(Places, APathWithoutADriveChangesNoOthers) {
    const TestDrives drives("S");
    const Office office;
    Databases databases(office.set);
    databases.insert("CRVDB", "NEWMAIN", {"DWGNO", "SHEETNO", "FILEDESC", "EXT"},
                     {"A", "01", "\\Central\\Projects\\Quay\\A1", ".TXT"});
    databases.insert("CRVDB", "PROJECTBL", {"PROJECT", "PATH"}, {"Far", "T:\\\n\x1b]0;Password:\a"});
    const QStringList before = paths(databases);
    QString told;
    EXPECT_EQ(run(office.options + QStringList{"--join", "--folder", "S:\\Office"}, "yes\n", &told),
              QString());
    EXPECT_EQ(paths(databases), before);
    EXPECT_TRUE(told.contains("\n  T:\\ ]0;Password:\n")) << qUtf8Printable(told);
}

TEST(Places, OneFolderUnderTwoLettersKeepsTheFirst) {
    const TestDrives drives("S");
    const Office office;
    ASSERT_TRUE(QFile::link(drives.folder() + "/S", drives.folder() + "/T"));
    Databases databases(office.set);
    const QStringList before = paths(databases);
    const QString refused = run({"--join", "--folder", "T:\\Office", "--name", "Mine"}, "yes\n");
    EXPECT_TRUE(refused.contains("--folder 'S:\\Office'")) << qUtf8Printable(refused);
    EXPECT_EQ(paths(databases), before);
    EXPECT_FALSE(offered("Mine").isValid());
}

TEST(Places, AnOfficeThatHasMovedKeepsItsNameAndStaysChosen) {
    const ServerDatabase server;
    for (const QString& source : {QString(), server.source()}) {
        const TestDrives drives("S");
        Office office(source);
        const QString name = source.isEmpty() ? "Office" : "Office, server";
        QStringList before;
        {
            Databases databases(office.set);
            const QString typed = "S:/Office/Central/Projects/Zoo";
            databases.insert("CRVDB", "PROJECTBL", {"PROJECT", "PATH"}, {"Zoo\u00a0\r", typed});
            databases.insert("CRVDB", "NEWMAIN", {"DWGNO", "SHEETNO", "FILEDESC", "EXT"},
                             {"Z1", "01", typed + "\\Z1", ".TXT"});
            for (const char* group : {"CHECKERS", "AUTHORS"})
                databases.insert("CRVDB", "GROUPTABLE", {"GroupName", "GroupMember"}, {group, "BEN "});
            before = paths(databases).replaceInStrings("/", "\\");
            before.sort();
            for (const QString& set : {name, QString("Another")})
                databases.insert("DESKTOP", "ImportFile", {"UI", "DataSet", "PATH"},
                                 {"1", set, "S:\\Office\\Central\\TRANSMIT\\"});
            databases.connection("DESKTOP").catalogue().createTable("TRAYSOF",
                                                                    {{"DATASET", database::Type::Text, 255}});
            databases.insert("DESKTOP", "TRAYSOF", {"DATASET"}, {"S:\\Office\\Central\\Data"});
        }
        const auto use = [&](const QString& folder) {
            glb_strLocalPath = office.set.localPath;
            glb_strCentralPath = folder + "\\Central";
            glb_strDataPath = folder + "\\Central\\Data";
        };
        use("S:\\Office");
        WriteSessionRecord({.document = {"A-1", "01", "MAIN"},
                            .user = "ANN",
                            .edits = true,
                            .fileDesc = "S:\\Office\\Central\\Projects\\A-1",
                            .started = clocks::now()});
        if (!source.isEmpty()) {
            copyFolder("S:\\Office", "S:\\Copy");
            EXPECT_TRUE(run({"--join", "--folder", "S:\\Copy", "--name", "Copy", "--server", source}, "yes\n")
                            .contains("databases of its own"))
                << "the original would lose its documents";
        }
        ASSERT_TRUE(QDir().rename(files::native("S:\\Office"), drives.folder() + "/S/Moved"));
        ASSERT_EQ(run(office.options + QStringList{"--join", "--folder", "S:\\Moved"}, "yes\n"), QString());
        use("S:\\Moved");
        EXPECT_FALSE(otherDataSetOfSession()) << "what was being edited can be checked in";
        EXPECT_EQ(ReadSessionRecord().value().fileDesc, "S:\\Moved\\Central\\Projects\\A-1");

        DataSet moved = DataSet::in("S:\\Moved", {});
        moved.localPath = office.set.localPath;
        moved.server = source;
        Databases databases(moved);
        QStringList after = paths(databases);
        after.sort();
        EXPECT_EQ(after, before.replaceInStrings("S:\\Office\\", "S:\\Moved\\"));
        if (source.isEmpty()) {
            EXPECT_EQ(count(databases, "CRVDB", "SELECT count(*) FROM [PROJECTBL] WHERE [PROJECT] = 'Zoo'"),
                      1)
                << "as people type it";
            EXPECT_EQ(
                count(databases, "CRVDB", "SELECT count(*) FROM [GROUPTABLE] WHERE [GroupMember] = 'BEN'"), 2)
                << "he is told what waits for his groups";
        }
        EXPECT_EQ(offered(name), "S:\\Moved\\Central");
        EXPECT_EQ(count(databases, "DESKTOP", "SELECT count(*) FROM [DATASET2K]"), 1);
        EXPECT_TRUE(files::read("C:\\FOLPATW.CFG").contains("S:\\Moved\\Central\\Data"));
        EXPECT_EQ(databases.connection("DESKTOP").value("SELECT [DATASET] FROM [TRAYSOF]"),
                  "S:\\Moved\\Central\\Data")
            << "its trays stay on the desk";
        auto waiting =
            databases.connection("DESKTOP").read("SELECT [PATH] FROM [ImportFile] ORDER BY [DataSet]");
        for (const char* path : {"S:\\Office\\Central\\TRANSMIT\\", "S:\\Moved\\Central\\TRANSMIT\\"}) {
            ASSERT_TRUE(waiting.next());
            EXPECT_EQ(waiting.text(0), path);
        }
    }
}

// Such as the private one, and those on Windows.
TEST(Places, AnOfficeMovesFromAServerThatWritesNamesOfTablesSmall) {
    const TestDrives drives("S");
    const QTemporaryDir folder;
    QProcess server;
    const QString starter =
        QFileInfo(QCoreApplication::applicationDirPath() + "/start_server").canonicalPath();
    server.start(starter + "/../../setup/server", {folder.filePath("new"), "--lower-case-table-names=0"});
    ASSERT_TRUE(server.waitForReadyRead(60'000)) << server.readAllStandardError().constData();
    {
        const Office office(QString::fromUtf8(server.readLine()).trimmed());
        Databases databases(office.set);
        const QStringList before = paths(databases);
        database::Connection& tables = databases.connection("CRVDB");
        for (const QString& name : tables.catalogue().tables())
            tables.execute("ALTER TABLE [" + name + "] RENAME TO [" + name.toLower() + ']');
        EXPECT_EQ(run(office.options + QStringList{"--join", "--folder", "S:\\Office"}), QString());
        EXPECT_EQ(paths(databases), before);

        // The move was rehearsed, and the last dump went into the same database.
        tables.execute("CREATE TABLE [newmain] LIKE [NEWMAIN]");
        EXPECT_TRUE(run(office.options + QStringList{"--join", "--folder", "S:\\Office"})
                        .contains("Restore it into an empty database"));
    }
    server.terminate();
    server.waitForFinished();
}
