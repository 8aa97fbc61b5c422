#include <QCheckBox>

#include "config/windows/property_grid.h"
#include "desktop/folfound_settings.h"
#include "desktop/windows/information_panel.h"
#include "parts/parts_desk.h"
#include "parts/parts_fixture.h"
#include "parts/windows/foldraft.h"
#include "parts/windows/frm_ticked_list.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "support/desktop.h"
#include "support/when_open.h"

namespace {

class PartsOnDesktop : public DesktopTest {
protected:
    PartsOnDesktop() {
        glb_ServerSettings.PartsEnabled = true;
        data.databases.connection("CRVDB").execute(
            "UPDATE [NAMESTBL] SET [SecViewPart] = -1, [SecEditPart] = -1, [SecCreatePart] = -1");
        addParts({"P-100", "P-200"});
    }

    static Entry& button(QWidget& window, const char* bar, const char* key) {
        return (*window.findChild<ToolBar*>(bar))[key];
    }
    static void click(Grid& grid, int row) {
        grid.setCurrentRow(row);
        Q_EMIT grid.currentRowChanged(row, Grid::By::Key);
    }
};

}  // namespace

TEST_F(PartsOnDesktop, TheDeskHasItsOwnCriteriaAndItsRowsLeadThePanels) {
    Folfound& desktop = openDesktop();
    Grid &criteria = *desktop.findChild<Grid*>("QueryGrid"), &rows = desktop.desk().grid(),
         &part = desktop.information().grid();
    desktop.desk().trays().setCurrent(partsDesk);
    ASSERT_EQ(criteria.text(0, 3), "PARTNO");
    criteria.setText(0, 1, "00");
    button(desktop, "tlbrSearch", "SEARCHREPLACE").click();
    ASSERT_EQ(rows.rowCount(), 3);

    click(rows, 1);
    EXPECT_EQ(glb_CurrentDoc.DWGNO, "BR-100-B");
    EXPECT_FALSE(button(desktop, "InfoTools", "PARTDETAIL").visible());
    click(rows, 2);
    EXPECT_TRUE(fnNoDocSelected());
    EXPECT_TRUE(button(desktop, "InfoTools", "PARTDETAIL").visible());
    EXPECT_EQ(part.text(1, 1), "Part P-200");

    PartWriter writer;
    button(desktop, "InfoTools", "PARTEDIT").click();
    EXPECT_EQ(part.text(1, 1), "Filled in");
    EXPECT_EQ(rows.text(2, 6), "Filled in");
    choose("ClearJob");
    person.texts = {"P-300"};
    choose("mnuCreateNewPart");
    EXPECT_EQ(rows.rowCount(), 3);
    EXPECT_EQ(rows.text(2, 5), "P-300");

    desktop.desk().trays().setCurrent(0);
    EXPECT_EQ(criteria.tag(), "DOCUMENT");
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(PartsOnDesktop, APartsRowOpensItsDrawingButIsNoRowOfADocument) {
    data.databases.connection("CRVDB").execute("UPDATE [NEWMAIN] SET [APP] = 'UNKNOWN', [EXT] = '.ZZZ'");
    Folfound& desktop = openDesktop();
    AddToPartSearch("P-100");
    desktop.desk().trays().setCurrent(partsDesk);
    Grid& rows = desktop.desk().grid();
    click(rows, 1);
    ASSERT_EQ(glb_CurrentDoc.DWGNO, "BR-100-B");
    EXPECT_FALSE(desktop.findChild<QWidget*>("SHOWFOLDERS")->isEnabled());

    const int width = glb_FolfoundSettings.documentColumn;
    Q_EMIT rows.columnResized(DeskColumns::Configured);
    EXPECT_EQ(glb_FolfoundSettings.documentColumn, width);

    person.answers = {ask::Answer::No};
    Q_EMIT rows.cellDoubleClicked(1, DeskColumns::Configured);
    EXPECT_EQ(person.messages.value(0).text, "No editor found, Open in Vadaz Evev ?");
}

TEST_F(PartsOnDesktop, APartIsSearchedAndChosenForTheDocument) {
    Folfound& desktop = openDesktop();
    selectDocument("BR-300-A");
    whenOpen("frmSelPart", [](Form& window) {
        Grid& results = *window.findChild<Grid*>("grdPartResults");
        button(window, "Toolbar1", "PARTSEARCH").click();
        EXPECT_TRUE(window.findChild<PropertyGrid*>()->enter("PARTNO", "200"));
        button(window, "Toolbar1", "PARTSEARCH").click();
        EXPECT_FALSE(button(window, "Toolbar1", "PARTSELECT").enabled());
        click(results, 1);
        button(window, "Toolbar1", "PARTSELECT").click();
        window.unload();
    });
    choose("mnuSearchForParts");
    EXPECT_EQ(person.messages.value(0).text, "You Must specify some search criteria");
    EXPECT_EQ(desktop.information().grid().text(1, 1), "Part P-200");

    whenOpen("frmSelPart", [](Form& window) { button(window, "Toolbar1", "EXIT").click(); });
    button(desktop, "InfoTools", "PARTSELECT").click();
    EXPECT_EQ(findDocument("BR-300-A", "01", "MAIN")->PARTNO, "P-200");
}

TEST_F(PartsOnDesktop, APartWithoutADrawingIsGivenOne) {
    glb_ServerSettings.MapDwgToPartno = true;
    files::createFolder(data.set.centralPath + "\\BORDERS");
    files::write(data.set.centralPath + "\\BORDERS\\A3.SVG", "border");
    Folfound& desktop = openDesktop();
    AddToPartSearch("P-200");
    desktop.desk().trays().setCurrent(partsDesk);
    Grid& rows = desktop.desk().grid();
    click(rows, 1);
    choose("mnuDocWhereUsed0");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages.takeFirst().text.contains("P-200"))
        << "its use can be asked for all the same";
    whenOpen("frmNewDoc", [](Form& window) {
        auto& fields = *window.findChild<PropertyGrid*>();
        for (const auto& [key, value] :
             {std::pair{"PROJECT", "BRIDGE"}, {"REVDESCRIPTION", "A"}, {"DRGTYPE", "Plan"}, {"DSIZE", "A3"}})
            EXPECT_TRUE(fields.enter(key, value)) << key;
        EXPECT_TRUE(fields.complete()) << missingProperties(fields.properties()).join(',').toStdString();
        button(window, "Toolbar1", "REGISTER").click();
        window.close();
    });
    button(desktop, "InfoTools", "PARTDETAIL").click();
    EXPECT_EQ(rows.text(1, 7), "P-200") << person.messages.value(0).text.toStdString();
    EXPECT_EQ(glb_CurrentDoc.TITLE + glb_CurrentDoc.PARTNO, "Part P-200P-200");
}

TEST_F(PartsOnDesktop, OnlyASingleDraftBaseIsChosenBeforehand) {
    for (const QStringList& sizes : {QStringList{"A3"}, QStringList{"A3", "A1"}}) {
        whenOpen("Foldraft", [](Form& window) {
            window.findChild<QPushButton*>("btnOK")->click();
            window.unload();
        });
        EXPECT_EQ(chooseDraftBase(sizes), sizes.size() == 1 ? "A3" : "");
    }
}

TEST(TickedList, GivesTheRowsThatStayTicked) {
    const TickedList::Question question{"Part Not Found", "Tick them", "<Part No", {{"A"}, {"B"}, {"C"}}};
    whenOpen("frmTickedList", [](Form& form) {
        auto* list = form.findChild<Grid*>("gridTicked");
        list->setCurrentCell(2, 0);
        QTest::keyClick(list, Qt::Key_Space);
        form.findChild<QPushButton*>("btnOK")->click();
    });
    EXPECT_EQ(TickedListWindow().choose(question), QList<qsizetype>({0, 2}));
    whenOpen("frmTickedList", [](Form& form) {
        form.findChild<QCheckBox*>()->click();
        form.findChild<QPushButton*>("btnOK")->click();
    });
    EXPECT_EQ(TickedListWindow().choose(question), QList<qsizetype>());
    whenOpen("frmTickedList", [](Form& form) { QTest::keyClick(&form, Qt::Key_Escape); });
    EXPECT_EQ(TickedListWindow().choose(question), std::nullopt);
}
