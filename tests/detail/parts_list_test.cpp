#include <gtest/gtest.h>

#include "desktop/outline.h"
#include "detail/assembly.h"
#include "detail/part_outlines.h"
#include "detail/parts_list/edits.h"
#include "foundation/report.h"
#include "parts/cad_lists.h"
#include "parts/document_part.h"
#include "parts/lists.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

const DocKey deck{"BR-100-B", "01", "MAIN"};

QStringList shown(const NestedPartsList& list, int cells) {
    QStringList rows;
    for (const auto& row : list.rows)
        rows.append(QString(row.level, '>') + row.cells.first(cells).join(" / "));
    return rows;
}

class PartsListOnBoth : public OnBothKinds {};
ON_FILES_AND_SERVER(PartsListOnBoth);

TEST_P(PartsListOnBoth, IsNestedCalculatedAndTotalled) {
    addAssembly();
    const PartsListLayout layout = LoadPartsListLayout("COSTS");
    const NestedPartsList list = loadNestedPartsList(deck, layout, 15);
    QStringList rows = shown(list, 6);
    std::sort(rows.begin() + 4, rows.end() - 1);  // rows of one label come in any order
    EXPECT_EQ(
        rows,
        (QStringList{
            ">1 / Parapet; a|b / 3 / 7.5 / BR-200-B,01 / 0", ">>1-5 / Post / 6 / 60 / BR-300-A,01 / 0",
            ">>>1-5-7 / Deck / 1 / 1000 / BR-100-B,01 / 0", ">2 / Part Unknown to Vellumark / 1 / 0 /  / 0",
            ">ND / Bolt / 4 / 0.4 /  / 1", ">ND / Bolt / 8 / 0.8 /  / 1", " /  / 16 / 8.7 /  / "}));
    EXPECT_EQ(list.problems, QStringList());

    const struct {
        int depth, partsDeep, rows;
    } limits[] = {{1, 0, 0}, {15, 1, 5}, {15, 2, 6}, {1, 5, 6}, {2, 5, 7}};
    for (const auto& limit : limits)
        EXPECT_EQ(
            loadNestedPartsList(deck, layout, partsListLevels(limit.depth, limit.partsDeep)).rows.size(),
            limit.rows)
            << limit.depth << ' ' << limit.partsDeep;

    ASSERT_TRUE(ArchivePartsList("BR-100-B", "02"));
    EXPECT_EQ(shown(loadNestedPartsList({"BR-100-B", "02", "ARCH"}, layout, 2), 2),
              (QStringList{">9 / Bolt", " / "}));
}

class PartsListTest : public testing::Test {
protected:
    PartsListTest() { addAssembly(); }
    TestDataSet data;
    ScriptedPerson person;
    int chosen = 0;
};

TEST_F(PartsListTest, AFaultyLayoutIsToldOnceAndTheRestIsShown) {
    const PartsListLayout layout = {
        {{.Field = "ELSE", .Justify = "M"},
         {.Field = "CALC", .Justify = "R", .Equation = "ELSE + CALC + NOFF"},
         {.Field = "CALC", .Justify = "M", .Label = "Cost", .Equation = "NOFF * ("},
         {.Field = "CALC", .Equation = "NOFF / 0"},
         {.Field = "PARTNO", .Type = "MONEY", .Justify = "C"}}};
    const NestedPartsList list = loadNestedPartsList(deck, layout, 1);
    EXPECT_EQ(list.rows[0].cells.first(5), (QStringList{"", "3", "", "", "P-200"}));
    EXPECT_EQ(list.rows.size(), 4) << "no totals";
    ASSERT_EQ(list.problems.size(), 3);
    EXPECT_EQ(list.problems[0], "The part Field ELSE\r\nCould not be resolved");
    EXPECT_EQ(alignmentMarks(layout).first(5), (QStringList{"", ">", ">", "<", ">"}));
}

TEST_F(PartsListTest, ListsThatMultiplyAreNotOpenedWithoutEnd) {
    const BorrowedTable lists("PARTSLISTBL", "PARTSDB");
    for (const auto& [sheet, part] : {std::pair("BR-100-B", "P-200"), {"BR-200-B", "P-300"}})
        lists->execute(
            "WITH [n]([i]) AS (SELECT 1 UNION ALL SELECT [i] + 1 FROM [n] WHERE [i] < 1000) INSERT INTO "
            "[PARTSLISTBL] ([Dwgno],[Sheetno],[PartNo],[Quantity],[Dwlabel]) SELECT ?,'01',?,1,[i] FROM [n]",
            {sheet, part});
    const NestedPartsList list = loadNestedPartsList(deck, LoadPartsListLayout("COSTS"), 2);
    EXPECT_LT(list.rows.size(), 110'000);
    EXPECT_EQ(list.problems.size(), 1);
}

TEST_F(PartsListTest, TheListOfADrawingThatTheUserMayNotKnowOfStaysClosed) {
    glb_strUserName = "ENGINEER";
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("MANAGER", "P", "BR-200-B", "01", TrusteeRights::all());
    const NestedPartsList list = loadNestedPartsList(deck, LoadPartsListLayout("COSTS"), 15);
    EXPECT_EQ(shown(list, 5).value(0), ">1 / Parapet; a|b / 3 / 7.5 / ");
    EXPECT_TRUE(std::ranges::all_of(list.rows, [](const auto& row) { return row.level < 2; }));
}

TEST_F(PartsListTest, PartsAreAddedToTheVerySheet) {
    glb_blnSecEditPartL = true;
    const DocRecord sheet = *findDocument("SC-100-A", "01", "MAIN");
    const auto part = [](const char* number) { return [number] { return QString(number); }; };
    person.texts = {"A", "2", "", "4.0", "B", "", "7"};
    for (int turn = 0; turn < 3; ++turn) AddSelectedPartToList(sheet, part("BOLT"));
    AddNewPartToList(sheet, part("P-300"));
    AddNewPartToList(sheet, part("P-200"));  // cancelled
    person.texts = {QString(51, 'W'), "7"};
    EXPECT_THROW(AddSelectedPartToList(sheet, part("BOLT")), Failure);
    EXPECT_EQ(person.texts, QStringList("7")) << "he is asked how many, and then refused";
    EXPECT_EQ(GetPartsListRows(GetDocKey(sheet)),
              (QList<PartsListRow>{{"BOLT", "A", 2}, {"BOLT", "ND", 4}, {"P-300", "ND", 7}}));

    EXPECT_TRUE(person.messages.isEmpty());
    DocRecord revised = sheet;
    revised.ISSUE = "ISSUED_";
    for (const char* quantity : {"70", "71"})
        changeQuantity(revised,
                       {.partNo = "P-300",
                        .label = "ND",
                        .quantity = GetPartsListRows(GetDocKey(sheet)).last().quantity},
                       quantity);
    EXPECT_EQ(person.messages.size(), 1) << "its next revision has a list of its own";
}

TEST_F(PartsListTest, ANumberIsReadAsTheProgramWritesItOrRefused) {
    glb_blnSecEditPartL = true;
    const auto quantity = [] { return GetPartsListRows({"BR-200-B", "01", "MAIN"}).value(0).quantity; };
    const auto type = [&](const QString& typed) {
        changeQuantity(*findDocument("BR-200-B", "01", "MAIN"),
                       {.partNo = "P-300", .label = "5", .quantity = quantity()}, typed);
    };
    type("1,000");
    EXPECT_EQ(quantity(), 1000);
    for (const char* typed : {"1,5", "2.5", "12 off", "1.250", "1.000,00", "1 000", "3000000000", "1E999"}) {
        EXPECT_THROW(type(typed), Failure) << typed;
        EXPECT_EQ(quantity(), 1000) << typed;
    }

    const BorrowedTable parts("PARTS", "PARTSDB");
    const PartsListLayout layout = {
        {{.Field = "USER1", .Label = "Unit Cost", .Total = true},
         {.Field = "CALC", .Label = "Cost", .Total = true, .Equation = "NOFF * USER1"}}};
    const struct {
        QString price, cost, total;
        int problems = 0;
    } cases[] = {{"1,250.00", "1250000", "1250000"},
                 {"$2.50", "2500", "2500"},
                 {"n/a", "0", "0"},
                 {"1.250,00", "", "0", 2},
                 {"0,250", "", "0", 2}};
    for (const auto& [price, cost, total, problems] : cases) {
        parts->execute("UPDATE " + parts.quoted() + " SET [USER1] = ?", {price});
        const NestedPartsList list = loadNestedPartsList({"BR-200-B", "01", "MAIN"}, layout, 1);
        EXPECT_EQ(list.rows[0].cells[1], cost);
        EXPECT_EQ(list.rows[1].cells[1].toDouble(), total.toDouble());
        EXPECT_EQ(list.problems.size(), problems) << qPrintable(list.problems.join('\n'));
    }
}

TEST_F(PartsListTest, OnlyWhoMayEditTheSheetChangesItsList) {
    glb_strUserName = "Smith";
    glb_ServerSettings.DocumentSecurity = true;
    glb_blnSecEditDoc = true;
    const DocKey key{"SC-100-A", "01", "MAIN"};
    const NestedPartsList::Row bolt{.partNo = "BOLT", .label = "ND", .quantity = 4};
    const auto choose = [this] {
        ++chosen;
        return QString("P-300");
    };
    const std::function<void(const DocRecord&)> changes[] = {
        [&](const DocRecord& sheet) { AddSelectedPartToList(sheet, choose); },
        [&](const DocRecord& sheet) { AddNewPartToList(sheet, choose); },
        [&](const DocRecord& sheet) { changeQuantity(sheet, bolt, "9"); },
        [&](const DocRecord& sheet) { DeletePartFromList(sheet, bolt); },
        [&](const DocRecord& sheet) { (void)ExtractPartsList(sheet); },
        [&](const DocRecord& sheet) { (void)attachPart(sheet, choose); }};
    const struct {
        bool own, trustee;
        const char* source;
    } cases[] = {{false, true, "MAIN"}, {true, false, "MAIN"}, {true, true, "ARCH"}, {true, true, "MAIN"}};
    for (const auto& [own, trustee, source] : cases)
        for (int change = 0; change < std::ssize(changes); ++change) {
            const bool may = own && trustee && source == QString("MAIN");
            ASSERT_TRUE(DeletePartsList(key.DWGNO, key.SHEETNO));
            ASSERT_TRUE(UpdatePartsListRow(key, {"BOLT", "ND", 4}, ListAction::New));
            SetDocTrustee("Smith", "P", key.DWGNO, key.SHEETNO, {true, true, trustee});
            glb_blnSecEditPartL = glb_blnSecEditDoc = own;
            DocRecord sheet = *findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
            files::write(sheet.FILEDESC + ".PLO", "1,BOLT,2\r\n");
            const QString partBefore = sheet.PARTNO;
            sheet.DBSOURCE = source;
            chosen = 0;
            person.texts = {"2", "2", "3"};
            person.answers = {ask::Answer::Yes, ask::Answer::Yes};
            quietly([&] { changes[change](sheet); });
            const bool changed = GetPartsListRows(key) != QList<PartsListRow>{{"BOLT", "ND", 4}} ||
                                 findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE)->PARTNO != partBefore;
            EXPECT_EQ(changed, may) << change << own << trustee << source;
            EXPECT_TRUE(may || chosen == 0) << "refused only after a part had been chosen: " << change;
        }

    DocRecord replaced = *findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    replaced.DWGNO = "BR-100-0";
    for (int change = 0; change < 2; ++change) {
        person.texts = {"2", "2"};
        EXPECT_FALSE(quietly([&] { changes[change](replaced); }));
    }
    EXPECT_TRUE(GetPartsListRows(GetDocKey(replaced)).isEmpty());
}

TEST_F(PartsListTest, RowsOpenOutIntoPartsAndWhereUsed) {
    Outlines outlines;
    addPartOutlines(outlines);
    const DeskColumns columns = LoadTitleGridKeys("DRAW", "DRAWING");
    const auto below = [&](Subitem kind, const QString& number, const QString& sheet = "01") {
        QStringList found;
        DocRecord document = findDocument(number, "01", "MAIN").value();
        document.SHEETNO = sheet;
        for (const TrayRow& row : outlines.open(kind, document, 0, true, columns))
            found.append(row.document.DWGNO);
        return found;
    };
    glb_ServerSettings.PartsEnabled = true;
    EXPECT_EQ(below(Subitem::Parts, "BR-100-B"), QStringList()) << "without the right to see parts";

    glb_blnSecViewPart = true;
    EXPECT_EQ(below(Subitem::Parts, "BR-100-B"), QStringList{"BR-200-B"});
    EXPECT_EQ(below(Subitem::WhereUsed, "BR-300-A"), QStringList{"BR-200-B"});
    EXPECT_EQ(below(Subitem::WhereUsed, "SC-100-A"), QStringList()) << "has no part number";

    ASSERT_TRUE(UpdatePartsListRow({"SC-100-A", "1", "MAIN"}, {"P-300", "1", 1}, ListAction::New));
    EXPECT_EQ(below(Subitem::Parts, "SC-100-A", ""), QStringList{"BR-300-A"});
    EXPECT_EQ(below(Subitem::Parts, "SC-100-A", "0"), QStringList());
}

}  // namespace
