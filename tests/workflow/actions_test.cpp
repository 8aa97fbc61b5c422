#include "workflow/actions.h"

#include <sys/wait.h>
#include <unistd.h>

#include "desktop/desk_documents.h"
#include "docfiles/document_moves.h"
#include "foundation/provided.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/gates.h"
#include "lifecycle/issue/issue.h"
#include "platform/clock/clock.h"
#include "platform/database/data_file.h"
#include "platform/drawing/apart/pdf_file.h"
#include "register/messages.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/kills.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "workflow/attachments.h"
#include "workflow/follow_up.h"
#include "workflow/lists.h"
#include "workflow/office.h"
#include "workflow/result_tasks.h"
#include "workflow/signed_by.h"
#include "workflow/start.h"
#include "workflow/title_keys.h"
#include "workflow/unsigned.h"

using namespace office;
using namespace workflow;

namespace {

void signAs(const QString& user, const QString& id, int entry, const QString& comment = {}) {
    logOn(user);
    ASSERT_TRUE(SignOff(note(id), entry, comment)) << user.toStdString();
}

QString titleValue(const QStringList& lines, const QString& key) {
    return lines.contains(key) ? lines.value(lines.indexOf(key) + 1) : QString("missing");
}

class NotesOnBoth : public OnBothKinds {
protected:
    NotesOnBoth() { setUpWorkflow(); }
    ScriptedPerson person;
};
ON_FILES_AND_SERVER(NotesOnBoth);

/// READER has started the issue note IN1 for BR-300-A.
class Notes : public testing::Test {
protected:
    Notes() {
        setUpWorkflow();
        logOn("READER");
        EXPECT_EQ(subCreateWorkFlowDoc(document("BR-300-A")).DocId, "IN1");
    }
    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

// Whoever goes on in another time zone, or has his clock put right, signs before he did so first.
TEST_P(NotesOnBoth, FreeTheirDocumentAtASecondRejectionToo) {
    const QDateTime there = QDateTime(QDate(2026, 3, 2), QTime(14, 0)), here = there.addSecs(-3600);
    struct Clock {
        ~Clock() { clocks::hold({}); }
    } clock;
    clocks::hold(there);
    logOn("READER");
    ASSERT_EQ(subCreateWorkFlowDoc(document("BR-300-A")).DocId, "IN1");
    signAs("READER", "IN1", 0);
    clocks::hold(here);
    logOn("ENGINEER");
    ASSERT_TRUE(Reject(note("IN1"), 1, "Wrong scale"));
    logOn("READER");
    ASSERT_TRUE(Resubmit(note("IN1"), "Scale corrected"));
    signAs("READER", "IN2", 0);
    EXPECT_EQ(holderOf(document("BR-300-A")), "IN2");
    logOn("ENGINEER");
    ASSERT_TRUE(Reject(note("IN2"), 1, "Still wrong"));
    EXPECT_EQ(document("BR-300-A").ISSUE, "REJECTED") << "else nobody can correct it";
}

TEST_P(NotesOnBoth, AreRejectedResubmittedAndSignedThrough) {
    logOn("READER");
    const DocRecord drawing = document("BR-300-A");
    EXPECT_FALSE(ReturnActiveWorkFlow(drawing, issueNote).approved());
    EXPECT_EQ(ReturnActiveWorkFlow(drawing, issueNote).note->DocId, "IN1") << "no second one is started";
    ASSERT_TRUE(giveReason(note("IN1"), "First issue"));
    signAs("READER", "IN1", 0);
    EXPECT_EQ(document("BR-300-A").ISSUE, "IN-WORKFLOW");
    EXPECT_FALSE(CheckWorkflowWaiting("READER"));

    logOn("ENGINEER");
    EXPECT_TRUE(CheckWorkflowWaiting("engineer")) << "it waits for her group";
    ASSERT_TRUE(Reject(note("IN1"), 1, "Wrong scale"));
    EXPECT_EQ(document("BR-300-A").ISSUE, "REJECTED");
    EXPECT_FALSE(CheckWorkflowWaiting("ENGINEER"));

    logOn("READER");
    EXPECT_EQ(subLoadWfDocList({}, NoteList::WaitingForMe).notes.size(), 1);
    ASSERT_TRUE(Resubmit(note("IN1"), "Scale corrected"));
    EXPECT_EQ(note("IN1").doc.ComReject, "Wrong scale : Re-Applied for.");
    EXPECT_EQ(note("IN1").entries[1].Signed, "Rejected");
    EXPECT_EQ(note("IN1").entries[1].Comment, "ENGINEER: Wrong scale") << "it was the group's to sign";
    signAs("READER", "IN2", 0);
    signAs("ENGINEER", "IN2", 1);
    EXPECT_FALSE(ReturnActiveWorkFlow(document("BR-300-A"), issueNote).approved());
    signAs("MANAGER", "IN2", 2);
    EXPECT_TRUE(ReturnActiveWorkFlow(document("BR-300-A"), issueNote).approved());
    EXPECT_EQ(note("IN2").doc.LinkDoc, "IN1");
    EXPECT_EQ(titleValue(workflowTitleLines(document("BR-300-A"), true), "WFBY1"), "ENGINEER");
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_P(NotesOnBoth, AreSignedForFreeDocumentsAndIssueWhatTheLastSignerMay) {
    execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Approval'");
    logOn("READER");
    const QString id = subCreateWorkFlowDoc(document("BR-300-A")).DocId;
    execute("UPDATE [WORKFLOWDOCS] SET [Document] = 'BR-300-A,01,MAIN;SC-100-A,01,MAIN'");
    const auto use = [](const QString& mark) {
        execute("UPDATE [NEWMAIN] SET [USE] = ? WHERE [DWGNO] = 'SC-100-A'", {mark});
    };
    use("BY ENGINEER");
    EXPECT_FALSE(SignOff(note(id), 0, {}));
    EXPECT_EQ(person.messages.takeLast().text, "SC-100-A Sht. 01 is in use (BY ENGINEER)");
    EXPECT_EQ(document("BR-300-A").ISSUE, "REGISTERED");
    use("NO");
    signAs("READER", id, 0);
    signAs("ENGINEER", id, 1);

    glb_ServerSettings.ProjectSecurity = true;
    SetProjectTrustee("MANAGER", "P", "BRIDGE", {.Exist = true, .View = true, .Edit = true});
    logOn("MANAGER");
    conclude(SignOff(note(id), 2, {}).value());
    EXPECT_EQ(document("BR-300-A").ISSUE + ' ' + document("SC-100-A").ISSUE, "IN-WORKFLOW ISSUED");
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_TRUE(person.messages[0].text.startsWith("User rights insufficient to issue document"));
    EXPECT_TRUE(person.messages[0].text.endsWith("can issue now:\r\n\r\nBR-300-A Sht. 01"));
    EXPECT_TRUE(person.messages[1].text.endsWith("(1) of ( 2)"));
    person.messages.clear();
}

TEST_P(NotesOnBoth, SayWhatIsNotIssuedYetAndIssueItOnceItsFileIsBack) {
    logOn("READER");
    const QString id = subCreateWorkFlowDoc(document("BR-300-A")).DocId;
    signAs("READER", id, 0);
    signAs("ENGINEER", id, 1);
    const QString file = document("BR-300-A").DWGFILE, away = file + ".away";
    files::move(file, away);
    logOn("MANAGER");
    conclude(SignOff(note(id), 2, {}).value());
    EXPECT_EQ(document("BR-300-A").ISSUE, "IN-WORKFLOW");
    EXPECT_TRUE(person.messages.value(1).text.endsWith("stands against it:\r\n\r\nBR-300-A Sht. 01"));

    files::move(away, file);
    DocRecord drawing = document("BR-300-A");
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(IssueDoc(drawing, IssuedFrom::Desktop));
    person.messages.clear();
}

TEST_P(NotesOnBoth, KeepTheFirstOfTwoDecisionsAndNothingOfOneThatFails) {
    logOn("ENGINEER");
    ASSERT_EQ(raiseChangeRequest(DocKey{"BR-100-B", "01", "MAIN"}, "Wider deck"), "CR1");
    signAs("ENGINEER", "CR1", 0);
    const WorkflowNote shown = note("CR1");

    glb_ServerSettings.ChangeNotePrefix = QString(40, 'X');  // no column holds such a number
    EXPECT_FALSE(SignOff(shown, 1, {}));
    EXPECT_TRUE(person.messages.takeLast().text.startsWith("SignOff:"));
    EXPECT_EQ(note("CR1"), shown);

    glb_ServerSettings.ChangeNotePrefix = "CR";  // so the first number is taken
    ASSERT_TRUE(SignOff(shown, 1, "Agreed"));
    logOn("MANAGER");
    EXPECT_FALSE(Reject(shown, 1, "Too dear", Acting::Override));
    EXPECT_TRUE(person.messages.takeLast().text.contains("changed by somebody else"));

    EXPECT_EQ(note("CR1").doc.Type, "ECR");
    EXPECT_EQ(note("CR1").doc.LinkDoc, "CR2");
    const WorkflowNote change = note("CR2");
    EXPECT_TRUE(change.doc.is(changeNote) && change.doc.Complete && !change.doc.Rejected);
    EXPECT_EQ(change.entries[1].Comment, "Agreed");
    EXPECT_EQ(document("BR-100-B").ISSUE, "ISSUED");

    execute("UPDATE [NEWMAIN] SET [TMPOS] = 'BR-100-B' WHERE [DWGNO] = 'BR-200-B'");
    const WorkflowDocRecord next = note(subCreateWorkFlowDoc(document("BR-200-B")).DocId).doc;
    EXPECT_EQ(next.LinkDoc + ' ' + next.ComApply, "CR2 Wider deck");
}

TEST_P(NotesOnBoth, TakeOneOfTwoSignaturesGivenAtOnceAndTellTheOtherSigner) {
    enum Outcome { Signed, Told, Failed };
    logOn("READER");
    const QString id = raiseChangeRequest(std::nullopt, "Wider deck");
    signAs("READER", id, 0);
    const WorkflowNote shown = note(id);
    CloseAllConnections();
    CloseTesser();
    database::releaseFiles();

    // Each process closes its writing end when it is ready; their reads return once all have.
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const auto signer = [&](const QString& user, Acting acting) {
        if (const pid_t child = fork()) return child;
        OpenDatabases();
        logOn(user);
        close(ready[1]);
        if (char none; read(ready[0], &none, 1) != 0) _exit(Failed);
        if (SignOff(shown, 1, {}, acting)) _exit(Signed);
        _exit(person.messages.last().text.contains("changed by somebody else") ? Told : Failed);
    };
    const pid_t children[] = {signer("ENGINEER", Acting::Own), signer("MANAGER", Acting::Override)};
    for (const int end : ready) close(end);
    QList<int> outcomes;
    for (const pid_t child : children) {
        int status = 0;
        waitpid(child, &status, 0);
        outcomes.append(WIFEXITED(status) ? WEXITSTATUS(status) : int(Failed));
    }
    OpenDatabases();

    EXPECT_TRUE(outcomes.contains(Signed) && outcomes.contains(Told)) << outcomes[0] << outcomes[1];
    EXPECT_EQ(note(id).entries[1].SignBy, outcomes[0] == Signed ? "ENGINEER" : "MANAGER");
    EXPECT_EQ(subSearchWfDocs({.type = changeNote}).size(), 1);
}

TEST_F(Notes, AKilledSignOffIsStoredWholeAndItsDocumentCanStillBeIssued) {
    for (int entry = 0; const char* user : {"READER", "ENGINEER", "MANAGER"}) {
        logOn(user);
        const WorkflowNote before = note("IN1");
        int step = 0;
        while (note("IN1") == before) {
            EXPECT_EQ(document("BR-300-A").ISSUE, entry == 0 ? "REGISTERED" : "IN-WORKFLOW");
            ASSERT_TRUE(killedAt(++step, [&] {
                stepAtCommits();
                const Transition stored = SignOff(before, entry, {}).value();
                announce(stored);
                conclude(stored);
            }));
        }
        EXPECT_GT(step, 1);
        EXPECT_FALSE(note("IN1").entries[entry].isOpen());
        ++entry;
        EXPECT_EQ(note("IN1").doc.Complete, entry == 3);
        EXPECT_EQ(document("BR-300-A").ISSUE, "IN-WORKFLOW");
    }
    DocRecord signedFor = document("BR-300-A");
    EXPECT_TRUE(ReturnActiveWorkFlow(signedFor, issueNote).approved());
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(IssueDoc(signedFor, IssuedFrom::Desktop));
}

TEST_F(Notes, AreSignedOnlyInTheirCurrentStateAndByWhomItIsFor) {
    signAs("READER", "IN1", 0);
    const WorkflowNote before = note("IN1");
    const struct {
        const char* user;
        int entry;
        Acting acting;
    } refused[] = {{"READER", 1, Acting::Own},       {"READER", 0, Acting::Own},
                   {"MANAGER", 1, Acting::Own},      {"MANAGER", 2, Acting::Own},
                   {"MANAGER", 0, Acting::Override}, {"MANAGER", 2, Acting::Override},
                   {"READER", 1, Acting::Override},  {"MANAGER", 7, Acting::Override}};
    for (const auto& [user, entry, acting] : refused) {
        logOn(user);
        EXPECT_FALSE(SignOff(before, entry, {}, acting)) << user << entry;
        EXPECT_FALSE(Reject(before, entry, "No", acting)) << user << entry;
    }
    EXPECT_FALSE(deleteNote(before)) << "it isn't the manager's";
    EXPECT_FALSE(Resubmit(before, {}));
    EXPECT_FALSE(markComplete(before));
    EXPECT_FALSE(subSaveAttachList(before, {}));
    EXPECT_FALSE(changeWaiting(before, "READER"));
    EXPECT_EQ(note("IN1"), before);

    ASSERT_TRUE(giveReason(before, "Late"));
    ASSERT_TRUE(changeWaiting(note("IN1"), "ENGINEER"));
    EXPECT_EQ(note("IN1").doc.WorkflowState, "Checking");
    ASSERT_TRUE(SignOff(note("IN1"), 1, QString(254, 'x'), Acting::Override));
    EXPECT_EQ(note("IN1").entries[1].SignBy, "MANAGER");
    EXPECT_EQ(note("IN1").entries[1].Comment, "Manager Override:" + QString(238, 'x'));
}

TEST_F(Notes, ChangeTheStatusOnlyOfWhatIsNotIssuedAndTellOfEachStep) {
    struct Tasks : ResultTasks {
        void addResult(const DocRecord& document, const QString& subtype) override {
            written.append(document.DWGNO + ' ' + subtype);
        }
        QStringList written;
    } tasks;
    const Provided<ResultTasks> provided(tasks);
    execute("UPDATE [WORKFLOWDOCS] SET [TesserEnabled] = ?, [Document] = ?",
            {true, "BR-300-A,01,MAIN;BR-200-B,01,MAIN;BR-200-A,01,MAIN;BR-100-A,01,ARCH;GONE,01,MAIN"});
    const auto statuses = [] {
        QStringList found;
        for (const DocKey& key : ParseDocList(note("IN1").doc.Document))
            if (const auto attached = readAttached(key)) found.append(attached->ISSUE);
        return found.join(' ');
    };

    announce(SignOff(note("IN1"), 0, {}).value());
    EXPECT_EQ(statuses(), "IN-WORKFLOW IN-WORKFLOW ISSUED_ ARCHIVED");
    EXPECT_TRUE(messagesFor("READER").value(0).Message.startsWith(
        "The workflow document IN1\r\n\r\nhas moved to status Checking\r\n\r\nIt relates to documents "
        ":BR-300-A"));
    logOn("ENGINEER");
    conclude(Reject(note("IN1"), 1, "No").value());
    EXPECT_EQ(statuses(), "REJECTED RELEASED_FOR_CHANGE ISSUED_ ARCHIVED");
    EXPECT_EQ(tasks.written, QStringList{"BR-300-A REJECTED"});

    Transition approved{note("IN1"), {}, {Effect::IssueDocuments, Effect::ReportApproved}};
    conclude(approved);
    EXPECT_EQ(tasks.written.size(), 1) << "nobody has signed the document as it is now";
    EXPECT_TRUE(person.messages.value(person.messages.size() - 1).text.contains("BR-300-A"));
    execute("UPDATE [NEWMAIN] SET [ISSUE] = 'IN-WORKFLOW' WHERE [DWGNO] = ?", {"BR-300-A"});
    conclude(approved);
    EXPECT_EQ(tasks.written.value(1), "BR-300-A APPROVED");
}

TEST_F(Notes, CollectFromTheDeskWhatSuitsTheirType) {
    const QList<DocKey> desk = {
        {"BR-100-B", "01", "MAIN"}, {"BR-200-A", "01", "MAIN"}, {"SC-100-A", "01", "MAIN"}};
    EXPECT_EQ(withDeskDocuments(note("IN1").doc, desk).text(), "BR-300-A,01,MAIN;SC-100-A,01,MAIN");
    EXPECT_EQ(person.messages.last().text, "BR-200-A Sht 01\nCan't be added because it is already Issued");
    EXPECT_EQ(withDeskDocuments({.Type = changeRequest}, desk).text(), "BR-100-B,01,MAIN");
    EXPECT_EQ(person.messages.size(), 4);

    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(withDocuments({}, {desk[0], desk[2]}).text(), "BR-100-B,01,MAIN");
    sendToDesktop(desk[2]);
    EXPECT_TRUE(GetDeskDocs(DeskDocs::All).isEmpty()) << "he may not know of it";
}

TEST_F(Notes, ACollectedDocumentIsLockedOnlyByWhoMayEditIt) {
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("READER", "P", "SC-100-A", "01", {true, true});
    SetDocTrustee("READER", "P", "BR-100-B", "01", {true, true});
    const QList<DocKey> desk = {{"SC-100-A", "01", "MAIN"}};
    const WorkflowDocRecord shown = note("IN1").doc;
    EXPECT_EQ(withDeskDocuments(shown, desk).text(), shown.Document);
    EXPECT_EQ(withDocuments(shown, desk).text(), shown.Document);
    EXPECT_EQ(withDocuments({.Type = changeRequest}, {{"BR-100-B", "01", "MAIN"}}).text(),
              "BR-100-B,01,MAIN");
    const WorkflowDocRecord own{.Document = "SC-100-A,01,MAIN", .SubMit = "READER"},
        others{.Document = own.Document, .SubMit = "MANAGER"};
    EXPECT_EQ(withoutDocument(own, desk[0]).text(), "");
    EXPECT_EQ(withoutDocument(others, desk[0]).text(), others.Document);
    SetDocTrustee("READER", "P", "SC-100-A", "01", {true, true, true});
    EXPECT_EQ(withoutDocument(others, desk[0]).text(), "");
    EXPECT_EQ(withDocuments(shown, desk).text(), "BR-300-A,01,MAIN;SC-100-A,01,MAIN");
    EXPECT_EQ(withDocuments(shown, {{"OLD-1", "01", "SCAN"}}).text(), shown.Document)
        << "a scan can't be issued, and would stay in the workflow";
}

TEST_F(Notes, AColleaguesNoteIsSeenToByEditorsAndByWhomItWaitsFor) {
    const struct {
        const char *user, *submitter, *waiting;
        bool edits, may;
    } cases[] = {{"READER", "MANAGER", "MANAGER", false, false},
                 {"READER", "MANAGER", "MANAGER", true, true},
                 {"READER", "MANAGER", "READER", false, true},
                 {"ENGINEER", "MANAGER", "CHECKERS", false, true},
                 {"READER", "READER", "MANAGER", false, true}};
    for (const auto& [user, submitter, waiting, edits, may] : cases) {
        logOn(user);
        glb_blnSecEditDoc = edits;
        const auto noteIn = [&](bool rejected, const QString& state) {
            WorkflowNote one = note("IN1");
            one.doc.SubMit = submitter;
            one.doc.Waiting = waiting;
            one.doc.ComApply.clear();
            one.entries[0].SignBy = submitter;
            one.doc.Rejected = rejected;
            one.doc.WorkflowState = state;
            one.doc.Complete = false;
            saveNote(one);
            return note("IN1");
        };
        EXPECT_EQ(giveReason(noteIn(false, creatorState), "Late").has_value(), may) << user << waiting;
        EXPECT_EQ(subSaveAttachList(noteIn(false, creatorState), {}).has_value(), may) << user << waiting;
        EXPECT_EQ(mayChangeWaiting(noteIn(false, creatorState).doc), may) << user << waiting;
        EXPECT_EQ(Resubmit(noteIn(true, rejectedState), {}).has_value(), may) << user << waiting;
        EXPECT_EQ(markComplete(noteIn(true, rejectedState)).has_value(), may) << user << waiting;
    }
}

TEST_F(Notes, AreNotStartedOnAPathThatWouldLoseASignature) {
    addStates({{"Issue", 3, "Second approval", "MANAGER"}});
    EXPECT_THROW((void)subCreateWorkFlowDoc(document("BR-200-B")), Failure);
}

TEST_F(Notes, UnlockADocumentThatHasGotAnotherPathSinceTheyLockedIt) {
    ASSERT_TRUE(giveReason(note("IN1"), "First issue"));
    signAs("READER", "IN1", 0);
    execute("UPDATE [WORKFLOWS] SET [Prepath] = 'Light'");
    logOn("ENGINEER");
    ASSERT_TRUE(Reject(note("IN1"), 1, "Wrong scale"));
    EXPECT_EQ(document("BR-300-A").ISSUE, "REJECTED");
}

TEST_F(Notes, RejectADocumentThatWasSignedOnItsFormerPath) {
    signAs("READER", "IN1", 0);
    addStates({{"Light", 1, creatorState, ""}});
    execute("UPDATE [WORKFLOWS] SET [Prepath] = 'Light'");
    const QString next = ReturnActiveWorkFlow(document("BR-300-A"), issueNote).note->DocId;
    ASSERT_TRUE(Reject(note(next), 0, "Wrong scale"));
    EXPECT_EQ(document("BR-300-A").ISSUE, "REJECTED") << "else nobody can correct it";
}

TEST_F(Notes, PublishAtTheSameStateAlsoWhenTheirPathHasLostOneBefore) {
    execute("UPDATE [WORKFLOWPATHS] SET [Notify] = '[PUBLISH]' WHERE [StateName] = 'Approval'");
    signAs("READER", "IN1", 0);
    execute("DELETE FROM [WORKFLOWPATHS] WHERE [StateName] = 'Checking'");
    execute("UPDATE [WORKFLOWPATHS] SET [StatePos] = 2 WHERE [StateName] = 'Approval'");
    logOn("ENGINEER");
    EXPECT_FALSE(SignOff(note("IN1"), 1, {}).value().has(Effect::Publish)) << "it isn't approved yet";
    logOn("MANAGER");
    EXPECT_TRUE(SignOff(note("IN1"), 2, {}).value().has(Effect::Publish));
}

TEST_F(Notes, PublishAtAStateThatWasRenamedWhileTheyWaited) {
    execute("UPDATE [WORKFLOWPATHS] SET [Notify] = '[PUBLISH]' WHERE [StateName] = 'Checking'");
    signAs("READER", "IN1", 0);
    execute("UPDATE [WORKFLOWPATHS] SET [StateName] = 'Check' WHERE [StateName] = 'Checking'");
    QList<WorkflowStateRecord> path = vmReadWorkFlowPath("Issue");
    path.removeAt(1);
    path[1].StatePos = 2;
    EXPECT_EQ(stateOf(note("IN1"), 1, path).StateName, "") << "that is the approval's, which has moved up";
    logOn("ENGINEER");
    EXPECT_TRUE(SignOff(note("IN1"), 1, {}).value().has(Effect::Publish));
}

namespace {

/// Notes what is to be published, and whether that was issued by then.
struct WatchedSite : Publishing {
    bool isPublishable(const QList<DocKey>&) override { return true; }
    bool mayBePublic(const QList<DocKey>&) override { return false; }
    QString backOfficeId(const DocRecord&, bool, const QString&) override { return "26/1"; }
    bool AddPublishRequest(const DocRecord& asked, const QString&, bool) override {
        published += asked.DWGNO + ' ' + document(asked.DWGNO).ISSUE;
        return true;
    }
    std::optional<QString> referenceFor(const DocRecord&, bool, const QString&) override { return "26/1"; }
    void prevent(const DocRecord&) override {}
    bool takeBackRequest(const DocRecord&) override { return false; }
    void requestsFollow(const DocKey&, const DocKey&) override {}
    void staysOffWebSite(const DocKey&, const DocKey&) override {}
    QStringList published;
};

}  // namespace

// Not everybody who signs last may also issue. Who does is told what his colleagues have written into a .PDF.
TEST_F(Notes, PublishADecisionOnceItIsIssued) {
    files::write(document("BR-300-A").FILEDESC + ".PDF", pdfWith(pdfRemark));
    execute("UPDATE [NEWMAIN] SET [EXT] = '.PDF' WHERE [DWGNO] = 'BR-300-A'");
    WatchedSite site;
    const Provided<Publishing> provided{site};
    execute("UPDATE [WORKFLOWPATHS] SET [Notify] = '[PUBLISH]' WHERE [StateName] = 'Approval'");
    execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Approval'");
    for (const bool mayIssue : {false, true}) {
        logOn("READER");
        const QString id = mayIssue ? QString("IN1") : subCreateWorkFlowDoc(document("SC-100-A")).DocId;
        signAs("READER", id, 0);
        signAs("ENGINEER", id, 1);
        logOn("MANAGER");
        glb_blnSecIssue = mayIssue;
        const Stored last = SignOff(note(id), 2, {});
        announce(last.value());
        conclude(last.value());
    }
    EXPECT_EQ(site.published.join('|'), "BR-300-A ISSUED");
    const auto tellsOfRemarks = [](const ask::Message& one) {
        return one.text.contains("written remarks") && one.text.endsWith("BR-300-A Sht. 01");
    };
    EXPECT_EQ(std::ranges::count_if(person.messages, tellsOfRemarks), 1);
}

TEST_F(Notes, OnALighterPathSignNoDocumentOfAnother) {
    execute("INSERT INTO [WORKFLOWS] ([NAME],[Prepath]) VALUES ('Sketches','Light')");
    execute("INSERT INTO [WORKFLOWPATHS] ([NAME],[StatePos],[StateName]) VALUES ('Light',1,?)",
            {creatorState});
    execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Sketches' WHERE [PROJECT] = 'SCHOOL'");
    execute("UPDATE [NEWMAIN] SET [PROJECT] = 'FREE' WHERE [DWGNO] = 'BR-200-B'");
    const QString light = subCreateWorkFlowDoc(document("SC-100-A")).DocId;
    const QList<DocKey> desk = {{"BR-300-A", "01", "MAIN"}, {"BR-200-B", "01", "MAIN"}};
    for (const auto& add : {withDeskDocuments, withDocuments}) {
        EXPECT_EQ(add(note(light).doc, desk).text(), "SC-100-A,01,MAIN;BR-200-B,01,MAIN")
            << "without a workflow it may go on any note";
        const QString why = person.messages.takeLast().text;
        EXPECT_TRUE(why.contains("\"Issue\"") && why.contains("\"Light\"")) << why.toStdString();
    }

    // It may have got there earlier, or belong to another project since.
    execute("UPDATE [WORKFLOWDOCS] SET [Document] = 'SC-100-A,01,MAIN;BR-300-A,01,MAIN' WHERE [DocId] = ?",
            {light});
    execute("UPDATE [NEWMAIN] SET [USE] = 'BY ENGINEER' WHERE [DWGNO] = 'BR-300-A'");
    logOn("READER");
    glb_blnSecIssue = true;
    conclude(SignOff(note(light), 0, {}).value());
    EXPECT_EQ(document("SC-100-A").ISSUE + ' ' + document("BR-300-A").ISSUE, "ISSUED REGISTERED");
    EXPECT_TRUE(person.messages.value(0).text.contains("BR-300-A Sht. 01: Its path of signatures is"));
    EXPECT_EQ(ReturnActiveWorkFlow(document("BR-300-A"), issueNote).note->DocId, "IN1");
}

TEST_F(Notes, SignNoLaterDocumentOfTheSameNumber) {
    const auto replaceDrawing = [] {  // recycled, and its number given to a new one
        execute("UPDATE [NEWMAIN] SET [ISSUE] = 'REGISTERED' WHERE [DWGNO] = 'BR-300-A'");
        return document("BR-300-A");
    };
    signAs("READER", "IN1", 0);
    signAs("ENGINEER", "IN1", 1);
    EXPECT_EQ(ReturnActiveWorkFlow(replaceDrawing(), issueNote).note->DocId, "IN2") << "two have signed";
    logOn("MANAGER");
    conclude(SignOff(note("IN1"), 2, {}).value());
    EXPECT_EQ(document("BR-300-A").ISSUE, "REGISTERED");
    EXPECT_TRUE(person.messages.value(0).text.contains("It is no longer the document that was signed"));

    EXPECT_EQ(ReturnActiveWorkFlow(document("BR-300-A"), issueNote).note->DocId, "IN2") << "all have signed";
    EXPECT_EQ(titleValue(workflowTitleLines(document("BR-300-A"), true), "WFBY1"), ".");
    signAs("ENGINEER", "IN2", 0);
    ASSERT_TRUE(deleteNote(note("IN2")));
    EXPECT_FALSE(ReturnActiveWorkFlow(document("BR-300-A"), issueNote).approved())
        << "the first signature on a new note must not bring the old ones back";
    signAs("ENGINEER", "IN3", 0);
    execute("UPDATE [WORKFLOWDOCS] SET [WorkPath] = 'Other' WHERE [DocId] = 'IN3'");
    EXPECT_FALSE(ReturnActiveWorkFlow(document("BR-300-A"), issueNote).approved())
        << "nor on one that no longer signs the drawing";
}

TEST_F(Notes, GoWithARecycledDocumentThatNobodyHasSigned) {
    execute("UPDATE [WORKFLOWDOCS] SET [ComApply] = ''");
    const QString alone = subCreateWorkFlowDoc(document("BR-300-A")).DocId;
    execute(
        "UPDATE [WORKFLOWDOCS] SET [Document] = 'BR-300-A,01,MAIN;SC-100-A,01,MAIN' WHERE [DocId] = 'IN1'");
    workflow::Unsigned notes;
    const Provided<UnsignedNotes> provided(notes);
    ASSERT_TRUE(SendToRecycle(document("BR-300-A")));
    EXPECT_FALSE(vmReadWorkFlowDoc(alone)) << "it would hold the next document of that number";
    EXPECT_TRUE(vmReadWorkFlowEntries(alone).isEmpty());
    EXPECT_EQ(note("IN1").doc.Document, "SC-100-A,01,MAIN");

    // Something that is issued may lie beside what a note signs.
    execute("UPDATE [WORKFLOWDOCS] SET [Document] = 'SC-100-A,01,MAIN;BR-100-B,01,MAIN'");
    signAs("READER", "IN1", 0);
    ASSERT_TRUE(SendToRecycle(document("BR-100-B")));
    EXPECT_EQ(note("IN1").doc.Document, "SC-100-A,01,MAIN") << "it would issue the next BR-100-B";
}

TEST_F(Notes, OnlyTheNewestApprovalOfExactlyThisDocumentCounts) {
    DocRecord drawing = document("BR-300-A");
    drawing.ISSUE = "IN-WORKFLOW";
    const auto add = [](const QString& id, const QString& key, int day, bool rejected) {
        vmSaveWorkFlowDoc({.DocId = id,
                           .WorkPath = "Issue",
                           .Type = issueNote,
                           .Complete = true,
                           .Rejected = rejected,
                           .Document = key,
                           .DateSubMit = clocks::now().addDays(day)});
    };
    add("A1", "101,01,MAIN;01,01,ARCH;AB1,01,MAIN", -1, false);
    for (const char* number : {"01", "A_1", "A%"}) {
        drawing.DWGNO = number;
        EXPECT_FALSE(ReturnActiveWorkFlow(drawing, issueNote).approved()) << number;
    }

    drawing.DWGNO = "D";
    add("B9", "D,01,MAIN", -9, true);
    add("B10", "D,01,MAIN", -8, false);
    EXPECT_TRUE(ReturnActiveWorkFlow(drawing, issueNote).approved());
    add("B11", "D,01,MAIN", -7, true);
    EXPECT_FALSE(ReturnActiveWorkFlow(drawing, issueNote).note->Complete) << "a new one is started";

    EXPECT_FALSE(ReturnActiveWorkFlow(document("SC-100-A"), issueNote).found);
    execute("DELETE FROM [WORKFLOWPATHS]");
    const ActiveWorkflow invalid = ReturnActiveWorkFlow(document("BR-200-B"), issueNote);
    EXPECT_TRUE(invalid.found && !invalid.approved());
    EXPECT_EQ(person.messages.last().text, "The workflow path Issue\nhas no states. It is invalid");
    execute("DELETE FROM [WORKFLOWS]");
    EXPECT_FALSE(ReturnActiveWorkFlow(document("BR-200-B"), issueNote).approved());
    EXPECT_TRUE(person.messages.last().text.contains("of \"Approval\"")) << "which the project names";
}

TEST_F(Notes, GiveTheTitleFileSignaturesOnly) {
    const QStringList none = workflowTitleLines(document("SC-100-A"), true);
    EXPECT_EQ(none.size(), 2 * 39);
    EXPECT_EQ(none.count("."), 39);

    signAs("READER", "IN1", 0, "Drawn,\r\nand dated");
    logOn("ENGINEER");
    ASSERT_TRUE(Reject(note("IN1"), 1, "No"));
    QStringList lines = workflowTitleLines(document("BR-300-A"), true);
    EXPECT_EQ(titleValue(lines, "WFNOTEFIRST"), "Drawn, and dated");
    EXPECT_FALSE(titleValue(lines, "WFNOTE0").contains(','));
    EXPECT_EQ(titleValue(lines, "WFDATE0"), values::format(note("IN1").entries[0].SignDate, u"dd-mm-yyyy"));
    EXPECT_EQ(titleValue(lines, "WFBY1"), ".") << "a rejection is no signature";
    EXPECT_EQ(titleValue(lines, "WFBYLAST-ORIGINAL"), "missing");

    execute("UPDATE [WORKFLOWENTRIES] SET [Signed] = 'Yes'");
    EXPECT_EQ(titleValue(workflowTitleLines(document("BR-300-A"), true), "WFBYLAST-ORIGINAL"), "MANAGER");
    EXPECT_EQ(titleValue(workflowTitleLines(document("BR-300-A"), false), "WFBYLAST-ORIGINAL"), "missing");

    DocRecord replaced = document("BR-300-A");
    ASSERT_TRUE(archiveDocument(replaced));
    EXPECT_EQ(titleValue(workflowTitleLines(replaced, true), "WFBYLAST"), "MANAGER");
    sendToDesktop({"BR-300-A", "01", "MAIN"});  // as the note names it
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{{"BR-300-A", "01", "ARCH"}}));
}

TEST_F(Notes, ThatNobodyHasSignedHideNoSignatureOnWhatIsIssued) {
    EXPECT_EQ(subCreateWorkFlowDoc(document("BR-300-A")).DocId, "IN2");
    signAs("READER", "IN1", 0);
    signAs("ENGINEER", "IN1", 1);
    logOn("MANAGER");
    conclude(SignOff(note("IN1"), 2, {}).value());
    EXPECT_EQ(document("BR-300-A").ISSUE, "ISSUED");
    EXPECT_EQ(titleValue(workflowTitleLines(document("BR-300-A"), true), "WFBYLAST"), "MANAGER");

    // Nor does one that was approved on another path, before the document was moved.
    execute("UPDATE [WORKFLOWDOCS] SET [WorkPath] = 'Other', [Complete] = -1 WHERE [DocId] = 'IN2'");
    EXPECT_EQ(titleValue(workflowTitleLines(document("BR-300-A"), true), "WFBYLAST"), "MANAGER");
}

TEST_F(Notes, ThatNobodyHasSignedTakeNoDocumentFromTheOneThatSignsIt) {
    QString other = subCreateWorkFlowDoc(document("BR-300-A")).DocId;
    signAs("READER", "IN1", 0);
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(Reject(note(other), 0, "No"));
        other = Resubmit(note(other), "Better").value().raised->doc.DocId;
    }
    ASSERT_TRUE(deleteNote(note(other)));
    EXPECT_EQ(holderOf(document("BR-300-A")), "IN1");
}

TEST_F(Notes, AreFoundByEachCriterion) {
    const QDateTime old = clocks::now().addDays(-40);
    vmSaveWorkFlowDoc({.DocId = "CR7",
                       .Type = changeRequest,
                       .Waiting = "ANN MARIE",
                       .Document = "XBR-300-A,01,MAIN",
                       .LastAction = old,
                       .SubMit = "READER:remote",
                       .DateSubMit = old});
    vmSaveWorkFlowDoc({.DocId = "CN7",
                       .Type = changeNote,
                       .Complete = true,
                       .Waiting = "ANN",
                       .Document = "BR-300-A,01,ARCH",
                       .LastAction = old.addDays(1),
                       .SubMit = "READERS",
                       .DateSubMit = old});
    const auto ids = [](const QList<WorkflowDocRecord>& notes) {
        QStringList found;
        for (const WorkflowDocRecord& doc : notes) found.append(doc.DocId);
        return found.join(' ');
    };
    const std::pair<NoteCriteria, const char*> cases[] = {
        {{}, "IN1 CN7 CR7"},
        {{.type = "ECR"}, "CR7"},
        {{.waiting = "ann"}, "CN7"},
        {{.complete = "yes"}, "CN7"},
        {{.complete = "No", .submittedBy = "READER"}, "IN1"},
        {{.submitDate = "In The Last 7 Days"}, "IN1"},
        {{.containing = DocKey{"BR-300-A", "01", "MAIN"}}, "IN1"}};
    for (const auto& [criteria, found] : cases) EXPECT_EQ(ids(subSearchWfDocs(criteria)), found);
    EXPECT_THROW((void)subSearchWfDocs({.lastAction = "soon"}), Failure);
    EXPECT_THROW((void)subSearchWfDocs({.complete = "soon"}), Failure);
    EXPECT_EQ(ids(subLoadWfDocList(document("BR-300-A"), NoteList::All).notes), "CN7 IN1");
    EXPECT_EQ(ids(subLoadWfDocList({}, NoteList::MySubmissions).notes), "CR7 IN1");
}

TEST_P(NotesOnBoth, ADeletedNoteUnlocksWhatNoOtherNoteHolds) {
    execute("UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED_' WHERE [DWGNO] = 'BR-100-B'");
    for (const QString previous : {"", "BR-100-B"}) {
        execute("UPDATE [NEWMAIN] SET [TMPOS] = ? WHERE [DWGNO] = 'BR-300-A'", {previous});
        logOn("READER");
        const auto start = [] { return subCreateWorkFlowDoc(document("BR-300-A")).DocId; };
        const QString first = start(), second = start(), third = start();
        signAs("READER", first, 0);
        EXPECT_FALSE(SignOff(note(second), 0, {})) << "nobody could tell which of them the drawing waits for";
        EXPECT_TRUE(person.messages.last().text.contains("is being signed on " + first));
        EXPECT_EQ(ReturnActiveWorkFlow(document("BR-300-A"), issueNote).note->DocId, first);

        ASSERT_TRUE(deleteNote(note(second)));
        EXPECT_EQ(document("BR-300-A").ISSUE, "IN-WORKFLOW");
        ASSERT_TRUE(Reject(note(third), 0, "No"));
        EXPECT_EQ(document("BR-300-A").ISSUE, "IN-WORKFLOW") << "it is signed on another";
        ASSERT_TRUE(deleteNote(note(first)));
        EXPECT_EQ(document("BR-300-A").ISSUE, previous.isEmpty() ? "REGISTERED" : "RELEASED_FOR_CHANGE");
    }
}
