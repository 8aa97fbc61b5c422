#include "startup/windows/frm_trustee.h"

#include <gtest/gtest.h>

#include <QTest>

#include "platform/windows/choice_box.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "register/trustees.h"
#include "startup/user_profile.h"
#include "startup/windows/frm_people.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/when_open.h"

namespace {

/// Picks rows by their names in the window of people.
void pick(const QStringList& names) {
    whenOpen("FrmPeople", [names](Form& form) {
        auto* grid = form.findChild<Grid*>("PeopleGrid");
        for (const QString& name : names) {
            const QPoint place =
                grid->viewport()->mapFromGlobal(grid->cellPlace(grid->findRow(0, name), 0).center());
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, Qt::ControlModifier, place);
        }
        QTest::mouseClick(form.findChild<QPushButton*>("Btn0"), Qt::LeftButton);
    });
}

class FrmTrusteeTest : public testing::Test {
protected:
    FrmTrusteeTest() { LoadUserProfile("MANAGER"); }
    static void press(Form& form, const char* key) { (*form.findChild<ToolBar*>("Toolbar1"))[key].click(); }
    static QString trustees(const QList<Trustee>& list) {
        QStringList texts;
        for (const Trustee& one : list)
            texts += one.name + (one.isGroup ? "(G)" : "") + (one.rights.Edit ? "+edit" : "");
        return texts.join(' ');
    }
    static QString ofDocument() { return trustees(docTrustees("BR-100-B", "01")); }

    const DocKey deck{"BR-100-B", "01", "MAIN"};
    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

TEST_F(FrmTrusteeTest, StoresEveryChangeToADocumentAtOnce) {
    SetDocTrustee("READER", "P", "BR-100-B", "01", {true, true});
    whenOpen("frmTrustee", [](Form& form) {
        auto* grid = form.findChild<Grid*>("grdDwgTrust");
        EXPECT_EQ(grid->rowCount(), 2);
        pick({"ENGINEER", "READER"});
        press(form, "ADDPERSON");
        EXPECT_EQ(ofDocument(), "READER ENGINEER+edit") << "who is there keeps his rights";
        pick({"CHECKERS"});
        press(form, "ADDGROUP");
        EXPECT_EQ(ofDocument(), "READER ENGINEER+edit CHECKERS(G)+edit");
        EXPECT_EQ(grid->rowCount(), 4);

        const QPoint edit = grid->viewport()->mapFromGlobal(grid->cellPlace(2, 4).center());
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, edit);
        EXPECT_EQ(ofDocument(), "READER ENGINEER CHECKERS(G)+edit");

        grid->setCurrentRow(1);
        press(form, "DELETE");
        EXPECT_EQ(ofDocument(), "ENGINEER CHECKERS(G)+edit");
        form.activateWindow();
        // Shortcuts go by the toolkit's own idea of the active window, which comes later than the screen's.
        EXPECT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &form; }));
        QTest::keyClick(grid, Qt::Key_Escape);
        EXPECT_FALSE(form.isLoaded());
        if (form.isLoaded()) press(form, "EXIT");
    });
    ShowTrustees(nullptr, deck);
    EXPECT_EQ(Form::find("frmTrustee"), nullptr);

    person.answers = {ask::Answer::No, ask::Answer::Yes};
    for (const char* left : {"ENGINEER CHECKERS(G)+edit", ""}) {
        whenOpen("frmTrustee", [](Form& form) { press(form, "UNLOCK"); });
        ShowTrustees(nullptr, deck);
        EXPECT_EQ(ofDocument(), left);
    }
    const ask::Message& question = person.messages.at(1);
    EXPECT_EQ(question.text, "Are you sure you want to make \r\nDwgNo BR-100-B\r\nSht 01\r\nPublic");
    EXPECT_EQ(question.title, "Vellumark - Security");
    EXPECT_EQ(question.defaultButton, 2);
}

TEST_F(FrmTrusteeTest, WithoutADocumentOnlyProjectsHaveTrustees) {
    whenOpen("frmTrustee", [this](Form& form) {
        EXPECT_EQ(form.findChild<TabStrip*>("tabTrustee")->current(), 1);
        EXPECT_FALSE(form.findChild<TabStrip*>("tabTrustee")->offered(0));
        press(form, "DELETE");
        EXPECT_TRUE(person.messages.isEmpty());
        press(form, "ADDPERSON");
        EXPECT_EQ(person.messages.value(0).text, "You need to select a project first");

        auto* projects = form.findChild<ChoiceBox*>("lstProject");
        EXPECT_EQ(form.focusWidget(), projects) << "the first thing to choose";
        projects->setText("BRIDGE");
        Q_EMIT projects->chosen("BRIDGE");
        pick({"CHECKERS"});
        press(form, "ADDGROUP");
        EXPECT_EQ(trustees(projectTrustees("BRIDGE")), "CHECKERS(G)+edit");
        form.unload();
    });
    ShowTrustees(nullptr, {});
}

TEST_F(FrmTrusteeTest, PeopleAreFilteredByCustomerAndGroupsGiveTheirMembers) {
    whenOpen("FrmPeople", [](Form& form) {
        auto* customers = form.findChild<ChoiceBox*>("lstCustomer");
        auto* names = form.findChild<Grid*>("PeopleGrid");
        EXPECT_EQ(names->rowCount(), 5);
        EXPECT_EQ(customers->items(), QStringList({"TOWN", "NONE"}));
        for (const auto& [customer, rows] : {std::pair{"TOWN", 2}, {"NONE", 5}}) {
            customers->setText(customer);
            Q_EMIT customers->chosen(customer);
            EXPECT_EQ(names->rowCount(), rows);
        }
        form.findChild<TabStrip*>("PeopleTab")->setCurrent(1);
        EXPECT_FALSE(customers->isVisible());
        names->setCurrentRow(1);
        QTest::mouseClick(form.findChild<QPushButton*>("Btn0"), Qt::LeftButton);
    });
    const PickedPeople picked = PickPeople(nullptr, PeopleMode::Both);
    EXPECT_EQ(picked.names, QStringList("ENGINEER"));
    EXPECT_EQ(picked.groups, QStringList("CHECKERS"));

    whenOpen("FrmPeople", [](Form& form) { QTest::keyClick(&form, Qt::Key_Escape); });
    EXPECT_TRUE(PickPeople(nullptr, PeopleMode::People).names.isEmpty());
}

TEST_F(FrmTrusteeTest, OnlyWhoSupervisesAProjectChangesItsTrustees) {
    SetProjectTrustee("ENGINEER", "P", "BRIDGE", {true, true, true});
    SetProjectTrustee("READER", "P", "BRIDGE", TrusteeRights::all());
    const auto tryEverything = [&](const QString& user) {
        glb_strUserName = user;
        person.answers = {ask::Answer::Yes};
        whenOpen("frmTrustee", [](Form& form) {
            auto* projects = form.findChild<ChoiceBox*>("lstProject");
            projects->setText("BRIDGE");
            Q_EMIT projects->chosen({});
            auto* grid = form.findChild<Grid*>("grdProjectTrust");
            const QPoint supervise = grid->viewport()->mapFromGlobal(grid->cellPlace(1, 6).center());
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, supervise);
            grid->setCurrentRow(1);
            for (const char* key : {"DELETE", "UNLOCK"}) press(form, key);
            if (form.isLoaded()) form.unload();
        });
        ShowTrustees(nullptr, {});
        return trustees(projectTrustees("BRIDGE"));
    };
    EXPECT_EQ(tryEverything("ENGINEER"), "ENGINEER+edit READER+edit");
    ASSERT_EQ(person.messages.size(), 3);
    EXPECT_EQ(person.messages.last().text, "Insufficient rights to alter trustees");
    EXPECT_EQ(tryEverything("READER"), "");
}

TEST_F(FrmTrusteeTest, TheManagerOpensAProjectWhoseOnlyTrusteeHasLeft) {
    glb_ServerSettings.ProjectSecurity = true;
    SetProjectTrustee("GONE", "P", "BRIDGE", TrusteeRights::all());
    for (const auto& [user, offered] : {std::pair{"READER", false}, {"MANAGER", true}}) {
        glb_strUserName = user;
        whenOpen("frmTrustee", [offered](Form& form) {
            EXPECT_EQ(form.findChild<ChoiceBox*>("lstProject")->items().contains("BRIDGE"), offered);
            form.unload();
        });
        ShowTrustees(nullptr, {});
    }
}

TEST_F(FrmTrusteeTest, TheFirstTrusteeIsAskedForAndLocksNobodyOutWhoAddsHim) {
    const struct {
        const char* user;
        bool secured;
        ask::Answer answer;
        QString left;
    } cases[] = {{"ENGINEER", true, ask::Answer::No, ""},
                 {"ENGINEER", true, ask::Answer::Yes, "ENGINEER+edit READER+edit"},
                 {"MANAGER", true, ask::Answer::Yes, "READER+edit"},
                 {"ENGINEER", false, ask::Answer::No, "READER+edit"}};
    for (const bool ofProject : {false, true})
        for (const auto& [user, secured, answer, left] : cases) {
            person.messages.clear();
            LoadUserProfile(glb_strUserName = user);
            glb_ServerSettings.DocumentSecurity = glb_ServerSettings.ProjectSecurity = secured;
            person.answers = {answer};
            whenOpen("frmTrustee", [&](Form& form) {
                if (ofProject) {
                    auto* projects = form.findChild<ChoiceBox*>("lstProject");
                    projects->setText("BRIDGE");
                    Q_EMIT projects->chosen({});
                }
                pick({"READER"});
                press(form, "ADDPERSON");
                form.unload();
            });
            ShowTrustees(nullptr, ofProject ? DocKey() : deck);
            EXPECT_EQ(ofProject ? trustees(projectTrustees("BRIDGE")) : ofDocument(), left)
                << user << secured;
            EXPECT_EQ(person.messages.value(0).text.contains("only those who are listed"), secured);
            EXPECT_EQ(person.messages.value(0).text.contains("BR-100-A"), secured && !ofProject)
                << "everybody finds the earlier revision";
            RemoveProjectTrustees("ALL", "BRIDGE");
            RemoveDocTrustees("ALL", "BR-100-B", "01");
        }
}

TEST_F(FrmTrusteeTest, AWindowThatIsOpenOutlivesNoRightButLetsItsUserFinish) {
    LoadUserProfile(glb_strUserName = "ENGINEER");
    glb_ServerSettings.DocumentSecurity = true;
    person.answers = {ask::Answer::Yes};
    whenOpen("frmTrustee", [&](Form& form) {
        pick({"READER"});
        press(form, "ADDPERSON");
        auto* grid = form.findChild<Grid*>("grdDwgTrust");
        const auto supervise = [&] {
            const QPoint own = grid->viewport()->mapFromGlobal(grid->cellPlace(1, 6).center());
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, own);
            return docTrustees("BR-100-B", "01").value(0).rights.Supervise;
        };
        EXPECT_FALSE(supervise());
        EXPECT_TRUE(supervise()) << "he took his own right away, and gives it back";

        // Somebody else takes it.
        SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {true, true});
        person.messages.clear();
        grid->setCurrentRow(2);
        for (const char* key : {"ADDPERSON", "DELETE", "UNLOCK"}) press(form, key);
        EXPECT_EQ(ofDocument(), "ENGINEER READER+edit");
        EXPECT_EQ(person.messages.size(), 3);
        EXPECT_EQ(person.messages.last().text, "Insufficient rights to alter trustees");
        if (form.isLoaded()) form.unload();
    });
    ShowTrustees(nullptr, deck);
}

TEST_F(FrmTrusteeTest, NobodyGetsOrLosesRightsUnseen) {
    BorrowedTable("NAMESTBL")->execute("INSERT INTO [NAMESTBL] ([NAME],[USERTYPE]) VALUES ('SITE','GROUP')");
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("CHECKERS", "G", "BR-100-B", "01", {true, true});
    whenOpen("frmTrustee", [this](Form& form) {
        pick({"CHECKERS", "SITE"});
        press(form, "ADDGROUP");
        EXPECT_EQ(ofDocument(), "CHECKERS(G) SITE(G)+edit") << "all that were picked, and no more rights";

        auto* grid = form.findChild<Grid*>("grdDwgTrust");
        const auto tickIssue = [&] {
            const QPoint cell = grid->viewport()->mapFromGlobal(grid->cellPlace(2, 5).center());
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, cell);
        };
        tickIssue();
        tickIssue();
        EXPECT_EQ(ofDocument(), "CHECKERS(G) SITE(G)+edit");
        RemoveDocTrustees("SITE", "BR-100-B", "01");  // by somebody else
        tickIssue();
        EXPECT_EQ(ofDocument(), "CHECKERS(G)");
        EXPECT_TRUE(person.messages.last().text.contains("somebody else meanwhile"));
        EXPECT_EQ(grid->rowCount(), 2);

        for (const auto& [answer, left] :
             {std::pair{ask::Answer::No, "CHECKERS(G)"}, {ask::Answer::Yes, ""}}) {
            person.answers = {answer};
            grid->setCurrentRow(1);
            press(form, "DELETE");
            EXPECT_EQ(ofDocument(), left) << "without trustees it is open to others";
        }
        form.unload();
    });
    ShowTrustees(nullptr, deck);

    whenOpen("frmTrustee", [this](Form& form) {
        // The sheet was a mistake, and the next one has got its number.
        BorrowedTable("NEWMAIN")->execute(
            "UPDATE [NEWMAIN] SET [TITLE] = 'Stairs', [DATE] = '2026-01-01 12:00:00' WHERE [DWGNO] = "
            "'BR-100-B'");
        press(form, "ADDPERSON");
        EXPECT_TRUE(person.messages.last().text.contains("is another document now"));
        form.unload();
    });
    ShowTrustees(nullptr, deck);
}
