#include "desktop/kept_trays.h"

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "register/trays.h"
#include "support/data_set.h"
#include "support/printing.h"

namespace {

QString inTray(int tray) {
    QStringList documents;
    auto row = desktopDb().read("SELECT [DWGNO] FROM [" + deskTable(tray) + "] ORDER BY [DWGNO]");
    while (row.next()) documents.append(row.text(0));
    return documents.join(' ');
}

int countOf(const QString& list) {
    return desktopDb().value("SELECT COUNT(*) FROM [" + list + ']').toInt();
}

}  // namespace

TEST(KeptTrays, EachDataSetFindsItsOwnDocumentsAgain) {
    const TestDataSet data;
    for (int tray = 0; tray < 4; ++tray) ClearDeskTray(tray);
    EXPECT_TRUE(AddToDeskTable({.DWGNO = "BR-100-B", .SHEETNO = "01", .DBSOURCE = "MAIN"}, "DESKTABLE0"));
    EXPECT_TRUE(AddToDeskTable({.DWGNO = "OLD-1", .SHEETNO = "01", .DBSOURCE = "SCAN"}, "DESKTABLE2"));
    desktopDb().execute("UPDATE [DESKTABLE2] SET [SELECTED] = ?", {true});

    for (const char* list : {"PARTSEARCH", "DESKMAINT"}) EmptyDeskTable(list);
    desktopDb().execute("INSERT INTO [PARTSEARCH] ([PARTNO],[DBSOURCE],[SELECTED]) VALUES ('P-1','MAIN',?)",
                        {false});
    const QString item(50, '7');
    desktopDb().execute("INSERT INTO [DESKMAINT] ([ITEM],[SELECTED]) VALUES (?,?)", {item, true});

    bringTraysOf("C:\\Office\\data");
    EXPECT_EQ(inTray(0), "BR-100-B") << "what lay there before anybody asked belongs to the first";
    bringTraysOf("C:\\Local\\data");
    EXPECT_EQ(inTray(0) + inTray(2), "");
    EXPECT_EQ(countOf("PARTSEARCH") + countOf("DESKMAINT"), 0) << "that item is another one here";
    EXPECT_TRUE(AddToDeskTable({.DWGNO = "L-1", .SHEETNO = "01", .DBSOURCE = "MAIN"}, "DESKTABLE0"));

    for (int start = 0; start < 2; ++start) {
        bringTraysOf("c:\\office\\DATA");
        EXPECT_EQ(inTray(0), "BR-100-B");
        EXPECT_EQ(inTray(2), "OLD-1");
    }
    EXPECT_TRUE(desktopDb().value("SELECT [SELECTED] FROM [DESKTABLE2]").toBool()) << "ticks stay";
    EXPECT_EQ(desktopDb().value("SELECT [PARTNO] FROM [PARTSEARCH]").toString(), "P-1");
    EXPECT_EQ(desktopDb().value("SELECT [ITEM] FROM [DESKMAINT] WHERE [SELECTED] <> 0").toString(), item);
    bringTraysOf("C:\\Local\\data");
    EXPECT_EQ(inTray(0), "L-1");
}
