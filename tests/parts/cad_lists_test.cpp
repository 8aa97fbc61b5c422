#include "parts/cad_lists.h"

#include <gtest/gtest.h>

#include "foundation/user.h"
#include "parts/parts_fixture.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

namespace {

class CadLists : public testing::Test {
protected:
    CadLists() {
        glb_blnSecEditPartL = true;
        addParts({"A", "B", "C", "P-100"});
    }

    /// The document has this file beside it, and a list of an imported row and one added by hand.
    void prepare(const QString& extension, const QString& sideFile, const QByteArray& content) {
        document.EXT = extension;
        files::removeSet(document.FILEDESC);
        if (!sideFile.isEmpty()) files::write(document.FILEDESC + sideFile, content);
        ASSERT_TRUE(DeletePartsList(sheet.DWGNO, sheet.SHEETNO));
        addRows(sheet, {{"C", "9", 1}, {"B", "ND", 4}});
        person.messages.clear();
    }

    TestDataSet data;
    ScriptedPerson person;
    const DocKey sheet{"BR-300-A", "01", "MAIN"};
    DocRecord document = *findDocument("BR-300-A", "01", "MAIN");
    const QString before = "9 C 1, ND B 4";
};

}  // namespace

TEST_F(CadLists, ACheckInReplacesTheListOnlyByOneThatWasRead) {
    const QByteArray deck = "C:\\CAD\\" + findDocument("BR-100-B", "01", "MAIN")->DRGNO.toUtf8() + ".PDF\r\n";
    const struct {
        QString extension, sideFile;
        QByteArray content;
        QString list;
        bool done = true;
        int told = done ? 0 : 1;
    } cases[] = {
        {".DWG", {}, {}, before},
        {".ASM", ".PLO", "1,A,2\r\n", before},
        {".PDF", ".PLO", "1,A,2\r\n", before},
        {".DWG", ".PLO", "1,A,2\r\n2,B", before, false},
        {".DWG", ".PLO", "1,A,3000000000\r\n2,B,\"1,000\"\r\n3,C,\"1,5\"\r\n5,A,1,000\r\n4,P-100,40000\r\n",
         "2 B 1000, 4 P-100 40000, ND B 4", true, 1},
        {".dwg", ".PLO", "\"1\",\"A\",2\r\n2, A ,3\r\n3-4,A,1\r\n\r\n", "2 A 6, ND B 4"},
        {".DWG", ".PLO", ",B,7\r\n,A,1\r\n", "ND B 7, n/l A 1"},
        {".asm", ".SPL", "Heading\r\nC:\\W\\FOLIANT.ASM\r\nC:\\CAD\\NONE.PAR\r\n" + deck + deck,
         "002 P-100 2, ND B 4"}};
    for (const auto& [extension, sideFile, content, list, done, told] : cases) {
        prepare(extension, sideFile, content);
        EXPECT_EQ(takeOverPartsList(document), done) << content.constData();
        EXPECT_EQ(listOf(sheet), list) << content.constData();
        EXPECT_EQ(person.messages.size(), told) << content.constData();
    }
}

TEST_F(CadLists, ExtractingMergesIntoTheList) {
    const QByteArray headings = "h\r\nh\r\nh\r\nh\r\n";
    const struct {
        QString sideFile;
        QByteArray content;
        QString list;
        int told = 0;
    } cases[] = {{{}, {}, before, 1},
                 {".PLO", "1,A,2\r\n-,A,3\r\n9,C,5\r\n", "1 A 3, 9 C 5, ND B 4"},
                 {".PLO", "1,,2\r\n2,A,1\r\n", "2 A 1, " + before, 1},
                 {".MPL", headings + "1\tA\t2 off\t\r\n2\tA\t3\t\r\n\r\n", "2 A 5, " + before},
                 {".MPF", headings + "1\t2\tA\t1\r\n2\t3\tB\t\r\n", "1 A 2, 12 B 3, " + before}};
    for (const auto& [sideFile, content, list, told] : cases) {
        prepare(".DWG", sideFile, content);
        EXPECT_TRUE(ExtractPartsList(document));
        EXPECT_EQ(listOf(sheet), list) << content.constData();
        EXPECT_EQ(person.messages.size(), told) << content.constData();
    }
}

TEST_F(CadLists, AsksAboutUnknownPartsAndTakenLabels) {
    using enum ask::Answer;
    PartWriter writer;
    glb_blnSecCreatePart = true;
    prepare(".DWG", ".PLO", "1,NEW-1,5\r\n2,NEW-2,1\r\n9,A,3\r\nND,C,8\r\n");
    person.answers = {Yes, No, Yes, No};
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), "1 NEW-1 5, 9 A 3, ND B 4");
    ASSERT_EQ(person.messages.size(), 4);
    EXPECT_EQ(person.messages[1].text, "Part NEW-2 does not exist\r\nCreate a New One ?");
    EXPECT_EQ(person.messages[2].text,
              "Item labelled 9\r\nAlready has a part number C\r\nWould you like to change it to A");

    writer.saves = false;
    prepare(".DWG", ".PLO", "1,NEW-3,5\r\n");
    person.answers = {Yes};
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), before);
}

TEST_F(CadLists, ARowThatCannotBeStoredLeavesTheOldList) {
    prepare(".DWG", ".PLO", "1,A,2\r\n" + QByteArray(300, '2') + ",B,1\r\n");
    EXPECT_FALSE(takeOverPartsList(document));
    EXPECT_EQ(listOf(sheet), before);
}
