#include "foundation/db_access.h"

#include <gtest/gtest.h>

#include "foundation/attempt_rest.h"
#include "foundation/connections.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

class DbAccess : public testing::Test {
protected:
    DbAccess() {
        glb_strDbKind = "ADOACCESS";
        for (const LogicalDb which : {LogicalDb::Main, LogicalDb::Archive, LogicalDb::Desktop}) {
            setDatabaseFile(which, "C:\\" + databaseFileName(which));
            database::createFile(databaseFile(which));
        }
        setDatabaseFile(LogicalDb::Submissions, "C:\\TESSER.MDB");
        openedConnectionTo(LogicalDb::Main).execute("CREATE TABLE [NAMESTBL] ([NAME] TEXT)");
    }
    ~DbAccess() override {
        CloseAllConnections();
        CloseTesser();
        glb_strDbKind.clear();
    }

    TestDrives drives;
    ScriptedPerson person;
};

TEST_F(DbAccess, OnlyTheOneWhoOpenedAConnectionClosesIt) {
    auto& archive = connectionTo(LogicalDb::Archive);
    {
        const BorrowedTable outer("newmain", "ArchDB");
        EXPECT_EQ(outer.name(), "newmain");
        EXPECT_EQ(&*outer, &archive);
        { const BorrowedTable inner("HISTORY", "ARCH"); }
        EXPECT_TRUE(archive.isOpen());
    }
    EXPECT_FALSE(archive.isOpen());

    {
        const BorrowedTable names("NAMESTBL");
        EXPECT_EQ(names->value("SELECT COUNT(*) FROM " + names.quoted()), 0);
    }
    CloseDBTable(nullptr, "CRVDB");
    EXPECT_TRUE(connectionTo(LogicalDb::Main).isOpen());
    EXPECT_TRUE(desktopDb().isOpen());
    CloseAllConnections();
    EXPECT_FALSE(connectionTo(LogicalDb::Main).isOpen() || connectionTo(LogicalDb::Desktop).isOpen());
}

TEST_F(DbAccess, WordsThatNameNothingLendNothing) {
    for (const QString alias : {"MAINDB", "DESKTOP", "DESKTOP2000", "OTHER"}) {
        QString table = "T";
        database::Connection* connection = nullptr;
        qint16 wasOpen = 7;
        OpenDBTable(table, alias, connection, wasOpen);
        EXPECT_TRUE(connection == nullptr && wasOpen == 7) << qPrintable(alias);
        EXPECT_THROW(BorrowedTable("T", alias), Failure) << qPrintable(alias);
    }
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(DbAccess, ADatabaseThatIsMissingIsToldOnceUntilThePersonGoesOn) {
    setDatabaseFile(LogicalDb::Archive, "C:\\NOWHERE\\ARCHDB.MDB");
    const auto borrow = [] { attempt("Archive:", [] { const BorrowedTable archive("NEWMAIN", "ARCH"); }); };
    borrow();
    borrow();
    OpenTesser();
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("C:\\NOWHERE\\ARCHDB.MDB"));
    EXPECT_FALSE(attemptRest("The documents have stayed.\r\n", [] { BorrowedTable("NEWMAIN", "ARCH"); }));
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_TRUE(person.messages[1].text.startsWith("The documents have stayed."));

    QObject window;
    QEvent press(QEvent::MouseButtonPress);
    QCoreApplication::sendEvent(&window, &press);
    borrow();
    EXPECT_EQ(person.messages.size(), 3);

    files::write("C:\\TESSER.MDB", "not a database");
    EXPECT_THROW(OpenTesser(), EndProgram);
}

TEST_F(DbAccess, OneDatabaseHoldsAllTablesUnderNamesOfTheirOwn) {
    EXPECT_EQ(MapTableName("ARCH", "NewMain"), "NewMain");
    glb_strDbKind = "adosql";
    struct {
        const char *table, *alias, *name;
    } const cases[] = {
        {"NewMain", "MAIN", "NEWMAIN"},
        {"NEWMAIN", "archdb", "NEWMAIN-ARCH"},
        {"LOGTBL", "LOGDB", "LOGTBL-LOG"},
        {"LOGTBL", "LOG", "LOGTBL"},
        {"History", "PLINTH", "HISTORY-PLIN"},
        {"Equipment", "PLIN", "Equipment"},
        {"Namestbl", "", "Namestbl"},
        {"PartsLisTbl", "PARTS", "PARTSLISTBL"},
        {"PARTSLISTBL", "PARTSDB", "PARTSLISTBL-PARTS"},
        {"PARTSLISTBL", "MAIN", "PARTSLISTBL"},
        {"Parts", "SCAN", "Parts"},
        {"HISTORY", "TESSER", "HISTORY"},
        {"GENERALSETTINGS", "TESSER", "GENERALSETTINGS-TESSER"},
    };
    for (const auto& [table, alias, name] : cases)
        EXPECT_EQ(MapTableName(alias, table), name) << table << ' ' << alias;
    EXPECT_EQ(&connectionTo(LogicalDb::Archive), &connectionTo(LogicalDb::Main));
    EXPECT_NE(&connectionTo(LogicalDb::Desktop), &connectionTo(LogicalDb::Main));
}
