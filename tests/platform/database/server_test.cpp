#include <gtest/gtest.h>

#include <QRegularExpression>
#include <QScopeGuard>
#include <atomic>
#include <thread>

#include "platform/database/reach.h"
#include "platform/database/record_set.h"
#include "platform/database/server/session.h"
#include "support/database_server.h"
#include "support/failure_of.h"
#include "support/printing.h"
#include "support/trips_made.h"

// What only databases on a server do. database_test.cpp has what they share with the others.

using namespace database;

namespace {

class ServerTest : public testing::Test {
protected:
    ServerTest() {
        db.open(server.source());
        db.catalogue().createTable("NEWMAIN-ARCH", {{"DWGNO", Type::Text, 20}, {"NOTES", Type::Memo}});
        for (const char* number : {"P-1", "P-2"})
            db.execute("INSERT INTO [NEWMAIN-ARCH] ([DWGNO]) VALUES (?)", {number});
    }

    /// Ends a connection as a restarted server or a broken line does.
    void lose(Connection& connection) {
        const qint64 number = connection.value("SELECT CONNECTION_ID()").toLongLong();
        Connection other(Kind::Server);
        other.open(server.source());
        other.execute("KILL " + QString::number(number));
    }
    QString notes(const QString& number) {
        return db.value("SELECT [NOTES] FROM [NEWMAIN-ARCH] WHERE [DWGNO] = ?", {number}).toString();
    }

    ServerDatabase server;
    Connection db{Kind::Server};
};

const QString writeNotes = QStringLiteral("UPDATE [NEWMAIN-ARCH] SET [NOTES] = ? WHERE [DWGNO] = ?");

}  // namespace

TEST_F(ServerTest, GivesLongTextsBackWhole) {
    for (const char32_t* letter : {U"a", U"Ø", U"北", U"😀"})
        for (const int length : {4000, 4001, 4095, 4096, 4097, 100'000}) {
            const QString text = QString::fromUcs4(letter).repeated(length);
            db.execute(writeNotes, {text, "P-1"});
            EXPECT_TRUE(notes("P-1") == text) << length << " times " << qPrintable(text.left(2));
        }
}

TEST_F(ServerTest, ALostConnectionIsToldAndCanBeOpenedAgain) {
    lose(db);
    EXPECT_EQ(failureOf([&] { db.execute(writeNotes, {"Seen", "P-1"}); }), errors::pathNotValid);
    EXPECT_FALSE(db.isOpen());
    db.open();
    db.execute(writeNotes, {"Seen", "P-1"});
    EXPECT_EQ(notes("P-1"), "Seen");
}

TEST_F(ServerTest, ARestartedServerIsNoticedBeforeAChange) {
    db.catalogue().createTable("NUMBERS", {{"NEXT", Type::Long}});
    db.execute("INSERT INTO [NUMBERS] ([NEXT]) VALUES (0)");
    const std::function<void(Connection&)> changes[] = {
        [](Connection& theirs) {
            theirs.execute(writeNotes, {"Seen", "P-1"});
        },
        [](Connection& theirs) { EXPECT_EQ(theirs.nextNumber("NUMBERS", "NEXT"), 1); },
        [](Connection& theirs) { Transaction(theirs).commit(); }};
    std::vector<std::unique_ptr<Connection>> left;
    for ([[maybe_unused]] const auto& change : changes) {
        left.push_back(std::make_unique<Connection>(Kind::Server));
        left.back()->open(server.source());
        lose(*left.back());
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(5100));
    for (size_t i = 0; i < left.size(); ++i) EXPECT_EQ(failureOf([&] { changes[i](*left[i]); }), -1) << i;
    EXPECT_EQ(notes("P-1"), "Seen");
}

TEST_F(ServerTest, ASilentServerEndsInAFailureAndTheFirstReadAfterItsReturnWorks) {
    const auto usual = qScopeGuard([limit = server::timeLimit] { server::timeLimit = limit; });
    server::timeLimit = std::chrono::seconds(3);
    db.open();
    EXPECT_EQ(failureOf([&] { (void)db.value("SELECT SLEEP(20)"); }), errors::pathNotValid);
    db.open();
    lose(db);
    EXPECT_EQ(db.value("SELECT count(*) FROM [NEWMAIN-ARCH]"), 2);
}

TEST_F(ServerTest, NothingOfAChangeIsStoredWhenTheConnectionIsLostInIt) {
    {
        Transaction change(db);
        db.execute(writeNotes, {"First half", "P-1"});
        lose(db);
        EXPECT_NE(failureOf([&] { db.execute(writeNotes, {"Second half", "P-2"}); }), -1);
        EXPECT_NE(failureOf([&] { db.open(); }), -1);
        EXPECT_NE(failureOf([&] { change.commit(); }), -1);
    }
    db.open();
    EXPECT_EQ(notes("P-1") + notes("P-2"), "");
}

TEST_F(ServerTest, WhoeverVanishesInAChangeDoesNotKeepTheOthersWaiting) {
    db.catalogue().createTable("NUMBERS", {{"NEXT", Type::Long}});
    db.execute("INSERT INTO [NUMBERS] ([NEXT]) VALUES (0)");
    Connection laptop(Kind::Server);
    {
        const auto usual = qScopeGuard([limit = server::timeLimit] { server::timeLimit = limit; });
        server::timeLimit = std::chrono::seconds(1);
        laptop.open(server.source());
    }
    Transaction change(laptop);
    EXPECT_EQ(laptop.nextNumber("NUMBERS", "NEXT"), 1);
    EXPECT_EQ(db.nextNumber("NUMBERS", "NEXT"), 1);
    EXPECT_NE(failureOf([&] { change.commit(); }), -1);
}

TEST_F(ServerTest, WhatGotNoAnswerMayBeStored) {
    const struct {
        const char* name;
        std::function<void()> change;
        bool inDoubt;
    } cases[] = {
        {"a question", [&] { lose(db), (void)db.value("SELECT count(*) FROM [NEWMAIN-ARCH]"); }, false},
        {"a statement",
         [&] {
             lose(db), db.execute(writeNotes, {"Seen", "P-1"});
         },
         true},
        {"a part of a change",
         [&] {
             Transaction whole(db);
             lose(db);
             db.execute(writeNotes, {"Seen", "P-1"});
         },
         false},
        {"a commit",
         [&] {
             Transaction whole(db);
             db.execute(writeNotes, {"Seen", "P-1"});
             lose(db);
             whole.commit();
         },
         true}};
    for (const auto& [name, change, inDoubt] : cases) {
        db.open();
        const Doubt doubt;
        (void)failureOf(change);
        EXPECT_EQ(bool(doubt), inDoubt) << name;
    }
}

TEST_F(ServerTest, SaysThatAnotherProgramHoldsARow) {
    Connection tool(Kind::Server);
    tool.open(server.source());
    const Transaction leftOpen(tool);
    tool.execute(writeNotes, {"theirs", "P-1"});
    db.execute("SET SESSION innodb_lock_wait_timeout = 1");
    try {
        db.execute(writeNotes, {"ours", "P-1"});
        ADD_FAILURE();
    } catch (const Failure& failure) {
        EXPECT_TRUE(failure.description().startsWith("Another program"))
            << failure.description().toStdString();
    }
}

TEST_F(ServerTest, AChangeThatTheServerUndidIsNotHalfStored) {
    // Two changes that wait for one another: the server gives one of them up.
    std::atomic<int> halfDone = 0, stored = 0;
    const auto change = [&](const QString& first, const QString& second) {
        Connection mine(Kind::Server);
        mine.open(server.source());
        Transaction whole(mine);
        mine.execute(writeNotes, {first, first});
        for (++halfDone; halfDone < 2;) std::this_thread::yield();
        (void)failureOf([&] { mine.execute(writeNotes, {first, second}); });
        (void)failureOf([&] { mine.execute("INSERT INTO [NEWMAIN-ARCH] ([DWGNO]) VALUES ('P-3')"); });
        if (failureOf([&] { whole.commit(); }) == -1) ++stored;
    };
    std::thread other(change, "P-2", "P-1");
    change("P-1", "P-2");
    other.join();
    EXPECT_EQ(stored, 1);
    EXPECT_EQ(notes("P-1"), notes("P-2"));
    EXPECT_EQ(db.value("SELECT COUNT(*) FROM [NEWMAIN-ARCH] WHERE [DWGNO] = 'P-3'").toInt(), 1);
}

TEST_F(ServerTest, AsksOnceForTablesAndColumnsThatAreThereAndAgainForOthers) {
    const auto has = [&](const QString& column) {
        return db.catalogue().column("newmain-arch", column).has_value();
    };
    EXPECT_TRUE(has("DWGNO"));
    TripsMade trips;
    EXPECT_TRUE(has("DWGNO") && has("notes"));
    EXPECT_EQ(trips.toServer(), 0) << trips;

    // Somebody else's program may add some, and remove others.
    Connection other(Kind::Server);
    other.open(server.source());
    EXPECT_FALSE(has("SHELF"));
    other.catalogue().addColumn("NEWMAIN-ARCH", {"SHELF", Type::Text, 10});
    EXPECT_TRUE(has("SHELF"));
    other.catalogue().dropColumn("NEWMAIN-ARCH", "SHELF");
    EXPECT_NE(failureOf([&] { (void)db.value("SELECT [SHELF] FROM [NEWMAIN-ARCH]"); }), -1);
    EXPECT_FALSE(has("SHELF"));
    db.execute("DROP TABLE [NEWMAIN-ARCH]");
    EXPECT_FALSE(has("DWGNO"));
}

TEST_F(ServerTest, LogsOnWithTheGivenNameAndPassword) {
    const QString user = "vm;Super", password = "x;PWD=y}{ '";
    db.execute("CREATE USER '" + user + "'@'localhost' IDENTIFIED BY '" +
               QString(password).replace("'", "''") + "'");
    db.execute("GRANT ALL ON *.* TO '" + user + "'@'localhost'");
    // An option of the administrator's, for other programs.
    const QString source = server.source().remove(QRegularExpression(";UID=[^;]*")) + ";Option=67108864";
    Connection theirs(Kind::Server);
    theirs.open(source, user, password);
    EXPECT_EQ(theirs.value("SELECT CURRENT_USER()").toString(), user + "@localhost");
    EXPECT_EQ(theirs.execute("UPDATE [NEWMAIN-ARCH] SET [DWGNO] = [DWGNO]"), 2) << "what was found counts";
    try {
        theirs.open(source, user, "secret");
        ADD_FAILURE() << "a wrong password was taken";
    } catch (const Error& error) {
        EXPECT_EQ(error.number(), errors::general);
        for (const QString& word : {user, QString("secret")})
            EXPECT_FALSE(error.description().contains(word)) << qPrintable(error.description());
    }
    db.execute("DROP USER '" + user + "'@'localhost'");
}

TEST(ServerLogin, IsAddedWhereTheConnectionStringHasNone) {
    const struct {
        const char *source, *whole;
    } cases[] = {
        {"Driver={X};Server=a", "Driver={X};Server=a;UID=vmSuper;PWD={a;}}b}"},
        {"Driver={X};Uid=sa;", "Driver={X};Uid=sa;PWD={a;}}b}"},
        {"Server=a; user id = sa;Password=p", "Server=a; user id = sa;Password=p"},
        {"Server={;UID=a;PWD=b}", "Server={;UID=a;PWD=b};UID=vmSuper;PWD={a;}}b}"},
    };
    for (const auto& each : cases) EXPECT_EQ(server::withLogin(each.source, "vmSuper", "a;}b"), each.whole);
}

TEST(ServerDriver, SaysWhenNoDriverIsInstalled) {
    Connection db(Kind::Server);
    for (const char* source : {"Driver={No such driver};Server=a", "DSN=nowhere", "Provider=SQL"})
        EXPECT_EQ(failureOf([&] { db.open(source); }), errors::providerNotFound) << source;
    EXPECT_FALSE(db.isOpen());
}
