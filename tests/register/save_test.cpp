#include "register/save.h"

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "platform/values/values.h"
#include "register/change.h"
#include "register/read.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

DocRecord newDocument() {
    DocRecord record;
    record.DWGNO = "BR-900-A";
    record.SHEETNO = "01";
    record.TITLE = "Bearing, detail";
    record.PROJECT = "BRIDGE";
    return record;
}

int documents(const QString& source, const QString& number) {
    const BorrowedTable table("NEWMAIN", source);
    return table->value("SELECT COUNT(*) FROM " + table.quoted() + " WHERE [DWGNO] = ?", {number}).toInt();
}

/// A second row of the same sheet, as a fault elsewhere may leave it.
void addDuplicate(const QString& number) {
    const BorrowedTable table("NEWMAIN");
    table->execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO]) VALUES (?,'01')", {number});
}

}  // namespace

TEST(SaveDocument, StoresFillsAndReadsBack) {
    const TestDataSet data;
    const ScriptedPerson person;
    DocRecord record = newDocument();
    record.TITLE = QString(400, 'x');
    record.REV = 100;
    record.DBSOURCE = "import";
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::New));
    EXPECT_EQ(record.APP, "INTERNAL");
    EXPECT_EQ(record.DBSOURCE, "MAIN");

    const auto read = ReadRdb("BR-900-A", "01", "");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->REV, 100);
    EXPECT_EQ(read->LOCATION, "ONLINE");
    EXPECT_EQ(read->ISSDATE, values::unsetDate());
    EXPECT_EQ(read->APPROVED, "Not Approved");
    EXPECT_TRUE(record.TITLE.startsWith(read->TITLE));
    EXPECT_LT(read->TITLE.size(), 400);
    EXPECT_EQ(person.messages.size(), 0);
}

TEST(SaveDocument, TellsWhatStandsInTheWay) {
    const TestDataSet data;
    ScriptedPerson person;
    DocRecord record = newDocument();
    EXPECT_EQ(fnSaveDoc(record, SaveMode::Old).error, "Unable to find Document to Update BR-900-A Sht. 01");
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::New));
    EXPECT_EQ(fnSaveDoc(record, SaveMode::New).error,
              "An existing record for Document BR-900-A Sht. 01 was found");
    EXPECT_EQ(documents("MAIN", "BR-900-A"), 1);

    addDuplicate("BR-900-A");
    EXPECT_FALSE(fnSaveDoc(record, SaveMode::Delete));
    EXPECT_EQ(person.messages.last().title, "Vellumark - Duplicate Records");
    EXPECT_EQ(documents("MAIN", "BR-900-A"), 2);
    const DocRecord before = findDocument("BR-900-A", "01", "MAIN").value();
    record.TITLE = "Changed";
    EXPECT_EQ(changeDocument(before, record).outcome, ChangeResult::Failed) << "which of them is meant";
    EXPECT_EQ(fnSaveDoc(record, SaveMode::Old).error,
              "A duplicate record for Document BR-900-A Sht. 01 was found");

    BorrowedTable("NEWMAIN")->execute(
        "CREATE TRIGGER [Full] BEFORE INSERT ON [NEWMAIN] BEGIN SELECT RAISE(ABORT, 'No room'); END");
    record.DWGNO = "BR-901-A";
    EXPECT_TRUE(fnSaveDoc(record, SaveMode::New).error.endsWith(": No room"));

    DocRecord unnamed;
    EXPECT_FALSE(fnSaveDoc(unnamed, SaveMode::New));
    EXPECT_EQ(person.messages.last().text,
              "An update of the Database failed due to an invalid Document Number");
    EXPECT_EQ(unnamed.APP, "");
}

TEST(SaveDocument, MovesTheRowToTheRecordsNumberAndDeletesOne) {
    const TestDataSet data;
    DocRecord record = *ReadRdb("BR-300-A", "01", "MAIN");
    record.DWGNO = "BR-300-B";
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::Old, {"BR-300-A", "01", "MAIN"}));
    EXPECT_EQ(documents("MAIN", "BR-300-A"), 0);
    EXPECT_EQ(documents("MAIN", "BR-300-B"), 1);
    EXPECT_TRUE(fnSaveDoc(record, SaveMode::Delete));
    EXPECT_TRUE(fnSaveDoc(record, SaveMode::Delete)) << "what is gone needs no deleting";
    EXPECT_EQ(documents("MAIN", "BR-300-B"), 0);
}

TEST(SaveDocument, ASitesOwnColumnIsNamedAndKeepsItsValue) {
    const TestDataSet data;
    const ScriptedPerson person;
    {
        const BorrowedTable table("NEWMAIN");
        table->catalogue().addColumn("NEWMAIN", {"SHELF", database::Type::Text, 10});
    }
    DocRecord record = newDocument();
    EXPECT_TRUE(fnSaveDoc(record, SaveMode::New));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "SHELF is not recognised by fnSetFieldValueByRec");
    EXPECT_EQ(ReadRdb("BR-900-A", "01", "MAIN")->TITLE, "Bearing, detail");

    const BorrowedTable table("NEWMAIN");
    table->execute("UPDATE [NEWMAIN] SET [SHELF] = 'C4' WHERE [DWGNO] = 'BR-900-A'", {});
    EXPECT_TRUE(fnSaveDoc(record, SaveMode::Old));
    EXPECT_EQ(table->value("SELECT [SHELF] FROM [NEWMAIN] WHERE [DWGNO] = 'BR-900-A'", {}).toString(), "C4");
}
