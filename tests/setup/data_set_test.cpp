#include "support/data_set.h"

#include <gtest/gtest.h>
#include <QProcess>

#include "lifecycle/create/pending_part.h"
#include "newdataset/schema.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"
#include "support/failure_of.h"
#include "support/printing.h"

TEST(DataSet, EveryRegisterHasTheRecordsFieldsAsItsColumns) {
    TestDataSet set;
    QStringList fields;
    for (const DocField& field : docFields()) fields.append(field.name.toString());
    fields.sort();
    for (const char* alias : {"CRVDB", "ARCHDB", "SCANDB"}) {
        QStringList columns;
        for (const auto& column : set.databases.connection(alias).catalogue().columns("NEWMAIN"))
            columns.append(column.name);
        columns.sort();
        EXPECT_EQ(columns, fields) << alias;
    }
}

TEST(DataSet, ConfigurationNamesOnlyWhatExists) {
    TestDataSet set;
    database::Connection& main = set.databases.connection("CRVDB");
    auto fields = main.read("SELECT [FieldName], [Fieldtable] FROM [FIELDS]");
    int count = 0;
    for (; fields.next(); ++count) {
        const QString name = fields.text(0), options = fields.text(1);
        EXPECT_TRUE(docField(name) || QStringList({"REVD", "NAMES", "REGISTER", "SHORTDWGNO"}).contains(name))
            << qUtf8Printable(name);
        EXPECT_TRUE(options.isEmpty() || main.catalogue().table(options)) << qUtf8Printable(options);
    }
    EXPECT_GT(count, 20);

    // A layout's columns are read one by one: an empty one would end the reading.
    auto layouts = main.read("SELECT * FROM [INTERFACE]");
    while (layouts.next())
        for (int column = 0; column < layouts.columns(); ++column)
            EXPECT_NE(layouts.text(column), QString())
                << qUtf8Printable(layouts.text(0) + ' ' + layouts.name(column));
}

TEST(DataSet, LetsAPartBeCreatedWithItsDrawingFromTheStart) {
    TestDataSet set;
    EXPECT_EQ(CheckNewPart({.PartNo = "B-1",
                            .DESC = "Bolt",
                            .SupplierID = notSpecified,
                            .Material = notSpecified,
                            .Colour = notSpecified,
                            .Unitcode = "EACH",
                            .Group = "General"}),
              "");
}

TEST(DataSet, TheFileOfEveryDocumentIsThere) {
    TestDataSet set;
    for (const char* alias : {"CRVDB", "ARCHDB", "SCANDB"}) {
        auto documents = set.databases.connection(alias).read("SELECT [FILEDESC], [EXT] FROM [NEWMAIN]");
        ASSERT_TRUE(documents.next()) << alias;
        do
            EXPECT_TRUE(files::exists(documents.text(0) + documents.text(1)))
                << qUtf8Printable(documents.text(0));
        while (documents.next());
    }
}

TEST(Schema, DescribesTablesColumnsAndIndexes) {
    const auto tables = schema::parse(
        "# Two alike.\nONE, TWO\n    Full Name  text 60\n    ID  counter\n"
        "    Seen  boolean\n    index  Full Name, ID\n\nTHREE\n    At  date\n");
    ASSERT_EQ(tables.size(), 3);
    EXPECT_EQ(tables[1].name, "TWO");
    EXPECT_EQ(tables[1].columns[0].name, "Full Name");
    EXPECT_EQ(tables[1].columns[0].width, 60);
    EXPECT_TRUE(tables[1].columns[1].autoIncrement);
    EXPECT_FALSE(tables[1].columns[2].nullable);
    EXPECT_EQ(tables[1].indexes, QList<QStringList>({{"Full Name", "ID"}}));
    EXPECT_TRUE(tables[2].columns[0].nullable);

    for (const char* wrong : {"T\n  A  number\n", "T\n  A  text\n", "T\n  A text 5\n", "  A  text 5\n"})
        EXPECT_ANY_THROW((void)schema::parse(wrong)) << wrong;
}

TEST(DataSetFiles, AreOpenToOtherProgramsAndSafeOnAShare) {
    const TestDataSet data;
    const auto answer = [](LogicalDb which, const QString& statements) {
        QProcess tool;
        tool.start("sqlite3", {files::native(databaseFile(which)), statements});
        tool.waitForFinished();
        return QString::fromUtf8(tool.readAllStandardOutput() + tool.readAllStandardError()).simplified();
    };
    EXPECT_EQ(answer(LogicalDb::Main,
                     "UPDATE NEWMAIN SET DWGNO = 'Ä-1' WHERE DWGNO = 'br-300-a'; SELECT changes();"
                     "PRAGMA integrity_check; PRAGMA journal_mode"),
              "1 ok delete");
    EXPECT_EQ(BorrowedTable("NEWMAIN")->value("SELECT count(*) FROM [NEWMAIN] WHERE [DWGNO] LIKE 'ä-1'"), 1);
    EXPECT_EQ(answer(LogicalDb::Desktop, "PRAGMA journal_mode"), "wal");

    // As an earlier version made it.
    EXPECT_EQ(answer(LogicalDb::Log, "PRAGMA journal_mode = WAL"), "wal");
    EXPECT_EQ(BorrowedTable("LOGTBL", "LOG")->value("PRAGMA journal_mode"), "delete");
}

TEST(DataSetFiles, AreCurrentOnlyWhenMadeWholeWithThisSchema) {
    TestDataSet data;
    EXPECT_FALSE(isCurrent(data.databases));
    markVersion(data.databases);
    EXPECT_TRUE(isCurrent(data.databases));
    for (const char* earlier :
         {"UPDATE [DATASETVERSION] SET [VERSION] = '1'", "DROP TABLE [DATASETVERSION]"}) {
        data.databases.connection("CRVDB").execute(earlier);
        EXPECT_FALSE(isCurrent(data.databases));
    }
}
