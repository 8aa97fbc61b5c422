#include "startup/work.h"

#include <gtest/gtest.h>

#include "foundation/provided.h"
#include "platform/files/lines.h"
#include "register/state.h"
#include "register/trustees.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

/// Every subsystem above, writing down what it is asked for.
struct FakeSubsystems : LogOnWindow, Desktop, EditSessions, DraftSheets, LifeCycle {
    End ask(const QString&, const QString&) override { return End::Left; }
    void close() override {}

    void show(const QString& reference) override { done += "desktop " + reference; }
    [[nodiscard]] bool isOpen() const override { return false; }

    [[nodiscard]] std::optional<Pending> ReadRecoverInfo() override { return pending; }
    void BackupOrphanFiles() override { done += "backup"; }
    void ResolveLinkRequest() override { done += "link"; }
    bool CreateDraftSheet(DocRecord& document) override {
        done += "draft of " + std::exchange(document.SHEETNO, "90");
        return hasDraft;
    }
    bool OpenDocNow(DocRecord& document) override {
        done += "open " + document.DWGNO + " " + document.SHEETNO;
        return true;
    }

    void ShowCheckInWindow() override { done += "check in " + glb_SessionDoc.DWGNO; }
    void endViewSession(DocRecord& document) override { done += "end view " + document.DWGNO; }
    void RunNewDocumentWindow() override { done += "new"; }

    std::optional<Pending> pending;
    bool hasDraft = true;
    QStringList done;
};

class WorkTest : public testing::Test {
protected:
    WorkTest() { subsystems.pending = {{"BR-100-B", "01", "MAIN"}, "SMITH", "EDIT"}; }
    ~WorkTest() override {
        glb_strSwitch.clear();
        glb_CurrentDoc = glb_SessionDoc = {};
    }

    QStringList work(const QString& word) {
        glb_strSwitch = word;
        subsystems.done.clear();
        doWork(
            {.logOn = subsystems, .desktop = &subsystems, .sessions = &subsystems, .lifeCycle = &subsystems},
            {});
        return subsystems.done;
    }

    TestDataSet data;
    ScriptedPerson person;
    FakeSubsystems subsystems;
    Provided<DraftSheets> drafts{subsystems};
};

}  // namespace

TEST_F(WorkTest, EachSwitchDoesItsOneJob) {
    const struct {
        const char* word;
        QStringList done;
    } cases[] = {{"/OPEN", {"check in BR-100-B", "desktop "}},
                 {"/NEW", {"check in BR-100-B", "new"}},
                 {"/LINK", {"check in BR-100-B", "link"}},
                 {"/MERGE", {"desktop "}},
                 {"/CLIPOPEN", {"desktop "}},
                 {"/CLIPNEW", {"new"}},
                 {"/OPENDRAFT", {"check in BR-100-B", "draft of 01", "open BR-100-B 90"}},
                 {"/OPENPART", {"check in BR-100-B", "open BR-100-B 01"}},
                 {"/open", {}}};
    for (const auto& [word, done] : cases) EXPECT_EQ(work(word), done) << word;
    const QString draftOf = files::readLines(data.set.localPath + "\\FOLIANT.LNK").value(0);
    EXPECT_TRUE(draftOf.endsWith(".PDF")) << draftOf.toStdString();

    subsystems.hasDraft = false;
    EXPECT_EQ(work("/OPENDRAFT"), QStringList({"check in BR-100-B", "draft of 01"}));

    subsystems.pending->mode = "VIEW";
    EXPECT_EQ(work("/OPEN"), QStringList({"end view BR-100-B", "desktop "}));

    subsystems.pending.reset();
    glb_CurrentDoc = {};
    EXPECT_EQ(work("/OPENPART"), QStringList());
    EXPECT_EQ(person.messages.last().text, "Unable to open Part File");
}

TEST_F(WorkTest, RightsOfGroupsCountWithoutADesktop) {
    glb_strUserName = "ENGINEER";
    work("/LINK");
    EXPECT_EQ(glb_UserGroups, QStringList("CHECKERS"));
}

TEST_F(WorkTest, AnInterruptedSessionIsOfferedBeforeTheDesktop) {
    person.answers = {ask::Answer::Yes, ask::Answer::No};
    EXPECT_EQ(work(""), QStringList({"check in BR-100-B", "desktop "}));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].title, "Vellumark - Working Document Security");
    EXPECT_EQ(person.messages[0].text,
              "The last Vellumark Session Ended in an unusual way\r\nIt was being used by: SMITH\r\n"
              "The document being edited was\r\n\r\nDwgno: BR-100-B  sht: 01\r\nTitle: Deck, plan\r\n"
              "Would you like to Recover this session ?");
    glb_ServerSettings.DocumentSecurity = true;
    glb_strUserName = "READER";
    SetDocTrustee("SMITH", "P", "BR-100-B", "01", TrusteeRights::all());
    EXPECT_EQ(work(""), QStringList({"backup", "desktop "}));
    EXPECT_FALSE(person.messages[1].text.contains("Deck")) << "Nobody else may know of it now";

    subsystems.pending->document.DWGNO = "GONE";
    EXPECT_EQ(work(""), QStringList("desktop "));
    EXPECT_EQ(person.messages.size(), 2);
}

TEST_F(WorkTest, WhatIsNotThereYetIsSaid) {
    glb_strSwitch = "/NEW";
    doWork({.logOn = subsystems}, {});
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.endsWith("the window for new documents is not installed."));
}
