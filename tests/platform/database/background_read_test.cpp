#include "platform/database/background_read.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QTimer>
#include <atomic>
#include <thread>

#include "support/databases.h"
#include "support/failure_of.h"

using namespace database;

namespace {

/// A table whose rows a join of it with itself takes minutes to count.
class Meanwhile : public EachKind {
protected:
    Meanwhile() {
        db.catalogue().createTable("NUMBERS", {{"N", Type::Long}, {"NAME", Type::Text, 20}});
        Transaction whole(db);
        for (int i = 0; i < 300; ++i) db.execute("INSERT INTO [NUMBERS] VALUES (?, ?)", {i, QVariant()});
        db.execute("UPDATE [NUMBERS] SET [NAME] = ? WHERE [N] = 7", {"O'Neill"});
        whole.commit();
    }

    const QString minutes =
        "SELECT COUNT(*) FROM [NUMBERS] AS a, [NUMBERS] AS b, [NUMBERS] AS c, [NUMBERS] AS d "
        "WHERE a.[N] + b.[N] + c.[N] + d.[N] = -1";
    QList<Values> rows;
    const std::function<void(const Values&)> add = [this](const Values& row) { rows.append(row); };
};

}  // namespace

TEST_P(Meanwhile, RowsComeToTheCaller) {
    EXPECT_TRUE(readInBackground(db, "SELECT [N],[NAME] FROM [NUMBERS] WHERE [N] > ? ORDER BY [N]", {6}, add,
                                 [] { return false; }));
    ASSERT_EQ(rows.size(), 293);
    EXPECT_EQ(rows[0], (Values{7, "O'Neill"}));
    EXPECT_FALSE(rows[1][1].isValid());
    EXPECT_EQ(
        failureOf([&] { readInBackground(db, "SELECT * FROM [LETTERS]", {}, add, [] { return false; }); }),
        errors::noTable);
}

TEST_P(Meanwhile, WindowsLiveUntilThePersonStops) {
    int events = 0;
    QTimer window;
    window.callOnTimeout([&] { ++events; });
    window.start(10);
    QElapsedTimer time;
    time.start();
    EXPECT_FALSE(readInBackground(db, minutes, {}, add, [&] { return events >= 20; }));
    EXPECT_GE(events, 20);
    EXPECT_LT(time.elapsed(), 4000);
    EXPECT_TRUE(rows.isEmpty());
    db.execute("DROP TABLE [NUMBERS]");  // nobody reads it any more
}

TEST_P(Meanwhile, AFailureOfTheCallerEndsTheStatement) {
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(failureOf([&] {
                  readInBackground(db, minutes, {}, add, []() -> bool { throw Failure("enough", 17); });
              }),
              17);
    EXPECT_LT(time.elapsed(), 4000);
}

TEST_P(Meanwhile, AStatementMayBeBrokenOffAtAnyMoment) {
    std::atomic<bool> isOver = false;
    std::thread impatient([&] {
        while (!isOver) db.interrupt();
    });
    for (const QDeadlineTimer end(1000); !end.hasExpired();) try {
            Reader row = db.read("SELECT a.* FROM [NUMBERS] AS a, [NUMBERS] AS b WHERE b.[N] < 10");
            while (row.next()) EXPECT_LT(row.value(0).toInt(), 300);
        } catch (const Error&) {
            // It was broken off.
        }
    isOver = true;
    impatient.join();
    EXPECT_EQ(db.value("SELECT COUNT(*) FROM [NUMBERS]"), 300);
}

INSTANTIATE_TEST_SUITE_P(All, Meanwhile, everyKind, kindName);
