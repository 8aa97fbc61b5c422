#include "desktop/desk_documents.h"
#include "desktop/windows/query_panel.h"
#include "foundation/db_access.h"
#include "platform/windows/tool_bar.h"
#include "support/desktop.h"

TEST_F(DesktopTest, PreviousVersionsFoundOnRecentAreShownAndKeptInTheFirstTray) {
    DeskPanel& panel = openDesktop().desk();
    panel.trays().setCurrent(recentTray);
    selectDocument("BR-100-B");
    choose("mnuSearchPrevious");
    const DocKey previous{"BR-100-A", "01", "ARCH"};
    EXPECT_EQ(panel.grid().documentAt(panel.grid().lastRow()), previous);
    panel.trays().setCurrent(0);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), QList{previous});
}

TEST_F(DesktopTest, AnotherTraySearchesTheMainRegisterAgain) {
    Folfound& desktop = openDesktop();
    Entry& main = (*desktop.findChild<ToolBar*>("tlbrSearch"))["DBMAIN"];
    main.click();
    ASSERT_FALSE(glb_FolfoundSettings.searchMain);
    desktop.desk().trays().setCurrent(1);
    EXPECT_TRUE(main.ticked() && glb_FolfoundSettings.searchMain);
}

TEST_F(DesktopTest, TheQueryTabTakesTheKeyboardFromWhoeverOpensIt) {
    Folfound& desktop = openDesktop();
    QTabBar* const tabs = desktop.query().tabs().bar();
    QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(QueryPanel::Query).center());
    EXPECT_EQ(desktop.focusWidget()->objectName(), "QueryGrid");
}
