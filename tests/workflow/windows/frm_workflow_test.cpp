#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTimer>

#include "desktop/desk_documents.h"
#include "detail/windows/detail_desktop.h"
#include "docfiles/title_file.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/windows/tool_bar.h"
#include "support/trips_made.h"
#include "workflow/actions.h"
#include "workflow/office.h"
#include "workflow/start.h"
#include "workflow/state.h"

using namespace office;
using ask::Answer;

namespace {

class WorkflowWindow : public DetailDesktop {
protected:
    WorkflowWindow() {
        setUpWorkflow();
        glb_blnCmdLineStart = false;
        QObject::connect(&m_answering, &QTimer::timeout, [this] { answerQuestion(); });
        QObject::connect(&m_working, &QTimer::timeout, [this] { work(); });
        m_answering.start(5);
        m_working.start(5);
    }
    ~WorkflowWindow() override {
        EXPECT_TRUE(visits.isEmpty()) << "the window did not open";
        glb_blnCmdLineStart = false;
    }

    static Form& window() { return *Form::find("frmWorkFlow2"); }
    static Grid& grid(const char* name) { return *window().findChild<Grid*>(name); }
    static QString field(const char* name) { return window().findChild<QLineEdit*>(name)->text(); }
    static Entry& button(const char* key, const char* bar = "tbrWorkflowMain") {
        return (*window().findChild<ToolBar*>(bar))[key];
    }
    static QString enabledButtons() {
        QStringList keys;
        for (const char* key : {"SIGNOFF", "REJECT", "RESUBMIT", "SEARCH", "PRINT", "DELETE"})
            if (button(key).enabled()) keys.append(key);
        return keys.join(' ');
    }
    static void openFirstResult() { Q_EMIT grid("grdSearchResults").cellDoubleClicked(1, 0); }
    static void pressToolButton(const char* key) {
        (*Form::of<Folfound>().findChild<ToolBar*>("Toolbarmain"))[key].click();
    }

    /// IN1 for BR-300-A, which READER has signed: it waits for the CHECKERS.
    static void submit() {
        logOn("READER");
        ASSERT_EQ(subCreateWorkFlowDoc(document("BR-300-A")).DocId, "IN1");
        ASSERT_TRUE(workflow::SignOff(note("IN1"), 0, {}));
    }

    /// What is done each time that the workflow window opens, before it is left.
    QList<std::function<void()>> visits;
    /// What is typed into each question window; without any, it is cancelled.
    QStringList typed;
    QString withoutAnswer;  ///< what the last one's other button says

private:
    void answerQuestion() {
        Form* question = Form::find("frmQuestion");
        if (!question || !question->isVisible()) return;
        auto* without = question->findChild<QPushButton*>("btnCancel");
        withoutAnswer = without->text();
        if (typed.isEmpty()) return without->click();
        question->findChild<QPlainTextEdit*>()->setPlainText(typed.takeFirst());
        question->findChild<QPushButton*>("btnOK")->click();
    }
    void work() {
        if (!glb_blnWorkFlowOpen || !window().isVisible()) return;
        if (visits.isEmpty())
            ADD_FAILURE() << "the window opened unasked";
        else
            visits.takeFirst()();
        button("EXIT").click();
    }

    QTimer m_answering, m_working;
};

}  // namespace

TEST_F(WorkflowWindow, ChasesTheCheckerAtLogOnAndAfterARefreshUntilSheDisablesIt) {
    submit();
    visits.append([this] {
        EXPECT_EQ(enabledButtons(), "SEARCH");
        openFirstResult();
        EXPECT_EQ(enabledButtons(), "SIGNOFF REJECT PRINT");
        const WorkflowNote before = note("IN1");
        person.answers = {Answer::No, Answer::Yes};
        button("SIGNOFF").click();
        button("REJECT").click();  // and the reason is cancelled
        EXPECT_EQ(note("IN1"), before);
        EXPECT_EQ(grid("grdState").text(2, 5), "Pending");
    });
    openDesktop("ENGINEER");
    visits.append([] { button("SUPPRESSCHASING").click(); });
    pressToolButton("UPDATE");
    pressToolButton("UPDATE");

    visits.append([this] {
        openFirstResult();
        person.answers = {Answer::Yes};
        typed = QStringList{"", "Wrong scale"};
        button("REJECT").click();
        EXPECT_EQ(field("lblWfWaitingFor"), "READER");
        EXPECT_EQ(enabledButtons(), "RESUBMIT PRINT");
        EXPECT_EQ(grid("grdSearchResults").text(1, 3), "Rejected");
        button("RESUBMIT").click();  // and the note is cancelled
        EXPECT_EQ(field("lbl_detail_WfDocID"), "IN1");
        typed = QStringList{"Corrected"};
        button("RESUBMIT").click();
        EXPECT_EQ(field("lbl_detail_WfDocID"), "IN2");
        EXPECT_EQ(enabledButtons(), "PRINT");
    });
    pressToolButton("WORKFLOW");
    EXPECT_EQ(note("IN1").entries[1].Comment, "ENGINEER: Wrong scale");
    pressToolButton("WORKFLOW");  // nothing waits any more
}

TEST_F(WorkflowWindow, KeepsAttachmentsUntilTheFirstSignatureAndLetsTheAuthorDelete) {
    openDesktop("MANAGER");
    ASSERT_EQ(subCreateWorkFlowDoc(document("BR-300-A")).DocId, "IN1");
    ASSERT_TRUE(workflow::giveReason(note("IN1"), "First issue"));
    selectDocument("SC-100-A");
    visits.append([this] {
        openFirstResult();
        button("ADDSINGLE", "tlbrAttach").click();
        EXPECT_EQ(grid("grdAttachMents").text(2, 5), "Hall, plan");
        button("SENDTODESKTOP", "tlbrAttach").click();
        EXPECT_EQ(GetDeskDocs(DeskDocs::All).size(), 2);
        grid("grdAttachMents").setCurrentRow(1);
        Q_EMIT grid("grdAttachMents").currentRowChanged(1, Grid::By::Click);
        button("DELETE", "tlbrAttach").click();
        EXPECT_EQ(note("IN1").doc.Document, "SC-100-A,01,MAIN");

        person.answers = {Answer::Yes};
        button("SIGNOFF").click();
        EXPECT_EQ(withoutAnswer, "No Comment") << "it signs all the same";
        EXPECT_EQ(glb_CurrentDoc.ISSUE, "IN-WORKFLOW");
        EXPECT_FALSE(button("ADDSINGLE", "tlbrAttach").enabled());

        person.answers = {Answer::Yes};
        button("DELETE").click();
        EXPECT_EQ(person.messages.last().text, "IN1 has been deleted");
        EXPECT_EQ(enabledButtons(), "");
    });
    choose("mnuWorkflowSubmissions");
    EXPECT_FALSE(readNote("IN1"));
    EXPECT_TRUE(vmReadWorkFlowEntries("IN1").isEmpty());
}

TEST_F(WorkflowWindow, RaisesAChangeRequestThatASupervisorTurnsIntoAChangeNote) {
    openDesktop("MANAGER");
    typed = QStringList{"About no drawing"};
    visits.append([] { EXPECT_EQ(field("lbl_detail_WfDocID"), "CR1"); });
    choose("mnuChangeRequest");
    EXPECT_EQ(note("CR1").doc.Document, "");

    selectDocument("BR-100-B");
    EXPECT_FALSE(CheckChangeRequests(glb_CurrentDoc).refusal.isEmpty());
    person.answers = {Answer::Yes, Answer::Yes, Answer::Yes, Answer::Yes};
    typed = QStringList{"Wider deck", "", "Urgent"};
    visits.append([this] {
        button("SIGNOFF").click();
        EXPECT_FALSE(button("SIGNOFF").enabled()) << "the next state isn't his";
        window().menus()["mnuOverRideManagerSign"].click();
        EXPECT_EQ(field("lbl_detail_WfDocID"), "CN1");
        EXPECT_EQ(grid("grdState").text(2, 6), "Manager Override:Urgent");
    });
    choose("mnuChangeRequest");
    const ChangeVerdict verdict = CheckChangeRequests(glb_CurrentDoc);
    EXPECT_EQ(verdict.refusal + verdict.question, "");
    EXPECT_EQ(verdict.approved.value(0).ComApply, "Wider deck");
}

TEST_F(WorkflowWindow, HoldsAnIssueUntilTheLastSignatureIssuesTheDrawing) {
    openDesktop("MANAGER");
    DocRecord drawing = document("BR-300-A");
    person.answers = {Answer::Yes, Answer::Yes};
    visits.append([this] {
        Grid& states = grid("grdState");
        EXPECT_FALSE(states.editCell()) << "no reason was given";
        typed = QStringList{"First issue"};
        ASSERT_TRUE(states.editCell());
        auto* list = states.findChild<QListWidget*>();
        Q_EMIT list->itemClicked(list->findItems("Yes", Qt::MatchExactly).value(0));
        EXPECT_EQ(field("lblWfCurrentState"), "Checking");
        EXPECT_FALSE(states.editCell()) << "that state isn't his";
    });
    EXPECT_FALSE(IssueDoc(drawing, IssuedFrom::Desktop));
    EXPECT_TRUE(person.messages.first().text.contains("You will need to start the process."));
    EXPECT_EQ(document("BR-300-A").ISSUE, "IN-WORKFLOW");

    logOn("ENGINEER");
    ASSERT_TRUE(workflow::SignOff(note("IN1"), 1, {}));
    execute("UPDATE [WORKFLOWDOCS] SET [Document] = 'BR-300-A,01,MAIN;BR-100-B,01,MAIN;GONE,01,MAIN'");
    const DocRecord issuedBefore = document("BR-100-B");
    logOn("MANAGER");
    person.answers = {Answer::Yes};
    visits.append([] {
        const TripsMade trips;
        openFirstResult();
        EXPECT_EQ(trips.of(trips::Kind::File).filter("BR-300"), QStringList()) << "a note may name hundreds";
        button("SIGNOFF").click();
    });
    choose("mnuWorkflowViewWaiting");
    EXPECT_EQ(person.messages.last().text, "Documents Issued as part of Workflow Approval (1) of ( 3)");
    EXPECT_EQ(document("BR-300-A").ISSUE, "ISSUED");
    EXPECT_EQ(document("BR-100-B"), issuedBefore);

    const QString path = glb_strLocalPath + "\\TITLE.DAT";
    WriteTitleFile(document("BR-300-A"), TitleForm::Cad, path);
    EXPECT_TRUE(files::readLines(path).join('|').contains("|WFBY1|ENGINEER|"));
}

TEST_F(WorkflowWindow, GivesNoFirstSignatureToWhatAColleagueHasStoredMeanwhile) {
    openDesktop("MANAGER");
    DocRecord drawing = document("BR-300-A");
    person.answers = QList<Answer>(3, Answer::Yes);
    visits.append([&] {
        files::write(drawing.DWGFILE, "half of it is drawn anew");
        // Its scan has the same number, and lies on the note, too.
        BorrowedTable("NEWMAIN", "SCAN")->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'BR-300-A'");
        BorrowedTable("WORKFLOWDOCS")
            ->execute("UPDATE [WORKFLOWDOCS] SET [Document] = [Document] || ';BR-300-A,01,SCAN'");
        button("SIGNOFF").click();
        EXPECT_TRUE(person.messages.last().text.startsWith("Somebody has stored BR-300-A"));
        EXPECT_EQ(document("BR-300-A").ISSUE, drawing.ISSUE);
        button("SIGNOFF").click();  // now he has been told
    });
    EXPECT_FALSE(IssueDoc(drawing, IssuedFrom::Desktop));
    EXPECT_EQ(document("BR-300-A").ISSUE, "IN-WORKFLOW");
}

TEST_F(WorkflowWindow, TakesADrawingThroughIssueAndReleaseAndIsReachedFromItsHistory) {
    openDesktop("MANAGER");
    selectDocument("BR-300-A");
    tabs().setCurrent(DetailPanel::History);
    person.answers = QList<Answer>(5, Answer::Yes);
    visits.append([] {
        button("SIGNOFF").click();
        window().menus()["mnuOverRideManagerSign"].click();
        button("SIGNOFF").click();
    });
    choose("issuepull");
    ASSERT_EQ(glb_CurrentDoc.ISSUE, "ISSUED");
    EXPECT_EQ(columnOf(list(), 5), QStringList{"First Issue"});

    choose("Releasepull");
    EXPECT_TRUE(person.messages.last().text.startsWith("A change is not allowed"));
    for (const char* reason : {"Wider", "Longer"}) {
        const QString id = raiseChangeRequest(GetDocKey(glb_CurrentDoc), reason);
        ASSERT_TRUE(workflow::SignOff(note(id), 0, {}));
        ASSERT_TRUE(workflow::SignOff(note(id), 1, {}, workflow::Acting::Override));
    }
    person.answers = {Answer::Yes};
    ASSERT_TRUE(inWindow(
        "Folrevnt", [] { choose("Releasepull"); },
        [](Form& release) {
            for (const char* key : {"CHANGENOTES", "ACCEPT"}) (*release.findChild<ToolBar*>())[key].click();
        }));

    selectDocument("BR-300-B");
    const int row = list().findRow(4, u"CN1;CN2", list().firstRow(), Qt::CaseInsensitive);
    ASSERT_NE(row, Grid::noRow);
    EXPECT_EQ(list().text(row, 5), "WIDER . LONGER");
    visits.append([] { EXPECT_EQ(field("lbl_detail_WfDocID"), "CN2"); });
    inWindow(
        "frmSelectList", [&] { Q_EMIT list().menuWanted(row, 4, {}); },
        [](Form& choice) {
            choice.findChild<Grid*>()->setCurrentRow(2);
            Q_EMIT choice.findChild<Grid*>()->cellDoubleClicked(2, 0);
        });
}

TEST_F(WorkflowWindow, BlocksTheIssueWhenTheNotesCannotBeRead) {
    openDesktop("MANAGER");
    DocRecord drawing = document("BR-300-A");
    for (const char* damage : {"DELETE FROM [WORKFLOWPATHS]", "DROP TABLE [WORKFLOWDOCS]"}) {
        execute(damage);
        person.answers = {Answer::Yes, Answer::Yes};
        EXPECT_FALSE(IssueDoc(drawing, IssuedFrom::Desktop));
        EXPECT_TRUE(person.messages.last().text.startsWith("IssueDoc:")) << damage;
        EXPECT_EQ(document("BR-300-A").ISSUE, "REGISTERED") << damage;
    }
}
