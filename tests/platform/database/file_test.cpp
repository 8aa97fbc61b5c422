#include <sqlite3.h>
#include <sys/stat.h>

#include <QDir>
#include <QFile>
#include <QtEndian>
#include <atomic>
#include <filesystem>
#include <thread>

#include "platform/database/background_read.h"
#include "platform/database/data_file.h"
#include "platform/database/record_set.h"
#include "platform/files/files.h"
#include "platform/wait/wait.h"
#include "support/databases.h"
#include "support/failing_calls.h"
#include "support/failure_of.h"

// What only databases of the file kind do.

using namespace database;
using namespace std::chrono_literals;

namespace {

const QString path = "C:\\Data\\CRVDB.MDB";

class DatabaseFileTest : public testing::Test {
protected:
    DatabaseFileTest() {
        files::createFolder("C:\\Data");
        createFile(path);
        db.open(path);
        db.execute(
            "CREATE TABLE [NEWMAIN] ([DWGNO] TEXT(20), [TITLE] TEXT(30), [REV] SHORT, [DATE] DATETIME, "
            "[SELECTED] BIT);");
        db.execute("INSERT INTO [NEWMAIN] ([DWGNO], [TITLE], [REV], [DATE]) VALUES (?, ?, ?, ?)",
                   {"P-100", "Pump house", 3, QDateTime(QDate(2024, 10, 3), QTime(12, 0))});
    }

    TestDrives m_drives;
    Connection db{Kind::File};
};

}  // namespace

TEST_F(DatabaseFileTest, IsNeverMadeByOpeningIt) {
    Connection other(Kind::File);
    EXPECT_EQ(failureOf([&] { other.open("C:\\Data\\ARCHDB.MDB"); }), errors::pathNotValid);
    EXPECT_EQ(failureOf([&] { other.open("C:\\Data"); }), errors::pathNotValid);
    EXPECT_FALSE(files::exists("C:\\Data\\ARCHDB.MDB"));
    EXPECT_FALSE(other.isOpen());
    EXPECT_EQ(failureOf([&] { createFile(path); }), errors::pathNotValid);
    EXPECT_EQ(db.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-100");
}

TEST_F(DatabaseFileTest, IsMadeInPlaceOfALinkAndNotWhereThatLeads) {
    const QString made = "C:\\Data\\ARCHDB.MDB", elsewhere = files::native("C:\\Private.MDB");
    ASSERT_TRUE(QFile::link(elsewhere, files::native(made)));
    createFile(made);
    EXPECT_FALSE(QFile::exists(elsewhere));
    Connection(Kind::File).open(made);
}

TEST_F(DatabaseFileTest, IsMadeWithoutChangingWhatItIsExchangedForMeanwhile) {
    createFile("C:\\Own.MDB", Use::ThisMachine);
    const QByteArray before = files::read("C:\\Own.MDB");
    const QDir data(files::native("C:\\Data"));
    const auto exchange = [&] {
        const bool counted = failing::count(false);
        for (const QString& name : data.entryList({".~*.part"}, QDir::Files | QDir::Hidden))
            EXPECT_TRUE(QFile::remove(data.filePath(name)) &&
                        QFile::link(files::native("C:\\Own.MDB"), data.filePath(name)));
        failing::count(counted);
    };
    for (const auto calls : {failing::Calls::Writing, failing::Calls::Reading, failing::Calls::Looking}) {
        failing::begin(QFile::encodeName(data.path()), {.calls = calls});
        failing::beforeEach = exchange;
        (void)failureOf([] { createFile("C:\\Data\\ARCHDB.MDB"); });
        failing::beforeEach = {};
        EXPECT_GT(failing::end(), 0);
        QFile::remove(data.filePath("ARCHDB.MDB"));
    }
    EXPECT_EQ(files::read("C:\\Own.MDB"), before);
}

TEST_F(DatabaseFileTest, LeavesFilesOfOtherProgramsAsTheyAre) {
    const QByteArray access = QByteArray("\0\1\0\0Standard Jet DB\0", 20) + QByteArray(5000, '\7');
    for (const QByteArray& content : {access, QByteArray(), QByteArray("Minutes of the meeting")}) {
        files::write("C:\\Data\\ARCHDB.MDB", content);
        Connection other(Kind::File);
        try {
            other.open("C:\\Data\\ARCHDB.MDB");
            ADD_FAILURE() << "it was opened";
        } catch (const Error& error) {
            EXPECT_EQ(error.number(), errors::general);
            EXPECT_EQ(error.description().contains("Access"), content == access)
                << qPrintable(error.description());
        }
        EXPECT_EQ(files::read("C:\\Data\\ARCHDB.MDB"), content);
        EXPECT_EQ(files::list("C:\\Data", "ARCHDB*").size(), 1);
    }
}

TEST_F(DatabaseFileTest, KeepsNobodyWaitingForWhatSomebodyHasPutThere) {
    // A pipe in place of the journal, which the engine looks for at each statement, or of the database.
    const QByteArray journal = QFile::encodeName(files::native(path)) + "-journal";
    ASSERT_EQ(::mkfifo(journal.constData(), 0666), 0);
    EXPECT_EQ(failureOf([&] { (void)db.value("SELECT [DWGNO] FROM [NEWMAIN]"); }), errors::pathNotValid);
    ASSERT_TRUE(QFile::remove(journal));
    EXPECT_EQ(db.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-100");
    ASSERT_EQ(::mkfifo(QFile::encodeName(files::native("C:\\Data") + "/ARCHDB.MDB").constData(), 0666), 0);
    Connection other(Kind::File);
    EXPECT_EQ(failureOf([&] { other.open("C:\\Data\\ARCHDB.MDB"); }), errors::pathNotValid);

    const QString endless = "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT 1 FROM n) SELECT i FROM n";
    db.execute("CREATE VIEW [NAMESTBL] AS " + endless + " WHERE i > 1");
    EXPECT_NE(failureOf([&] { (void)db.value("SELECT * FROM [NAMESTBL]"); }), -1);
    db.execute("CREATE TRIGGER [t] AFTER UPDATE ON [NEWMAIN] BEGIN SELECT count(*) FROM (" + endless +
               "); END");
    EXPECT_NE(failureOf([&] { db.execute("UPDATE [NEWMAIN] SET [DWGNO] = 'P-200'"); }), -1);
    EXPECT_EQ(db.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-100");
    db.execute("DROP TRIGGER [t]");
    db.execute("PRAGMA ignore_check_constraints = ON");
    db.execute("UPDATE [NEWMAIN] SET [TITLE] = hex(zeroblob(20000000))");
    EXPECT_LT(db.value("SELECT [TITLE] FROM [NEWMAIN]").toString().size(), 100'000);
    db.execute("ALTER TABLE [NEWMAIN] ADD COLUMN [LONG] AS (zeroblob(900000000))");
    EXPECT_NE(failureOf([&] { (void)db.value("SELECT * FROM [NEWMAIN]"); }), -1);
}

/// A journal would pass for that of the database that lies there.
TEST_F(DatabaseFileTest, LeavesNothingWhereALinkIsTurnedToMeanwhile) {
    const QString data = files::native("C:\\Data"), own = files::native("C:\\Own");
    files::createFolder("C:\\Own");
    createFile("C:\\Own\\CRVDB.MDB");
    const auto turn = [&] {
        failing::beforeEach = {};
        ASSERT_TRUE(QFile::rename(data, data + ".before") && QFile::link(own, data));
    };
    failing::begin(QFile::encodeName(data), {});
    failing::beforeEach = turn;  // the engine opens the journal first
    db.execute("UPDATE [NEWMAIN] SET [DWGNO] = 'P-200'");
    failing::end();
    EXPECT_EQ(failureOf([&] { db.execute("UPDATE [NEWMAIN] SET [DWGNO] = 'P-300'"); }), errors::noTable)
        << "that is another database";
    EXPECT_EQ(QDir(own).entryList(QDir::Files), QStringList("CRVDB.MDB"));
    ASSERT_TRUE(QFile::remove(data) && QFile::rename(data + ".before", data));
    EXPECT_EQ(db.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-200");
}

/// What this program stores from then on would be in a file that nobody else sees.
TEST_F(DatabaseFileTest, MayBeRestoredAtAnyMomentWhileItIsOpened) {
    const QString there = files::native(path), backup = there + ".backup";
    for (int moment = 1, calls = moment; calls >= moment; ++moment) {
        db.close();
        releaseFiles();
        ASSERT_TRUE(QFile::copy(there, backup));
        calls = 0;
        failing::begin(QFile::encodeName(files::native("C:\\Data")), {.calls = failing::Calls::Looking});
        failing::beforeEach = [&] {
            if (++calls == moment) std::filesystem::rename(backup.toStdString(), there.toStdString());
        };
        db.open(path);
        failing::beforeEach = {};
        failing::end();
        db.execute("UPDATE [NEWMAIN] SET [REV] = ?", {moment});
        db.close();
        releaseFiles();
        db.open(path);
        EXPECT_EQ(db.value("SELECT [REV] FROM [NEWMAIN]"), moment);
    }
}

/// An office's data may have gone to another disk, where a link is read from.
TEST_F(DatabaseFileTest, IsFoundByTheLinksOfItsFolder) {
    const QString data = files::native("C:\\Data"), disk = files::native("C:\\Disk");
    db.close();
    releaseFiles();
    ASSERT_TRUE(QDir().mkpath(disk + "/far/Data") && QDir().mkpath(disk + "/far/x") &&
                QFile::rename(data + "/CRVDB.MDB", disk + "/far/x/CRVDB.MDB") && QDir().rmdir(data) &&
                QFile::link("../x/CRVDB.MDB", disk + "/far/Data/CRVDB.MDB") &&
                QFile::link("Disk/far/Data", data));
    db.open(path);
    db.execute("UPDATE [NEWMAIN] SET [DWGNO] = 'P-200'");
    EXPECT_EQ(db.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-200");
}

TEST_F(DatabaseFileTest, TakesNoAddressOfATokenizerFromAStatement) {
    EXPECT_NE(failureOf([&] { (void)db.value("SELECT fts3_tokenizer('own', x'4141414141414141')"); }), -1);
}

/// The engine takes that for the journal of a change to several databases, which names theirs. Here it does:
/// a tool was killed in the middle of such a change.
TEST_F(DatabaseFileTest, DeletesNoFileThatAJournalNames) {
    const auto number = [](quint32 value) {
        value = qToBigEndian(value);
        return QByteArray(reinterpret_cast<const char*>(&value), 4);
    };
    const QString second = "C:\\Data\\ARCHDB.MDB";
    db.close();
    releaseFiles();
    files::copy(path, second);
    for (const QString other : {"C:\\Letter.TXT", "C:\\Other.MDB-wal"}) {
        files::write(other, QFile::encodeName(files::native(second)) + "-journal" + '\0');
        const QByteArray content = files::read(path), name = QFile::encodeName(files::native(other));
        const int page = qFromBigEndian<quint16>(content.constData() + 16);
        const QByteArray mark = QByteArray::fromHex("d9d505f920a163d7"), first = content.left(page);
        quint32 sum = 0, nameSum = 0;
        for (int at = page - 200; at > 0; at -= 200) sum += uchar(first[at]);
        for (const char sign : name) nameSum += quint32(sign);
        const QByteArray head = mark + number(1) + number(0) + number(quint32(content.size() / page)) +
                                number(512) + number(quint32(page));
        for (const QString& changed : {path, second})
            files::write(changed + "-journal", head.leftJustified(512, '\0') + number(1) + first +
                                                   number(sum) + number(0x40000000 / page + 1) + name +
                                                   number(quint32(name.size())) + number(nameSum) + mark);
        for (const QString& changed : {path, second}) {
            db.open(changed);
            EXPECT_EQ(db.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-100");
            EXPECT_FALSE(files::exists(changed + "-journal")) << "it would take back what is stored next";
            EXPECT_TRUE(files::exists(other));
            db.close();
            releaseFiles();
        }
    }
}

TEST_F(DatabaseFileTest, ReadsDatesInTheFormatOfTheDataSetAlone) {
    const auto found = [&](const char* format, const char* date) {
        db.setDialect({"%", format, "#"});
        return db
            .value(
                QStringLiteral("SELECT COUNT(*) FROM [NEWMAIN] WHERE [DATE] BETWEEN #%1# AND #%1 23:59:59#")
                    .arg(date))
            .toInt();
    };
    EXPECT_EQ(found("DD/MM/YYYY", "03/10/2024"), 1);
    EXPECT_EQ(found("dd/mm/yyyy", "3-10-2024"), 1);
    EXPECT_EQ(found("DD/MM/YYYY", "10/03/2024"), 0);
    EXPECT_EQ(found("MM/DD/YYYY", "10/03/2024"), 1);
    EXPECT_EQ(found("MM/DD/YYYY", "03/10/2024"), 0);
    for (const auto& [format, date] :
         {std::pair("DD/MM/YYYY", "03/13/2024"), std::pair("MM/DD/YYYY", "13/03/2024"),
          std::pair("DD/MM/YYYY", "31/02/2024"), std::pair("DD/MM/YYYY", "soon")})
        EXPECT_EQ(failureOf([&] { (void)found(format, date); }), errors::wrongType) << date;
    EXPECT_EQ(db.value("SELECT '#1/1/1#' FROM [NEWMAIN] WHERE [SELECTED] = FALSE"), "#1/1/1#");
}

TEST_F(DatabaseFileTest, FindsTextsWithTheWildcardOfTheDataSet) {
    const auto found = [&](const QString& pattern) {
        return db.value("SELECT COUNT(*) FROM [NEWMAIN] WHERE [TITLE] LIKE ?", {pattern}).toInt();
    };
    for (const char* pattern : {"%", "pump%", "%HOUSE", "%p%h%e", "P_mp house", "%pump house%"})
        EXPECT_EQ(found(pattern), 1) << pattern;
    for (const char* pattern : {"", "pump", "house%", "%pump", "Pump house_", "pump*"})
        EXPECT_EQ(found(pattern), 0) << pattern;
    const struct {
        const char *text, *pattern;
        int fits;
    } cases[] = {
        {"Main street", "%STR%", 1},    {"Wasser\u017Ftra\u00DFe", "%str%", 1},     {"5 \u212A", "%k", 1},
        {"Dock, lock 2", "%lock _", 1}, {"Dock, lock 2", "%lock__%3", 0},           {"aab", "%ab", 1},
        {"Kai", "%%kai%%", 1},          {"\u00D6l, \u00D6l-Tank", "%\u00F6l-t%", 1}};
    for (const auto& [text, pattern, fits] : cases)
        EXPECT_EQ(db.value("SELECT ? LIKE ?", {text, pattern}).toInt(), fits) << text << " " << pattern;
    db.setDialect({"*", "DD/MM/YYYY", "#"});
    for (const char* pattern : {"pump*", "*m*H*"}) EXPECT_EQ(found(pattern), 1) << pattern;
    EXPECT_EQ(db.value("SELECT COUNT(*) FROM [NEWMAIN] WHERE 'A_1' LIKE 'a~_1' ESCAPE '~' AND 'AX1' NOT LIKE "
                       "'a~_1' ESCAPE '~'")
                  .toInt(),
              1);
}

TEST_F(DatabaseFileTest, FindsTheStartOfATextThroughAnIndex) {
    db.execute("CREATE INDEX [NUMBERS] ON [NEWMAIN] ([DWGNO])");
    for (const char* number : {"p-1001", "P-2001", "X-1001", "-1001"})
        db.execute("INSERT INTO [NEWMAIN] ([DWGNO], [REV]) VALUES (?, 1001)", {number});
    const struct {
        const char* condition;
        Values values;
        int rows;
    } cases[] = {
        {"[DWGNO] LIKE ?", {"P-100%"}, 2},
        {"NEWMAIN.[DWGNO] like ? AND [REV] = ?", {"P-100%", 3}, 1},
        {"[REV] = ? AND DWGNO LIKE ?", {1001, "p-1_01"}, 1},
        {"[DWGNO] NOT LIKE ?", {"P-100%"}, 3},
        {"NOT [DWGNO] LIKE ?", {"P-100%"}, 3},
        {"NOT [DWGNO] LIKE ? OR [TITLE] LIKE ?", {"P-100%", "PUMP house"}, 4},
        {"[DWGNO] LIKE ? || '%'", {"P-100"}, 2},
        {"[DWGNO] LIKE ? ESCAPE '~'", {"P-100~%"}, 0},
        {"([DWGNO] LIKE ? ESCAPE '~') AND [REV] = ?", {"P~-1~0_~1%", 1001}, 1},
        {"lower([DWGNO]) LIKE ?", {"P-100%"}, 2},
        {"[REV] LIKE ?", {"100%"}, 4},
        {"[DWGNO] LIKE ?", {"-100%"}, 1},
        {"[DATE] LIKE ?", {"2024-10%"}, 1},
    };
    for (const auto& each : cases)
        EXPECT_EQ(
            db.value(QLatin1String("SELECT COUNT(*) FROM [NEWMAIN] WHERE ") + each.condition, each.values)
                .toInt(),
            each.rows)
            << each.condition;
    for (const auto& [condition, pattern] :
         {std::pair("[DWGNO] LIKE ?", "P-100%"), {"[DWGNO] LIKE ? ESCAPE '~'", "BR~_100%"}}) {
        Reader plan = db.read(QLatin1String("EXPLAIN QUERY PLAN SELECT * FROM [NEWMAIN] WHERE ") + condition,
                              {pattern});
        ASSERT_TRUE(plan.next());
        EXPECT_TRUE(plan.text(u"detail").contains("SEARCH")) << qPrintable(plan.text(u"detail"));
    }
}

TEST_F(DatabaseFileTest, GivesColumnsAnotherWidthAndLosesNothing) {
    Catalogue catalogue = db.catalogue();
    db.execute("CREATE INDEX [TITLES] ON [NEWMAIN] ([TITLE])");
    EXPECT_EQ(catalogue.column("NEWMAIN", "TITLE")->width, 30);
    EXPECT_EQ(failureOf([&] { catalogue.resizeColumn("NEWMAIN", "TITLE", 5); }), errors::general);
    catalogue.renameColumn("NEWMAIN", "TITLE", "CAPTION");
    EXPECT_EQ(failureOf([&] { db.execute("UPDATE [NEWMAIN] SET [CAPTION] = ?", {QString(31, 'x')}); }),
              errors::general);
    catalogue.resizeColumn("newmain", "caption", 40);
    EXPECT_EQ(catalogue.column("NEWMAIN", "CAPTION")->width, 40);
    EXPECT_EQ(db.value("SELECT [CAPTION] FROM [NEWMAIN] WHERE [CAPTION] = 'PUMP HOUSE'"), "Pump house");
    db.execute("UPDATE [NEWMAIN] SET [CAPTION] = ?", {QString(40, 'x')});
    EXPECT_EQ(failureOf([&] { db.execute("UPDATE [NEWMAIN] SET [CAPTION] = ?", {QString(41, 'x')}); }),
              errors::general);
    catalogue.dropColumn("NEWMAIN", "CAPTION");
    EXPECT_EQ(catalogue.columns("NEWMAIN").size(), 4);
    EXPECT_EQ(db.value("PRAGMA integrity_check"), "ok");
}

TEST_F(DatabaseFileTest, UnderstandsColumnsAsOtherEnginesWriteThem) {
    db.execute(
        "CREATE TABLE [T] ([ID] INTEGER PRIMARY KEY, NAME TEXT(5) NOT NULL DEFAULT 'n/a', [COUNT] LONG, "
        "[DUE] DATETIME, [NOTE] MEMO, UNIQUE ([NAME], [COUNT]))");
    const QList<Column> columns = db.catalogue().columns("T");
    ASSERT_EQ(columns.size(), 5);
    EXPECT_TRUE(columns[0].autoIncrement);
    EXPECT_EQ(columns[1].width, 5);
    EXPECT_FALSE(columns[1].nullable);
    EXPECT_EQ(columns[3].type, Type::Date);
    EXPECT_EQ(columns[4].type, Type::Memo);
    db.execute("INSERT INTO [T] ([COUNT]) VALUES (1)");
    EXPECT_EQ(db.value("SELECT [ID] FROM [T] WHERE [NAME] = 'N/A'").toInt(), 1);
    EXPECT_EQ(failureOf([&] { db.execute("INSERT INTO [T] ([NAME], [COUNT]) VALUES ('N/a', 1)"); }),
              errors::duplicate);
}

TEST_F(DatabaseFileTest, ChangesTextsThatATableToolHasFilledUpWithZeros) {
    db.execute("UPDATE [NEWMAIN] SET [DWGNO] = 'P-100' || char(0), [TITLE] = 'Pump house' || char(0, 0)");
    RecordSet rows(db, "NEWMAIN");
    rows.set(u"TITLE", rows.text(u"TITLE") + "2");
    rows.update();
    EXPECT_EQ(db.value("SELECT [TITLE] FROM [NEWMAIN] WHERE [DWGNO] = ?", {rows.value(u"DWGNO")}),
              "Pump house2");
}

TEST_F(DatabaseFileTest, NoticesWhatOthersDidToItsTables) {
    const auto columns = [&] { return db.read("SELECT * FROM [NEWMAIN]").columns(); };
    EXPECT_EQ(columns(), 5);
    Connection other(Kind::File);
    other.open(path);
    other.catalogue().addColumn("NEWMAIN", {"FAO", Type::Text, 60});
    EXPECT_EQ(columns(), 6);
    EXPECT_EQ(db.catalogue().columns("NEWMAIN").size(), 6);
    EXPECT_EQ(RecordSet(db, "NEWMAIN").columns().last().width, 60);
}

TEST_F(DatabaseFileTest, IsTheOneThatSomebodyHasRestoredMeanwhile) {
    const QString backup = "C:\\Data\\yesterday";
    files::copy(path, backup);
    db.execute("UPDATE [NEWMAIN] SET [TITLE] = 'Today'");
    QFile::remove(files::native(path));
    ASSERT_TRUE(QFile::rename(files::native(backup), files::native(path)));
    Transaction whole(db);
    EXPECT_EQ(db.value("SELECT [TITLE] FROM [NEWMAIN]"), "Pump house");
    db.execute("UPDATE [NEWMAIN] SET [TITLE] = 'Again'");
    whole.commit();
    Connection other(Kind::File);
    other.open(path);
    EXPECT_EQ(other.value("SELECT [TITLE] FROM [NEWMAIN]"), "Again");

    // A link that is turned to a copy, and back.
    const QString folder = files::native("C:\\Data"), own = folder + " own", copy = folder + " copy";
    ASSERT_TRUE(QDir().rename(folder, own) && QDir().mkdir(copy) &&
                QFile::copy(own + "/CRVDB.MDB", copy + "/CRVDB.MDB"));
    for (const QString& place : {copy, own}) {
        QFile::remove(folder);
        ASSERT_TRUE(QFile::link(place, folder));
        db.execute("UPDATE [NEWMAIN] SET [TITLE] = ?", {place.right(4)});
    }
    EXPECT_EQ(other.value("SELECT [TITLE] FROM [NEWMAIN]"), own.right(4));
}

// Callers close a database between two look-ups. To everybody else it is closed.
TEST_F(DatabaseFileTest, IsWholeAndFreeOnceItIsClosed) {
    db.close();
    files::copy(path, "C:\\Data\\COPY.MDB");
    Connection copy(Kind::File);
    copy.open("C:\\Data\\COPY.MDB");
    EXPECT_EQ(copy.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-100");
    copy.execute("UPDATE [NEWMAIN] SET [DWGNO] = 'P-200'");
    files::copy("C:\\Data\\COPY.MDB", "C:\\Data\\OPEN.MDB");
    copy.close();

    // Another file takes its place: the next one to open it must not see the old one.
    files::move("C:\\Data\\OPEN.MDB", path);
    db.open();
    EXPECT_EQ(db.value("SELECT [DWGNO] FROM [NEWMAIN]"), "P-200");
    db.close();
    EXPECT_EQ(waits::until([] { return files::list("C:\\Data", "*").size() == 2; }, 5s), waits::End::Done)
        << "a closed file still has a journal";
}

// Large files are copied beside the window, which goes on opening and closing databases.
TEST_F(DatabaseFileTest, MayBeCopiedByAnotherThreadOnceItIsClosed) {
    EXPECT_TRUE(isOpenFile(path));
    std::atomic<bool> over = false;
    db.close();
    std::thread copying([&] {
        for (int copy = 0; copy < 100; ++copy) files::copy(path, QString("C:\\Data\\%1.MDB").arg(copy % 3));
        over = true;
    });
    const QString other = "C:\\Data\\OTHER.MDB";
    createFile(other);
    while (!over) {
        Connection mine(Kind::File);
        mine.open(other);
        EXPECT_EQ(mine.value("SELECT 1"), 1);
    }
    copying.join();
    EXPECT_FALSE(isOpenFile(path));
}

// On a network share nobody can change the file while somebody reads it, so nobody reads longer than he must.
TEST_F(DatabaseFileTest, IsNotKeptFromOthersByHalfReadResults) {
    for (int i = 0; i < 100; ++i) db.execute("INSERT INTO [NEWMAIN] ([REV]) VALUES (?)", {i});
    db.close();
    releaseFiles();
    db.open();
    ASSERT_EQ(db.value("PRAGMA journal_mode = DELETE"), "delete");
    db.close();
    releaseFiles();
    db.open();
    // A search reads in another thread, and whoever opens the file next gets what that one had opened.
    ASSERT_TRUE(readInBackground(
        db, "SELECT [REV] FROM [NEWMAIN]", {}, [](auto&) {}, [] { return false; }));
    db.close();
    db.open();

    Reader rows = db.read("SELECT [REV] FROM [NEWMAIN]");
    ASSERT_TRUE(rows.next());
    Connection other(Kind::File);
    other.open(path);
    QElapsedTimer waited;
    waited.start();
    other.execute("DELETE FROM [NEWMAIN]");
    EXPECT_LT(waited.elapsed(), 5000);
    int left = 0;
    while (rows.next()) ++left;
    EXPECT_EQ(left, 100);
}

// Other machines don't see the memory, and whoever cut that file off would end all programs.
TEST_F(DatabaseFileTest, SharesNoMemoryWithAToolThatWantsTo) {
    const QString office = "C:\\Data\\ARCHDB.MDB";
    createFile(office, Use::Shared);
    Connection desktop(Kind::File);
    desktop.open(office);
    desktop.execute("CREATE TABLE [LIST] ([A] LONG)");
    for (int change = 1; change < 3; ++change) {
        sqlite3* tool = nullptr;
        sqlite3_open(QFile::encodeName(files::native(office)).constData(), &tool);
        EXPECT_EQ(sqlite3_exec(tool, "PRAGMA journal_mode = WAL; INSERT INTO [LIST] VALUES (1)", nullptr,
                               nullptr, nullptr),
                  SQLITE_OK);
        sqlite3_close(tool);
        EXPECT_EQ(desktop.value("SELECT count(*) FROM [LIST]"), change);
        EXPECT_EQ(files::list("C:\\Data", "ARCHDB.*"), QStringList("ARCHDB.MDB"));
        EXPECT_EQ(desktop.value("PRAGMA journal_mode"), "delete");
    }
    // While it stays open, people read whom they have to look for.
    sqlite3* tool = nullptr;
    sqlite3_open(QFile::encodeName(files::native(office)).constData(), &tool);
    sqlite3_exec(tool, "PRAGMA journal_mode = WAL; INSERT INTO [LIST] VALUES (1)", nullptr, nullptr, nullptr);
    QString told;
    try {
        (void)desktop.value("SELECT count(*) FROM [LIST]");
    } catch (const Error& error) {
        told = error.description();
    }
    EXPECT_TRUE(told.contains("ARCHDB.MDB open in a tool")) << qPrintable(told);
    sqlite3_close(tool);
    EXPECT_EQ(desktop.value("SELECT count(*) FROM [LIST]"), 3);
}

TEST_F(DatabaseFileTest, SaysTheTruthWhereverItsDiskFails) {
    const QByteArray folder = QFile::encodeName(files::native("C:\\Data"));
    for (const failing::Calls calls : {failing::Calls::Reading, failing::Calls::Writing})
        for (int reason = 0; reason < 4; ++reason)
            for (int call = 1;; ++call) {
                db.close();
                releaseFiles();
                const auto rows = [&] { return db.value("SELECT COUNT(*) FROM [NEWMAIN]").toInt(); };
                bool isStored = false;
                QString told;
                failing::begin(folder, {.calls = calls, .call = call, .reason = reason});
                try {
                    db.open(path);
                    db.execute("INSERT INTO [NEWMAIN] ([DWGNO]) VALUES (?)", {call});
                    isStored = true;
                } catch (const Error& error) {
                    told = error.description();
                }
                failing::end();
                const QByteArray struck = failing::struck();
                if (!db.isOpen()) db.open(path);
                EXPECT_FALSE(told.contains("damaged")) << struck.constData();
                if (struck.endsWith("CRVDB.MDB: Disk quota exceeded")) {
                    EXPECT_TRUE(isStored || told.endsWith("is full"))
                        << struck.constData() << qPrintable(told);
                }
                EXPECT_EQ(db.value("SELECT COUNT(*) FROM [NEWMAIN] WHERE [DWGNO] = ?", {call}).toInt(),
                          isStored)
                    << struck.constData() << qPrintable(told);
                // Whatever it was, it is over.
                db.execute("DELETE FROM [NEWMAIN] WHERE [DWGNO] <> 'P-100'");
                ASSERT_EQ(rows(), 1);
                if (struck.isEmpty()) break;
            }
}
