#include "parts/cad_lists.h"

#include <gtest/gtest.h>

#include <QLocale>
#include <QScopedValueRollback>

#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/rows_of.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "parts/parts_fixture.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "support/data_set.h"
#include "support/scripted_person.h"
#include "support/trips_made.h"

namespace {

class CadLists : public testing::Test {
protected:
    CadLists() {
        glb_blnSecEditPartL = true;
        addParts({"A", "B", "C", "D", "D, long", "Long tie", "Tür", "P-100", "2\" TEE", "TEE 2\""});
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
    const QByteArray unicode(
        "\xFF\xFE"
        "1\0,\0A\0,\0"
        "2\0\r\0\n\0",
        16);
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
        {".DWG", ".PLO", QByteArray("1,A,2\r\n").repeated(700'000), before, false},
        {".DWG", ".PLO",
         "1,A,3000000000\r\n2,B,\"1,000\"\r\n3,C,\"1,5\"\r\n5,A,1,000\r\n6,A,1.250\r\n4,P-100,40000\r\n",
         "2 B 1000, 4 P-100 40000, ND B 4", true, 1},
        {".DWG", ".PLO", "1,A,2.5\r\n2,B,3\r\n", "2 B 3, ND B 4", true, 1},
        {".dwg", ".PLO", "\"1\",\"A\",2\r\n2, A ,3\r\n3-4,A,1\r\n\r\n", "2 A 6, ND B 4"},
        {".DWG", ".PLO", ",B,7\r\n,A,1\r\n", "ND B 7, n/l A 1"},
        {".DWG", ".PLO", "1,A,2\r\n,,\r\n2,B,3\r\n,,\r\n", "1 A 2, 2 B 3, ND B 4"},
        {".DWG", ".PLO", unicode, "1 A 2, ND B 4"},
        {".DWG", ".PLO",
         "\"1\",\"2\" TEE\",2\r\n\"2\",\"TEE 2\"\",3\r\n\"3\",\"A\",4\r\n\"4\",\"TEE 2\"\"\",1\r\n",
         "1 2\" TEE 2, 3 A 4, 4 TEE 2\" 4, ND B 4"},
        {".DWG", ".PLO", "1,D\u200B,2\r\n2,Long\u00A0tie\u00AD,3\r\n3,Tu\u0308r,4\r\n",
         "1 D 2, 2 Long tie 3, 3 Tür 4, ND B 4"},
        {".asm", ".SPL", "Heading\r\nC:\\W\\FOLIANT.ASM\r\nC:\\CAD\\NONE.PAR\r\n" + deck + deck,
         "002 P-100 2, ND B 4", true, 1}};  // somebody has entered 9 C
    for (const auto& [extension, sideFile, content, list, done, told] : cases) {
        prepare(extension, sideFile, content);
        EXPECT_EQ(takeOverPartsList(document), done) << content.left(99).constData();
        EXPECT_EQ(listOf(sheet), list) << content.left(99).constData();
        EXPECT_EQ(person.messages.size(), told) << content.left(99).constData();
    }
}

TEST_F(CadLists, HaveTheLettersOfTheirCountry) {
    const QString shaft = QLocale::system().language() == QLocale::Turkish ? "ŞAFT" : "ÞAFT";
    addParts({shaft});
    prepare(".DWG", ".PLO",
            "1,\xDE"
            "AFT,2\r\n");
    EXPECT_TRUE(takeOverPartsList(document));
    EXPECT_EQ(listOf(sheet), "1 " + shaft + " 2, ND B 4");
}

TEST_F(CadLists, APersonIsAskedAboutHisOwnFolderBeforeAListIsReadThere) {
    prepare(".DWG", ".PLO", "1,A,5\r\n");
    const QScopedValueRollback<QString> office(glb_strCentralPath, "S:\\Office\\Central");
    EXPECT_FALSE(ExtractPartsList(document));  // it lies on C: here
    EXPECT_EQ(listOf(sheet), before);
}

TEST_F(CadLists, WhoStopsALongAssemblyKeepsTheList) {
    struct : PleaseWait {
        void show(const QString&, const QString&) override {}
        void progress(int, int) override {}
        void close() override {}
        bool stopWanted() override { return ++asked > 3; }
        int asked = 0;
    } window;
    const Provided<PleaseWait> shown(window);
    prepare(".ASM", ".SPL", QByteArray("C:\\CAD\\NONE.PAR\r\n").repeated(10));
    EXPECT_FALSE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), before);
    EXPECT_TRUE(person.messages.value(0).text.contains("stopped"));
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
                 {".MPL", headings + "1\tA\t40000\t\r\n", "1 A 40000, " + before},
                 {".MPL", headings + "1\tA\t2,5\t,1\tA\t1.5\t,2\tD, long\t3\t,3\tE\t1,200\t\r\n",
                  "2 D, long 3, " + before, 1},
                 {".MPL", headings + "1\tA\t1.000\t,2\tA\t1.250\t\r\n", "1 A 1, " + before, 1},
                 // with the blanks that spreadsheets put there
                 {".MPL", headings + "1\tA\t1'250\t,2\tP-100\t1\302\240250\342\200\257000\t\r\n",
                  "1 A 1250, 2 P-100 1250000, " + before},
                 {".MPL", headings + "1\tA\t2\t" + QByteArray("x,").repeated(2'000'000), "1 A 2, " + before},
                 {".MPF", headings + "1\t2\tA\t1\r\n2\t3\tB\t\r\n", "1 A 2, 12 B 3, " + before}};
    for (const auto& [sideFile, content, list, told] : cases) {
        prepare(".DWG", sideFile, content);
        EXPECT_TRUE(ExtractPartsList(document));
        EXPECT_EQ(listOf(sheet), list) << content.constData();
        EXPECT_EQ(person.messages.size(), told) << content.constData();
    }
}

TEST_F(CadLists, AsksOnceAboutAllUnknownPartsAndOnceAboutAllTakenLabels) {
    using enum ask::Answer;
    PartWriter writer;
    Ticker ticker;
    glb_blnSecCreatePart = true;
    const QByteArray list = "1,NEW-1,5\r\n2,NEW-2,1\r\n9,A,3\r\nND,C,8\r\n3,NEW-3,1\r\n";
    prepare(".DWG", ".PLO", list);
    ticker.answers = {{{0, 2}}, {{0}}};
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), "1 NEW-1 5, 3 NEW-3 1, 9 A 3, ND B 4");
    EXPECT_EQ(writer.seen, QStringList({"NEW-1", "NEW-3"}));
    ASSERT_EQ(ticker.asked.size(), 2);
    EXPECT_EQ(ticker.asked[0].rows, QList<QStringList>({{"NEW-1"}, {"NEW-2"}, {"NEW-3"}}));
    EXPECT_EQ(ticker.asked[1].rows, QList<QStringList>({{"9", "C", "A"}, {"ND", "B", "C"}}));
    EXPECT_TRUE(person.messages.isEmpty());

    // Whoever cancels, at whichever question, has changed nothing.
    prepare(".DWG", ".PLO", "4,A,1\r\n" + list);
    document.ISSUE = "ISSUED_";  // its next revision has a list of its own
    const QList<std::optional<QList<qsizetype>>> cancelled[] = {{{}}, {{{0}}, {}}};
    for (const auto& answers : cancelled) {
        ticker.answers = answers;
        EXPECT_TRUE(ExtractPartsList(document));
        EXPECT_EQ(listOf(sheet), before);
        EXPECT_FALSE(fnDoesPartExist("NEW-2"));
        EXPECT_TRUE(person.messages.isEmpty());
    }

    // A colleague whose drawing has the same new part creates it at the same moment.
    prepare(".DWG", ".PLO", "5,BOLT,2\r\n");
    ticker.answers = {{{0}}};
    ticker.meanwhile = [] { WritePartRec({.PartNo = "BOLT", .DESC = "Bolt", .Group = "BOLTS"}); };
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), "5 BOLT 2, " + before);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.endsWith("Change it there, too"));
    document.ISSUE = "REGISTERED";
    // Or gives the drawing another number.
    prepare(".DWG", ".PLO", "5,PIN,2\r\n");
    ASSERT_TRUE(DeletePartsList(sheet.DWGNO, sheet.SHEETNO));
    ticker.answers = {{{0}}};
    ticker.meanwhile = [this] {
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'BR-300-P' WHERE [DWGNO] = ?",
                                          {sheet.DWGNO});
    };
    EXPECT_FALSE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), "") << "for the next one of that number";
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DWGNO] = ? WHERE [DWGNO] = 'BR-300-P'",
                                      {sheet.DWGNO});
    ticker.meanwhile = {};

    // Of two that the catalogue can't tell apart one is taken, and the other named.
    prepare(".DWG", ".PLO", "1,DIN EN ISO 4762 - M8x30 - 8.8,5\r\n2,DIN EN ISO 4762 - M8x30 - 10.9,7\r\n");
    ticker.answers = {{{0}}};
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), "1 DIN EN ISO 4762 - M8x30 - 5, " + before);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("10.9: 7"));

    // That of another drawing may be one that only begins alike.
    for (const auto& [answer, expected] :
         {std::pair{No, before}, {Yes, "1 DIN EN ISO 4762 - M8x30 - 7, " + before}}) {
        prepare(".DWG", ".PLO", "1,DIN EN ISO 4762 - M8x30 - 10.9,7\r\n");
        person.answers = {answer};
        EXPECT_TRUE(ExtractPartsList(document));
        EXPECT_EQ(listOf(sheet), expected);
        ASSERT_EQ(person.messages.size(), 1);
        EXPECT_TRUE(person.messages[0].text.contains("10.9\r\n    as DIN"));
    }
    person.messages.clear();
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_TRUE(person.messages.isEmpty()) << "it has been decided";

    // A part that isn't saved is left out, and the others may be given up.
    writer.saves = false;
    for (const auto& [answer, expected] : {std::pair{Yes, "4 A 1, " + before}, {No, before}}) {
        prepare(".DWG", ".PLO", "1,NEW-4,5\r\n2,NEW-5,5\r\n4,A,1\r\n");
        ticker.answers = {{{0, 1}}};
        person.answers = {answer};
        EXPECT_TRUE(ExtractPartsList(document));
        EXPECT_EQ(listOf(sheet), expected);
    }

    glb_blnSecCreatePart = false;
    prepare(".DWG", ".PLO", "1,NEW-4,5\r\n4,A,1\r\n");
    person.answers = {Ok};
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_EQ(listOf(sheet), "4 A 1, " + before);
    EXPECT_EQ(person.messages.size(), 1);
}

TEST_F(CadLists, AListOfManyThousandLinesIsStoredWithFewStatements) {
    constexpr int lines = 20'000;
    QByteArray content;
    QList<database::Values> parts;
    for (int n = 0; n < lines; ++n) {
        parts.append({QString("P%1").arg(n)});
        content += QString("A%1,P%1,1\r\n").arg(n).toLatin1();
    }
    addRows(BorrowedTable("PARTS", "PARTSDB"), "[PARTNO]", parts);
    prepare(".DWG", ".PLO", content + ",,1\r\n,,2\r\n");
    TripsMade trips;
    EXPECT_TRUE(ExtractPartsList(document));
    EXPECT_LT(trips.toServer(), 200);
    EXPECT_EQ(GetPartsListRows(sheet).size(), lines + 2);
    EXPECT_EQ(person.messages.size(), 1) << "for all lines without a part";

    trips.beginAgain();
    EXPECT_TRUE(takeOverPartsList(document));
    EXPECT_LT(trips.toServer(), 100) << "the list is as it was";
}

TEST_F(CadLists, ARowThatCannotBeStoredLeavesTheOldList) {
    prepare(".DWG", ".PLO", "1,A,2\r\n" + QByteArray(300, '2') + ",B,1\r\n");
    EXPECT_FALSE(takeOverPartsList(document));
    EXPECT_EQ(listOf(sheet), before);
}
