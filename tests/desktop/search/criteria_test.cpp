#include "desktop/search/criteria.h"

#include "config/state.h"
#include "desktop/folfound_settings.h"
#include "foundation/user.h"
#include "support/data_set.h"
#include "support/databases.h"
#include "support/failure_of.h"
#include "support/scripted_person.h"

namespace {

/// A small register, and what the criteria find there.
class CriteriaTest : public EachKind {
protected:
    CriteriaTest() {
        using database::Type;
        db.catalogue().createTable("NEWMAIN", {{"DWGNO", Type::Text, 30},
                                               {"TITLE", Type::Text, 255},
                                               {"DRGTYPE", Type::Text, 50},
                                               {"DRAWNBY", Type::Text, 30},
                                               {"APP", Type::Text, 50},
                                               {"DATE", Type::Date},
                                               {"ARCHIVE", Type::Boolean}});
        const struct {
            const char *number, *title, *type, *drawnBy;
            QDateTime date;
        } documents[] = {
            {"1", "Quay wall, plan", "Plan", "O'HARA", {{2004, 3, 5}, {0, 0}}},
            {"2", "Plan of the quay", "Section", "MARSH", {{2004, 3, 5}, {16, 30}}},
            {"3", "Gates; 100% oak", "Plan;Section", "MARSH", {{2004, 3, 6}, {23, 59}}},
            {"4", "Ferry steps", "Site Plan", "REED", {{2004, 3, 7}, {0, 0}}},
        };
        for (const auto& one : documents)
            db.execute(
                "INSERT INTO [NEWMAIN] ([DWGNO],[TITLE],[DRGTYPE],[DRAWNBY],[DATE]) VALUES (?,?,?,?,?)",
                {one.number, one.title, one.type, one.drawnBy, one.date});
        db.execute("UPDATE [NEWMAIN] SET [ARCHIVE] = ? WHERE [DWGNO] = '2'", {true});
        db.execute("UPDATE [NEWMAIN] SET [APP] = '[INTERNAL]' WHERE [DWGNO] = '3'");
        db.execute("UPDATE [NEWMAIN] SET [APP] = 'INTERNAL' WHERE [DWGNO] = '4'");
    }

    QString found(const QList<Criterion>& criteria) {
        const Condition wanted = conditionOf(criteria);
        const QString where = wanted.isEmpty() ? QString() : " WHERE " + wanted.text;
        auto row = db.read("SELECT [DWGNO] FROM [NEWMAIN]" + where + " ORDER BY [DWGNO]", wanted.values);
        QString numbers;
        while (row.next()) numbers += row.text(0);
        return numbers;
    }
};

Criterion title(const QString& value) {
    return {"Title", value, "TEXT", "TITLE"};
}
Criterion type(const QString& value) {
    return {"Document Type", value, "SELECT", "DRGTYPE"};
}
Criterion drawnBy(const QString& value) {
    return {"Drawn By", value, "SELECT", "NAMES"};
}
Criterion date(const QString& value) {
    return {"Date", value, "DATE", "DATE"};
}

}  // namespace

TEST_P(CriteriaTest, FindWhatPeopleMean) {
    const struct {
        QList<Criterion> criteria;
        QString found;
    } cases[] = {
        {{}, "1234"},
        {{title(""), type("  ")}, "1234"},
        // Free text stands anywhere, a pattern where it says.
        {{title("quay")}, "12"},
        {{title("quay*")}, "1"},
        {{title("%quay")}, "2"},
        {{title("100% oak")}, "3"},
        {{title("' OR 1=1 --")}, ""},
        {{title("Quay wall, \r\nplan\n")}, "1"},
        // A value from a list is the whole field, unless it is a pattern.
        {{type("Plan")}, "1"},
        {{type("*plan")}, "14"},
        {{drawnBy("O'HARA")}, "1"},
        {{{"Archived", "Yes", "BOOLEANYN", "ARCHIVE"}}, "2"},
        {{{"Archived", "False", "BOOLEANTF", "ARCHIVE"}}, "134"},
        {{{"Application", "INTERNAL", "SELECT", "APP"}}, "34"},
        // Several values find any of them, and a value with a semicolon stays one.
        {{type("Plan;Section")}, "123"},
        {{type("Site* ; Section;")}, "24"},
        {{title("steps;wall")}, "14"},
        {{title("Gates; 100")}, "3"},
        // All criteria hold together.
        {{title("quay;oak"), drawnBy("MARSH")}, "23"},
        {{title("steps;wall"), type("Plan;Section")}, "1"},
        // A date is that day and the next, both whole.
        {{date("05-Mar-2004")}, "123"},
        {{date("6/3/2004")}, "34"},
        {{date("04-Mar-2004;07-Mar-2004")}, "124"},
        {{date("01-Mar-2004..05-Mar-2004")}, "12"},
        {{date("05-Mar-2004..01-Mar-2004")}, "12"},
        {{date("6/3/2004 .. 7/3/2004;5/3/2004..5/3/2004")}, "1234"},
    };
    for (const auto& one : cases) {
        QStringList asked;
        for (const Criterion& criterion : one.criteria) asked += criterion.label + '=' + criterion.value;
        EXPECT_EQ(found(one.criteria), one.found) << qPrintable(asked.join(", "));
    }
    for (const char* unreadable : {"soon", "31-Feb-2004", "*2004", "05-Mar-2004;x", "05-Mar-2004..", ";"})
        EXPECT_EQ(failureOf([&] { (void)conditionOf({date(unreadable)}); }), 0) << unreadable;
}

INSTANTIATE_TEST_SUITE_P(All, CriteriaTest, everyKind, kindName);

TEST(CriteriaOfDocuments, AreTheFieldsThatTheSiteSearchesBy) {
    glb_FieldDefs = {
        {"DWGNO", "Number", 30, true, "TEXT", true},        {"TITLE", "Title", 255, false, "TEXT", true},
        {"SCALE", "Scale", 20, true, "TEXT", false},        {"SHORTDWGNO", "Short", 30, true, "TEXT", true},
        {"VMUSER2", "Checked", 5, true, "BOOLEANYN", true}, {"COLOUR", "Colour", 5, true, "SELECT", true}};
    const CriteriaSet documents = documentCriteria();
    const QList<Criterion> fields = documents.fields();
    glb_FieldDefs.clear();
    QStringList labels;
    for (const Criterion& one : fields) labels += one.label;
    ASSERT_EQ(labels, (QStringList{"Number", "Checked", "Colour"}));

    ScriptedPerson person;
    EXPECT_EQ(documents.choicesFor(fields[0]), QStringList());
    EXPECT_EQ(documents.choicesFor(fields[1]), (QStringList{"Yes", "No"}));
    EXPECT_TRUE(person.messages.isEmpty());
    EXPECT_EQ(documents.choicesFor(fields[2]), QStringList());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "A query including COLOUR is not recognised");
}

TEST(DocQuerySearch, CoversTheChosenRegistersAndWhatThePersonMaySee) {
    const TestDataSet data;
    ScriptedPerson person;
    const auto offered = [&](bool archive, bool scanned, bool issuedOnly) {
        glb_FolfoundSettings = {.searchMain = true, .searchArchive = archive, .searchScanned = scanned};
        glb_blnSecIssuedDocOnly = issuedOnly;
        person.answers = {ask::Answer::No};
        EXPECT_FALSE(DocQuerySearch({type("Plan")}));
        return person.messages.takeLast().text.section("..", 1).section(' ', 0, 0);
    };
    EXPECT_EQ(offered(false, false, false), "2");
    EXPECT_EQ(offered(false, true, false), "3");
    EXPECT_EQ(offered(true, true, false), "4");
    EXPECT_EQ(offered(false, false, true), "1");
    glb_blnSecIssuedDocOnly = false;
    glb_FolfoundSettings = {};
}
