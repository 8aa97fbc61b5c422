#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QAccessible>
#include <QCheckBox>
#include <QClipboard>
#include <QCompleter>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>
#include <QWheelEvent>
#include <ctime>

#include "platform/report/pages.h"
#include "platform/values/failure.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/form_input.h"
#include "platform/windows/menus.h"
#include "platform/windows/panes.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "platform/windows/tree.h"
#include "platform/windows/twips.h"

using namespace std::chrono_literals;

namespace {

QString nameOf(QWidget* control) {
    return QAccessible::queryAccessibleInterface(control)->text(QAccessible::Name);
}

}  // namespace

class MenusTest : public testing::Test {
protected:
    MenusTest() {
        menus.add({"editpull",
                   "D&ocument",
                   "",
                   {{"mnuDocView", "View", "F4"}, MenuItem::line, {"mnuDocAddition", "Additions", "", {}}}});
        menus.add({"mnuAdd", "Add", "", {{"MnuAddSel0", "Add Single"}}, false});
        QObject::connect(&menus, &Menus::clicked, [this](const QString& key) { clicked.append(key); });
    }
    QMenuBar bar;
    Menus menus{&bar};
    QStringList clicked;
};

TEST_F(MenusTest, TickedEnabledAndVisibleAreThreeStates) {
    Entry& view = menus["mnudocview"];
    view.setTicked(true);
    view.setVisible(false);
    EXPECT_TRUE(view.enabled());
    EXPECT_TRUE(view.ticked());
    view.setEnabled(false);
    view.setVisible(true);
    EXPECT_FALSE(view.action()->isEnabled());
    EXPECT_TRUE(clicked.isEmpty());

    // A click does not turn the tick over; what it runs may.
    view.click();
    EXPECT_TRUE(clicked.isEmpty());
    view.setEnabled(true);
    view.click();
    EXPECT_EQ(clicked, QStringList("mnuDocView"));
    EXPECT_TRUE(view.ticked());
    EXPECT_TRUE(view.action()->isChecked());
}

TEST_F(MenusTest, EntriesComeAndGoWhileTheWindowIsOpen) {
    for (const QString caption : {"Cost sheet", "Cover letter"})
        QObject::connect(&menus.add("mnuDocAddition", {"addit(" + caption + ")", caption}), &Entry::clicked,
                         [this] { menus.clear("mnuDocAddition"); });
    EXPECT_THROW(menus.add("editpull", {"mnuDocView", "Again"}), Failure);
    menus["addit(Cover letter)"].click();
    EXPECT_TRUE(menus["mnuDocAddition"].action()->menu()->isEmpty());
    EXPECT_THROW((void)menus["addit(Cost sheet)"], Failure);
}

TEST_F(MenusTest, IsAsWideAsItsHeading) {
    const QString heading = "A heading that is much wider than the entry below it";
    menus.add({"mnuNarrow", "Narrow", "", {MenuItem::heading(heading), {"mnuOne", "One"}}});
    const QMenu& menu = *menus["mnuNarrow"].action()->menu();
    EXPECT_GT(menu.actionGeometry(menu.actions().first()).width(),
              menu.fontMetrics().horizontalAdvance(heading));
}

TEST_F(MenusTest, AHiddenMenuPopsUpAndHasRunWhenItIsGone) {
    QTimer::singleShot(20ms, [] {
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Down);
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    });
    menus.popUp("mnuAdd", QPoint(10, 10));
    EXPECT_EQ(clicked, QStringList("MnuAddSel0"));
}

TEST(ToolBarTest, ButtonsHaveTheirStatesAndDropDownEntries) {
    ToolBar bar("TlbrTrans");
    QStringList clicked;
    QObject::connect(&bar, &ToolBar::clicked, [&](const QString& key) { clicked.append(key); });
    QObject::connect(&bar, &ToolBar::entryClicked,
                     [&](const QString& button, const QString& key) { clicked.append(button + "/" + key); });
    bar.addAll(
        {{"NEW", "New"}, {"DEFAULTPROFILE", "No Profile", ToolItem::Kind::TwoState}, {"ADDOTHER", "Add"}});
    auto* panel = new QLineEdit;
    bar.addPanel("HOLDER", panel);
    bar.show();

    bar["DEFAULTPROFILE"].setTicked(true);
    EXPECT_TRUE(clicked.isEmpty());
    auto* button = bar.findChild<QToolButton*>("DEFAULTPROFILE");
    EXPECT_TRUE(button->isChecked());
    button->click();
    EXPECT_FALSE(bar["DEFAULTPROFILE"].ticked());
    EXPECT_EQ(nameOf(button), "No Profile");

    bar.addEntry("ADDOTHER", "ADDREF", "References");
    bar.addEntry("ADDOTHER", "ADDPARTS", "Add Parts").click();
    EXPECT_EQ(bar["ADDOTHER"].action()->menu()->actions().size(), 2);
    EXPECT_EQ(clicked, (QStringList{"DEFAULTPROFILE", "ADDOTHER/ADDPARTS"}));

    bar["HOLDER"].setVisible(false);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !panel->isVisible(); }));
}

TEST(ToolBarTest, IsOneStopOnTheWayOfTheTabKey) {
    struct Tools : Form {
        Tools() : Form("Tools") {}
    };
    Form& window = Form::of<Tools>();
    window.setCentralWidget(new QWidget);
    auto* layout = new QVBoxLayout(window.centralWidget());
    auto* before = new QLineEdit;
    auto* bar = new ToolBar("Toolbar1");
    auto* after = new QLineEdit;
    // The order is that in the window, not that in which they were put there.
    for (QWidget* one : QWidgetList{bar, after, before}) layout->insertWidget(one == after ? 1 : 0, one);
    layout->addWidget(new QLineEdit);
    bar->addAll({{"SAVE", "Save"}, {"PRINT", "Print"}, {"EXIT", "Leave"}});
    (*bar)["PRINT"].setEnabled(false);
    QString clicked;
    QObject::connect(bar, &ToolBar::clicked, [&](const QString& key) { clicked = key; });
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));

    before->setFocus();
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(window.focusWidget(), key);
        return window.focusWidget()->objectName();
    };
    EXPECT_EQ(press(Qt::Key_Tab), "SAVE");
    EXPECT_EQ(press(Qt::Key_Right), "EXIT");
    press(Qt::Key_Return);
    EXPECT_EQ(clicked, "EXIT");
    press(Qt::Key_Tab);
    EXPECT_EQ(window.focusWidget(), after);
    press(Qt::Key_Backtab);
    press(Qt::Key_Backtab);
    EXPECT_EQ(window.focusWidget(), before);
    window.unload();
}

TEST(ToolBarTest, ACommandFindsWhatIsStillBeingTyped) {
    QWidget window;
    auto* rows = new QVBoxLayout(&window);
    auto* tools = new ToolBar("tools");
    auto* code = new QLineEdit;
    auto* group = new ChoiceBox("group", ChoiceBox::Typing::Allowed);
    group->setItems({"PUMPS", "VALVES"});
    for (QWidget* one : std::initializer_list<QWidget*>{tools, code, group}) rows->addWidget(one);
    tools->add({"SAVE", "Save"});
    QStringList entered, saved;
    QObject::connect(code, &QLineEdit::editingFinished, [&] { entered = {code->text()}; });
    QObject::connect(tools, &ToolBar::clicked, [&] { saved += entered; });
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    auto* button = tools->findChild<QToolButton*>("SAVE");
    code->setFocus();
    QTest::keyClicks(code, "VIS");
    QTest::mouseClick(button, Qt::LeftButton);
    EXPECT_EQ(saved, QStringList("VIS"));
    EXPECT_TRUE(code->hasFocus());

    // The first click counts, also while proposals are shown.
    group->setFocus();
    QTest::keyClicks(group, "PU");
    QWidget* proposals = group->completer()->popup();
    ASSERT_TRUE(QTest::qWaitFor([&] { return proposals->isVisible(); }));
    QTest::mousePress(proposals, Qt::LeftButton, {},
                      proposals->mapFromGlobal(button->mapToGlobal(button->rect().center())));
    QCoreApplication::processEvents();
    QTest::mouseRelease(button, Qt::LeftButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return saved.size() == 2; }));
    EXPECT_FALSE(proposals->isVisible());
}

TEST(StatusBarTest, OnlyPanelsThatDoSomethingAreClicked) {
    StatusBar bar("StatusBar1");
    bar.add("MESSAGE", "", true).setText("Ready");
    bar.add("DOCUMENTS", "Items on desktop").setClickable(true);
    bar.resize(500, 30);
    bar.show();
    QStringList clicked;
    QObject::connect(&bar, &StatusBar::clicked, [&](const QString& key) { clicked.append(key); });
    for (const QString key : {"MESSAGE", "DOCUMENTS"}) QTest::mouseClick(&bar[key], Qt::LeftButton);
    EXPECT_EQ(clicked, QStringList("DOCUMENTS"));
    EXPECT_EQ(nameOf(&bar["MESSAGE"]), "Ready");
    EXPECT_EQ(nameOf(&bar["DOCUMENTS"]), "Items on desktop");
    EXPECT_THROW((void)bar["MAIL"], Failure);
    bar["MESSAGE"].setText("P&ID-101 is open");
    EXPECT_TRUE(bar["MESSAGE"].shortcut().isEmpty()) << "Alt+I opens a menu";
}

TEST(TabStripTest, ASwitchCanBeRefusedAndAWithdrawnTabIsNeverChosen) {
    TabStrip tabs("tabQuery");
    auto* shared = new QWidget;
    for (const QString caption : {"Search", "View", "Query", "Tree"}) tabs.addTab(caption, shared);
    QStringList told;
    QObject::connect(&tabs, &TabStrip::switching, [](int, int to, bool& refuse) { refuse = to == 1; });
    QObject::connect(&tabs, &TabStrip::switched,
                     [&](int from, int to) { told.append(QString("%1>%2").arg(from).arg(to)); });

    tabs.bar()->setCurrentIndex(1);  // as a click does
    EXPECT_EQ(tabs.current(), 0);
    EXPECT_EQ(tabs.bar()->currentIndex(), 0);
    tabs.bar()->setCurrentIndex(2);
    EXPECT_EQ(told, QStringList("0>2"));

    // A tab that is offered again has its place again, whatever is said of the others.
    tabs.show();
    for (const bool offered : {false, true}) {
        tabs.setOffered(0, offered);
        tabs.setOffered(1, true);
        EXPECT_NE(tabs.bar()->tabRect(0).isEmpty(), offered);
    }

    // The current tab stays when it is withdrawn, until another one is chosen.
    tabs.setOffered(2, false);
    EXPECT_EQ(tabs.current(), 2);
    QTest::keyClick(&tabs, Qt::Key_PageDown, Qt::ControlModifier);
    EXPECT_EQ(tabs.current(), 3);
    EXPECT_FALSE(tabs.bar()->isTabVisible(2));
    tabs.showTab(0);
    EXPECT_EQ(told, (QStringList{"0>2", "2>3"}));
    tabs.setOffered(1, false);
    QTest::keyClick(tabs.bar(), Qt::Key_Right);
    EXPECT_EQ(tabs.current(), 3);
}

TEST(PanesTest, SharesAreSetAndMeasuredAndOutliveAResize) {
    Panes panes("PanelRight", Qt::Vertical);
    for (int i = 0; i < 3; ++i) panes.add(new QWidget);
    panes.resize(300, 1000);
    panes.show();
    panes.setShare(1, 0.4);
    EXPECT_NEAR(panes.share(1), 0.4, 0.01);
    panes.setTwips(0, 3000);
    EXPECT_EQ(panes.twips(0), 3000);
    EXPECT_NEAR(panes.share(1), 0.4, 0.01);

    panes.resize(300, 1500);
    EXPECT_EQ(panes.twips(0), 3000);
    panes.widget(2)->hide();
    EXPECT_EQ(panes.share(2), 0);
}

TEST(TreeTest, NodesAreKnownByKey) {
    Tree tree("TreeView1");
    tree.add("", {"k1", "Harbour", "FOLD", "OPENFOLD", "tail"});
    tree.add("k1", {"k1k1", "Piles"});
    tree.add("k1k1", {"k1k1k1", "Caps"});
    EXPECT_THROW(tree.add("", {"k1", "Again"}), Failure);
    EXPECT_THROW(tree.add("k9", {"k9k1", "Lost"}), Failure);
    EXPECT_EQ(tree.path("k1k1k1").join("*"), "Harbour*Piles*Caps");
    EXPECT_EQ(tree.tag("k1"), "tail");

    QStringList clicked;
    QObject::connect(&tree, &Tree::nodeClicked, [&](const QString& key) { clicked.append(key); });
    tree.setCurrent("k1k1");
    QTest::keyClick(&tree, Qt::Key_Return);
    EXPECT_EQ(clicked, QStringList("k1k1"));

    tree.remove("k1k1");
    tree.remove("k1k1");
    EXPECT_FALSE(tree.has("k1k1k1"));
    tree.add("", {"k1k1k1", "Free again"});
    EXPECT_EQ(tree.childrenOf(""), (QStringList{"k1", "k1k1k1"}));

    // A hand is never quite still, and may press near the next node.
    FormInput::watch();
    tree.show();
    const QPoint edge = tree.visualItemRect(tree.topLevelItem(0)).bottomLeft() + QPoint(40, 0);
    QTest::mousePress(tree.viewport(), Qt::LeftButton, {}, edge);
    QTest::mouseMove(tree.viewport(), edge + QPoint(0, 3));
    QTest::mouseRelease(tree.viewport(), Qt::LeftButton, {}, edge + QPoint(0, 3));
    EXPECT_EQ(clicked, QStringList({"k1k1", "k1"}));
    EXPECT_EQ(tree.current(), "k1");
}

TEST(ChoiceBoxTest, KeepsTypedTextsAndOrder) {
    ChoiceBox box("username", ChoiceBox::Typing::Allowed, true);
    int chosen = 0;
    QObject::connect(&box, &ChoiceBox::chosen, [&] { ++chosen; });
    box.setText("someone else");
    box.setItems({"smith", "Adams", "MANAGER"});
    box.add("brown");
    EXPECT_EQ(box.items(), (QStringList{"Adams", "brown", "MANAGER", "smith"}));
    EXPECT_EQ(box.text(), "someone else");
    QTest::keyClick(&box, Qt::Key_Return);
    EXPECT_EQ(box.count(), 4);

    ChoiceBox list("lstIssue", ChoiceBox::Typing::ListOnly);
    list.setItems({"REGISTERED", "ISSUED"});
    list.setText("issued");
    EXPECT_EQ(list.text(), "ISSUED");
    list.setText("UNKNOWN");
    EXPECT_EQ(list.text(), "");
    EXPECT_EQ(chosen, 0);

    const int usual = QApplication::keyboardInputInterval();
    QApplication::setKeyboardInputInterval(200);
    QObject::connect(&list, &ChoiceBox::chosen, [&] { ++chosen, QTest::qSleep(210); });
    list.setItems({"A0", "A1", "A2"});
    list.setCurrentIndex(-1);
    QTest::keyClick(&list, 'a');
    EXPECT_EQ(list.text(), "A0") << "nothing was chosen before";
    QTest::qSleep(210);
    chosen = 0;
    list.setItems({"Applications", "Hall", "Harbour Quay", "Harbour Wall"});
    QTest::keyClicks(&list, "harbour w");
    EXPECT_EQ(list.text(), "Harbour Wall") << "a word goes on while its beginning is being taken";
    EXPECT_EQ(chosen, 3);
    QApplication::setKeyboardInputInterval(usual);
}

/// Where they are typed before their letter. Elsewhere they get lost.
bool takesAccents(QWidget& widget) {
    QInputMethodQueryEvent question(Qt::ImEnabled);
    QCoreApplication::sendEvent(&widget, &question);
    return question.value(Qt::ImEnabled).toBool();
}

TEST(ChoiceBoxTest, OnlyWhoGoesToAnEntryOfTheOpenListTakesIt) {
    ChoiceBox box("folder");
    box.setItems({"HQ-1", "HQ-2"});
    box.show();
    box.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
    QGuiApplication::clipboard()->setText("HQ-3");
    const struct {
        QList<QKeyCombination> keys;
        const char* text;
    } cases[] = {{{Qt::Key_Tab}, "HQ-0"},
                 {{Qt::Key_Return}, "HQ-0"},
                 {{Qt::Key_Down, Qt::Key_Tab}, "HQ-1"},
                 {{Qt::Key_Down, Qt::Key_Down, Qt::Key_Return}, "HQ-2"},
                 {{Qt::CTRL | Qt::Key_V, Qt::Key_Tab}, "HQ-3"}};
    for (const auto& one : cases) {
        for (const char* before : {"", "HQ-2"}) {
            box.setText(before);
            box.setEditText("HQ-0");  // which the list doesn't hold
            box.showPopup();
            EXPECT_TRUE(takesAccents(*box.view()));
            for (const QKeyCombination key : one.keys) {
                QWidget* open = box.view()->isVisible() ? box.view() : static_cast<QWidget*>(&box);
                QKeyEvent press(QEvent::KeyPress, key.key(), key.keyboardModifiers());
                QCoreApplication::sendEvent(open, &press);
            }
            EXPECT_EQ(box.text(), one.text);
        }
    }
    const QPointF place(5, 5);
    QWheelEvent turn(place, box.mapToGlobal(place), {}, {0, 120}, Qt::NoButton, Qt::NoModifier,
                     Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&box, &turn);
    EXPECT_EQ(box.text(), "HQ-3");
}

TEST(ChoiceBoxTest, ProposalsThatComeLateKeepNobodyInTheField) {
    QWidget window;
    auto* rows = new QVBoxLayout(&window);
    auto* user = new ChoiceBox("username");
    user->setItems({"ANN", "AÑA"});
    auto* password = new QLineEdit;
    rows->addWidget(user);
    rows->addWidget(password);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    user->setFocus();
    QTest::keyClicks(user, "A");
    QWidget* proposals = user->completer()->popup();
    ASSERT_TRUE(QTest::qWaitFor([&] { return proposals->isVisible(); }));
    EXPECT_TRUE(takesAccents(*proposals));
    QInputMethodEvent accented;
    accented.setCommitString("ñ");
    QCoreApplication::sendEvent(proposals, &accented);
    EXPECT_EQ(user->text(), "Añ");
    QTest::keyClick(proposals, Qt::Key_Tab);
    EXPECT_TRUE(password->hasFocus());
    QApplication::setActiveWindow(proposals);  // as the display says now
    QApplication::setActiveWindow(&window);
    EXPECT_TRUE(password->hasFocus());
}

TEST(ListBoxTest, AClickThatEndsAnEditChoosesNothingThatHasJustCome) {
    QWidget window;
    QVBoxLayout layout(&window);
    QLineEdit number;
    ListBox actions("lstAction");
    layout.addWidget(&number);
    layout.addWidget(&actions);
    actions.setItems({"Next revision", "Cancel"});
    QObject::connect(&number, &QLineEdit::editingFinished, [&] { actions.setItems({"Replace", "Cancel"}); });
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    number.setFocus();
    QTest::keyClicks(&number, "BR-200");
    const QPoint first = actions.visualItemRect(actions.item(0)).center();
    for (const QStringList& chosen : {QStringList(), QStringList("Replace")}) {
        QTest::mouseClick(actions.viewport(), Qt::LeftButton, {}, first);
        EXPECT_EQ(actions.selected(), chosen);
        QCoreApplication::processEvents();
    }
}

TEST(FieldPanelTest, ATagNamesItsControl) {
    FieldPanel panel(2);
    auto* user = new ChoiceBox("username");
    panel.add(user, "&User Name");
    auto* notes = panel.add<QPlainTextEdit>("Notes", "Notes", true);
    auto* folders = panel.add<QCheckBox>("chkFolders", "Move &Folders");
    EXPECT_EQ(folders->text(), "Move &Folders");
    EXPECT_EQ(nameOf(user), "User Name");
    panel.setTag(user, "Person");
    EXPECT_EQ(nameOf(user), "Person");
    panel.show();
    panel.setFieldVisible(notes, false);
    for (const QLabel* label : panel.findChildren<QLabel*>())
        EXPECT_EQ(label->isVisible(), label->text() == "Person") << qPrintable(label->text());
}

TEST(ProgressPanelTest, AClickAsksToStopAndTheCaptionIsShownAsGiven) {
    ProgressPanel panel("Progressbar");
    int asked = 0;
    QObject::connect(&panel, &ProgressPanel::clicked, [&] { ++asked; });
    panel.setFill(250);
    EXPECT_EQ(panel.fill(), 100);
    panel.setFill(33.4);
    panel.setCaption("%p rows");
    EXPECT_EQ(panel.text().remove(QChar(0x200B)), "%p rows");
    panel.show();
    QTest::mouseClick(&panel, Qt::LeftButton);
    QTest::keyClick(&panel, Qt::Key_Space);
    EXPECT_EQ(asked, 2);
}

TEST(Twips, AWindowComesBackOntoAScreenThatExists) {
    const QRect one(0, 0, 1366, 768), left(-1920, 0, 1920, 1080);
    struct {
        QRect stored;
        QList<QRect> screens;
        QRect shown;
    } const cases[] = {
        {{100, 50, 800, 600}, {one}, {100, 50, 800, 600}},
        {{-1500, 100, 800, 600}, {one, left}, {-1500, 100, 800, 600}},
        {{-1500, 100, 800, 600}, {one}, {0, 100, 800, 600}},
        {{-300, 100, 800, 600}, {one, left}, {-300, 100, 800, 600}},
        {{1200, 700, 800, 600}, {one}, {566, 168, 800, 600}},
        {{0, 0, 3000, 2000}, {one}, {0, 0, 1366, 768}},
    };
    for (const auto& [stored, screens, shown] : cases) EXPECT_EQ(twips::onScreens(stored, screens), shown);
}

TEST(Controls, APicturePastedAsATextIsShownAndPrintedAtOnce) {
    FormInput::watch();
    const QString picture = "data:image/png;base64," + QString("iVBORw0KGgo").repeated(50'000);
    const std::clock_t begun = std::clock();
    QPlainTextEdit field(picture);
    field.show();
    QApplication::processEvents();
    field.clear();
    field.insertPlainText("Now: " + picture);
    QApplication::processEvents();
    report::Document document;
    document.table("<30%|<70%;", {"Revision", "Reason"}, {{"A", picture}});
    EXPECT_GT(report::Pages(document).count(), 50);
    // It took minutes.
    EXPECT_LT((std::clock() - begun) / CLOCKS_PER_SEC, 10);
}
