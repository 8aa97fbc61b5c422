#include "desktop/windows/search/register_tree_page.h"

#include <gtest/gtest.h>

#include <QTest>

#include "desktop/desk_documents.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/query_panel.h"
#include "register/state.h"
#include "startup/user_profile.h"
#include "support/desktop.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

/// The "Tree" page of the desktop, worked as a person does.
class RegisterTreePageTest : public DesktopTest {
protected:
    RegisterTreePageTest() { LoadUserProfile("MANAGER"); }
    ~RegisterTreePageTest() override {
        if (auto* open = Form::loaded<Folfound>()) open->unload();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        glb_CurrentDoc = {};
    }

    void openPage() {
        Form::of<Folfound>().open();
        Form::of<Folfound>().query().tabs().setCurrent(QueryPanel::RegisterTree);
        QTest::qWait(10);
    }
    static Tree& nodes() { return *Form::of<Folfound>().findChild<Tree*>("TreeView1"); }
    static ChoiceBox& list(const char* name) { return *Form::of<Folfound>().findChild<ChoiceBox*>(name); }
    static QStringList captions(const QString& parent = {}) {
        QStringList texts;
        for (const QString& node : nodes().childrenOf(parent)) texts.append(nodes().text(node));
        return texts;
    }
    static void click(const QString& node, Qt::MouseButton button = Qt::LeftButton) {
        const auto items = nodes().findItems(nodes().text(node), Qt::MatchExactly | Qt::MatchRecursive);
        QTest::mouseClick(nodes().viewport(), button, {}, nodes().visualItemRect(items.first()).center());
    }
    static void run(const char* command) { Form::of<Folfound>().context().run(command); }
    static void choose(ChoiceBox& list, const QString& text) {
        list.setText(text);
        Q_EMIT list.chosen(text);
    }
};

}  // namespace

TEST_F(RegisterTreePageTest, ShowsTheOnlyTreeAtOnceAndReadsALevelWhenItIsOpened) {
    openPage();
    EXPECT_EQ(list("Treelist").text(), "By Project");
    EXPECT_EQ(list("Treelist").toolTip(), "Tree structure >PROJECT>DRGTYPE");
    ASSERT_EQ(captions(), (QStringList{"BRIDGE", "SCHOOL"}));
    EXPECT_TRUE(captions("k1").isEmpty());

    for (int again = 0; again < 2; ++again) {
        nodes().setOpen("k1", true);
        EXPECT_EQ(captions("k1"), (QStringList{"Detail", "Minutes", "Plan", "Section"}));
        nodes().setOpen("k1", false);
    }
    nodes().setOpen("k1", true);
    person.answers = {ask::Answer::Yes};
    click("k1k3");
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{{"BR-100-B", "01", "MAIN"}}));

    // Another register has other values.
    choose(list("TreeDataList"), "ARCH");
    ASSERT_EQ(captions(), QStringList{"BRIDGE"});
    person.answers = {ask::Answer::Yes};
    click("k1");
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{{"BR-100-A", "01", "ARCH"}}));
}

TEST_F(RegisterTreePageTest, FilesDocumentsInTheMarkedFolderAndNowhereElse) {
    for (const auto& [container, name] : {std::pair("NONE", "Steel"), {"NONE", "Walls"}, {"Steel", "Plates"}})
        data.databases.insert("CRVDB", "REGTREE", {"Regtreename", "TYPE", "CONTAINER", "NAME", "DESCRIPTION"},
                              {"Handover", "REG", container, name, name});
    const auto filed = [this](const QString& folder) {
        return data.databases.connection("MAIN")
            .value("SELECT COUNT(*) FROM [TREEGROUP] WHERE [CONTAINER] = ?", {folder})
            .toInt();
    };
    openPage();
    EXPECT_TRUE(captions().isEmpty()) << "there are two to choose from";
    choose(list("Treelist"), "Handover");
    ASSERT_EQ(captions(), (QStringList{"Steel", "Walls"}));

    Form::of<Folfound>().context().document.select({"BR-100-B", "01", "MAIN"});
    nodes().setFocus();
    run("MnuAddSel0");
    EXPECT_EQ(data.databases.connection("MAIN").value("SELECT COUNT(*) FROM [TREEGROUP]").toInt(), 0);

    click("Walls", Qt::RightButton);
    run("MnuAddSel0");
    EXPECT_EQ(filed("Walls"), 1);
    EXPECT_TRUE(person.messages.isEmpty()) << "the right button doesn't search";

    person.answers = {ask::Answer::Yes};
    click("Walls");
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{{"BR-100-B", "01", "MAIN"}}));
    click("Steel", Qt::RightButton);
    run("MnuAddSel1");
    EXPECT_EQ(filed("Steel"), 0) << "nothing is ticked";
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    run("MnuAddSel2");
    EXPECT_EQ(filed("Steel"), 0);
    SaveDeskDocMark({"BR-999-A", "01", "MAIN"}, true);  // deleted since it was put there
    run("MnuAddSel2");
    EXPECT_EQ(filed("Steel"), 1);
    EXPECT_EQ(person.messages.constLast().text,
              "These documents have not been filed:\r\n\r\nBR-999-A Sht. 01 Couldn't be located");
    EXPECT_EQ(person.messages[person.messages.size() - 2].text,
              "Are you sure you wish to add all desktop items to this folder");

    // A folder of a tree that isn't shown any more takes nothing.
    choose(list("Treelist"), "By Project");
    click("k1", Qt::RightButton);
    Form::of<Folfound>().context().document.select({"BR-100-B", "02", "MAIN"});
    run("MnuAddSel0");
    EXPECT_EQ(data.databases.connection("MAIN").value("SELECT COUNT(*) FROM [TREEGROUP]").toInt(), 2);
}
