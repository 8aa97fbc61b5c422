#include "foundation/user.h"
#include "parts/lists.h"
#include "parts/lookup_tables.h"
#include "parts/parts_fixture.h"
#include "platform/files/files.h"
#include "support/both_kinds.h"
#include "support/scripted_person.h"

namespace {

class Catalogue : public OnBothKinds {
protected:
    ScriptedPerson person;
};

class PartProperties : public testing::Test {
protected:
    TestDataSet data;
    ScriptedPerson person;
    PartWriter writer;
};

const DocKey deck{"BR-100-B", "01", "MAIN"}, sections{"BR-100-B", "02", "MAIN"};

}  // namespace

TEST_P(Catalogue, SavesCopiesAndArchivesAPart) {
    PartRec part{.PartNo = "P-1", .DESC = QString(60, 'd'), .User1 = " 4 "};
    EXPECT_FALSE(fnSavePart(part));
    EXPECT_FALSE(fnDoesPartExist("P-1"));
    part.Group = "O'Rings";
    ASSERT_TRUE(fnSavePart(part));
    const PartRec stored = ReadPartRec(" p-1 ").value();
    EXPECT_EQ(stored.DESC, QString(50, 'd'));
    EXPECT_EQ(stored.Material, "N/S");
    EXPECT_TRUE(LoadPartGroups().contains("O'Rings"));

    glb_blnSecCreatePart = true;
    EXPECT_EQ(addNewPart({.PartNo = "P-1", .DESC = "Another"}), NewPart::Exists);
    EXPECT_EQ(ReadPartRec("P-1"), stored);
    PartDupe("P-1", "P-2");
    EXPECT_EQ(findParts(partsLike({.PartNo = "P-", .Group = "O'Rings", .User1 = "*4"})).size(), 2);
    EXPECT_TRUE(findParts(partsLike({.Group = "Rings"})).isEmpty());

    EXPECT_TRUE(ArchivePart("P-1"));
    EXPECT_FALSE(ReadPartRec("P-1"));
    glb_ServerSettings.MapDwgToPartno = true;
    EXPECT_EQ(ReadPartRec("P-1"), stored);
    EXPECT_FALSE(ArchivePart("P-1"));
}

TEST_P(Catalogue, ChangesTheChosenRowAmongItsLikes) {
    addRows(deck, {{"A", "ND", 1}, {"A", "ND", 2}, {"A", "ND", 2}, {"A", "1", 2}});
    EXPECT_TRUE(setPartsListQuantity(deck, {"A", "ND", 2}, 7));
    EXPECT_EQ(listOf(deck), "1 A 2, ND A 1, ND A 2, ND A 7");
    EXPECT_TRUE(UpdatePartsListRow(deck, {"A", "ND", 2}, ListAction::Del));
    EXPECT_FALSE(UpdatePartsListRow(deck, {"A", "ND", 2}, ListAction::Del));
    EXPECT_EQ(listOf(deck), "1 A 2, ND A 1, ND A 7");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Part number A\r\nRemoved from Partslist");
}

TEST_P(Catalogue, ChangesAWholeListUnlessOneOfItsRowsIsAnotherMeanwhile) {
    const PartsListRow first{"A", "1", 2}, second{"B", "2", 1}, third{"B", "2", 1};
    addRows(deck, {first, second, third});
    const QList<PartsListChange> changes = {
        {first, PartsListRow{"C", "1", 5}}, {second, {}}, {{}, PartsListRow{"D", "4", 1}}};
    EXPECT_TRUE(changePartsList(deck, changes));
    EXPECT_EQ(listOf(deck), "1 C 5, 2 B 1, 4 D 1");
    EXPECT_FALSE(changePartsList(deck, changes)) << "the first row is no longer as it was read";
    EXPECT_EQ(listOf(deck), "1 C 5, 2 B 1, 4 D 1");

    addParts({"A", "b"});
    EXPECT_EQ(missingParts({"a", "X", "B", "x", "", "Y"}), QStringList({"X", "Y"}));
}

TEST_P(Catalogue, ListsFollowOneSheetAndLoseNoRow) {
    const DocKey archived{"BR-100-B", "01", "ARCH"};
    const QString list = "1 A 2, ND B 1, ND B 1";
    addRows(deck, {{"A", "1", 2}, {"B", "ND", 1}, {"B", "ND", 1}});
    addRows(sections, {{"C", "1", 3}});
    for (int time = 0; time < 2; ++time) EXPECT_TRUE(CopyPartsListToNewRev(deck, {"BR-100-C", "01", "MAIN"}));
    EXPECT_EQ(listOf({"BR-100-C", "01", "MAIN"}), list);
    EXPECT_EQ(listOf({"BR-100-C", "02", "MAIN"}), "");

    const BorrowedTable archive("PARTSLISTBL", "ARCHDB");
    archive->catalogue().renameColumn(archive.name(), "Quantity", "Other");
    EXPECT_FALSE(ArchivePartsList("BR-100-B", "01"));
    EXPECT_EQ(listOf(deck), list);

    archive->catalogue().renameColumn(archive.name(), "Other", "Quantity");
    addRows(archived, {{"B", "ND", 1}});  // left by a move that was broken off
    EXPECT_TRUE(ArchivePartsList("BR-100-B", "01"));
    EXPECT_EQ(listOf(archived), list);
    EXPECT_EQ(listOf(deck), "");
    EXPECT_EQ(listOf(sections), "1 C 3");
}

ON_FILES_AND_SERVER(Catalogue);

TEST_F(PartProperties, ShowTheSitesFieldsInItsOrder) {
    auto& parts = data.databases.connection("PARTSDB");
    parts.execute("UPDATE [PARTDEF] SET [ENABLED] = 0 WHERE [ORDER] > 2");
    parts.execute("UPDATE [PARTDEF] SET [ORDER] = 30 WHERE [PField] = 'DESC'");
    const PropertySheet sheet = partProperties({.PartNo = "P-1", .DESC = "Plate"});
    QStringList rows;
    for (const Property& row : sheet) rows.append(row.key + '=' + row.value);
    EXPECT_EQ(rows, QStringList({"PARTNO=P-1", "PARTGROUP=", "PARTDESC=Plate"}));
    EXPECT_EQ(missingProperties(sheet), QStringList("Group"));
    EXPECT_TRUE(sheet.first().locked);
}

TEST_F(PartProperties, AUnitCostIsANumber) {
    data.databases.connection("PARTSDB").execute(
        "INSERT INTO [PLDEF] ([NAME],[COL],[FIELD],[TYPE]) VALUES ('COSTED',5,'USER1','MONEY')");
    PartRec part{.PartNo = "P-1"};
    for (const char* cost : {"1,250.00", "12.5", "3000000000", ""}) {
        EXPECT_TRUE(enterPartValue(part, "PARTUSER1", cost));
        EXPECT_EQ(part.User1, cost);
    }
    EXPECT_TRUE(person.messages.isEmpty());
    for (const char* wrong : {"12,50", "abc", "12 each", "99999999999999999999"}) {
        EXPECT_FALSE(enterPartValue(part, "PARTUSER1", wrong));
        EXPECT_TRUE(person.messages.last().text.contains(wrong));
        EXPECT_EQ(part.User1, "");
    }
    EXPECT_TRUE(enterPartValue(part, "PARTUSER2", "abc"));
}

TEST_F(PartProperties, WhatIsTooLongIsRefusedAndSeveralLinesBecomeOne) {
    PartRec part{.PartNo = "P-1", .Group = "Steel"};
    EXPECT_FALSE(enterPartValue(part, "PARTGROUP", "Stainless steel, polished"));
    EXPECT_EQ(person.messages.last().text, "Entry is too long");
    EXPECT_EQ(part.Group, "Steel");
    for (const char* field : {"PARTGROUP", "PARTNOTES"})
        EXPECT_TRUE(enterPartValue(part, field, "Cast\niron"));
    EXPECT_EQ(part.Group + '|' + part.Notes, "Cast iron|Cast\niron");
}

TEST_F(PartProperties, CreatingAndEditingEachNeedTheirRight) {
    const QString longest(25, 'P'), refused = "You do not have the rights to do this";
    addParts({longest});
    const struct {
        bool create, edit;
        QString partNo, told;
    } cases[] = {{false, true, "P-1", refused}, {true, false, longest, refused}, {true, false, "P-1", {}}};
    for (const auto& [create, edit, partNo, told] : cases) {
        glb_blnSecCreatePart = create;
        glb_blnSecEditPart = edit;
        person.messages.clear();
        PartRec part{.PartNo = partNo, .DESC = "Changed", .Group = "Steel"};
        EXPECT_EQ(subSavePartProperties(part), told.isEmpty());
        EXPECT_EQ(person.messages.value(0).text, told);
        EXPECT_EQ(ReadPartRec(partNo).value_or(PartRec()).DESC == "Changed", told.isEmpty());
    }

    person.texts = {longest + "-8.8", longest, " P-2 ", "P-3"};
    EXPECT_EQ(CreateNewPart(), "") << "the number isn't cut to that of another part";
    EXPECT_TRUE(person.messages.value(0).text.contains("at most 25 characters"));
    EXPECT_EQ(person.inputs.last().value, longest + "-8.8") << "to be shortened";
    EXPECT_EQ(person.messages.last().text, "Part already exists");
    EXPECT_EQ(CreateNewPart(), "P-2");
    writer.saves = false;
    EXPECT_EQ(CreateNewPart(), "");
    EXPECT_EQ(writer.seen, QStringList({"P-2", "P-3"}));
}

TEST_F(PartProperties, SavingKeepsWhatOthersHaveChangedMeanwhile) {
    glb_blnSecEditPart = true;
    addParts({"P-1"});
    const PartRec read = ReadPartRec("P-1").value();
    PartRec other = read, edited = read;
    other.SupplierID = "ACME";
    other.Notes = "Galvanised";
    ASSERT_TRUE(subSavePartProperties(other, &read));

    edited.DESC = "Plate";
    ASSERT_TRUE(subSavePartProperties(edited, &read));
    EXPECT_EQ(ReadPartRec("P-1")->SupplierID + ReadPartRec("P-1")->DESC, "ACMEPlate");

    edited = read;
    edited.Notes = "Painted";
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_FALSE(subSavePartProperties(edited, &read));
    EXPECT_TRUE(person.messages.last().text.contains("is now \"Galvanised\""));
    EXPECT_EQ(ReadPartRec("P-1")->Notes, "Galvanised");
    ASSERT_TRUE(subSavePartProperties(edited, &read));
    EXPECT_EQ(ReadPartRec("P-1")->Notes, "Painted");

    const PartRec painted = ReadPartRec("P-1").value();
    other = edited = painted;
    other.Notes.clear();
    ASSERT_TRUE(subSavePartProperties(other, &painted));
    edited.DESC = "Cover";
    ASSERT_TRUE(subSavePartProperties(edited, &painted));
    EXPECT_EQ(ReadPartRec("P-1")->DESC + ReadPartRec("P-1")->Notes, "Cover") << "the notes were wrong";
}

TEST_F(PartProperties, TheNumberingProgramsPartIsTakenOverOnce) {
    files::write(data.set.localPath + "\\NEWPAR2K.BIN",
                 QByteArray("P-1").leftJustified(25) + QByteArray("Plate").leftJustified(50) +
                     QByteArray(670, '\0') + QByteArray("Last").leftJustified(50));
    EXPECT_EQ(ReadNewPartRec(), (PartRec{.PartNo = "P-1", .DESC = "Plate", .User10 = "Last"}));
    EXPECT_EQ(ReadNewPartRec(), PartRec());
}

TEST(PartsLists, StandInTheOrderOfTheirItems) {
    const QStringList inOrder{"", "1", "2", "2a", "10", "A2", "a10", "B", "ND"};
    for (qsizetype at = 1; at < inOrder.size(); ++at) {
        EXPECT_TRUE(labelComesBefore(inOrder[at - 1], inOrder[at])) << inOrder[at].toStdString();
        EXPECT_FALSE(labelComesBefore(inOrder[at], inOrder[at - 1])) << inOrder[at].toStdString();
    }
}
