// Keys as a display hands them over: each goes to the window that had the keys when it was pressed.

#include <gtest/gtest.h>

#include <QApplication>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <QVBoxLayout>

#include "platform/windows/form.h"

namespace {

class Entries : public Form {
public:
    explicit Entries(const QString& name)
        : Form(name),
          title(new QLineEdit),
          place(new QLineEdit),
          notes(new QPlainTextEdit),
          save(new QPushButton("Save")) {
        auto* const area = new QWidget;
        auto* const column = new QVBoxLayout(area);
        for (QWidget* control : {(QWidget*)title, (QWidget*)place, (QWidget*)notes, (QWidget*)save})
            column->addWidget(control);
        setCentralWidget(area);
        setDefaultButton(save);
        setCancelButton(save);
        connect(save, &QPushButton::clicked, this, [this] { ++pressed; });
    }
    [[nodiscard]] QStringList shown() const {
        return {title->text(), place->text(), QString::number(pressed)};
    }

    QLineEdit *title, *place;
    QPlainTextEdit* notes;
    QPushButton* save;
    int pressed = 0;
};

class Opened : public Entries {
public:
    Opened() : Entries("Opened") {}
};

class Desk : public Entries {
public:
    Desk() : Entries("Desk") {
        menus().add({"mnuDesk", "&Desk", "", {{"mnuOpen", "Open", "F5"}}});
        connect(&menus(), &Menus::clicked, this, [this] { Form::of<Opened>().showOwned(this); });
    }
};

class TypedAheadTest : public testing::Test {
protected:
    TypedAheadTest() : desk(Form::of<Desk>()) {
        desk.showOwned(nullptr);
        EXPECT_TRUE(QTest::qWaitForWindowActive(&desk));
        desk.title->setFocus();
    }
    ~TypedAheadTest() override { Form::unloadAll({"Opened", "Desk"}); }

    void type(const QString& text) {
        for (const QChar letter : text) {
            if (letter == u'é') {
                QInputMethodEvent composed;
                composed.setCommitString(letter);
                QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composed);
                continue;
            }
            QTest::sendKeyEvent(QTest::Click, desk.windowHandle(),
                                letter == '\t'   ? Qt::Key_Tab
                                : letter == '\r' ? Qt::Key_Return
                                : letter == '\b' ? Qt::Key_Backspace
                                                 : Qt::Key(letter.toUpper().unicode()),
                                letter, Qt::NoModifier);
        }
    }
    void open() { QTest::keyClick(desk.windowHandle(), Qt::Key_F5); }
    static bool hasKeys(Form& window) {
        const bool isActive = QTest::qWaitForWindowActive(&window);
        QCoreApplication::processEvents();
        return isActive;
    }

    Desk& desk;
};

}  // namespace

TEST_F(TypedAheadTest, TextGoesIntoTheWindowThatWasOpenedForItAndPressesNothingThere) {
    const struct {
        QString typed;
        QStringList shown;
    } cases[] = {{"Pump", {"Pump", "", "0"}},
                 {"Punp\b\b\bump 1\tHall", {"Pump 1", "Hall", "0"}},
                 {"Pump\tHall\t Roof", {"Pump", "Hall", "0"}},
                 {"Café\tHall", {"Café", "Hall", "0"}},
                 {"Pump\rHall", {"Pump", "", "0"}},
                 {"\rHall", {"", "", "0"}}};
    for (const auto& [typed, shown] : cases)
        for (const qsizetype early : {typed.size(), qsizetype(0), qsizetype(2)}) {
            SCOPED_TRACE(typed.toStdString() + ", of which before it has the keys: " + std::to_string(early));
            open();
            Opened& opened = Form::of<Opened>();
            const Form::Blocked blocked(&desk);
            type(typed.left(early));
            ASSERT_TRUE(hasKeys(opened));
            type(typed.mid(early));
            EXPECT_EQ(opened.shown(), shown);
            EXPECT_EQ(desk.shown(), (QStringList{"", "", "0"}));
            opened.unload();
            ASSERT_TRUE(hasKeys(desk));
            desk.title->setFocus();
        }
}

TEST_F(TypedAheadTest, TextStaysInTheFieldThatItWasBegunIn) {
    type("Pu");
    Form::of<Opened>().showOwned(&desk);  // by itself
    type("mp");
    EXPECT_EQ(desk.shown(), (QStringList{"Pump", "", "0"}));
    ASSERT_TRUE(hasKeys(Form::of<Opened>()));
    Form::of<Opened>().unload();
    ASSERT_TRUE(hasKeys(desk));

    for (QWidget* const field : {(QWidget*)desk.place, desk.notes->viewport()}) {
        open();
        QTest::mouseClick(desk.windowHandle(), Qt::LeftButton, {},
                          field->mapTo(&desk, field->rect().center()));
        type("Hall");
        ASSERT_TRUE(hasKeys(Form::of<Opened>()));
        EXPECT_EQ(Form::of<Opened>().shown(), (QStringList{"", "", "0"}));
        Form::of<Opened>().unload();
        ASSERT_TRUE(hasKeys(desk));
    }
    EXPECT_EQ(desk.shown(), (QStringList{"Pump", "Hall", "0"}));
    EXPECT_EQ(desk.notes->toPlainText(), "Hall");
}
