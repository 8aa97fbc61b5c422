#include "startup/databases.h"

#include <gtest/gtest.h>

#include "foundation/connections.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "startup/data_sets.h"
#include "startup/programs_in_use.h"
#include "startup/state.h"
#include "startup/workstation.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

namespace {

const QString jet = QStringLiteral("Microsoft.Jet.OLEDB.4.0");

class Workstation : public testing::Test {
protected:
    Workstation() {
        for (const QString folder : {"C:\\LOCAL", "C:\\CENTRAL\\DATA", "C:\\OWN\\DATA"})
            files::createFolder(folder);
        SaveLocalCfg(
            {"C:\\LOCAL", "C:\\CENTRAL", "C:\\CENTRAL\\DATA", "X;OPT1;OPT2", "C:\\TEMP", "D:", "ADO-ACCESS"});
        for (const LogicalDb which :
             {LogicalDb::Main, LogicalDb::Archive, LogicalDb::Scan, LogicalDb::Parts, LogicalDb::Log})
            database::createFile("C:\\CENTRAL\\DATA\\" + databaseFileName(which));
        database::createFile("C:\\LOCAL\\DESKTOP2000.MDB");
    }
    ~Workstation() override {
        CloseAllConnections();
        for (QString* text : {&glb_strLocalPath, &glb_strCentralPath, &glb_strDataPath, &glb_strTempPath,
                              &glb_strProgPath, &glb_strDbKind, &glb_strProvider, &glb_strWildcard,
                              &glb_strWildChar, &glb_strDateDelim, &glb_strDateFormat, &glb_strUserName})
            text->clear();
        glb_blnPlinthDbFound = false;
    }

    /// The one message that a start ends with.
    QString ending() {
        person.messages.clear();
        EXPECT_THROW(ReadWorkstationConfig(), EndProgram);
        EXPECT_EQ(person.messages.size(), 1);
        return person.messages.value(0).title + ": " + person.messages.value(0).text;
    }

    static void expectOwnDataSet() {
        EXPECT_EQ(files::readLines("C:\\FOLPATW.CFG").mid(0, 3),
                  QStringList({"C:\\LOCAL", "C:\\OWN", "C:\\OWN\\DATA"}));
        EXPECT_EQ(files::readLines("C:\\LOCAL\\Provider.Cfg"), QStringList({jet, "*", "#", "DD/MM/YYYY"}));
    }

    TestDrives drives;
    ScriptedPerson person;
};

}  // namespace

TEST_F(Workstation, StartsFromItsFile) {
    files::write("C:\\CENTRAL\\NOBAN.DAT", "");
    files::write("C:\\LOCAL\\SolidEdge.DAT", "");
    ReadWorkstationConfig();
    EXPECT_EQ(glb_strLocalPath, "C:\\LOCAL");
    EXPECT_EQ(glb_strTempPath, "C:\\TEMP");
    EXPECT_EQ(glb_strEdition, "X");
    EXPECT_EQ(glb_strDbKind, "ADOACCESS");
    EXPECT_EQ(glb_strRemDrive, "A:");
    EXPECT_EQ(glb_strTreeRootDrive, "C:");
    EXPECT_EQ(files::readLines("C:\\CENTRAL\\TREEDIR.DAT"), QStringList("C:"));
    EXPECT_TRUE(glb_blnShowBanner && glb_blnSolidEdge);
    EXPECT_FALSE(glb_blnPlinth || glb_blnPlinthDbFound);
    EXPECT_TRUE(connectionTo(LogicalDb::Main).isOpen() && desktopDb().isOpen());
    EXPECT_FALSE(connectionTo(LogicalDb::Archive).isOpen());
    EXPECT_EQ(
        QStringList({glb_strProvider, glb_strWildcard, glb_strWildChar, glb_strDateFormat, glb_strDateDelim}),
        QStringList({jet, "%", "_", "DD/MM/YYYY", "#"}));
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Workstation, StartsWhateverHasTakenThePlaceOfASmallFile) {
    files::createFolder("C:\\CENTRAL\\TREEDIR.DAT");
    ReadWorkstationConfig();
    EXPECT_EQ(glb_strTreeRootDrive, "C:");
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Workstation, AFirstStartWritesTheUsualFile) {
    qputenv("FOLNUM", "2");
    EXPECT_TRUE(ending().contains("DESKTOP2000"));
    const QStringList lines = files::readLines("C:\\FOLPATW2.CFG");
    qunsetenv("FOLNUM");
    ASSERT_EQ(lines.size(), 7);
    EXPECT_EQ(lines[2], lines[0] + "\\Central\\data");
    EXPECT_EQ(lines[6], "ADO-ACCESS");
}

TEST_F(Workstation, AFolderWithACommaComesBackWhole) {
    files::move("C:\\LOCAL\\DESKTOP2000.MDB", "C:\\A, B.MDB");
    files::createFolder("C:\\A, B");
    files::move("C:\\A, B.MDB", "C:\\A, B\\DESKTOP2000.MDB");
    SaveLocalCfg({"C:\\A, B", "C:\\CENTRAL", "C:\\CENTRAL\\DATA", "", "", "", "ADO-ACCESS"});
    ReadWorkstationConfig();
    EXPECT_EQ(glb_strLocalPath, "C:\\A, B");
}

TEST_F(Workstation, AnythingMissingIsNamedBeforeTheProgramEnds) {
    files::write("C:\\CENTRAL\\PLINTH.DAT", "");
    glb_strUserName = "Smith";
    const struct {
        const char* file;
        QString message;
    } cases[] = {{"CENTRAL\\DATA\\SCANDB.MDB",
                  "Vellumark: Main SCAN Database Missing\r\nCheck your Local Configuration"},
                 {"", "Unable to Continue: Main PLINTH Database Missing"},
                 {"CENTRAL\\DATA\\CRVLOG.MDB", "Unable to Continue: Main CRVLOG Database Missing"},
                 {"CENTRAL\\DATA\\ZIZIDIZ.MDB", "Unable to Continue: Main ZIZIDIZ Database Missing"},
                 {"CENTRAL\\DATA\\ARCHDB.MDB",
                  "Vellumark: Main ARCHDB Database Missing\r\nCheck your Local Configuration"},
                 {"LOCAL\\DESKTOP2000.MDB",
                  "Vellumark: Main DESKTOP2000 Desktop Database Missing\r\nCheck your Local Configuration"
                  "\r\n\r\nThere is no " +
                      files::native("C:\\LOCAL\\DESKTOP2000.MDB")}};
    database::createFile("C:\\CENTRAL\\DATA\\PLINTH.MDB");
    for (const auto& [file, message] : cases) {
        CloseAllConnections();
        files::remove(*file ? QString("C:\\") + file : "C:\\CENTRAL\\DATA\\PLINTH.MDB");
        EXPECT_EQ(ending(), message);
    }
    EXPECT_EQ(files::readLines("C:\\LOCAL\\LASTUSER.DAT"), QStringList("Smith"));

    SaveLocalCfg({"C:\\LOCAL", "C:\\CENTRAL", "C:\\CENTRAL\\DATA", "", "", "", "ado-access"});
    EXPECT_EQ(ending(),
              "Vellumark: This version only supports ADO Connections\r\n"
              "Set your Database and Provider in Local Configuration");
    const own_settings::Writing byHand;
    files::writeLines("C:\\FOLPATW.CFG", {"C:\\LOCAL"});
    EXPECT_TRUE(ending().startsWith("Vellumark Error: Unable to locate central server files"));
}

TEST_F(Workstation, ADatabaseThatIsNoneIsReportedWithItsReason) {
    files::write("C:\\CENTRAL\\DATA\\CRVDB.MDB", "something else");
    EXPECT_TRUE(ending().startsWith(
        "Vellumark: An error occurred connecting to the main CRVDB Database\r\nVellumark Reported "));
}

TEST_F(Workstation, WithoutItsMainDatabaseItTurnsToItsOwnDataSet) {
    ReadWorkstationConfig();
    CloseAllConnections();
    files::remove("C:\\CENTRAL\\DATA\\CRVDB.MDB");
    EXPECT_TRUE(
        ending().endsWith("the office's share is not connected. Nothing was found at\r\n"
                          "C:\\CENTRAL\\DATA\\CRVDB.MDB"));

    // Those of the office are none of its own, whatever they are called.
    AddDataSetTable();
    desktopDb().execute(
        "INSERT INTO [DATASET2K] ([NAME], [CENTRALPATH], [DATAPATH], [DATABASE]) VALUES "
        "('Local Planning', 'C:\\CENTRAL', 'C:\\CENTRAL\\DATA', 'ADO-ACCESS'), "
        "('Local Roads', 'S:\\ROADS', 'S:\\ROADS\\DATA', 'ADO-ACCESS')");
    CloseAllConnections();
    EXPECT_TRUE(ending().contains("Nothing was found at"));
    desktopDb().execute("DELETE FROM [DATASET2K]");
    desktopDb().execute(
        "INSERT INTO [DATASET2K] ([NAME], [CENTRALPATH], [DATAPATH], [DATABASE], [PROVIDER], [WILDCARD]) "
        "VALUES ('My local set', 'C:\\OWN', 'C:\\OWN\\DATA', 'ADO-ACCESS', ?, '42')",
        {jet});
    CloseAllConnections();
    EXPECT_TRUE(ending().endsWith("You will now need to restart Vellumark !"));
    expectOwnDataSet();

    // One that has another name is offered when it is there.
    database::createFile("C:\\OWN\\DATA\\CRVDB.MDB");
    SaveLocalCfg({"C:\\LOCAL", "C:\\CENTRAL", "C:\\CENTRAL\\DATA", "", "", "", "ADO-ACCESS"});
    desktopDb().execute("UPDATE [DATASET2K] SET [NAME] = 'Away'");
    CloseAllConnections();
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(ending().endsWith("Work with Away from the next start on ?"));
    expectOwnDataSet();
}

TEST_F(Workstation, AReadOnlyDesktopDatabaseIsUsedThroughACopy) {
    const auto store = [] { files::write("C:\\VmTemp\\Desk2000.mdb", "a document"); };
    const auto setReadOnly = [](bool on) { files::setReadOnly("C:\\LOCAL\\DESKTOP2000.MDB", on); };
    ReadWorkstationConfig();
    files::createFolder("C:\\VmTemp");
    EXPECT_THROW(store(), Failure) << "it would be used as soon as the other one can't be written to";
    EXPECT_THROW(setReadOnly(true), Failure) << "a drawing on the share may be a link to it";

    const own_settings::Writing byHand;
    setReadOnly(true);
    ReadWorkstationConfig();
    desktopDb().execute("CREATE TABLE [T] ([A] TEXT)");
    EXPECT_EQ(databaseFile(LogicalDb::Desktop), "C:\\VmTemp\\Desk2000.mdb");
    setReadOnly(false);
}

TEST_F(Workstation, TheProviderFileSetsHowStatementsAreWritten) {
    const auto read = [](const QStringList& lines) {
        const own_settings::Writing byHand;
        files::writeLines("C:\\LOCAL\\Provider.Cfg", lines);
        ReadWorkstationConfig();
        return QStringList({glb_strProvider, glb_strWildcard, glb_strWildChar, glb_strDateFormat});
    };
    EXPECT_EQ(read({"P", "*", "?", "auto"}), QStringList({"P", "*", "?", "DD/MM/YYYY"}));
    // Lines that have gone since leave what was read before.
    EXPECT_EQ(read({"Q"}), QStringList({"Q", "*", "?", "DD/MM/YYYY"}));
    EXPECT_EQ(read({"", "", "", "mm/dd/yyyy"}), QStringList({"Q", "%", "_", "mm/dd/yyyy"}));
}

/// Whoever could write there from the share would have it run at the next plot.
TEST_F(Workstation, TheScriptsOfItsUtilitiesAreItsOwn) {
    ReadWorkstationConfig();
    desktopDb().execute("CREATE TABLE [UTILITY] ([RUNLINE] TEXT, [Externalfile] TEXT, [WorkDir] TEXT)");
    const std::pair<const char*, const char*> utilities[] = {
        {"/bin/sh \"C:\\LOCAL\\PLOT.SH\" <INFILE>", "C:\\LOCAL\\A3.TXT"},
        {"D:\\CAD\\CONVERT <INFILE> C:\\LOCAL\\FOLIANT.PDF", ""},
        {"/bin/sh D:\\CAD\\A3.SH", "D:\\CAD\\A3.SH"},
        {"/bin/sh -c \"sh C:\\LOCAL\\SHELL.SH <INFILE>\"", ""},
        {"/bin/sh BESIDE.SH <INFILE>", ""},
        {"/bin/sh C:\\LOCAL\\TEMPLATE.SH <INFILE>", ""},
        {"make -fC:\\LOCAL\\A2.CFG FILE=<INFILE>", ""},
        {"plot --with=C:\\LOCAL\\A0.CFG /pens:C:\\LOCAL\\A1.CFG <INFILE>", ""},
        // The machine's own paths, as a shell needs them, and as they are written elsewhere.
        {"/bin/sh -c \"cp <INFILE> %1/C/LOCAL/FOLIANT.PDF\"", ""},
        {"/bin/sh %1/D/CAD/A4.SH <INFILE>", "D:\\CAD\\A4.SH"},
        {"/bin/sh D:\\CAD\\A5.SH <INFILE>", "%1/D/CAD/A5.SH"},
        {"/bin/sh \\%1\\C\\LOCAL\\ROOT.SH <INFILE>", ""}};
    const auto onMachine = [&](QString text) {
        const QString folder = QFileInfo(files::native("C:\\")).path();
        return text.contains("\\%1") ? text.replace("\\%1", QString(folder).replace('/', '\\'))
                                     : text.replace("%1", folder);
    };
    for (const auto& [line, filledIn] : utilities)
        desktopDb().execute("INSERT INTO [UTILITY] VALUES (?, ?, 'C:\\LOCAL')",
                            {onMachine(line), onMachine(filledIn)});
    desktopDb().execute("CREATE TABLE [AppsTable] ([AppPath] TEXT, [AppRunfile] TEXT, [AppSuffix] TEXT)");
    desktopDb().execute("INSERT INTO [AppsTable] VALUES ('D:\\CAD', 'DRAW', '/b D:\\CAD\\START.SCR')");
    ASSERT_TRUE(QDir().mkpath(files::native("D:\\CAD")));
    CloseAllConnections();
    OpenDatabases();
    for (const char* path :
         {"C:\\LOCAL\\PLOT.SH", "C:\\LOCAL\\A3.TXT", "D:\\CAD\\CONVERT", "C:\\LOCAL\\SHELL.SH",
          "C:\\LOCAL\\BESIDE.SH", "C:\\LOCAL\\ROOT.SH", "C:\\LOCAL\\TEMPLATE.SH", "D:\\CAD\\START.SCR",
          "C:\\LOCAL\\A0.CFG", "C:\\LOCAL\\A1.CFG", "C:\\LOCAL\\A2.CFG"})
        EXPECT_THROW(files::write(path, "another"), Failure) << path;
    for (const char* path : {"C:\\LOCAL\\A4.TXT", "C:\\LOCAL\\FOLIANT.PDF", "D:\\CAD\\A3.SH",
                             "D:\\CAD\\A4.SH", "D:\\CAD\\A5.SH"})
        EXPECT_NO_THROW(files::write(path, "a document, a plot, filled in for one")) << path;

    desktopDb().execute("INSERT INTO [AppsTable] VALUES ('D:\\CAD', 'DRAW', '/t S:\\STD\\TITLE.DWT')");
    ASSERT_TRUE(QDir().mkpath(files::native("S:\\STD")));
    EXPECT_TRUE(programsInUse().contains("S:\\STD\\TITLE.DWT"));
    glb_strCentralPath = "S:\\OFFICE\\CENTRAL";
    EXPECT_FALSE(programsInUse().contains("S:\\STD\\TITLE.DWT")) << "it is a document of the office";
}

TEST_F(Workstation, RemembersItsUsers) {
    ReadWorkstationConfig();
    glb_strUserName = " Smith ";
    EXPECT_EQ(ReadCurrentUserFile(), "");
    WriteUserFile();
    WriteLastUserFile();
    EXPECT_EQ(ReadCurrentUserFile(), "SMITH");
    EXPECT_EQ(files::readLines("C:\\LOCAL\\LASTUSER.DAT"), QStringList("Smith"));
    RemoveCurrentUserFile();
    EXPECT_EQ(ReadCurrentUserFile(), "");
}

TEST_F(Workstation, TheDesktopComesBackAsItWasLeft) {
    ReadWorkstationConfig();
    glb_ScreenLayout = {-60, 8000, 300, 6000, 0, 0, 0.9, 0.2, 0.85, 0.5, 0.05};
    SaveScreenLayout();
    ReadScreenLayout();
    const ScreenLayout usual;
    EXPECT_EQ(glb_ScreenLayout.Left, -60);
    EXPECT_EQ(glb_ScreenLayout.Width, 8000);
    EXPECT_EQ(glb_ScreenLayout.CentreX, 3940);
    EXPECT_EQ(glb_ScreenLayout.CentreY, 3300);
    EXPECT_EQ(glb_ScreenLayout.Pane1, 0.9);
    EXPECT_EQ(glb_ScreenLayout.Pane3, usual.Pane3);
    EXPECT_EQ(glb_ScreenLayout.Pane4, 0.5);
    EXPECT_EQ(glb_ScreenLayout.Pane5, usual.Pane5);

    files::writeLines("C:\\LOCAL\\SCREEN.DAT", {"10", "60000", "10", "6000", "0.5"});
    ReadScreenLayout();
    EXPECT_EQ(glb_ScreenLayout.Left, usual.Left);
    EXPECT_EQ(glb_ScreenLayout.Width, usual.Width);
    EXPECT_EQ(glb_ScreenLayout.Pane1, 0.5);
    EXPECT_EQ(glb_ScreenLayout.Pane2, usual.Pane2);

    files::remove("C:\\LOCAL\\SCREEN.DAT");
    ReadScreenLayout();
    EXPECT_EQ(glb_ScreenLayout.Width, usual.Width);
    EXPECT_EQ(glb_ScreenLayout.Pane1, usual.Pane1);
}

TEST_F(Workstation, OneServerHoldsTheTablesOfAllDatabases) {
    const ServerDatabase server;
    database::Connection direct(database::Kind::Server);
    direct.open(server.source());
    direct.catalogue().createTable("NEWMAIN-ARCH", {{"DWGNO", database::Type::Text, 20}});
    direct.execute("INSERT INTO [NEWMAIN-ARCH] ([DWGNO]) VALUES ('D-1')");
    direct.catalogue().createTable("TRANSTBL", {{"ID", database::Type::Long}});

    SaveLocalCfg({"C:\\LOCAL", "C:\\CENTRAL", "C:\\CENTRAL\\DATA", "", "", "", "ADO-SQL"});
    const own_settings::Writing byHand;
    files::writeLines("C:\\LOCAL\\Provider.Cfg", {server.source(), "%", "_", "AUTO"});
    ReadWorkstationConfig();
    EXPECT_EQ(QStringList({glb_strDateFormat, glb_strDateDelim}), QStringList({"MM/DD/YYYY", "'"}));
    const auto archived = [] {
        const BorrowedTable table("NEWMAIN", "ARCH");
        return table->value("SELECT [DWGNO] FROM " + table.quoted());
    };
    EXPECT_EQ(archived(), "D-1");
    EXPECT_TRUE(connectionTo(LogicalDb::Archive).isOpen());
    CloseAllConnections();
    EXPECT_EQ(archived(), "D-1");

    EXPECT_FALSE(fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true));
    EXPECT_TRUE(fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true));
    EXPECT_TRUE(DoesTableExist("ARCHDB", "NewMain"));
    EXPECT_FALSE(DoesTableExist("DESKTOP", "NEWMAIN"));
    EXPECT_TRUE(person.messages.isEmpty());

    CloseAllConnections();
    fnSaveProvider("Driver=Nowhere", "%", "_", "AUTO");
    EXPECT_TRUE(
        ending().startsWith("Vellumark: An error occurred connecting to the Main SQL Server Database\r\n"));

    AddDataSetTable();
    desktopDb().execute(
        "INSERT INTO [DATASET2K] ([NAME], [CENTRALPATH], [DATAPATH], [DATABASE], [PROVIDER], [WILDCARD]) "
        "VALUES ('Laptop', 'C:\\OWN', 'C:\\OWN\\DATA', 'ADO-ACCESS', ?, '42')",
        {jet});
    database::createFile("C:\\OWN\\DATA\\CRVDB.MDB");
    CloseAllConnections();
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(ending().endsWith("Work with Laptop from the next start on ?"));
}
