#include "desktop/search/saved_search.h"

#include "foundation/state.h"
#include "support/databases.h"

namespace {

/// Four documents: A and B belong to O'Brien's project, C has no date and no type, D is a day older than B.
class SavedSearches : public EachKind {
protected:
    SavedSearches() {
        using database::Type;
        db.catalogue().createTable("NEWMAIN", {{"DWGNO", Type::Text, 30},
                                               {"PROJECT", Type::Text, 50},
                                               {"DRGTYPE", Type::Text, 50},
                                               {"DRAWNBY", Type::Text, 30},
                                               {"ISSUEBY", Type::Text, 30},
                                               {"REV", Type::Integer},
                                               {"ARCHIVE", Type::Boolean},
                                               {"DATE", Type::Date}});
        const auto put = [this](const database::Values& values) {
            db.execute("INSERT INTO [NEWMAIN] VALUES (?,?,?,?,?,?,?,?)", values);
        };
        const QDateTime noon(QDate(2026, 3, 10), QTime(12, 0));
        put({"A", "O'Brien's", "Plan", "EVA", "EVA", 1, false, noon});
        put({"B", "O'Brien's", "Section 50%", "EVA", "RON", 2, true, noon.addDays(1)});
        put({"C", "or [DWGNO] = 'A'", {}, "RON", "", 10, false, {}});
        put({"D", "Quay", "Plan", "RON", "EVA", 2, false, noon});
        glb_strDateFormat = "DD/MM/YYYY";
    }

    QString found(const QString& statement) {
        const Condition wanted = readSavedSearch(statement, db.catalogue().columns("NEWMAIN")).wanted;
        auto row = db.read("SELECT [DWGNO] FROM [NEWMAIN]" +
                               (wanted.isEmpty() ? QString() : " WHERE " + wanted.text) + " ORDER BY [DWGNO]",
                           wanted.values);
        QString documents;
        while (row.next()) documents += row.text(0);
        return documents;
    }
};

}  // namespace

TEST_P(SavedSearches, FindWhatTheyAskFor) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "ABCD"},
        {"order by DWGNO;", "ABCD"},
        {"WHERE [PROJECT] = 'O''Brien''s' ORDER BY [DATE] DESC, DWGNO ASC", "AB"},
        {"where newmain.project = \"or [DWGNO] = 'A'\"", "C"},
        {"WHERE [DRGTYPE] LIKE '%plan' AND NOT ([DRAWNBY] = 'RON' OR [REV] > 5)", "A"},
        {"WHERE [DWGNO] = 'D' OR [DWGNO] = 'A' AND [REV] = 2", "D"},
        {"WHERE [DRAWNBY] = [ISSUEBY]", "A"},
        {"WHERE [REV] >= 2 AND [REV] < 10.5", "BCD"},
        {"WHERE [REV] NOT IN (1, 10) AND [DRGTYPE] IS NOT NULL", "BD"},
        {"WHERE [DRGTYPE] IS NULL", "C"},
        {"WHERE [ARCHIVE] = True OR [ARCHIVE] <> False", "B"},
        {"WHERE (((NEWMAIN.REV)=2) AND ((NEWMAIN.[DRGTYPE]) Is Null Or (DRAWNBY)=\"RON\"))", "D"},
        {"WHERE [DATE] = #10/03/2026#", "AD"},
        {"WHERE [DATE] >= #1/3/2026# AND [DATE] <= #10/3/2026#", "AD"},
        {"WHERE [DATE] <> '2026-03-10'", "B"},
        {"WHERE [DATE] BETWEEN #01/03/2026# AND #10/03/2026#", "AD"},
        {"WHERE [DATE] > #10/03/2026#", "B"},
        {"WHERE [DATE] < #10/03/2026 12:01#", "AD"},
    };
    for (const auto& [statement, documents] : cases) EXPECT_EQ(found(statement), documents) << statement;

    EXPECT_EQ(readSavedSearch("ORDER BY date DESC, [DWGNO] ASC", db.catalogue().columns("NEWMAIN")).order,
              "[DATE] DESC,[DWGNO]");
}

TEST_P(SavedSearches, CanSayNothingElse) {
    const QString nested = "WHERE " + QString(100'000, '(');
    for (const QString& statement :
         {QString("WHERE [DWGNO] = 'A'; DELETE FROM [NEWMAIN]"), QString("DELETE FROM [NEWMAIN]"),
          QString("WHERE [DWGNO] = 'A' UNION SELECT [PASSWORD] FROM [NAMESTBL]"),
          QString("WHERE [DWGNO] IN (SELECT [NAME] FROM [NAMESTBL])"), QString("WHERE [PASSWORD] = 'x'"),
          QString("WHERE load_extension('x') = 1"), QString("WHERE [DWGNO] = 'A' -- AND"),
          QString("WHERE [DWGNO] = 'A"), QString("WHERE [REV] = 'two'"),
          QString("WHERE [DATE] = #31/02/2026#"), QString("WHERE"), QString("WHERE [DWGNO]"),
          QString("WHERE NEWMAIN."), nested})
        EXPECT_THROW((void)found(statement), Failure) << statement.left(80).toStdString();
    EXPECT_EQ(found(""), "ABCD");
}

INSTANTIATE_TEST_SUITE_P(Databases, SavedSearches, everyKind, kindName);

TEST_P(SavedSearches, TakeAThousandValuesAndLettersOfAnyAlphabet) {
    QStringList numbers;
    for (int number = 0; number < 999; ++number) numbers.append(QString("'X%1'").arg(number));
    EXPECT_EQ(found("WHERE DWGNO IN (" + numbers.join(',') + ",'d')"), "D");

    db.execute("UPDATE [NEWMAIN] SET [PROJECT] = ? WHERE [DWGNO] = 'D'", {"KAI ÄUSSERE"});
    for (const QString test : {"= 'kai äussere'", "LIKE 'kai äus%'", "IN ('x', 'Kai äussere')"})
        EXPECT_EQ(found("WHERE PROJECT " + test), "D") << test.toStdString();
}

TEST_P(SavedSearches, FindADayWhoseSummerTimeBeginsAtMidnight) {
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Africa/Cairo");
    db.execute("UPDATE [NEWMAIN] SET [DATE] = '2024-04-26 00:00:00' WHERE [DWGNO] = 'C'");
    db.execute("UPDATE [NEWMAIN] SET [DATE] = '2024-04-26 10:00:00' WHERE [DWGNO] = 'D'");
    for (const QString test : {"= #26/04/2024#", "<= #26/04/2024#", "< #27/04/2024#"})
        EXPECT_EQ(found("WHERE [DATE] " + test), "CD") << test.toStdString();
    EXPECT_EQ(found("WHERE [DATE] >= #26/04/2024 00:00#"), "ABCD");
    qputenv("TZ", zone);
}
