#include <gtest/gtest.h>

#include <QCalendarWidget>
#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QTest>
#include <QTimer>

#include "foundation/windows/folmsg.h"
#include "foundation/windows/frm_date.h"
#include "foundation/windows/frm_question.h"
#include "foundation/windows/frm_select_list.h"
#include "platform/clock/clock.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "support/long_program.h"
#include "support/printing.h"
#include "support/when_open.h"

using namespace std::chrono_literals;

namespace {

void press(Form& form, const char* button) {
    QTest::mouseClick(form.findChild<QPushButton*>(button), Qt::LeftButton);
}

}  // namespace

TEST(FrmQuestion, TakesOnlyAnswersThatFit) {
    whenOpen("frmQuestion", [](Form& form) {
        auto* answer = form.findChild<QPlainTextEdit*>("txtAnswer");
        EXPECT_EQ(answer->toPlainText(), "Unknown");
        QTest::keyClicks(answer, "Smith, J\"1234");  // replaces what is there
        press(form, "btnOK");
        ASSERT_TRUE(form.isVisible()) << "eleven characters where less than ten are taken";
        EXPECT_EQ(form.findChild<QLabel*>("lblTooLong")->text(), "Too long: please take out 2 characters");
        QTest::keyClick(answer, Qt::Key_Backspace);
        QTest::keyClick(answer, Qt::Key_Backspace);
        EXPECT_EQ(form.findChild<QLabel*>("lblTooLong")->text(), "");
        QTest::keyClick(answer, Qt::Key_Return);
    });
    EXPECT_EQ(AskQuestion(nullptr, {"Name", "Title", "Unknown", 10, true}), QString("Smith J12"));
}

TEST(FrmQuestion, AnEmptyAnswerIsNoCancelledOne) {
    whenOpen("frmQuestion", [](Form& form) {
        QTest::keyClick(form.findChild<QPlainTextEdit*>("txtAnswer"), Qt::Key_Return);  // a second line
        QTest::keyClicks(form.findChild<QPlainTextEdit*>("txtAnswer"), "b");
        press(form, "btnOK");
    });
    EXPECT_EQ(AskQuestion(nullptr, {"Comment", "Title"}), QString("\nb"));
    whenOpen("frmQuestion", [](Form& form) { press(form, "btnOK"); });
    EXPECT_EQ(AskQuestion(nullptr, {"Comment", "Title"}), QString(""));
    whenOpen("frmQuestion", [](Form& form) { QTest::keyClick(&form, Qt::Key_Escape); });
    EXPECT_EQ(AskQuestion(nullptr, {"Comment", "Title", "old"}), std::nullopt);
}

TEST(FrmDate, BeginsAtTheDateOrToday) {
    clocks::hold(QDate(2024, 3, 14).startOfDay());
    const struct {
        QDate given, shown;
    } cases[] = {{{2004, 3, 15}, {2004, 3, 15}}, {{1899, 1, 1}, {2024, 3, 14}}, {{}, {2024, 3, 14}}};
    for (const auto& [given, shown] : cases) {
        whenOpen("FrmDate", [](Form& form) { press(form, "btnAccept"); });
        EXPECT_EQ(PickDate(nullptr, given, {100, 100}), shown);
    }
    clocks::hold({});
    whenOpen("FrmDate", [](Form& form) { form.close(); });
    EXPECT_EQ(PickDate(nullptr, {}, {100, 100}), std::nullopt);
}

TEST(FrmSelectList, GivesTheFirstColumnOfTheRow) {
    const QStringList rows = {"A1\tLarge", "A2\tSmall"};
    whenOpen("frmSelectList", [](Form& form) {
        form.findChild<Grid*>("gridList")->setCurrentRow(2);
        press(form, "btnOK");
    });
    EXPECT_EQ(SelectFromList(nullptr, "Size|Name", rows), QString("A2"));
    whenOpen("frmSelectList", [](Form& form) {
        form.findChild<Grid*>("gridList")->setCurrentRow(Grid::noRow);
        press(form, "btnOK");
    });
    EXPECT_EQ(SelectFromList(nullptr, "Size|Name", rows), std::nullopt);
}

TEST(Folmsg, ShowsTheLastMessageUntilItIsTakenAway) {
    const PleaseWaitForm window;
    Displaymes({});
    EXPECT_EQ(Form::find("Folmsg"), nullptr);
    Displaymes("One", "COPY");
    Displaymes("Two");
    ASSERT_NE(Form::find("Folmsg"), nullptr);
    EXPECT_EQ(Form::find("Folmsg")->findChild<QLabel*>("Message")->text(), "Two");
    ShowWaitProgress(3, 10);
    auto* progress = Form::find("Folmsg")->findChild<QProgressBar*>("ProgressBar");
    EXPECT_TRUE(progress->isVisible());
    EXPECT_EQ(progress->value(), 3);
    ShowWaitProgress(0, 0);
    EXPECT_FALSE(progress->isVisible());
    Displaymes({});
    EXPECT_EQ(Form::find("Folmsg"), nullptr);
}

TEST(Folmsg, LastsUntilItHasAppearedThoughSomethingTakesItAwayMeanwhile) {
    PleaseWaitForm window;
    std::optional<bool> lasted;
    QTimer::singleShot(0, [&] {
        QPointer<Form> shown;
        QTimer::singleShot(0, [&] {
            shown = Form::find("Folmsg");
            window.close();
        });
        window.show("One", {});
        lasted = !shown.isNull();
    });
    waits::until([&] { return lasted.has_value(); });
    EXPECT_EQ(lasted, true);
}

TEST(Folmsg, ADoubleClickOrEscapeStopsTheWaiting) {
    const PleaseWaitForm window;
    const std::function<void(Form*)> ways[] = {
        [](Form* form) { QTest::mouseDClick(form->findChild<QLabel*>("Message"), Qt::LeftButton); },
        [](Form* form) { QTest::keyClick(form, Qt::Key_Escape); }};
    for (const auto& stop : ways) {
        QTimer tries;
        QObject::connect(&tries, &QTimer::timeout, [&] {
            if (Form* form = Form::find("Folmsg")) stop(form);
        });
        tries.start(20ms);
        const auto begin = std::chrono::steady_clock::now();
        EXPECT_TRUE(RunProgramAndWait(longProgram()));
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    }
}

TEST(Folmsg, OffersToStopAWorkThatAsksForIt) {
    const PleaseWaitForm window;
    WaitingLine line;
    line.show("Unpacking");
    EXPECT_FALSE(line.stopWanted());
    press(*Form::find("Folmsg"), "btnStop");
    EXPECT_TRUE(line.stopWanted());
    line.show({});
    line.show("Another");
    EXPECT_FALSE(line.stopWanted());
    line.show({});
}
