#include "desktop/windows/folfound.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QTest>
#include <QTimer>
#include <QToolButton>

#include "config/settings.h"
#include "desktop/folfound_settings.h"
#include "desktop/search/search.h"
#include "desktop/state.h"
#include "desktop/windows/desk_menus.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/detail_panel.h"
#include "desktop/windows/installer.h"
#include "docfiles/state.h"
#include "foundation/status_line.h"
#include "platform/files/lines.h"
#include "platform/windows/panes.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/tool_bar.h"
#include "register/state.h"
#include "startup/user_profile.h"
#include "startup/workstation.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class FolfoundTest : public testing::Test {
protected:
    FolfoundTest() { ReadScreenLayout(); }
    ~FolfoundTest() override {
        if (auto* open = Form::loaded<Folfound>()) open->unload();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        glb_UserDeskSettings = {};
        glb_CurrentDoc = {};
    }

    static Folfound& opened(const QString& user = "MANAGER") {
        glb_strUserName = user;
        LoadUserProfile(user);
        LoadUserSettings(user);
        auto& desktop = Form::of<Folfound>();
        desktop.open();
        return desktop;
    }
    static Panes& panes(const char* name) { return *Form::of<Folfound>().findChild<Panes*>(name); }
    static Entry& menu(const char* name) { return Form::of<Folfound>().menus()[name]; }
    static ToolBar& tools() { return *Form::of<Folfound>().findChild<ToolBar*>("Toolbarmain"); }
    /// Chooses Exit, and answers.
    void leave(ask::Answer answer) {
        person.answers = {answer};
        menu("Finpull").click();
    }

    TestDataSet data;
    ScriptedPerson person;
    Installer installer;  ///< without any subsystem
};

}  // namespace

TEST_F(FolfoundTest, IsFoundWherePeopleLeftIt) {
    glb_ScreenLayout = {300, 9000, 450, 8250, 0, 0, 0.3, 0.35, 0.6, 0.4, 0.6};
    QRect place;
    QList<int> left, query;
    for (int start = 0; start < 4; ++start) {
        Folfound& desktop = opened();
        DeskGrid& grid = desktop.desk().grid();
        const int number = grid.columnOf("DWGNO");
        if (start == 0) {
            desktop.showNormal();
            panes("PanelDesktop").setTwips(0, 2895);
            panes("PanelLeft").setTwips(0, 3105);
            desktop.desk().showTray(2);
            grid.setColumnWidth(number, 170);
            Q_EMIT grid.columnResized(number);
            menu("mnuToolsOther").click();
            menu("mnuDesktopDetail").click();
            place = desktop.place();
        }
        EXPECT_EQ(desktop.place(), place);
        EXPECT_EQ(panes("PanelDesktop").twips(0), 2895);
        EXPECT_EQ(panes("PanelLeft").twips(0), 3105);
        EXPECT_EQ(desktop.desk().trays().current(), 2);
        EXPECT_EQ(grid.columnWidth(number), 170);
        EXPECT_FALSE(menu("mnuToolsOther").ticked());
        EXPECT_FALSE(menu("mnuDesktopDetail").ticked());
        EXPECT_TRUE(menu("mnuToolsUser").ticked());
        leave(ask::Answer::Yes);
        ASSERT_FALSE(glb_blnDesktopOpen);

        // What the next start of the program begins with.
        glb_ScreenLayout = {};
        glb_FolfoundSettings = {};
        glb_UserDeskSettings = {};
        ReadScreenLayout();
    }
}

TEST_F(FolfoundTest, ADeclinedExitIsAsIfNobodyHadAsked) {
    Folfound& desktop = opened();
    menu("mnuToolsKey").click();
    leave(ask::Answer::No);
    EXPECT_FALSE(desktop.unload(CloseReason::SessionEnd));
    EXPECT_EQ(person.messages.size(), 2);
    EXPECT_TRUE(desktop.isVisible() && !desktop.isBlocked());
    EXPECT_FALSE(glb_blnClosing);
    EXPECT_EQ(BorrowedTable("USERSETTINGS")->value("SELECT COUNT(*) FROM [USERSETTINGS]").toInt(), 0);

    glb_intEditSessions = 1;
    leave(ask::Answer::Yes);
    glb_intEditSessions = 0;
    EXPECT_EQ(person.messages.constLast().text, "You need to check in any open documents first");
    EXPECT_TRUE(glb_blnDesktopOpen);
}

TEST_F(FolfoundTest, IsLeftOnlyWhenNothingIsBeingLoaded) {
    opened();
    glb_blnBusy = true;
    leave(ask::Answer::Yes);
    EXPECT_TRUE(glbInterrupt);  // the load asks whether to stop
    glbInterrupt = false;       // it goes on
    QTest::qWait(100);
    glb_blnBusy = false;
    QTest::qWait(100);
    EXPECT_TRUE(glb_blnDesktopOpen);

    glb_blnBusy = true;
    leave(ask::Answer::Yes);
    QTest::qWait(100);
    EXPECT_TRUE(glb_blnDesktopOpen && person.messages.isEmpty());
    glb_blnBusy = false;
    EXPECT_TRUE(QTest::qWaitFor([] { return !glb_blnDesktopOpen; }, 2000));
    EXPECT_EQ(person.messages.size(), 1);
    glbInterrupt = false;
}

TEST_F(FolfoundTest, IsLeftInTheMiddleOfASearch) {
    BorrowedTable("NEWMAIN")->execute(
        "INSERT INTO [NEWMAIN] ([DWGNO]) "
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 300) SELECT i FROM n");
    // Finds some documents at once, and takes minutes for the others.
    const Condition wanted{
        "[DWGNO] LIKE 'BR%' OR (SELECT COUNT(*) FROM [NEWMAIN] AS a, [NEWMAIN] AS b, [NEWMAIN] AS c, "
        "[NEWMAIN] AS d WHERE a.[REV] + b.[REV] + c.[REV] + d.[REV] = -1) > 0"};
    Folfound& desktop = opened();
    QTimer::singleShot(50, &desktop, [this] { leave(ask::Answer::Yes); });
    desktop.context().search([&] { return SQLSearchByADO("ALL", wanted); });
    EXPECT_TRUE(QTest::qWaitFor([] { return !glb_blnDesktopOpen; }, 2000));
    ASSERT_EQ(person.messages.size(), 1) << "nobody is asked about what was found";
    EXPECT_EQ(person.messages[0].text, "Are you sure you wish to leave Vellumark");
    glbInterrupt = false;
}

TEST_F(FolfoundTest, AStartByAnotherProgramLeavesTheUsualPlaceAlone) {
    files::writeLines(data.set.localPath + "\\SCREEN.DAT", {"300", "9000", "450", "8250", "0.3"});
    ReadScreenLayout();
    glb_strSwitch = "/OPEN";
    Folfound& desktop = opened();
    EXPECT_EQ(desktop.windowTitle(), "Vellumark Desktop (hosted)");
    EXPECT_EQ(desktop.place().topLeft() / 15, QPoint(550, 700) / 15);
    leave(ask::Answer::Yes);
    glb_strSwitch.clear();
    ReadScreenLayout();
    EXPECT_EQ(glb_ScreenLayout.Left, 300);
    EXPECT_TRUE(glb_FolfoundSettings.maximised);
}

TEST_F(FolfoundTest, OffersWhatTheSubsystemsAddedAndThePersonMayUse) {
    int created = 0;
    installer.onDesktop([&](Folfound& window) {
        desk::Commands& commands = window.context().commands;
        commands.add({"createdoc", desk::rules::always, [&] { ++created; }});
        commands.add({"mnuCreateFolder", desk::rules::always, [&] { ++created; }});
        commands.add({"Reportpull", desk::rules::reports, [] {}});
    });
    Folfound* desktop = &opened();
    EXPECT_EQ(desktop->menus().find("mailpull"), nullptr);  // nobody has added it
    EXPECT_EQ(desktop->menus().find("mailhead"), nullptr);
    EXPECT_EQ(tools().find("SEND"), nullptr);
    EXPECT_TRUE(menu("mnuConfigExit").visible());  // beside the reports
    EXPECT_TRUE(menu("Createhead").visible());
    EXPECT_TRUE(menu("createdoc").visible());
    tools()["NEW"].click();
    EXPECT_EQ(created, 1);

    // The ticks never bring back what a right hides.
    desktop->unload();
    desktop = &opened("READER");
    EXPECT_FALSE(menu("Createhead").visible());
    EXPECT_FALSE(tools()["NEW"].visible());
    EXPECT_FALSE(tools()["REPORTS"].visible());
    menu("mnuToolsUtility").click();
    menu("mnuToolsUtility").click();
    EXPECT_FALSE(tools()["REPORTS"].visible());
    QTest::keyClick(desktop, Qt::Key_F, Qt::ControlModifier);  // of an entry in a menu that isn't shown
    EXPECT_EQ(created, 1);

    bool line = true;
    for (const QAction* action : tools().actions()) {
        if (!action->isVisible()) continue;
        EXPECT_FALSE(line && action->isSeparator());
        line = action->isSeparator();
    }
    EXPECT_FALSE(line);
}

TEST_F(FolfoundTest, ACommandWithoutARuleOrAPlaceIsRefused) {
    const DeskContext& context = opened().context();
    EXPECT_THROW(context.commands.add({.name = "issuepull", .run = [] {}}), Failure);
    EXPECT_THROW(context.commands.add({"Finpull", desk::rules::always, [] {}}), Failure);
    context.commands.add({"isuepull", desk::rules::issue, [] {}});
    QMenuBar bar;
    Menus menus(&bar);
    EXPECT_THROW(DeskMenus(menus, context), Failure);
}

TEST_F(FolfoundTest, DetailsHaveATabForWhoMaySeeThem) {
    installer.onDesktop(
        [](Folfound& window) { window.detail().setPage(DetailPanel::History, new QLabel("Revisions")); });
    const auto shown = [](const QString& user) {
        Folfound& desktop = opened(user);
        const bool page = desktop.detail().tabs().isVisible();
        EXPECT_NE(page, desktop.findChild<QWidget*>("DetailCard")->isVisible());
        EXPECT_TRUE(!page || desktop.detail().tabs().current() == DetailPanel::History);
        desktop.unload();
        return page;
    };
    EXPECT_TRUE(shown("MANAGER"));
    EXPECT_FALSE(shown("READER"));
}

TEST_F(FolfoundTest, TheSitesAdditionsAreForASelectedDocument) {
    files::writeLines(data.set.centralPath + "\\ADDITION.DAT", {"Costs,.XLS,C:\\CALC.EXE"});
    glb_ServerSettings.WORKFLOW = true;
    Folfound& desktop = opened();
    glb_ServerSettings.WORKFLOW = false;
    EXPECT_EQ(menu("addit0").caption(), "Costs");
    EXPECT_FALSE(menu("mnuDocAddition").enabled());
    desktop.context().document.select({"BR-100-B", "01", "MAIN"});
    EXPECT_TRUE(menu("mnuDocAddition").enabled());
    menu("addit0").click();
    EXPECT_EQ(person.messages.constLast().text, "Addition Runfile Not Found");
}

TEST_F(FolfoundTest, TheStatusBarShowsWorkThatCanBeStopped) {
    Folfound& desktop = opened();
    auto& bar = *desktop.findChild<ProgressPanel*>();
    EXPECT_FALSE(bar.isVisible());
    showStatus("Loading");
    provided<StatusLine>()->progress(40, " 40%");
    EXPECT_EQ(desktop.findChild<QToolButton*>("MESSAGE")->text(), "Loading");
    EXPECT_TRUE(bar.isVisible());
    glbInterrupt = false;
    QTest::mouseClick(&bar, Qt::LeftButton);
    EXPECT_TRUE(std::exchange(glbInterrupt, false));
    desktop.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&desktop));
    QTest::keyClick(&desktop, Qt::Key_Escape);
    EXPECT_TRUE(std::exchange(glbInterrupt, false));
    provided<StatusLine>()->progress(100, {});
    EXPECT_FALSE(bar.isVisible());
    QTest::keyClick(&desktop, Qt::Key_Escape);
    EXPECT_FALSE(glbInterrupt);

    desktop.unload();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(provided<StatusLine>(), nullptr);
}
