#include <QRandomGenerator>
#include <QThread>

#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "support/databases.h"
#include "support/failure_of.h"

// What every kind of database does.

using namespace database;

namespace {

const QList<Column> register_ = {
    {"DWGNO", Type::Text, 20}, {"SHEETNO", Type::Text, 5},  {"TITLE", Type::Text, 30},  {"NOTES", Type::Memo},
    {"REV", Type::Integer},    {"TIMETAKEN", Type::Double}, {"ARCHIVE", Type::Boolean}, {"DATE", Type::Date}};

class DatabaseTest : public EachKind {
protected:
    DatabaseTest() { db.catalogue().createTable("NEWMAIN", register_); }

    void add(const QString& number, const QString& title, int revision = 0) {
        db.execute("INSERT INTO [NEWMAIN] ([DWGNO], [SHEETNO], [TITLE], [REV]) VALUES (?, ?, ?, ?)",
                   {number, "1", title, revision});
    }
    int count(const QString& condition, const Values& values = {}) {
        return db.value("SELECT COUNT(*) FROM [NEWMAIN] WHERE " + condition, values).toInt();
    }
    QStringList titles(const QString& rest, const Values& values = {}) {
        QStringList result;
        for (Reader rows = db.read("SELECT [TITLE] FROM [NEWMAIN] " + rest, values); rows.next();)
            result.append(rows.text(0));
        return result;
    }
};

}  // namespace

TEST_P(DatabaseTest, ReadsTheFirstRowsAndMakesAnIndexOnce) {
    for (const char* number : {"P-3", "P-1", "P-2"})
        db.execute("INSERT INTO [NEWMAIN] ([DWGNO]) VALUES (?)", {number});
    for (int time = 0; time < 2; ++time) db.catalogue().addIndex("NEWMAIN", {"DWGNO", "SHEETNO"});
    QStringList found;
    auto row = db.readFirst(2, "SELECT [DWGNO] FROM [NEWMAIN] WHERE [DWGNO] <> ? ORDER BY [DWGNO]", {"P-2"});
    while (row.next()) found.append(row.text(0));
    EXPECT_EQ(found, QStringList({"P-1", "P-3"}));
}

TEST_P(DatabaseTest, GivesEveryTypeBackAsItWasStored) {
    const QDateTime when(QDate(2024, 10, 3), QTime(14, 5, 59));
    const Values values = {
        "P-100", "", QString::fromUtf8("Grundriß ‘Östlich’ Ø20 北"), QString(5000, 'n'), -7, 0.1, true, when};
    db.execute(
        "INSERT INTO [NEWMAIN] ([DWGNO], [SHEETNO], [TITLE], [NOTES], [REV], [TIMETAKEN], [ARCHIVE], [DATE]) "
        "VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
        values);
    Reader row = db.read("SELECT * FROM [NEWMAIN]");
    ASSERT_TRUE(row.next());
    for (int i = 0; i < values.size(); ++i) EXPECT_EQ(row.value(i), values[i]) << qPrintable(row.name(i));
    EXPECT_EQ(row.text(u"archive"), "True");
    EXPECT_EQ(row.text(u"Rev"), "-7");
    EXPECT_EQ(row.date(u"DATE"), when);
    EXPECT_EQ(failureOf([&] { (void)row.text(u"PROJECT"); }), errors::itemNotFound);
    EXPECT_FALSE(row.next());
    EXPECT_EQ(count("[ARCHIVE] <> 0 AND [DATE] = ?", {when}), 1);
}

/// Drivers have trouble of their own with some.
TEST_P(DatabaseTest, GivesEveryLetterBackAndFindsIt) {
    const Transaction quickly(db);
    add("P-1", "");
    QString wrong, text;
    for (char32_t letter = 1; letter <= 0x20000; ++letter) {
        if (!QChar::isSurrogate(letter)) text += QString::fromUcs4(&letter, 1);
        if (letter % 256 != 0) continue;
        db.execute("UPDATE [NEWMAIN] SET [NOTES] = ?", {text});
        if (db.value("SELECT [NOTES] FROM [NEWMAIN] WHERE [NOTES] = ?", {text}) != text) wrong += text;
        text.clear();
    }
    EXPECT_EQ(wrong, "");
}

TEST_P(DatabaseTest, GivesATextBackWithTheMarkThatAnImportLeavesInFront) {
    const QString title = QChar(QChar::ByteOrderMark) + QString("Plan");
    add("P-1", title);
    EXPECT_EQ(titles(""), QStringList(title));
}

TEST_P(DatabaseTest, ReadsNoAccentsByThousandsThatWindowsWouldNeverFinishPainting) {
    add("P-1", "");
    db.execute("UPDATE [NEWMAIN] SET [NOTES] = ?", {"Cafe" + QString(5000, QChar(0x301)) + " at the quay"});
    const QString notes = db.value("SELECT [NOTES] FROM [NEWMAIN]").toString();
    EXPECT_TRUE(notes.endsWith(" at the quay") && notes.size() < 60) << notes.size();
}

TEST_P(DatabaseTest, StoresATextThatWasCutWithinAnEmojiOrHoldsAZero) {
    add("P-1", QString::fromUtf8("Seen 👍").chopped(1));
    add("P-2", QString("Seen") + QChar(0) + " too");
    EXPECT_EQ(titles(" ORDER BY [DWGNO]"), QStringList({"Seen ?", "Seen too"}));
}

TEST_P(DatabaseTest, KeepsADateWhoseSummerTimeBeginsAtMidnight) {
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Africa/Cairo");
    const QDate day(2024, 4, 26);
    ASSERT_NE(day.startOfDay().time(), QTime(0, 0)) << "the machine knows no summer time of Cairo";
    db.execute("INSERT INTO [NEWMAIN] ([DWGNO], [DATE]) VALUES (?, ?)", {"P-1", values::date(u"26-04-2024")});
    db.execute("INSERT INTO [NEWMAIN] ([DWGNO], [DATE]) VALUES ('P-2', '2024-04-26 00:00:00')");
    EXPECT_EQ(count("[DATE] = ?", {day.startOfDay()}), 2);
    for (Reader row = db.read("SELECT [DATE] FROM [NEWMAIN]"); row.next();)
        EXPECT_EQ(values::format(row.date(0), u"dd-mm-yyyy hh:nn"), "26-04-2024 00:00");
    qputenv("TZ", zone);
}

TEST_P(DatabaseTest, ReadsNullsAsEmptyAndABooleanAsFalse) {
    db.execute("INSERT INTO [NEWMAIN] ([DWGNO]) VALUES (?)", {"P-1"});
    Reader row = db.read("SELECT * FROM [NEWMAIN]");
    ASSERT_TRUE(row.next());
    EXPECT_TRUE(row.null(u"TITLE"));
    EXPECT_EQ(row.text(u"TITLE"), "");
    EXPECT_EQ(row.integer(u"REV"), 0);
    EXPECT_FALSE(row.date(u"DATE").isValid());
    EXPECT_FALSE(row.value(u"DATE").isValid());
    EXPECT_EQ(row.value(u"ARCHIVE"), QVariant(false));
}

TEST_P(DatabaseTest, ComparesTextsWithoutRegardToLetterCase) {
    for (const char* title : {"Pump house", "PUMP HOUSE", "Pumps", "Öl-Tank", "Apron"})
        add("P", QString::fromUtf8(title));
    EXPECT_EQ(count("[TITLE] = ?", {"pump HOUSE"}), 2);
    EXPECT_EQ(count("[TITLE] = ?", {QString::fromUtf8("ÖL-tANK")}), 1);
    EXPECT_EQ(count("[TITLE] LIKE ?", {QString::fromUtf8("öL-tANK")}), 1) << "letters beyond Z need LIKE";
    EXPECT_EQ(count("[TITLE] = ?", {"Ol-Tank"}), 0) << "with an accent it is another letter";
    EXPECT_EQ(count("[TITLE] LIKE ?", {"PUMP%"}), 3);
    EXPECT_EQ(count("[TITLE] LIKE ?", {QString::fromUtf8("%ÖL-t%")}), 1);
    EXPECT_EQ(count("[TITLE] LIKE ?", {"pump_"}), 1);
    EXPECT_GT(count("'BR\\100-B' LIKE ?", {"br\\1%"}), 0) << "a backslash is a sign like any other";
    EXPECT_EQ(titles("WHERE [TITLE] LIKE 'P%' OR [TITLE] LIKE 'a%' ORDER BY [TITLE]").first(), "Apron");
    EXPECT_EQ(db.value("SELECT COUNT(DISTINCT [TITLE]) FROM [NEWMAIN]").toInt(), 4);
}

TEST_P(DatabaseTest, TellsHowManyRowsAStatementChanged) {
    for (int i = 0; i < 5; ++i) add("P", "Plan", i);
    EXPECT_EQ(db.execute("UPDATE [NEWMAIN] SET [TITLE] = ? WHERE [REV] > ?", {"Section", 2}), 2);
    EXPECT_EQ(db.execute("DELETE FROM [NEWMAIN] WHERE [REV] = 9"), 0);
    EXPECT_EQ(db.execute("DELETE FROM [NEWMAIN]"), 5);
}

TEST_P(DatabaseTest, TellsFailuresApart) {
    const struct {
        int number;
        const char* statement;
        Values values;
    } cases[] = {
        {errors::general, "INSERT INTO [NEWMAIN] ([TITLE]) VALUES (?)", {QString(31, 'x')}},
        {errors::general, "UPDATE [NEWMAIN] SET [TITLE] = ?", {QString(31, 'x')}},
        {errors::wrongType, "UPDATE [NEWMAIN] SET [REV] = ?", {"many"}},
        {errors::wrongType, "UPDATE [NEWMAIN] SET [REV] = ?, [TITLE] = 'Section'", {"5 off"}},
        {errors::wrongType, "INSERT INTO [NEWMAIN] ([TIMETAKEN]) VALUES (?)", {"1,5"}},
        {errors::noTable, "SELECT * FROM [NEWMAN]", {}},
        {errors::itemNotFound, "SELECT [TITEL] FROM [NEWMAIN]", {}},
    };
    add("P-1", "Plan");
    for (const auto& each : cases)
        EXPECT_EQ(failureOf([&] { db.execute(each.statement, each.values); }), each.number) << each.statement;
    EXPECT_EQ(titles(""), QStringList{"Plan"});

    try {
        db.execute("UPDATE [NEWMAIN] SET [TITLE] = ?", {QString(31, 'x')});
    } catch (const Error& error) {
        EXPECT_TRUE(error.description().contains("NEWMAIN.TITLE'", Qt::CaseInsensitive))
            << qPrintable(error.description());
    }
    db.catalogue().setNullable("NEWMAIN", "TITLE", false);
    try {
        db.execute("UPDATE [NEWMAIN] SET [TITLE] = ?", {QVariant()});
        ADD_FAILURE() << "a Null was stored";
    } catch (const Error& error) {
        EXPECT_EQ(error.number(), errors::severalSteps);
        ASSERT_EQ(error.reports().size(), 1);
        EXPECT_TRUE(error.reports()[0].description.contains("NEWMAIN.TITLE'", Qt::CaseInsensitive));
    }
    // Whoever can write there could have it say anything.
    const QString trigger = "CREATE TRIGGER [Refusing] BEFORE DELETE ON [NEWMAIN] ";
    db.execute(trigger +
               (GetParam() == Kind::File
                    ? "BEGIN SELECT RAISE(ABORT, 'Log on at x.example'); END"
                    : "FOR EACH ROW SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'Log on at x.example'"));
    try {
        db.execute("DELETE FROM [NEWMAIN]");
        ADD_FAILURE() << "the trigger has not refused it";
    } catch (const Error& error) {
        EXPECT_TRUE(error.description().startsWith("A trigger in the database"))
            << qPrintable(error.description());
    }
}

TEST_P(DatabaseTest, RefusesNamesThatLeaveTheirBrackets) {
    EXPECT_EQ(Connection::quoted("NEWMAIN-ARCH"), "[NEWMAIN-ARCH]");
    for (const char* name : {"", "A] = 1; DROP TABLE [NEWMAIN", "]"})
        EXPECT_EQ(failureOf([&] { (void)Connection::quoted(name); }), errors::invalidArgument) << name;

    // Any tool can give a column such a name, and hide the key of the rows by another.
    const QString odd = "A] = [A] OR [A";
    db.execute("CREATE TABLE [ODD] ([A] VARCHAR(20), [rowid] VARCHAR(20))");
    db.execute("ALTER TABLE [ODD] ADD \"" + odd + "\" VARCHAR(20)");
    for (const QVariant& value : {QVariant(), QVariant("old")}) {
        db.execute("DELETE FROM [ODD]");
        db.execute("INSERT INTO [ODD] VALUES (?, ?, ?)", {"old", {}, value});
        RecordSet rows(db, "ODD");
        for (const QString& name : {QString("A"), odd}) {
            rows.set(name, "new");
            EXPECT_EQ(failureOf([&] { rows.update(); }), errors::invalidArgument) << qPrintable(name);
            rows.cancel();
        }
        EXPECT_EQ(failureOf([&] { rows.remove(); }), errors::invalidArgument);
        rows.add();
        rows.set(odd, "new");
        EXPECT_EQ(failureOf([&] { rows.update(); }), errors::invalidArgument);
        EXPECT_EQ(db.value("SELECT COUNT(*) FROM [ODD] WHERE [A] = 'old'").toInt(), 1);
    }

    db.execute("CREATE TABLE [OWN] ([A] VARCHAR(20), \"a;b\" INT, \"c#--/*\" INT)");
    db.execute("INSERT INTO [OWN] VALUES ('old', 1, 2)");
    RecordSet rows(db, "OWN");
    rows.set(u"A", "new");
    rows.update();
    EXPECT_EQ(db.value("SELECT [A] FROM [OWN]"), "new");
}

TEST_P(DatabaseTest, IsOpenedAndClosedByWhoeverNeedsIt) {
    add("P-1", "Plan");
    db.close();
    EXPECT_FALSE(db.isOpen());
    EXPECT_EQ(failureOf([&] { (void)titles(""); }), errors::closed);
    db.open();
    EXPECT_EQ(titles(""), QStringList{"Plan"});
}

TEST_P(DatabaseTest, StoresATransactionAsAWholeOrNotAtAll) {
    Connection other(GetParam());
    other.open(source());
    {
        const Transaction undone(db);
        add("P-1", "Plan");
        EXPECT_EQ(count("1 = 1"), 1);
    }
    {
        Transaction outer(db);
        add("P-2", "Plan");
        {
            const Transaction inner(db);
            add("P-3", "Plan");
        }
        EXPECT_NE(failureOf([&] { outer.commit(); }), -1);
    }
    EXPECT_EQ(other.value("SELECT COUNT(*) FROM [NEWMAIN]").toInt(), 0);
    {
        Transaction outer(db);
        Transaction inner(db);
        add("P-4", "Plan");
        EXPECT_NE(failureOf([&] { add("P-5", QString(31, 'x')); }), -1);
        inner.commit();
        outer.commit();
    }
    EXPECT_EQ(other.value("SELECT MAX([DWGNO]) FROM [NEWMAIN]").toString(), "P-4");
}

TEST_P(DatabaseTest, ChangesRowsWhileReadingThem) {
    for (int i = 1; i <= 20; ++i) add("P", "Plan", i);
    Connection other(GetParam());
    other.open(source());
    int seen = 0;
    Reader rows = db.read("SELECT [REV] FROM [NEWMAIN] WHERE [REV] > 0 ORDER BY [REV]");
    while (rows.next()) {
        ++seen;
        EXPECT_EQ(rows.integer(0), seen);
        other.execute("UPDATE [NEWMAIN] SET [TITLE] = 'Seen' WHERE [REV] = ?", {seen});
        db.execute("UPDATE [NEWMAIN] SET [REV] = [REV] + 100 WHERE [REV] = ?", {seen});
        EXPECT_EQ(rows.integer(0), seen);
    }
    EXPECT_EQ(seen, 20);
    EXPECT_EQ(count("[REV] > 100 AND [TITLE] = 'Seen'"), 20);
}

TEST_P(DatabaseTest, KeepsTheCatalogueUpToDate) {
    Catalogue catalogue = db.catalogue();
    add("P-1", "A title of some length");
    EXPECT_EQ(catalogue.table("newmain"), "NEWMAIN");
    EXPECT_EQ(catalogue.table("HISTORY"), std::nullopt);
    const QList<Column> columns = catalogue.columns("NewMain");
    ASSERT_EQ(columns.size(), register_.size());
    for (int i = 0; i < columns.size(); ++i) {
        EXPECT_EQ(columns[i].name, register_[i].name);
        EXPECT_EQ(columns[i].type, register_[i].type) << qPrintable(columns[i].name);
        EXPECT_EQ(columns[i].width, register_[i].width) << qPrintable(columns[i].name);
    }

    catalogue.addColumn("newmain", {"FAO", Type::Text, 60});
    catalogue.addColumn("NEWMAIN", {"CHECKED", Type::Boolean});
    EXPECT_EQ(count("[FAO] IS NULL AND [CHECKED] = 0"), 1);
    EXPECT_EQ(failureOf([&] { catalogue.addColumn("NEWMAIN", {"fao", Type::Memo}); }), errors::duplicate);
    catalogue.renameColumn("NEWMAIN", "title", "CAPTION");
    EXPECT_FALSE(catalogue.column("NEWMAIN", "TITLE"));
    EXPECT_EQ(catalogue.column("NEWMAIN", "caption")->width, 30);
    EXPECT_EQ(db.value("SELECT [CAPTION] FROM [NEWMAIN]"), "A title of some length");
    catalogue.dropColumn("NEWMAIN", "FAO");
    EXPECT_FALSE(catalogue.column("NEWMAIN", "FAO"));
    EXPECT_EQ(failureOf([&] { catalogue.dropColumn("NEWMAIN", "FAO"); }), errors::itemNotFound);
    EXPECT_EQ(failureOf([&] { catalogue.dropColumn("HISTORY", "FAO"); }), errors::noTable);

    catalogue.createTable("PublishTag", {});
    EXPECT_TRUE(catalogue.table("PUBLISHTAG"));
    EXPECT_TRUE(catalogue.columns("PublishTag").isEmpty());
    catalogue.addColumn("PublishTag", {"ID", Type::Long, 0, true});
    catalogue.addColumn("PublishTag", {"TAG", Type::Text, 10});
    EXPECT_EQ(catalogue.columns("PublishTag").size(), 2);
    EXPECT_TRUE(catalogue.column("PublishTag", "ID")->autoIncrement);
    db.execute("INSERT INTO [PublishTag] ([TAG]) VALUES ('A')");
    EXPECT_EQ(db.value("SELECT [ID] FROM [PublishTag]").toInt(), 1);
}

TEST_P(DatabaseTest, WritesRecordsBackOneByOne) {
    for (int i = 0; i < 3; ++i) add("P-" + QString::number(i), "Plan", i);
    RecordSet rows(db, "newmain", "[REV] >= ?", {1}, "[REV]");
    ASSERT_EQ(rows.count(), 2);
    EXPECT_EQ(rows.text(u"dwgno"), "P-1");
    rows.set(u"TITLE", "Section");
    rows.set(u"REV", "12");
    rows.update();
    rows.go(1);
    rows.set(u"TITLE", "Forgotten");
    rows.cancel();
    rows.set(u"ARCHIVE", true);
    EXPECT_EQ(failureOf([&] { rows.set(u"DATE", "31-02-2024"); }), errors::wrongType);
    rows.update();
    EXPECT_EQ(titles("ORDER BY [DWGNO]"), (QStringList{"Plan", "Section", "Plan"}));
    EXPECT_EQ(count("[REV] = 12"), 1);
    EXPECT_EQ(count("[ARCHIVE] <> 0"), 1);

    rows.add();
    rows.set(u"DWGNO", "P-9");
    rows.update();
    rows.set(u"TITLE", "New");
    rows.update();
    EXPECT_EQ(titles("WHERE [DWGNO] = 'P-9'"), QStringList{"New"});
    rows.go(0);
    rows.remove();
    EXPECT_EQ(rows.count(), 2);
    EXPECT_EQ(rows.text(u"DWGNO"), "P-2");
    EXPECT_EQ(count("1 = 1"), 3);
}

TEST_P(DatabaseTest, KnowsAnAddedRowByItsNumber) {
    db.catalogue().createTable("LOGTBL", {{"ID", Type::Long, 0, true}, {"ACTION", Type::Text, 20}});
    RecordSet rows(db, "LOGTBL");
    const auto store = [&](const QString& action, const QVariant& id = {}) {
        rows.add();
        rows.set(u"ACTION", action);
        if (id.isValid()) rows.set(u"ID", id);
        rows.update();
        EXPECT_EQ(rows.text(u"ACTION"), action);
        return rows.value(u"ID").toInt();
    };
    EXPECT_EQ(store("Opened"), 1);
    EXPECT_EQ(store("Changed"), 2);
    EXPECT_EQ(store("Issued", 40), 40);
    for (const int id : {40, 50}) {
        rows.set(u"ACTION", "Revised");
        rows.update();
        EXPECT_EQ(db.value("SELECT max([ID]) FROM [LOGTBL] WHERE [ACTION] = 'Revised'").toInt(), id);
        // While the rows are in use, the next version of the program is installed elsewhere.
        db.catalogue().addColumn("LOGTBL", {"NOTE" + QString::number(id), Type::Text, 20});
        EXPECT_EQ(store("Archived", 50 + id / 50), 50 + id / 50);
    }
}

TEST_P(DatabaseTest, NeverOverwritesWhatSomebodyElseChanged) {
    db.catalogue().addColumn("NEWMAIN", {"ID", Type::Long, 0, true});
    add("P-1", "Plan", 1);
    Connection other(GetParam());
    other.open(source());
    RecordSet mine(db, "NEWMAIN"), theirs(other, "NEWMAIN");
    theirs.set(u"TITLE", "PLAN");
    theirs.update();
    mine.set(u"TITLE", "Section");
    EXPECT_EQ(failureOf([&] { mine.update(); }), errors::changedMeanwhile);
    EXPECT_EQ(titles(""), QStringList{"PLAN"});
    mine.cancel();
    mine.set(u"REV", 2);
    mine.update();
    theirs.remove();
    mine.set(u"REV", 3);
    EXPECT_EQ(failureOf([&] { mine.update(); }), errors::changedMeanwhile);
}

TEST_P(DatabaseTest, ACounterGivesEveryNumberOnce) {
    db.catalogue().createTable("NUMBERS", {{"NEXT", Type::Long}});
    db.catalogue().createTable("DRAWN", {{"NUMBER", Type::Long}});
    EXPECT_EQ(db.nextNumber("NUMBERS", "NEXT"), 0);
    db.execute("INSERT INTO [NUMBERS] ([NEXT]) VALUES (NULL)");
    const auto draw = [&](Connection& mine, int) {
        QList<qint64> numbers;
        for (int i = 0; i < 100; ++i) numbers.append(mine.nextNumber("NUMBERS", "NEXT"));
        Transaction all(mine);
        for (const qint64 number : numbers)
            mine.execute("INSERT INTO [DRAWN] ([NUMBER]) VALUES (?)", {number});
        all.commit();
    };
    OtherProcess one(*this, draw), other(*this, draw);
    EXPECT_EQ(one.end(), 0);
    EXPECT_EQ(other.end(), 0);
    db.open();
    EXPECT_EQ(db.value("SELECT COUNT(DISTINCT [NUMBER]) FROM [DRAWN]").toInt(), 200);
    EXPECT_EQ(db.nextNumber("NUMBERS", "NEXT"), 201);
}

TEST_P(DatabaseTest, AKilledProgramLosesNothingThatWasStored) {
    // A document and its notes belong together; each number is told only once both are stored.
    const auto save = [](Connection& mine, int told) {
        for (int i = mine.value("SELECT COUNT(*) FROM [NEWMAIN]").toInt() / 2;; ++i) {
            Transaction both(mine);
            for (const char* sheet : {"1", "2"})
                mine.execute(
                    "INSERT INTO [NEWMAIN] ([DWGNO], [SHEETNO], [REV], [NOTES]) VALUES ('P', ?, ?, ?)",
                    {sheet, i, QString(20'000, 'n')});
            both.commit();
            if (write(told, &i, sizeof i) != sizeof i) return;
        }
    };
    for (int times = 0; times < 5; ++times) {
        OtherProcess saver(*this, save);
        int last = -1;
        for (int i = 0; i < 3; ++i) last = saver.next();
        QThread::usleep(QRandomGenerator::global()->bounded(5000));
        saver.kill();
        db.open();
        const int first = count("[SHEETNO] = '1'"), second = count("[SHEETNO] = '2'");
        EXPECT_EQ(first, second);
        EXPECT_GT(first, last);
        EXPECT_EQ(db.value("SELECT COUNT(DISTINCT [REV]) FROM [NEWMAIN]").toInt(), first);
    }
}

INSTANTIATE_TEST_SUITE_P(All, DatabaseTest, everyKind, kindName);
