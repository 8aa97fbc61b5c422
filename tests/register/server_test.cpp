#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "foundation/state.h"
#include "platform/values/values.h"
#include "register/activity.h"
#include "register/distribution.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/references.h"
#include "register/save.h"
#include "support/data_set.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

int count(const QString& table, const QString& source) {
    const BorrowedTable rows(table, source);
    return rows->value("SELECT COUNT(*) FROM " + rows.quoted()).toInt();
}

}  // namespace

/// One database holds the tables of every register, each under a name of its own.
TEST(RegistersOnAServer, KeepWhatBelongsToEach) {
    const TestDataSet data;
    const ScriptedPerson person;
    const ServerDatabase server;
    DataSet set = data.set;
    set.server = server.source();
    Databases(set).create();
    CloseAllConnections();
    glb_strDbKind = "ADOSQL";
    fnSaveProvider(set.server, "%", "_", "AUTO");
    OpenDatabases();

    const DocKey document{"BR-1-A", "01", "MAIN"};
    DocRecord record;
    record.DWGNO = document.DWGNO;
    record.SHEETNO = document.SHEETNO;
    record.PROJECT = "BRIDGE";
    record.TITLE = QString(300, 'x');
    record.REV = 3;
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::New));
    EXPECT_FALSE(fnSaveDoc(record, SaveMode::New));
    record.TITLE = "Deck";
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::Old));
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::New, {document.DWGNO, document.SHEETNO, "ARCH"}));
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::Delete));
    const auto archived = FindDocInRegisters("br-1-a", "01");
    ASSERT_TRUE(archived);
    EXPECT_EQ(archived->DBSOURCE + archived->TITLE + archived->APP, "ARCHDeckINTERNAL");
    EXPECT_EQ(archived->REV, 3);
    EXPECT_EQ(archived->DATE, values::unsetDate());

    EXPECT_TRUE(AddHistoryItem(document, {"0", "A", "01-02-2024", "ENGINEER", "First Issue", ""}));
    EXPECT_TRUE(AddHistoryItem(document, {"0", "A", "02-02-2024", "ENGINEER", "First Issue", ""}));
    EXPECT_TRUE(AddDevHistoryItem(document, {"1", "01-02-2024", "10:00:00", "ENGINEER", "Begun"}));
    EXPECT_TRUE(HistArch(document.DWGNO, document.SHEETNO));
    EXPECT_TRUE(DevHistArch(document.DWGNO, document.SHEETNO));
    EXPECT_EQ(count("HISTORY", "MAIN") + count("DEVHISTORY", "MAIN"), 0);
    EXPECT_EQ(count("HISTORY", "ARCH") + count("DEVHISTORY", "ARCH"), 2);

    for (int copy = 0; copy < 2; ++copy)
        EXPECT_TRUE(AddDistributionItem(document, {"CLIENT", "01/02/2024", "Sent"}));
    EXPECT_EQ(count("DISTRIBUTION", "MAIN"), 2);
    DeleteDistributionItem(document, "CLIENT");
    EXPECT_EQ(count("DISTRIBUTION", "MAIN"), 0);

    (void)Createfold(document.DWGNO, document.SHEETNO, "BRIDGE", "SCAN");
    EXPECT_TRUE(Addtofold({document.DWGNO, document.SHEETNO, "SCAN"}, {"BR-2-A", "01", ""}));
    EXPECT_TRUE(fnIsFolder(document.DWGNO, document.SHEETNO, "SCAN"));
    EXPECT_FALSE(fnIsFolder(document.DWGNO, document.SHEETNO, "MAIN"));
    EXPECT_EQ(ReturnFolderSubEntries({document.DWGNO, document.SHEETNO, "SCAN"}),
              (QList<DocKey>{{"BR-2-A", "01", "MAIN"}}));
    AddReference({document.DWGNO, document.SHEETNO, "ARCH"}, {"BR-2-A", "01", "SCAN"});
    EXPECT_EQ(ReturnRefs({document.DWGNO, document.SHEETNO, "ARCH"}).size(), 1);

    EXPECT_TRUE(AddLogEntry(document.DWGNO, document.SHEETNO, "", "Checked In", "TIMING", 0.25));
    ASSERT_TRUE(fnSaveDoc(record, SaveMode::New));
    EXPECT_DOUBLE_EQ(GetProjectUsageTime("BRIDGE"), 0.25);
    EXPECT_TRUE(person.messages.isEmpty()) << qPrintable(person.messages.value(0).text);
    glb_strProvider.clear();
}
