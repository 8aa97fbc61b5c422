#include <gtest/gtest.h>

#include <QDir>
#include <QThread>

#include "foundation/passwords.h"
#include "newdataset/data_set.h"
#include "platform/database/data_file.h"
#include "platform/drawing/formats.h"
#include "platform/files/files.h"
#include "setup/run_newdataset.h"
#include "startup/workstation.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/test_drives.h"

namespace {

/// Whether it has a page with something on it.
bool canBeSeen(const QString& file) {
    const drawing::Format* format = drawing::formatOf(files::native(file), file.right(4));
    if (!format) return false;
    const drawing::Stop stop;
    const auto document = format->open(files::native(file), stop);
    QImage picture(200, 140, QImage::Format_RGB32);
    picture.fill(Qt::white);
    const QImage empty = picture;
    document->draw(0, QRectF({}, document->page(0).size), {}, picture, stop);
    return picture != empty;
}

/// What a database has: its tables with their columns, and its indexes.
QStringList structure(database::Connection& connection) {
    QStringList all;
    for (const QString& table : connection.catalogue().tables())
        for (const auto& column : connection.catalogue().columns(table))
            all.append(
                QString("%1.%2 %3 %4").arg(table, column.name).arg(int(column.type)).arg(column.width));
    auto indexes = connection.read(
        connection.kind() == database::Kind::File
            ? "SELECT [name] FROM [sqlite_master] WHERE [type] = 'index'"
            : "SELECT DISTINCT [INDEX_NAME] FROM [information_schema].[STATISTICS] WHERE [TABLE_SCHEMA] = "
              "DATABASE()");
    while (indexes.next()) all.append("index " + indexes.text(0));
    all.sort();
    return all;
}

}  // namespace

TEST(NewDataSet, SampleIsAWholeOffice) {
    const TestDrives drives;
    ASSERT_EQ(run({"--sample", "--folder", "C:\\Office"}), QString());
    Databases office(DataSet::in("C:\\Office", {}));

    int documents = 0;
    for (const QString& alias : QStringList{"CRVDB", "ARCHDB", "SCANDB"}) {
        auto rows = office.connection(alias).read(
            "SELECT [DWGNO], [SHEETNO], [FILEDESC], [EXT], [APP] FROM [NEWMAIN]");
        for (; rows.next(); ++documents) {
            const QString file = rows.text(2) + rows.text(3);
            EXPECT_TRUE(files::exists(file)) << qUtf8Printable(file);
            EXPECT_TRUE(rows.text(3) != ".DXF" || canBeSeen(file)) << qUtf8Printable(file);
            EXPECT_TRUE(files::exists("C:\\Office\\Central\\ICONS\\" + rows.text(4) + ".ICO"))
                << qUtf8Printable(rows.text(4));
        }
        // A document sheet stands in a register once.
        EXPECT_EQ(count(office, alias,
                        "SELECT count(*) FROM (SELECT 1 FROM [NEWMAIN] GROUP BY [DWGNO], [SHEETNO] HAVING "
                        "count(*) > 1)"),
                  0);
    }
    EXPECT_NEAR(documents, 300, 40);
    EXPECT_TRUE(canBeSeen("C:\\Office\\Central\\help\\Vmuserguide.pdf"));
    for (const char* status :
         {"REGISTERED", "READY_FOR_CHECKING", "RELEASED_FOR_CHANGE", "ISSUED", "ISSUED_"}) {
        EXPECT_GT(office.connection("CRVDB")
                      .value("SELECT count(*) FROM [NEWMAIN] WHERE [ISSUE] = ?", {status})
                      .toInt(),
                  0)
            << status;
    }

    auto people = office.connection("CRVDB").read(
        "SELECT [Name], [Password], [MailType] FROM [NAMESTBL] WHERE [UserType] = 'VMUSER'");
    for (; people.next();) {
        EXPECT_EQ(fnUnscramblePassword(people.text(1)), "sample") << qUtf8Printable(people.text(0));
        EXPECT_NE(people.text(2), "") << "no answer reaches " << qUtf8Printable(people.text(0));
    }

    // Theirs is the last signature, which issues the drawing.
    EXPECT_EQ(
        count(office, "CRVDB", "SELECT count(*) FROM [SECPROJECT] WHERE [Name] = 'CHECKERS' AND [issue] = 0"),
        0);

    // Every table that a list shows has something in it.
    for (const char* table :
         {"HISTORY", "DEVHISTORY", "DISTRIBUTION", "FOLDERTBL", "REFERENCE", "TREEGROUP", "TRANSTBL",
          "MAILTBL", "SECURITYTBL", "SECPROJECT", "SAVEDSEARCHES", "PublishTag"})
        EXPECT_GT(count(office, "CRVDB", "SELECT count(*) FROM [" + QString(table) + "]"), 3) << table;
    EXPECT_GT(count(office, "LOGDB", "SELECT count(*) FROM [LOGTBL]"), 500);
    EXPECT_GT(count(office, "DESKTOP", "SELECT count(*) FROM [DESKTABLE0]"), 10);
    EXPECT_EQ(count(office, "DESKTOP", "SELECT count(*) FROM [DATASET2K]"), 2);
}

TEST(NewDataSet, AnEmptyOneHasItsManagerAndIsNeverReplaced) {
    const TestDrives drives;
    EXPECT_NE(run({"--folder", "C:\\Set"}, "\n"), QString()) << "a manager without a password";
    EXPECT_NE(run({"--folder", "C:\\Set", "--server", "Driver=MariaDB;Server=127.0.0.1;Port=1"}, "x\n"), "");
    ASSERT_FALSE(files::folderExists("C:\\Set"));
    EXPECT_TRUE(run({"--folder", "Q:\\Set"}, "x\n").startsWith("There is no drive Q."));
    // As a shell passes C:\Set on, and as people end a folder.
    for (const char* folder : {"C:Set", "C:\\Set\\", "C:/Set", "Set", "/srv/set"})
        EXPECT_TRUE(run({"--folder", folder}, "x\n").startsWith("Write the folder with its drive")) << folder;
    ASSERT_TRUE(QFile::link("/nowhere/office", drives.folder() + "/R"));
    EXPECT_TRUE(run({"--folder", "R:\\Set"}, "x\n").startsWith("Drive R leads to /nowhere/office"));

    QProcess killed;
    killed.start(newDataSetProgram(), {"--folder", "C:\\Set"});
    killed.write("lost\n");
    for (int looks = 0; looks < 20'000 && !files::exists("C:\\Set\\Central\\Data\\CRVDB.MDB"); ++looks) {
        killed.waitForBytesWritten(0);
        QThread::usleep(500);
    }
    killed.kill();
    ASSERT_TRUE(killed.waitForFinished());
    ASSERT_EQ(killed.exitStatus(), QProcess::CrashExit) << killed.readAllStandardError().constData();
    ASSERT_EQ(run({"--folder", "C:\\Set"}, "first\n"), QString());
    QString told;
    ASSERT_EQ(run({"--folder", "C:\\Set", "--password", "MANAGER"}, "quay wall\n", &told), QString());
    EXPECT_TRUE(told.contains("MANAGER has been set")) << qUtf8Printable(told);
    EXPECT_EQ(files::read("C:\\Set\\Central\\SEPARATOR.TXT").trimmed(), "-");

    Databases set(DataSet::in("C:\\Set", {}));
    EXPECT_EQ(
        set.connection("CRVDB").value("SELECT [Password] FROM [NAMESTBL] WHERE [SecSuper] <> 0").toString(),
        fnScramblePassword("quay wall"));
    EXPECT_EQ(count(set, "CRVDB", "SELECT count(*) FROM [NEWMAIN]"), 0);

    const QByteArray before = files::read("C:\\Set\\Central\\Data\\CRVDB.MDB");
    EXPECT_TRUE(run({"--folder", "C:\\Set"}, "another\n").contains("give the same command with --join"));
    EXPECT_EQ(files::read("C:\\Set\\Central\\Data\\CRVDB.MDB"), before);
}

TEST(NewDataSet, AFurtherWorkstationJoinsWithFoldersOfItsOwn) {
    const TestDrives drives("S");
    EXPECT_NE(run({"--folder", "S:\\Office", "--join"}), QString()) << "nothing to join";
    ASSERT_FALSE(files::folderExists("S:\\Office"));
    ASSERT_EQ(run({"--folder", "S:\\Office"}, "secret\n"), QString());
    EXPECT_EQ(files::folders("S:\\Office"), QStringList{"Central"});

    // Another machine has nothing on its own drive.
    ASSERT_TRUE(QDir(files::native("C:\\")).removeRecursively());
    ASSERT_TRUE(QDir(drives.folder()).mkdir("C"));
    CreateDefaultLocalCfg();  // as a desktop program does that is started before its workstation has joined
    ASSERT_EQ(run({"--folder", "S:\\Office", "--name", "Office", "--join"}), QString());
    Databases own(DataSet::in("C:\\Vellumark", {}));
    EXPECT_EQ(own.connection("DESKTOP").value("SELECT [DATAPATH] FROM [DATASET2K] WHERE [NAME] = 'Office'"),
              "S:\\Office\\Central\\Data");
    EXPECT_GT(count(own, "DESKTOP", "SELECT count(*) FROM [AppsTable]"), 0);
    EXPECT_TRUE(files::exists("C:\\Vellumark\\Local\\SCREEN.DAT"));
    EXPECT_TRUE(files::read("C:\\FOLPATW.CFG").contains("S:\\Office\\Central\\Data"));
}

TEST(NewDataSet, AnotherOfficeOfTheSameNameTakesNoPlaceUnasked) {
    const TestDrives drives("ST");
    const auto join = [](const QString& folder) {
        return run({"--folder", folder, "--name", "Office", "--join"});
    };
    ASSERT_EQ(run({"--folder", "S:\\Office", "--name", "Office"}, "secret\n"), QString());
    ASSERT_EQ(run({"--folder", "T:\\Office", "--name", "Other"}, "secret\n"), QString());
    // Who works there, too, doesn't reach the first one from there.
    ASSERT_TRUE(QDir(drives.folder()).rename("S", "away"));
    EXPECT_TRUE(join("T:\\Office").contains("another name"));
    EXPECT_TRUE(run({"--folder", "T:\\New", "--name", "Office"}, "secret\n").contains("another name"));
    ASSERT_TRUE(QDir(drives.folder()).rename("away", "S"));
    EXPECT_EQ(join("S:\\Office"), QString());
}

TEST(NewDataSet, OneOfAnEarlierVersionIsCompletedWhenAWorkstationJoins) {
    const TestDrives drives("S");
    const ServerDatabase server;
    for (const QString& source : {QString(), server.source()}) {
        const QString folder = source.isEmpty() ? "S:\\Files" : "S:\\Server";
        QStringList options{"--folder", folder};
        if (!source.isEmpty()) options += {"--server", source};
        ASSERT_EQ(run(options, "secret\n"), QString());

        DataSet set = DataSet::in(folder, {});
        set.server = source;
        set.localPath = "C:\\Vellumark\\Local";
        QStringList whole;
        {
            // What the version of the summer had, and what a site has added.
            Databases databases(set);
            database::Connection& main = databases.connection("CRVDB");
            main.catalogue().createTable("SITE", {{"Own", database::Type::Text, 20}});
            main.catalogue().addColumn("PROJECTBL", {"Own", database::Type::Text, 20});
            main.execute("INSERT INTO [PROJECTBL] ([PROJECT], [Own]) VALUES ('Quay ', 'kept')");
            whole = structure(main);
            main.execute("DROP TABLE [REMOTEFILES]");
            main.catalogue().dropColumn("SERVERSETTINGS", "DataSetId");
            main.execute(source.isEmpty() ? "DROP INDEX [MAILTBL_TO_CC]"
                                          : "DROP INDEX [MAILTBL_TO_CC] ON [MAILTBL]");
            main.execute("DROP TABLE " + databases.table("CRVDB", "FIELDS"));
            main.execute("UPDATE [DATASETVERSION] SET [VERSION] = 'summer'");
            databases.connection("PARTSDB").execute("DELETE FROM " + databases.table("PARTSDB", "COLOURTBL"));
            database::Connection& own = databases.connection("DESKTOP");
            own.execute("DROP TABLE [ImportFile]");
            own.execute("DELETE FROM [AppsTable] WHERE [EXT] = '.JPEG'");
            own.execute("UPDATE [AppsTable] SET [EXT] = '.jpg', [AppRunfile] = 'own' WHERE [EXT] = '.JPG'");
            files::remove(set.centralPath + "\\SEPARATOR.TXT");
            // A site's own guide stays, an earlier version's doesn't.
            const QString guide = set.centralPath + "\\help\\Vmuserguide.pdf";
            files::write(guide, source.isEmpty() ? files::read(guide) + " of the summer" : "a site's own");
        }
        ASSERT_EQ(run(options + QStringList{"--join"}), QString());

        Databases databases(set);
        EXPECT_TRUE(isCurrent(databases));
        EXPECT_EQ(structure(databases.connection("CRVDB")), whole);
        EXPECT_GT(count(databases, "CRVDB", "SELECT count(*) FROM [FIELDS]"), 20) << "the first rows";
        EXPECT_EQ(count(databases, "CRVDB", "SELECT count(*) FROM [SERVERSETTINGS]"), 1) << "no second ones";
        EXPECT_EQ(count(databases, "CRVDB", "SELECT count(*) FROM [DATASETVERSION]"), 1);
        const QString colours = "SELECT count(*) FROM " + databases.table("PARTSDB", "COLOURTBL");
        EXPECT_EQ(count(databases, "PARTSDB", colours), 1) << "no part could be created with its drawing";
        EXPECT_EQ(
            databases.connection("CRVDB").value("SELECT [Own] FROM [PROJECTBL] WHERE [PROJECT] = 'Quay'"),
            "kept");
        EXPECT_TRUE(databases.connection("DESKTOP").catalogue().table("ImportFile"));
        const char* photographs = "SELECT count(*) FROM [AppsTable] WHERE [EXT] IN ('.JPG', '.JPEG')";
        EXPECT_EQ(count(databases, "DESKTOP", photographs), 2)
            << "a type that was added since, and no second";
        EXPECT_EQ(files::read(set.centralPath + "\\SEPARATOR.TXT").trimmed(), "-");
        const QByteArray guide = files::read(set.centralPath + "\\help\\Vmuserguide.pdf");
        EXPECT_FALSE(guide.contains("summer"));
        EXPECT_EQ(guide == "a site's own", !source.isEmpty());
    }
}

TEST(NewDataSet, AJoinThatWasKilledIsMadeWholeByTheNext) {
    const TestDrives drives("S");
    const ServerDatabase server;
    const QStringList options{"--folder", "S:\\Office", "--server", server.source()};
    ASSERT_EQ(run(options, "secret\n"), QString());
    DataSet set = DataSet::in("S:\\Office", {});
    set.server = server.source();
    Databases databases(set);
    database::Connection& main = databases.connection("CRVDB");
    const QStringList whole = structure(main);
    const int fields = count(databases, "CRVDB", "SELECT count(*) FROM [FIELDS]");
    main.execute("DROP TABLE [FIELDS]");
    main.catalogue().dropColumn("SERVERSETTINGS", "DataSetId");
    main.execute("UPDATE [DATASETVERSION] SET [VERSION] = 'summer'");
    // The workstation's own database is killed before it has a table.
    ASSERT_TRUE(QDir(files::native("C:\\")).removeRecursively());
    files::createFolder("C:\\Vellumark\\Local");
    database::createFile("C:\\Vellumark\\Local\\" + databaseFileName(LogicalDb::Desktop));

    // Whoever reads a table keeps its new column waiting: the table before it is made then, and not filled.
    QProcess killed;
    {
        database::Connection reader(database::Kind::Server);
        reader.open(server.source());
        const database::Transaction reading(reader);
        (void)reader.value("SELECT count(*) FROM [SERVERSETTINGS]");
        killed.start(newDataSetProgram(), options + QStringList{"--join"});
        for (int looks = 0; looks < 2000 && !main.catalogue().table("FIELDS"); ++looks) QThread::msleep(10);
        killed.kill();
        ASSERT_TRUE(killed.waitForFinished());
    }
    ASSERT_EQ(killed.exitStatus(), QProcess::CrashExit) << killed.readAllStandardError().constData();
    // The server still does what it was told last.
    for (int looks = 0; looks < 100 && !main.catalogue().column("SERVERSETTINGS", "DataSetId"); ++looks)
        QThread::msleep(10);

    ASSERT_EQ(run(options + QStringList{"--join"}), QString());
    EXPECT_EQ(structure(main), whole);
    EXPECT_EQ(count(databases, "CRVDB", "SELECT count(*) FROM [FIELDS]"), fields);
}

TEST(NewDataSet, OnAServerItHasTheSameTablesInOneDatabase) {
    const TestDrives drives;
    const ServerDatabase server;
    ASSERT_EQ(run({"--folder", "C:\\Set", "--server", server.source()}, "secret\n"), QString());

    DataSet set = DataSet::in("C:\\Set", {});
    set.server = server.source();
    Databases databases(set);
    const QStringList tables = databases.connection("CRVDB").catalogue().tables();
    for (const char* table :
         {"NEWMAIN", "NEWMAIN-ARCH", "NEWMAIN-SCAN", "LOGTBL-LOG", "PARTS-PARTS", "NAMESTBL"})
        EXPECT_TRUE(tables.contains(table, Qt::CaseInsensitive)) << table;
    EXPECT_EQ(count(databases, "CRVDB", "SELECT count(*) FROM [NAMESTBL] WHERE [SecSuper] <> 0"), 1);
    EXPECT_EQ(databases.connection("DESKTOP").value("SELECT [PROVIDER] FROM [DATASET2K]").toString(),
              server.source());
    // Start-up looks for this file whatever the kind.
    EXPECT_TRUE(files::exists("C:\\Set\\Central\\Data\\CRVDB.MDB"));
    EXPECT_TRUE(
        run({"--folder", "C:\\Set", "--name", "Mine"}, "another\n").contains("its tables aren't in C:"))
        << "two registers would have the same files";
}
