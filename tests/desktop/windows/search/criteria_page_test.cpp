#include "desktop/windows/search/criteria_page.h"

#include <gtest/gtest.h>

#include <QCalendarWidget>
#include <QClipboard>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>

#include "config/settings.h"
#include "config/state.h"
#include "desktop/folfound_settings.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/query_panel.h"
#include "register/state.h"
#include "startup/workstation.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/when_open.h"

namespace {

/// The desktop with its criteria, worked as a person does.
class CriteriaPageTest : public testing::Test {
protected:
    CriteriaPageTest() {
        ReadScreenLayout();
        LoadDataFields();
        desktop().open();
        addCriteriaSearch(desktop().context());
        desktop().context().update();
    }
    ~CriteriaPageTest() override {
        desktop().unload();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        glb_FieldDefs.clear();
        glb_UserDeskSettings = {};
        glb_FolfoundSettings = {};
    }

    static Folfound& desktop() { return Form::of<Folfound>(); }
    static Grid& grid() { return *desktop().findChild<Grid*>("QueryGrid"); }
    static Entry& button(const char* key) { return (*desktop().findChild<ToolBar*>("tlbrSearch"))[key]; }
    static int rowOf(const char* label) { return grid().findRow(0, QString(label)); }
    static QString value(const char* label) { return grid().text(rowOf(label), 1); }
    static void click(const char* label) {
        const QRect cell = grid().cellPlace(rowOf(label), 1);
        QTest::mouseClick(grid().viewport(), Qt::LeftButton, {},
                          grid().viewport()->mapFromGlobal(cell.center()));
    }
    template <typename Editor>
    static Editor* editor() {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);  // the one before
        return grid().viewport()->findChild<Editor*>(QString(), Qt::FindDirectChildrenOnly);
    }
    /// Types into the value that is marked, and presses Enter.
    static void enter(const char* label, const char* text) {
        grid().setCurrentCell(rowOf(label), 1);
        QTest::keyClicks(&grid(), QString(text).left(1));
        QTest::keyClicks(editor<QWidget>(), QString(text).mid(1));
        QTest::keyClick(editor<QWidget>(), Qt::Key_Return);
        QCoreApplication::processEvents();
    }
    static QStringList onDesk() {
        QStringList numbers;
        DeskGrid& desk = desktop().desk().grid();
        for (int row = 1; row < desk.rowCount(); ++row) numbers += desk.documentAt(row).DWGNO;
        return numbers;
    }

    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

TEST_F(CriteriaPageTest, AValueIsTypedAndEnterSearches) {
    desktop().desk().trays().setCurrent(3);
    desktop().context().run("mnuSearchNewGeneral");
    EXPECT_EQ(desktop().desk().trays().current(), 0) << "the list of recent documents is no place for finds";
    EXPECT_EQ(desktop().query().tabs().current(), QueryPanel::Query);

    person.answers = {ask::Answer::Yes, ask::Answer::Yes, ask::Answer::Yes, ask::Answer::Yes};
    enter("Title", "deck*");
    EXPECT_EQ(onDesk(), (QStringList{"BR-100-B", "BR-100-B"}));
    EXPECT_EQ(desktop().focusWidget(), &desktop().desk().grid()) << "the arrow keys go on among the finds";
    enter("Document Type", "Section;Minutes");
    EXPECT_EQ(onDesk(), QStringList{"BR-100-B"});
    enter("Title", "Deck,\u00A0sections");  // as it is copied from a web page
    EXPECT_EQ(onDesk(), QStringList{"BR-100-B"});

    // In two registers, beside what is there.
    button("CLEARSEARCH").click();
    button("DBSCAN").click();
    button("SEARCHADD").click();
    EXPECT_EQ(value("Title") + value("Document Type"), "");
    enter("Title", "bridge");
    EXPECT_EQ(onDesk(), (QStringList{"BR-100-B", "OLD-1"}));
    button("CLEARDESK").click();
    EXPECT_EQ(onDesk(), QStringList());

    EXPECT_EQ(person.messages.size(), 4);
    grid().setFocus();
    enter("Date", "soon");
    EXPECT_EQ(desktop().focusWidget(), &grid()) << "there is something to correct";
    EXPECT_TRUE(person.messages.constLast().text.contains("\"soon\""));
    enter("Date", "5/3/04");
    EXPECT_EQ(value("Date"), "05-Mar-2004");
}

TEST_F(CriteriaPageTest, AClickOpensTheListAndAnotherValueIsAskedFor) {
    desktop().context().run("mnuSearchNewGeneral");
    const auto choose = [](const char* label, const QString& entry) {
        click(label);
        auto* list = editor<QLineEdit>()->findChild<QListWidget*>();
        ASSERT_TRUE(list && list->isVisible());
        Q_EMIT list->itemClicked(list->findItems(entry, Qt::MatchExactly).value(0));
    };
    choose("Project", "BRIDGE");
    EXPECT_EQ(value("Project"), "BRIDGE");
    whenOpen("frmQuestion", [](Form& form) {
        QTest::keyClicks(form.findChild<QWidget*>("txtAnswer"), "BRIDGE;O'HARA");
        QTest::keyClick(form.findChild<QWidget*>("txtAnswer"), Qt::Key_Return);
    });
    choose("Project", "[OTHER]");
    EXPECT_EQ(value("Project"), "BRIDGE;O'HARA");
    whenOpen("frmQuestion", [](Form& form) { form.unload(); });
    choose("Project", "[OTHER]");
    EXPECT_EQ(value("Project"), "") << "a cancelled question leaves nothing to search for";

    choose("Project", "SCHOOL");
    choose("Project", "*None*");
    EXPECT_EQ(value("Project"), "");
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(CriteriaPageTest, WhoTypesIntoAnOpenListOrCalendarSearchesForThat) {
    desktop().context().run("mnuSearchNewGeneral");
    for (const char* text : {"SCHOOL", "BR*;O'HARA"}) {  // the second in place of the first
        click("Project");
        QTest::keyClicks(editor<QLineEdit>(), text);
        QTest::keyClick(editor<QLineEdit>(), Qt::Key_Tab);
        EXPECT_EQ(value("Project"), text);
    }

    QGuiApplication::clipboard()->setText("BR-200-A\r\nBR-100-B\r\n");  // cells of a spreadsheet
    grid().setCurrentCell(rowOf("Document No."), 1);
    QTest::keySequence(&grid(), QKeySequence::Paste);
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Tab);
    EXPECT_EQ(value("Document No."), "BR-200-A;BR-100-B");

    click("Date");
    ASSERT_NE(grid().viewport()->findChild<QCalendarWidget*>(), nullptr);
    QTest::keyClicks(editor<QLineEdit>(), "1/3/04..15/3/04");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Tab);
    EXPECT_EQ(value("Date"), "1/3/04..15/3/04");

    click("Date");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Return);
    EXPECT_EQ(value("Date"), "1/3/04..15/3/04") << "the calendar shows today";
}
