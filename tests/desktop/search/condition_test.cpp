#include "config/condition.h"

#include "support/databases.h"

using namespace database;

namespace {

class Conditions : public EachKind {
protected:
    Conditions() { db.catalogue().createTable("NEWMAIN", {{"TITLE", Type::Text, 30}, {"DATE", Type::Date}}); }
    QStringList found(const Condition& wanted) {
        QStringList titles;
        Reader row = db.read("SELECT [TITLE] FROM [NEWMAIN] WHERE " + wanted.text + " ORDER BY [TITLE]",
                             wanted.values);
        while (row.next()) titles.append(row.text(0));
        return titles;
    }
};

}  // namespace

TEST_P(Conditions, TakeWhatPeopleTypeAsItStands) {
    const QStringList titles = {"100% done", "1000 done", "BR_1",    "BR-1",     "a*b",     "aXb",
                                "[x] ray",   "x ray",     "left~1",  "left%1",   "c:\\dir", "what?",
                                "whats",     "O'Brien",   "NEWMAIN", "2\" pipe", "20 pipe"};
    for (const QString& title : titles) db.execute("INSERT INTO [NEWMAIN] ([TITLE]) VALUES (?)", {title});
    for (const char* wildcard : {"%", "*"}) {
        db.setDialect({wildcard, "DD/MM/YYYY", "#"});
        for (const QString& title : titles) {
            EXPECT_EQ(found(columnIs("TITLE", title)), QStringList{title});
            EXPECT_EQ(found(columnBeginsWith("TITLE", title.chopped(1))).contains(title), true);
            EXPECT_EQ(found(columnContains("TITLE", title.toLower())), QStringList{title});
            EXPECT_EQ(
                found(columnFits("TITLE", title.contains('%') || title.contains('*') ? "x ray" : title)),
                QStringList{title.contains('%') || title.contains('*') ? "x ray" : title});
        }
        EXPECT_EQ(found(columnFits("TITLE", "BR_*")), QStringList{"BR_1"});
        EXPECT_EQ(found(columnFits("TITLE", "*ray")), (QStringList{"[x] ray", "x ray"}));
        EXPECT_EQ(found(columnFits("TITLE", "a%b")), (QStringList{"a*b", "aXb"}));
    }
    EXPECT_EQ(
        found((columnIs("TITLE", "BR-1") || columnIs("TITLE", "whats")) && columnContains("TITLE", "-")),
        QStringList{"BR-1"});
    for (const char* printed : {"2\u201D", "2\u201C", "2\" P"})
        EXPECT_EQ(found(columnContains("TITLE", printed)), QStringList{"2\" pipe"});
    for (const auto& [typed, title] :
         {std::pair("3\" v", "3\u2033 valve"), std::pair("\"Hall 3\"", "\u00ABHall 3\u00BB")}) {
        db.execute("INSERT INTO [NEWMAIN] ([TITLE]) VALUES (?)", {title});
        EXPECT_EQ(found(columnContains("TITLE", typed)), QStringList{title});
    }
    EXPECT_EQ(found(columnIsOneOf("TITLE", {"whats", "O'BRIEN"})), (QStringList{"O'Brien", "whats"}));
}

TEST_P(Conditions, TakeTheLastDayWhole) {
    for (const char* when : {"2024-02-28 23:59:59", "2024-02-29 00:00:00", "2024-03-09 12:00:00",
                             "2024-03-10 23:59:59", "2024-03-11 00:00:00"})
        db.execute("INSERT INTO [NEWMAIN] VALUES (?, ?)",
                   {QString(when).mid(5, 8), QDateTime::fromString(when, "yyyy-MM-dd HH:mm:ss")});
    EXPECT_EQ(found(columnWithin("DATE", QDate(2024, 2, 29), QDate(2024, 3, 10))),
              (QStringList{"02-29 00", "03-09 12", "03-10 23"}));
}

INSTANTIATE_TEST_SUITE_P(All, Conditions, everyKind, kindName);

TEST(Condition, EscapesWhatAnyServerTakesForAPattern) {
    const Condition wanted = columnBeginsWith("DWGNO", "BR[1]_2");
    EXPECT_EQ(wanted.text, "[DWGNO] LIKE ? ESCAPE '~'");
    EXPECT_EQ(wanted.values, Values{"BR~[1]~_2%"});
    EXPECT_EQ(columnBeginsWith("DWGNO", "BR-1").text, "[DWGNO] LIKE ?");
}
