#include <gtest/gtest.h>

#include "platform/database/server/engine.h"
#include "support/printing.h"

// The statements of the engine that the tests can't run.

using namespace database;

namespace {

const server::Engine& engine = server::sqlServer();

QStringList texts(const server::Engine::Commands& commands) {
    QStringList result;
    for (const auto& command : commands) result.append(command.statement);
    return result;
}

}  // namespace

TEST(SqlServer, DescribesColumns) {
    const struct {
        Column column;
        const char* definition;
    } cases[] = {
        {{"ID", Type::Long, 0, true}, "[ID] int IDENTITY(1,1) NOT NULL UNIQUE"},
        {{"Full Name", Type::Text, 60}, "[Full Name] nvarchar(60) NULL"},
        {{"SHEETNO", Type::Text, 4, false, false}, "[SHEETNO] nvarchar(4) NOT NULL"},
        {{"TITLE", Type::Text}, "[TITLE] nvarchar(max) NULL"},
        {{"NOTES", Type::Memo}, "[NOTES] nvarchar(max) NULL"},
        {{"REV", Type::Integer}, "[REV] smallint NULL"},
        {{"TIMETAKEN", Type::Double}, "[TIMETAKEN] float NULL"},
        {{"ARCHIVE", Type::Boolean}, "[ARCHIVE] bit NOT NULL DEFAULT 0"},
        {{"DATE", Type::Date}, "[DATE] datetime NULL"},
    };
    for (const auto& each : cases) EXPECT_EQ(engine.definition(each.column), each.definition);
}

TEST(SqlServer, ChangesTables) {
    const auto renamed = engine.renameColumn("NEWMAIN-ARCH", "TITLE", "CAPTION");
    EXPECT_EQ(texts(renamed), QStringList{"EXEC sp_rename ?, ?, 'COLUMN'"});
    EXPECT_EQ(renamed[0].values, (Values{"[NEWMAIN-ARCH].[TITLE]", "CAPTION"}));
    EXPECT_EQ(texts(engine.changeColumn("NEWMAIN", {"TITLE", Type::Text, 30, false, false})),
              QStringList{"ALTER TABLE [NEWMAIN] ALTER COLUMN [TITLE] nvarchar(30) NOT NULL"});
    const auto dropped = engine.dropColumn("NEWMAIN", "TITLE");
    EXPECT_EQ(dropped.first().values, (Values{"[NEWMAIN]", "TITLE"}));
    EXPECT_EQ(dropped.last().statement, "ALTER TABLE [NEWMAIN] DROP COLUMN [TITLE]");
}

TEST(SqlServer, TouchesOneRowAndDrawsInOneStatement) {
    EXPECT_EQ(engine.first(1, "UPDATE [T] SET [A] = ? WHERE [B] = ?"),
              "UPDATE TOP (1) [T] SET [A] = ? WHERE [B] = ?");
    EXPECT_EQ(engine.first(1, "DELETE FROM [T] WHERE [B] = ?"), "DELETE TOP (1) FROM [T] WHERE [B] = ?");
    EXPECT_EQ(engine.exactly({"TITLE", Type::Text, 30}), "[TITLE] COLLATE Latin1_General_BIN2 = ?");
    EXPECT_EQ(texts(engine.draw("COUNTERS", "NEXT")),
              QStringList{"UPDATE [COUNTERS] SET [NEXT] = ISNULL([NEXT], 0) + 1 OUTPUT INSERTED.[NEXT]"});
}

TEST(SqlServer, ReadsDatesInStatementsAsTheDataSetWritesThem) {
    EXPECT_TRUE(texts(engine.greeting({"%", "DD/MM/YYYY", "'"})).contains("SET DATEFORMAT dmy"));
    EXPECT_TRUE(texts(engine.greeting({"%", "MM/DD/YYYY", "'"})).contains("SET DATEFORMAT mdy"));
}
