#include "foundation/text.h"

#include <gtest/gtest.h>

#include "foundation/paths.h"
#include "platform/values/failure.h"
#include "support/scripted_person.h"

TEST(Text, AValueIsCleanedForFilesOfLinesAndCommas) {
    EXPECT_EQ(fnSanitiseText("A, B", false, false), "A B");
    EXPECT_EQ(fnSanitiseText("A, B", true, false), "A- B");
    EXPECT_EQ(fnSanitiseText("A   B", false, false), "A  B");
    EXPECT_EQ(fnSanitiseText("x/y\\z's 1:2\r\n", true, true), "x-y-z-s 1-2- ");
    EXPECT_EQ(fnSanitiseText("x/y\n", false, false), "x/y\n");
}

TEST(Text, LongValuesWrapAtBlanks) {
    EXPECT_EQ(WrapText("  short ", 30), "short");
    EXPECT_EQ(WrapText("abcdefghijk", 5), "abcde\r\nfghij\r\nk");
    EXPECT_EQ(WrapText("the pump room door", 10), "the pump\r\nroom door");
    EXPECT_EQ(WrapText("pump rooms a", 10), "pump rooms\r\na");
}

TEST(Text, ATitleFillsThreeLinesAndLosesNoWord) {
    const auto lines = [](const QString& title) {
        const auto [one, two, three] = SplitTitleLines(title);
        return QStringList{one, two, three};
    };
    EXPECT_EQ(lines(" General arrangement "), QStringList({"", "General arrangement", ""}));
    EXPECT_EQ(lines("Ground floor plan of the western pump house with all drains and ducts"),
              QStringList({"Ground floor plan of the western pump", "house with all drains and ducts", ""}));
    EXPECT_EQ(lines(QString(100, 'x')), QStringList({QString(40, 'x'), QString(40, 'x'), QString(20, 'x')}));
}

TEST(Text, ASuffixAndItsSeparatorAreStripped) {
    EXPECT_EQ(fnStripSuffix("D100-A", "A"), "D100");
    EXPECT_EQ(fnStripSuffix("D100-A", "A", true), "D100-");
    EXPECT_EQ(fnStripSuffix("D100", ""), "D100");
    EXPECT_EQ(fnStripSuffix("A", "LONGER"), "");
}

TEST(Text, ListsInOneTextSplitAndGrow) {
    struct {
        const char* text;
        QStringList pieces;
    } const cases[] = {
        {"a;b;c", {"a", "b", "c"}}, {"a;;b;", {"a", "", "b"}}, {"a", {"a"}}, {";a", {"", "a"}}};
    for (const auto& [text, pieces] : cases) {
        EXPECT_EQ(SplitDelimited(text, ';'), pieces) << text;
        EXPECT_EQ(SplitByChar(text, ';'), pieces) << text;
    }
    EXPECT_EQ(SplitDelimited("", ';'), QStringList({""}));
    EXPECT_EQ(SplitByChar("", ';'), QStringList());

    ScriptedPerson person;
    QString list = "AB";
    AddToDelimitedList(list, "ab", ';', 3);
    AddToDelimitedList(list, "", ';');
    EXPECT_EQ(list, "AB");
    EXPECT_TRUE(person.messages.isEmpty());
    AddToDelimitedList(list, "CD", ';', 4);
    EXPECT_EQ(list, "AB");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Addition will make entry too long");
    AddToDelimitedList(list, "CD", ';', 5);
    EXPECT_EQ(list, "AB;CD");
}

TEST(Text, BoxesRefuseWhatFilesCannotHold) {
    EXPECT_TRUE(KeyFilterDelimiters(',') && KeyFilterDelimitersQuotes(','));
    EXPECT_TRUE(KeyFilterDelimitersQuotes(';') && KeyFilterDelimitersQuotes('"'));
    EXPECT_FALSE(KeyFilterDelimiters(';') || KeyFilterDelimiters('a'));
    EXPECT_TRUE(LimitKeyLength('x', "0123456789", 10));
    EXPECT_FALSE(LimitKeyLength('\b', "0123456789", 10) || LimitKeyLength('x', "012345678", 10));
}

TEST(Paths, TheirPartsAreFound) {
    EXPECT_EQ(SplitPath("C:\\Dir\\a.b.dwg").folder, "C:\\Dir\\");
    EXPECT_EQ(SplitPath("a.dwg").file, "a.dwg");
    EXPECT_EQ(SplitPath("C:\\Dir/../../a.dwg").file, "a.dwg") << "else it would lead elsewhere";
    EXPECT_EQ(SplitPathUpper("c:\\tools\\app.exe").folder, "C:\\TOOLS");
    EXPECT_EQ(SplitPathUpper("c:\\tools\\app.exe").file, "APP.EXE");
    const auto parts = SplitFilePath("C:\\Dir\\a.b.dwg");
    EXPECT_EQ(QStringList({parts.folder, parts.file, parts.name, parts.extension}),
              QStringList({"C:\\DIR", "A.B.DWG", "A.B", ".dwg"}));
    EXPECT_EQ(fnAddBackslash("C:"), "C:\\");
    EXPECT_EQ(fnAddBackslash("C:\\"), "C:\\");
    EXPECT_EQ(fnAddBackslash(""), "");
}

TEST(Paths, ADotInAFoldersNameBeginsNoExtension) {
    EXPECT_EQ(fnGetFileExt("C:\\DIR.OLD\\FILE"), "");
    EXPECT_EQ(RemoveExtension("C:\\DIR.OLD\\FILE"), "C:\\DIR.OLD\\FILE");
    EXPECT_EQ(fnNameWithoutExt("C:\\DIR.OLD\\FILE"), "");
    EXPECT_EQ(fnNameWithoutExt("C:\\DIR.OLD\\A.B.DWG"), "C:\\DIR.OLD\\A.B");
    EXPECT_EQ(fnGetFileExt("FILE."), ".");
    EXPECT_EQ(fnGetFileExt(".HIDDEN"), ".HIDDEN");
}

TEST(Paths, ARootIsADriveOrAShare) {
    struct {
        const char *path, *root, *rest;
    } const cases[] = {{"C:\\A\\B", "C:\\", "A\\B"},
                       {"\\\\SRV\\Docs\\A\\B", "\\\\SRV\\Docs\\", "A\\B"},
                       {"\\\\SRV\\Docs", "", "\\\\SRV\\Docs"},
                       {"\\\\SRV", "", "\\\\SRV"},
                       {"A\\B", "", "A\\B"}};
    for (const auto& [path, root, rest] : cases) {
        EXPECT_EQ(SplitPathRoot(path).root, root) << path;
        EXPECT_EQ(SplitPathRoot(path).rest, rest) << path;
    }
}
