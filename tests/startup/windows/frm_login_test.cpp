#include "startup/windows/frm_login.h"

#include <gtest/gtest.h>

#include <QClipboard>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

#include "config/state.h"
#include "platform/files/lines.h"
#include "platform/windows/choice_box.h"
#include "support/data_set.h"
#include "support/printing.h"

using namespace std::chrono_literals;

namespace {

class FrmLoginTest : public testing::Test {
protected:
    ~FrmLoginTest() override {
        window.close();
        glb_strUserName.clear();
    }

    /// Opens the window, does something to it and gives how it ended.
    template <typename Act>
    LogOnWindow::End whileOpen(Act act) {
        QTimer::singleShot(20ms, [&] { act(Form::of<FrmLogin>()); });
        return window.ask({}, {});
    }
    static ChoiceBox* box(const char* name) { return Form::of<FrmLogin>().findChild<ChoiceBox*>(name); }
    static QLineEdit* password() { return Form::of<FrmLogin>().findChild<QLineEdit*>("Password"); }

    TestDataSet data;
    LoginForm window;
};

}  // namespace

TEST_F(FrmLoginTest, AWrongPasswordStaysReadyForTheNext) {
    files::writeLines(data.set.localPath + "\\LASTUSER.DAT", {"ENGINEER"});
    const auto end = whileOpen([&](FrmLogin& form) {
        EXPECT_EQ(box("username")->text(), "ENGINEER");
        EXPECT_EQ(form.focusWidget(), password());
        EXPECT_FALSE(box("Datasetlist")->isEnabled());  // there is only one
        EXPECT_EQ(box("Datasetlist")->text(), data.set.name);
        QTest::keyClicks(password(), "wrong");
        QTest::keyClick(password(), Qt::Key_Return);
        EXPECT_TRUE(form.isVisible() && form.centralWidget()->isEnabled());
        QGuiApplication::clipboard()->setText("manager\r\n");
        QTest::keySequence(password(), QKeySequence::Paste);
        box("username")->setText("manager");
        QTest::keyClick(password(), Qt::Key_Return);
    });
    EXPECT_EQ(end, LogOnWindow::End::LoggedOn);
    EXPECT_EQ(glb_strUserName, "MANAGER");
    EXPECT_TRUE(Form::loaded<FrmLogin>());  // until the desktop is there
    EXPECT_FALSE(password()->isEnabled());
}

TEST_F(FrmLoginTest, EscapeLeaves) {
    const auto end = whileOpen([&](FrmLogin& form) {
        EXPECT_EQ(form.focusWidget(), box("username"));
        QTest::keyClick(password(), Qt::Key_Escape);
    });
    EXPECT_EQ(end, LogOnWindow::End::Left);
}

TEST_F(FrmLoginTest, TabTakesOverTheOnlyNameThatIsProposed) {
    whileOpen([&](FrmLogin& form) {
        box("username")->add("ENID");
        const std::pair<const char*, const char*> cases[] = {
            {"eng", "ENGINEER"}, {"", ""}, {"nobody", "nobody"}, {"en", "en"}};
        for (const auto& [typed, taken] : cases) {
            box("username")->setText({});
            box("username")->setFocus();
            QTest::keyClicks(box("username"), typed);
            QTest::keyClick(box("username"), Qt::Key_Tab);
            EXPECT_EQ(box("username")->text(), taken);
            EXPECT_EQ(form.focusWidget(), password());
        }
        QTest::keyClick(password(), Qt::Key_Escape);
    });
}

TEST_F(FrmLoginTest, AnotherDataSetIsTakenFromTheList) {
    offerDataSet(data.databases, DataSet::in("C:\\Other", "Other"));
    const auto end = whileOpen([&](FrmLogin&) {
        ChoiceBox* sets = box("Datasetlist");
        ASSERT_TRUE(sets->isEnabled());
        QTest::keyClick(sets, Qt::Key_Up);  // opens the list, and chooses nothing yet
        EXPECT_EQ(sets->text(), data.set.name);
        QTest::keyClick(sets->view(), Qt::Key_Up);
        QTest::keyClick(sets->view(), Qt::Key_Return);
    });
    EXPECT_EQ(end, LogOnWindow::End::OtherDataSet);
}

TEST_F(FrmLoginTest, IsOnlyANoticeWhereTheAccountLogsOn) {
    glb_ServerSettings.WindowsLogin = true;
    const auto end = whileOpen([&](FrmLogin& form) {
        for (const char* name : {"Datasetlist", "username", "Password"})
            EXPECT_FALSE(form.findChild<QWidget*>(name)->isEnabled());
        QTest::mouseClick(form.findChild<QPushButton*>("btnLogin"), Qt::LeftButton);
    });
    glb_ServerSettings = {};
    EXPECT_EQ(end, LogOnWindow::End::LoggedOn);
    EXPECT_EQ(glb_strUserName, "MANAGER");
}
