#include <QClipboard>
#include <QLineEdit>
#include <QTest>

#include "config/windows/property_grid.h"
#include "detail/assembly.h"
#include "detail/windows/detail_desktop.h"
#include "detail/windows/detail_tabs.h"
#include "parts/catalogue.h"
#include "parts/lists.h"

namespace {

constexpr int label = 2, quantity = 4;

class PartsListPageTest : public DetailDesktop {
protected:
    PartsListPageTest() {
        addAssembly();
        glb_ServerSettings.PartsEnabled = true;
        openDesktop();
        glb_blnSecViewPart = glb_blnSecViewPartL = glb_blnSecEditPartL = true;
        glb_UserDeskSettings.defaultpartslist = "COSTS";
        selectDocument("BR-100-B");
        tabs().setCurrent(DetailPanel::PartsList);
    }

    /// False when the cell can't be edited.
    static bool type(int row, int column, const QString& text) {
        list().setCurrentCell(row, column);
        if (!list().editCell()) return false;
        list().findChildren<QLineEdit*>().last()->setText(text);
        list().commitEdit();
        return true;
    }
};

TEST_F(PartsListPageTest, OnlyTheChosenRowOfTheSheetIsChanged) {
    ASSERT_EQ(columnOf(list(), label), (QStringList{"1", "1-5", "2", "ND", "ND", "Totals:"}));
    tool("PARTEXPAND").click();
    EXPECT_FALSE(type(1, label, "9"));
    EXPECT_FALSE(type(2, quantity, "9")) << "nested";
    EXPECT_FALSE(type(6, quantity, "9")) << "totals";
    list().setCurrentRow(2);
    tool("PARTDELETE").click();
    EXPECT_EQ(person.messages.last().text, "The item is from an expanded drawing and can't be removed");

    for (const char* refused : {"none", "2.5"}) ASSERT_TRUE(type(1, quantity, refused));
    ASSERT_TRUE(type(5, quantity, "20"));
    EXPECT_EQ(columnOf(list(), quantity), (QStringList{"3", "6", "1", "4", "20", "28"}));
    QGuiApplication::clipboard()->setText("21");
    list().setCurrentCell(5, quantity);
    QTest::keyClick(&list(), Qt::Key_V, Qt::ControlModifier);
    list().commitEdit();
    EXPECT_EQ(list().text(5, quantity), "21") << "copied elsewhere";

    person.answers = {ask::Answer::Yes};
    list().setCurrentRow(5);
    tool("PARTDELETE").click();
    EXPECT_EQ(columnOf(list(), quantity), (QStringList{"3", "6", "1", "4", "8"}));

    // A colleague removes the first part meanwhile.
    const DocKey sheet{"BR-100-B", "01", "MAIN"};
    const PartsListRow first = GetPartsListRows(sheet).first();
    list().setCurrentCell(3, quantity);
    QTest::keyClick(&list(), Qt::Key_7);
    ASSERT_TRUE(UpdatePartsListRow(sheet, first, ListAction::Del)) << first.label.toStdString();
    QTest::keyClick(list().findChildren<QLineEdit*>().last(), Qt::Key_Down);
    QTest::keyClick(&list(), Qt::Key_8);
    list().commitEdit();
    EXPECT_EQ(columnOf(list(), quantity), (QStringList{"7", "8", "15"}));
}

TEST_F(PartsListPageTest, ANewPartIsFilledInAndListedOnlyOnceSaved) {
    glb_blnSecCreatePart = true;
    ShowtabDetail();
    const auto create = [&](const char* key) {
        person.texts = {"P-900", "5"};
        return inWindow(
            "FrmProperties", [] { tool("PARTNEW").click(); },
            [key](Form& window) {
                auto& fields = *window.findChild<PropertyGrid*>();
                ToolBar& tools = *window.findChild<ToolBar*>();
                EXPECT_FALSE(fields.enter("PARTNO", "P-901"));
                EXPECT_TRUE(fields.enter("PARTDESC", "Handrail"));
                EXPECT_FALSE(tools["SAVE"].enabled());
                EXPECT_TRUE(fields.enter("PARTGROUP", "Rails"));
                fields.setCurrentCell(fields.rowOf("PARTDESC"), PropertyGrid::Value);
                ASSERT_TRUE(fields.editCell());
                QTest::keyClicks(fields.findChild<QLineEdit*>(), " ");
                QCoreApplication::processEvents();  // the editor takes the key first
                EXPECT_FALSE(tools["SAVE"].enabled()) << "without a description";
                QTest::keyClick(fields.findChild<QLineEdit*>(), Qt::Key_Escape);
                EXPECT_TRUE(tools["SAVE"].enabled()) << "which is back";
                tools[key].click();
            });
    };
    ASSERT_TRUE(create("EXIT"));
    EXPECT_FALSE(fnDoesPartExist("P-900") || columnOf(list(), quantity).contains("5"));
    ASSERT_TRUE(create("SAVE"));
    EXPECT_EQ(ReadPartRec("P-900").value_or(PartRec()).DESC, "Handrail");
    EXPECT_TRUE(GetPartsListRows({"BR-100-B", "01", "MAIN"}).contains(PartsListRow{"P-900", "ND", 5}));
    EXPECT_TRUE(columnOf(list(), quantity).contains("5"));
}

TEST_F(PartsListPageTest, DepthKeepsTheLayoutAndTheReportHasTheOpenRows) {
    glb_UserDeskSettings.PartsDeep = 3;
    glb_UserDeskSettings.defaultpartslist = "DEFAULT";
    pick(*tabs().findChild<ChoiceBox*>("PartsDepth"), "2");
    EXPECT_EQ(list().text(3, label), "1-5-7");

    const auto print = [] { tool("PRINT").click(); };
    EXPECT_FALSE(printedBy(print).contains("Post"));
    tool("PARTEXPAND").click();
    const QString page = printedBy(print);
    EXPECT_TRUE(page.contains("1-5\tPost\t6\t60") && page.contains("Totals:\t\t16\t8.7"))
        << page.toStdString();
}

}  // namespace
