#include "platform/windows/form.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCloseEvent>
#include <QLineEdit>
#include <QTest>
#include <QTimer>
#include <QToolTip>
#include <thread>

#include "platform/wait/background.h"

using namespace std::chrono_literals;

namespace {

bool deskOpen = false;

class Desk : public Form {
public:
    Desk() : Form("Desk", &deskOpen), field(new QLineEdit) {
        setCentralWidget(field);
        menus().add({"mnuDesk", "&Desk", "", {{"mnuRefresh", "Refresh", "F5"}}});
        connect(&menus(), &Menus::clicked, this, [this] { ++refreshed; });
    }
    QLineEdit* field;
    int refreshed = 0, activations = 0;
    bool mayClose = true;
    QList<CloseReason> asked;

protected:
    void load() override { Form::of<Desk>().setWindowTitle("Desk"); }
    bool queryUnload(CloseReason reason) override {
        asked.append(reason);
        return mayClose;
    }
    void activated() override { ++activations; }
};

class Question : public Form {
public:
    Question() : Form("Question") { ++made; }
    static inline int made = 0;
};

void closeFromOutside(Form& form) {
    QCloseEvent request;
    QSpontaneKeyEvent::setSpontaneous(&request);
    qApp->notify(&form, &request);
}

class FormTest : public testing::Test {
protected:
    void SetUp() override {
        Desk& desk = Form::of<Desk>();
        desk.show();
        desk.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&desk));
        desk.field->setFocus();
    }
    void TearDown() override {
        for (Form* form : Form::all()) {
            if (auto* desk = dynamic_cast<Desk*>(form)) desk->mayClose = true;
            form->unload();
        }
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
};

}  // namespace

TEST_F(FormTest, AWindowIsLoadedAtFirstTouchAndGoneOnceUnloaded) {
    const int before = Question::made;
    EXPECT_EQ(Form::loaded<Question>(), nullptr);
    Form::of<Question>().setWindowTitle("one");
    EXPECT_EQ(Form::of<Question>().windowTitle(), "one");
    EXPECT_EQ(Question::made, before + 1);
    EXPECT_EQ(Form::all().size(), 2);

    Form::unloadAll({"question", "unknown", "desk"});
    EXPECT_TRUE(Form::all().isEmpty());
    EXPECT_FALSE(deskOpen);
    EXPECT_EQ(Form::of<Question>().windowTitle(), "");
}

TEST_F(FormTest, ACloseRequestSaysWhyAndCanBeRefused) {
    Desk& desk = Form::of<Desk>();
    desk.mayClose = false;
    EXPECT_FALSE(desk.close());
    EXPECT_FALSE(desk.unload());
    EXPECT_TRUE(desk.isVisible());
    EXPECT_TRUE(deskOpen);

    // A window that belongs to the desk goes first, and the desk stays when that one refuses.
    Form::of<Question>().showOwned(&desk);
    closeFromOutside(desk);
    EXPECT_EQ(desk.asked, (QList{CloseReason::Code, CloseReason::Code, CloseReason::User}));
    EXPECT_EQ(Form::loaded<Question>(), nullptr);

    desk.removeCloseItem();
    desk.show();
    closeFromOutside(desk);
    EXPECT_EQ(desk.asked.last(), CloseReason::OtherProgram);

    desk.mayClose = true;
    EXPECT_TRUE(desk.unload());
    EXPECT_FALSE(deskOpen);
}

TEST_F(FormTest, TheOwnerTakesNoInputWhileItWaitsAndDoesAgainWhateverEndsTheWait) {
    Desk& desk = Form::of<Desk>();
    const auto tryTheDesk = [&] {
        QTest::keyClicks(desk.field, "x");
        QInputMethodEvent accented;
        accented.setCommitString("é");
        QCoreApplication::sendEvent(desk.field, &accented);
        QTest::keyClick(desk.windowHandle(), Qt::Key_F5);
    };
    QTimer::singleShot(10ms, [&] {
        EXPECT_TRUE(desk.isBlocked());
        tryTheDesk();
        Form::of<Question>().close();
    });
    EXPECT_EQ(Form::of<Question>().showAndWait(&desk), waits::End::Done);
    EXPECT_EQ(desk.field->text(), "");
    EXPECT_EQ(desk.refreshed, 0);

    EXPECT_FALSE(desk.isBlocked());
    EXPECT_THROW(
        {
            const Form::Blocked blocked(&desk);
            const Form::Blocked again(desk.field);
            throw 1;
        },
        int);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&desk));
    tryTheDesk();
    EXPECT_EQ(desk.field->text(), "xé");
    EXPECT_EQ(desk.refreshed, 1);

    // The owner goes while its question is open.
    QTimer::singleShot(10ms, [&] { desk.unload(); });
    EXPECT_EQ(Form::of<Question>().showAndWait(&desk), waits::End::Done);
    EXPECT_TRUE(Form::all().isEmpty());
}

TEST_F(FormTest, ABusyWindowStaysInFrontOfEarlierOnesUnlessItWaitsForOne) {
    Desk& desk = Form::of<Desk>();
    Question& busy = Form::of<Question>();
    busy.showOwned(nullptr);
    ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &busy; }));
    const Form::Blocked blocked(&busy);
    EXPECT_EQ(Form::front(), &busy);

    desk.showOwned(&busy);
    busy.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &busy; }));
    EXPECT_EQ(Form::front(), &desk);
}

TEST_F(FormTest, AWindowClosedInTheMiddleOfItsOwnWaitLastsUntilThatIsOver) {
    const QPointer<Desk> desk = &Form::of<Desk>();
    bool lasted = false;
    QTimer::singleShot(0ms, desk, [&] {
        QTimer::singleShot(10ms, [&] { closeFromOutside(*desk); });
        waits::until([] { return false; }, 100ms);
        lasted = desk;
    });
    waits::until([&] { return !Form::loaded<Desk>(); });
    EXPECT_TRUE(lasted);
    EXPECT_TRUE(desk);
    Form::unloadAll({});  // as at the end of the program
    EXPECT_FALSE(desk);
}

TEST_F(FormTest, AWindowOpenedDuringAnEarlierWaitAlsoLastsThroughItsOwn) {
    QPointer<Question> question;
    QTimer::singleShot(0ms, [&] { question = &Form::of<Question>(); });
    waits::until([&] { return !question.isNull(); });
    QCoreApplication::processEvents();

    QTimer::singleShot(0ms, [&] { closeFromOutside(*question); });
    waits::until([] { return !Form::loaded<Question>(); });
    waits::until([&] { return !question; }, 100ms);
    EXPECT_TRUE(question);
}

TEST_F(FormTest, AWindowClosedWhileItsWorkLetsEventsRunLastsUntilThatIsDone) {
    const auto inBackground = [] { waits::inBackground([] { std::this_thread::sleep_for(30ms); }); };
    for (const std::function<void()>& letEventsRun :
         {std::function(waits::yield), std::function(inBackground)}) {
        std::optional<bool> lasted;
        QTimer::singleShot(0ms, [&] {
            const QPointer<Question> question = &Form::of<Question>();
            QTimer::singleShot(0ms, [&] { closeFromOutside(*question); });
            while (Form::loaded<Question>()) letEventsRun();
            letEventsRun();
            lasted = !question.isNull();
        });
        waits::until([&] { return lasted.has_value(); });
        EXPECT_EQ(lasted, true);
    }
}

TEST_F(FormTest, ADoubleClickRunsACommandOnceThatWaitsOrClosesItsWindow) {
    for (const bool closes : {false, true}) {
        Question& question = Form::of<Question>();
        auto* button = new QPushButton;
        question.setCentralWidget(button);
        question.show();
        const auto secondClick = [&] {
            QTest::mouseDClick(button, Qt::LeftButton);
            QTest::mouseRelease(button, Qt::LeftButton);
        };
        int runs = 0;
        QObject::connect(button, &QPushButton::clicked, [&] {
            if (++runs > 1) return;
            if (closes) return void(question.unload());
            QTimer::singleShot(0ms, secondClick);
            waits::yield();
        });
        QTest::mouseClick(button, Qt::LeftButton);
        EXPECT_EQ(runs, 1);
        secondClick();
        EXPECT_EQ(runs, closes ? 1 : 2);
    }
}

TEST_F(FormTest, AWindowKeepsTheSizeThatPeopleGaveIt) {
    for (const QSize& expected : {QSize(400, 300), QSize(500, 350)}) {
        Question& question = Form::of<Question>();
        question.resize(400, 300);
        question.keepSize();
        question.show();
        EXPECT_EQ(question.size(), expected);
        question.resize(500, 350);
        question.unload();
    }
}

TEST_F(FormTest, TheMouseIsInOnePlaceThoughTheToolkitForgetsToSayThatItHasLeft) {
    Desk& desk = Form::of<Desk>();
    auto* tools = desk.addToolBar("Tools");
    QWidget* const button = tools->widgetForAction(tools->addAction("Send"));
    for (QWidget* widget : {static_cast<QWidget*>(tools), button, static_cast<QWidget*>(desk.field)}) {
        QEnterEvent comesIn({}, {}, {});
        QApplication::sendEvent(widget, &comesIn);
        EXPECT_EQ(tools->underMouse(), widget != desk.field);
        EXPECT_EQ(button->underMouse(), widget == button);
        EXPECT_EQ(desk.field->underMouse(), widget == desk.field);
    }
}

TEST_F(FormTest, TypingReplacesTheTextOfAFieldThatIsClickedInto) {
    Desk& desk = Form::of<Desk>();
    QLineEdit other(&desk);
    other.show();
    other.setFocus();
    desk.field->setText("N/A");
    const auto click = [&](int way) {
        const QPoint first = desk.field->mapTo(&desk, QPoint(6, desk.field->height() / 2));
        const QPoint last = first + QPoint(way, 0);
        QTest::mousePress(desk.windowHandle(), Qt::LeftButton, {}, first);
        QTest::mouseMove(desk.windowHandle(), last);
        QTest::mouseRelease(desk.windowHandle(), Qt::LeftButton, {}, last);
        QTest::qWait(QApplication::doubleClickInterval() + 10);
    };
    click(0);
    EXPECT_EQ(desk.field->selectedText(), "N/A");
    click(0);
    EXPECT_EQ(desk.field->selectedText(), "") << "a second click goes on with the text";
    other.setFocus();
    click(4);
    EXPECT_EQ(desk.field->selectedText(), "N/A") << "a hand is never quite still";
    other.setFocus();
    click(12);
    EXPECT_NE(desk.field->selectedText(), "N/A") << "a part was marked on purpose";
}

TEST_F(FormTest, AToolTipShowsItsTextAsItStands) {
    auto& desk = Form::of<Desk>();
    desk.show();
    const QString title =
        "Plan <b>A</b> & B\n<img src=\"/dev/zero\">" + QString("\n").repeated(500) + QString(2000, 'x');
    for (int time = 0; time < 2; ++time) {
        QToolTip::showText({10, 10}, title + QString::number(time), &desk);
        const auto shown = QApplication::topLevelWidgets();
        const auto tip = std::ranges::find_if(shown, [](QWidget* one) { return one->inherits("QTipLabel"); });
        ASSERT_NE(tip, shown.end());
        EXPECT_EQ(static_cast<QLabel*>(*tip)->textFormat(), Qt::PlainText);
        EXPECT_TRUE(desk.screen()->geometry().contains(QRect({}, (*tip)->size())))
            << "it would take gigabytes";
    }
}

TEST_F(FormTest, AModalWindowIsWaitedForUntilItIsHidden) {
    Desk& desk = Form::of<Desk>();
    Question& question = Form::of<Question>();
    question.setWindowTitle("kept");
    QTimer::singleShot(10ms, [&] {
        EXPECT_EQ(QApplication::activeModalWidget(), &question);
        question.hide();
    });
    EXPECT_EQ(question.showModal(&desk), waits::End::Done);
    EXPECT_EQ(Form::of<Question>().windowTitle(), "kept");
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
}

TEST_F(FormTest, TheEndOfTheSessionAsksEveryWindow) {
    Desk& desk = Form::of<Desk>();
    Form::of<Question>();
    desk.mayClose = false;
    QEvent first(QEvent::Quit), second(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &first);
    EXPECT_FALSE(first.isAccepted());
    EXPECT_EQ(Form::all(), QList<Form*>{&desk});
    desk.mayClose = true;
    QCoreApplication::sendEvent(qApp, &second);
    EXPECT_TRUE(Form::all().isEmpty());
    EXPECT_EQ(desk.asked, (QList{CloseReason::SessionEnd, CloseReason::SessionEnd}));
    // The program was told to end: only a new run of it can wait again.
    QTimer::singleShot(0, [] { QCoreApplication::exit(); });
    QApplication::exec();
}

TEST_F(FormTest, EveryWaitEndsWhenTheProgramIsEnded) {
    Desk& desk = Form::of<Desk>();
    waits::End end = waits::End::Done;
    QTimer::singleShot(0, [&] {
        QTimer::singleShot(10ms, [] { QCoreApplication::exit(7); });
        end = Form::of<Question>().showAndWait(&desk);
        EXPECT_FALSE(desk.isBlocked());
    });
    EXPECT_EQ(QApplication::exec(), 7);
    EXPECT_EQ(end, waits::End::Quit);
}

TEST_F(FormTest, ComingBackFromABoxIsNoActivation) {
    Desk& desk = Form::of<Desk>();
    EXPECT_EQ(desk.activations, 1);
    QWidget box;
    box.show();
    box.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
    box.close();
    desk.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&desk));
    EXPECT_EQ(desk.activations, 1);

    Form::of<Question>().showOwned(&desk);
    ASSERT_TRUE(QTest::qWaitFor([] { return Form::of<Question>().isActiveWindow(); }));
    Form::of<Question>().unload();
    ASSERT_TRUE(QTest::qWaitFor([&] { return desk.isActiveWindow(); }));
    EXPECT_EQ(desk.activations, 2);
}
