#include "desktop/windows/search/search_tree.h"

#include <gtest/gtest.h>

#include "desktop/desk_documents.h"
#include "desktop/windows/search/quick_finds.h"
#include "register/state.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class SearchTreeTest : public testing::Test {
protected:
    SearchTreeTest() {
        glb_IntCurrentDesktop = 0;
        glb_RegisterNames = {"GENERAL", "", "SITE"};
        addQuickFinds(context);
    }
    ~SearchTreeTest() override {
        glb_RegisterNames.clear();
        glb_IntCurrentDesktop = 0;
        glb_CurrentDoc = {};
    }

    void execute(const QString& statement) { data.databases.connection("MAIN").execute(statement); }
    static QStringList texts(const Tree& tree, const QString& parent) {
        QStringList all;
        for (const QString& node : tree.childrenOf(parent)) all.append(tree.text(node));
        return all;
    }
    desk::Situation situation() const {
        return {.desk = glb_IntCurrentDesktop, .selected = CurrentDocument::isSelected()};
    }

    TestDataSet data;
    ScriptedPerson person;
    CurrentDocument document;
    desk::Commands commands{document};
    int searches = 0;
    const DeskContext context{
        commands,
        document,
        [this] { return situation(); },
        [this](const QString& name) { commands.run(name, [this] { return situation(); }); },
        [this](const std::function<bool()>& search) { searches += search() ? 1 : 0; },
        [] {},
        {}};
};

}  // namespace

TEST_F(SearchTreeTest, OffersWhatThePersonCanSearchFor) {
    execute(
        "INSERT INTO [SAVEDSEARCHES] VALUES ('MANAGER','Mine',''), ('MANAGER','Mine',''), "
        "('READER','Theirs','')");
    execute("INSERT INTO [SECPROJECT] ([PROJECT],[NAME],[TYPE],[EXIST]) VALUES ('SCHOOL','READER','P',-1)");
    glb_ServerSettings.ProjectSecurity = true;
    const SearchTree tree(context);
    EXPECT_EQ(texts(tree, {}), (QStringList{"Personal", "Search"}));
    EXPECT_EQ(texts(tree, "PERSONAL"), (QStringList{"Mail In", "Last 5", "Last 10", "Last 25",
                                                    "Workflow docs waiting for me", "My workflow docs"}));
    EXPECT_EQ(texts(tree, "SEARCH"), (QStringList{"Project", "Register", "Saved Searches", "Time Searches"}));
    EXPECT_EQ(texts(tree, "D1"), QStringList{"BRIDGE"});
    EXPECT_EQ(texts(tree, "D2"), (QStringList{"GENERAL", "SITE"}));
    EXPECT_EQ(texts(tree, "D5"), (QStringList{"Mine", "Mine"}));
    EXPECT_EQ(texts(tree, "D6"),
              (QStringList{"Today", "Within 2Days", "Within 7Days", "Within 14Days", "Within 31Days"}));
    EXPECT_TRUE(person.messages.isEmpty());

    execute("DROP TABLE [SAVEDSEARCHES]");
    const SearchTree other(context);
    EXPECT_EQ(other.childrenOf("D6").size(), 5);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("TreeInit:"));
}

TEST_F(SearchTreeTest, FillsTheTrayWithOneClick) {
    SearchTree tree(context);
    for (const char* group : {"PERSONAL", "SEARCH", "D1", "D6"}) Q_EMIT tree.nodeClicked(group);
    EXPECT_TRUE(person.messages.isEmpty());

    person.answers = {ask::Answer::Yes};
    Q_EMIT tree.nodeClicked(tree.childrenOf("D1").last());
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{{"SC-100-A", "01", "MAIN"}}));
    EXPECT_EQ(searches, 1);

    glb_IntCurrentDesktop = 4;
    Q_EMIT tree.nodeClicked("PERSONAL\tLAST5");
    EXPECT_EQ(person.messages.constLast().text, "Select a valid desktop first");
    EXPECT_EQ(searches, 1);
}

TEST_F(SearchTreeTest, ShowsThePreviousRevisionsOfTheCurrentDocument) {
    SearchTree tree(context);
    const QString previous = "SELDRAW\tOLDVERS";
    execute("UPDATE [NEWMAIN] SET [REV] = 0 WHERE [DWGNO] = 'BR-300-A'");
    document.select({"BR-300-A", "01", "MAIN"});
    EXPECT_TRUE(tree.has("SELDRAW") && !tree.has(previous));
    document.select({"BR-100-B", "01", "MAIN"});
    EXPECT_EQ(tree.text(previous), "Previous Revisions");
    Q_EMIT tree.nodeClicked(previous);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{{"BR-100-A", "01", "ARCH"}}));
}
