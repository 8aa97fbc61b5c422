#include "config/doc_value.h"

#include <gtest/gtest.h>

#include "config/doc_details.h"
#include "config/state.h"
#include "platform/values/values.h"
#include "support/printing.h"
#include "support/scripted_person.h"

TEST(DocValues, AreReadAndWrittenByTheNamesOfFields) {
    const ScriptedPerson person;
    DocRecord document;
    EXPECT_EQ(GetDocValue("TITLE", document), "");
    const struct {
        const char *field, *value, *read;
    } cases[] = {
        {"DWGNO", " BR-100-B ", "BR-100-B"},
        {"title", "Plan,\r\nSmith's \"house\"", "Plan, Smith's \"house\""},
        {"NOTES", "one\ntwo", "one\ntwo"},
        {"REVD", "B~draft", "B"},
        {"SHORTDWGNO", nullptr, "BR-100"},
        {"DATE", "31-12-2003", "31-12-2003"},
        {"ISSDATE", "", "01-01-1900"},
        {"IREV", "7", "7"},
        {"TIMETAKEN", "25:30:05", "25:30:05"},
        {"BASEDOC", "A1", "A1"},
        {"REGISTER", "CIVIL", "CIVIL"},
        {"NAMES", "ENGINEER", "ENGINEER"},
        {"ARCHIVE", "True", "True"},
    };
    for (const auto& [field, value, read] : cases) {
        if (value) SetDocValue(document, field, value);
        EXPECT_EQ(GetDocValue(field, document), read) << field;
    }
    EXPECT_EQ(document.DRAWINGREGISTER, "CIVIL");
    EXPECT_TRUE(person.messages.isEmpty());

    DocRecord other;
    other.DATE = values::date(u"01-02-2003");
    SetDocValue(document, "DATE", other);
    EXPECT_EQ(GetDocValue("DATE", document), "01-02-2003");
}

TEST(DocValues, StayAsTheyAreWhenATextMakesNoSense) {
    ScriptedPerson person;
    DocRecord document;
    document.DWGNO = "BR-100-B";
    document.IREV = 3;
    document.DATE = values::date(u"01-02-2003");
    SetDocValue(document, "DATE", "31-02-2003");
    SetDocValue(document, "IREV", "70000");
    EXPECT_EQ(GetDocValue("DATE", document), "01-02-2003");
    EXPECT_EQ(document.IREV, 3);
    SetDocValue(document, "COLOUR", "red");
    EXPECT_EQ(GetDocValue("COLOUR", document), "");

    ASSERT_EQ(person.messages.size(), 4);
    EXPECT_TRUE(person.messages[0].text.startsWith("\"31-02-2003\" can't be read as a date for"));
    EXPECT_EQ(person.messages[1].text, "\"70000\" is too large a number for \"IREV\"");
    EXPECT_EQ(person.messages[2].text, "Document Field : COLOUR\t Not Found or is not alterable");
    EXPECT_EQ(person.messages[2].icon, ask::Icon::Exclamation);
    EXPECT_EQ(person.messages[3].text, "Couldnt find value for COLOUR");
}

TEST(DocValues, AreListedByTheGroupsOfTheSitesFields) {
    glb_FieldDefs = {{"DWGNO", "Document No.", 30, true, "TEXT", true, "", 1, "MAIN", true},
                     {"VMUSER1", "Discipline", 100, true, "SELECT", false, "OPTION1", 2, "main"},
                     {"EXT", "File Type", 10, true, "TEXT", false, "", 3, "FILE"},
                     {"SCALE", "Scale", 20, false, "TEXT", true, "", 4, "MAIN"}};
    DocRecord document;
    document.DWGNO = "BR-100-B";
    const auto labels = [&](DetailFields fields) {
        QStringList all;
        for (const DetailRow& row : docDetails(document, fields)) all.append(row.label);
        return all.join('|');
    };
    EXPECT_EQ(labels(DetailFields::Full), "Document No.|Discipline|File Type");
    EXPECT_EQ(labels(DetailFields::Main), "Document No.|Discipline");
    EXPECT_EQ(labels(DetailFields::File), "File Type");
    EXPECT_EQ(labels(DetailFields::Query), "Document No.");
    glb_FieldDefs.clear();
}
