#include "workflow/windows/frm_workflow.h"

#include <QKeyEvent>
#include <QProgressBar>

#include "docfiles/windows/frm_printer.h"
#include "foundation/report.h"
#include "foundation/windows/frm_question.h"
#include "platform/windows/form.h"
#include "platform/windows/report_grid.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "register/state.h"
#include "startup/state.h"
#include "workflow/buttons.h"
#include "workflow/follow_up.h"
#include "workflow/note_report.h"
#include "workflow/state.h"
#include "workflow/store.h"
#include "workflow/windows/attachment_panel.h"
#include "workflow/windows/details_page.h"
#include "workflow/windows/search_page.h"
#include "workflow/windows/sign_off_page.h"
#include "workflow/windows/state_grid.h"

using namespace workflow;

namespace {

class FrmWorkFlow2 : public Form {
public:
    FrmWorkFlow2();

    void showList(NoteList list);
    void subDisplayFullWfDoc(const QString& id);

protected:
    void load() override;
    /// A command that waits for an answer needs the window until it has ended.
    [[nodiscard]] bool queryUnload(CloseReason reason) override {
        return !m_running || reason == CloseReason::Code;
    }
    void keyPressEvent(QKeyEvent* event) override;

private:
    void addTools();
    void run(const std::function<void()>& command);
    void runTool(const QString& key);
    void take(const Stored& result);
    void display(const WorkflowNote& note);
    void SetButtons();
    void showWorkflowProgress(const QString& message, int progress, int maximum);

    void resubmit();
    void deleteShown();
    void subPrintWfDoc();

    WorkflowNote m_note;
    bool m_running = false;
    ToolBar* m_tools = new ToolBar("tbrWorkflowMain");
    TabStrip* m_tabs = new TabStrip("tabWorkFlow");
    StatusBar* m_status = new StatusBar("StatusBar");
    QProgressBar* m_progress = new QProgressBar;
    SignOffPage* m_signOff;
    DetailsPage* m_details = new DetailsPage;
    SearchPage* m_search = new SearchPage;
};

FrmWorkFlow2::FrmWorkFlow2() : Form("frmWorkFlow2", &glb_blnWorkFlowOpen) {
    setWindowTitle("Vellumark - Workflow");
    setTitleButtons(false, true);
    addTools();
    m_signOff = new SignOffPage({*this, m_note, std::bind_front(&FrmWorkFlow2::run, this),
                                 std::bind_front(&FrmWorkFlow2::take, this), [this] { SetButtons(); },
                                 std::bind_front(&FrmWorkFlow2::showWorkflowProgress, this)});
    m_tabs->addTab("WF Sign-Off", m_signOff);
    m_tabs->addTab("Details", m_details);
    m_tabs->addTab("Search", m_search);
    setCentralWidget(m_tabs);
    m_status->add("MESSAGE", {}, true);
    m_progress->setObjectName("ProgressBar");
    m_progress->setAccessibleName("Progress");
    m_status->addControl(m_progress);
    m_progress->hide();
    setStatusBar(m_status);
    resize(880, 660);
    keepSize();

    connect(m_tabs, &TabStrip::switched, this, &FrmWorkFlow2::SetButtons);
    Grid& results = m_search->results();
    connect(&results, &Grid::cellDoubleClicked, this, [this, &results](int row) {
        if (row >= results.firstRow()) run([&] { subDisplayFullWfDoc(results.text(row, 0)); });
    });
}

void FrmWorkFlow2::addTools() {
    using Kind = ToolItem::Kind;
    m_tools->setAccessibleName("Workflow Toolbar");
    m_tools->addAll({{"SIGNOFF", "Sign Off Selected Document", Kind::Button, {}, "Sign Off"},
                     {"REJECT", "Reject Selected Document", Kind::Button, {}, "Reject"},
                     {"RESUBMIT", "Re-Submit a Rejected Workflow Doc", Kind::Button, {}, "Re-Submit"},
                     {"SEP1", {}, Kind::Line},
                     {"SEARCH", "Search for Workflow Docs", Kind::Button, {}, "Search"},
                     {"SEARCHCLEAR", "Clear search Criteria", Kind::Button, {}, "Clear"},
                     {"SEP2", {}, Kind::Line},
                     {"PRINT", "Print Current Workflow Document", Kind::Button, {}, "Print"},
                     {"DELETE", "Delete this Workflow Document", Kind::Button, "BIN", "Delete"},
                     {"SEP3", {}, Kind::Line},
                     {"SUPPRESSCHASING", "Disable Chasing", Kind::TwoState},
                     {"sep66", {}, Kind::Line},
                     {"EXIT", "Leave Workflow", Kind::Button, {}, "Close"}});
    addToolBar(m_tools);
    connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) {
        if (key == "EXIT") return void(unload(CloseReason::User));
        if (m_signOff->states().finishEdit()) run([&] { runTool(key); });
    });
}

void FrmWorkFlow2::load() {
    attempt("FormLoad:", [this] { m_search->loadChoices(); });
    m_search->subClearSearch();
    CentreForm(*this);
}

void FrmWorkFlow2::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (event->key() == Qt::Key_Escape) return (*m_tools)["EXIT"].click();
    if (enter && m_tabs->current() == SearchTab) return (*m_tools)["SEARCH"].click();
    Form::keyPressEvent(event);
}

void FrmWorkFlow2::showList(NoteList list) {
    attempt("FormLoad:", [&] {
        const ListedNotes listed = subLoadWfDocList(glb_CurrentDoc, list);
        if (!listed.title.isEmpty()) m_signOff->setTitle(listed.title);
        m_search->showList(listed);
        showWorkflowProgress(listed.title, 0, 0);
    });
    m_tabs->showTab(SearchTab);
    if (list != NoteList::None) m_search->results().setFocus();
    SetButtons();
}

void FrmWorkFlow2::subDisplayFullWfDoc(const QString& id) {
    std::optional<WorkflowNote> note;
    const bool read = attempt(
        "subDisplayFullWfDoc:", [&] { note = readNote(id); }, ask::Icon::Exclamation);
    display(note.value_or(WorkflowNote()));
    m_tabs->showTab(SignOffTab);
    m_signOff->states().setFocus();
    SetButtons();
    if (!read) return;
    m_search->refreshRow(id, note ? std::optional(note->doc) : std::nullopt);
    if (m_note.entries.isEmpty())
        ask::message(
            "This workflow doc has no states. Advise your system supervisor\nThis is not a normal situation",
            ask::Icon::Exclamation);
}

void FrmWorkFlow2::display(const WorkflowNote& note) {
    m_note = note;
    QList<WorkflowStateRecord> path;
    if (!note.entries.isEmpty())
        attempt(
            "vmReadWorkFlowPath:", [&] { path = vmReadWorkFlowPath(note.doc.WorkPath); },
            ask::Icon::Exclamation);
    m_signOff->showNote(path);
    m_details->subDisplayWfDocDetails(note.doc);
    showWorkflowProgress({}, 0, 0);
}

void FrmWorkFlow2::run(const std::function<void()>& command) {
    if (m_running) return;
    m_running = true;
    attempt("Workflow:", command, ask::Icon::Exclamation);
    m_running = false;
    SetButtons();
}

void FrmWorkFlow2::runTool(const QString& key) {
    if (key == "SIGNOFF") m_signOff->states().signOff(Acting::Own);
    if (key == "REJECT") m_signOff->states().reject(Acting::Own);
    if (key == "RESUBMIT") resubmit();
    if (key == "SEARCH") {
        showWorkflowProgress({}, 0, 0);
        m_search->search();
    }
    if (key == "SEARCHCLEAR") m_search->subClearSearch();
    if (key == "PRINT") subPrintWfDoc();
    if (key == "DELETE") deleteShown();
    if (key == "SUPPRESSCHASING") glb_blnCmdLineStart = !glb_blnCmdLineStart;
}

void FrmWorkFlow2::take(const Stored& result) {
    if (!result) return subDisplayFullWfDoc(QString(m_note.doc.DocId));
    const WorkflowDocRecord& doc = result->note.doc;
    m_search->refreshRow(doc.DocId, doc);
    subDisplayFullWfDoc(result->raised ? result->raised->doc.DocId : doc.DocId);
    const Blocked blocked(this);
    announce(*result);
    conclude(*result, [this](const QString& message) { showWorkflowProgress(message, 0, 0); });
}

void FrmWorkFlow2::SetButtons() {
    const auto enabled = mainButtons(m_tabs->current(), m_note, m_signOff->states().selectedEntry());
    for (const auto& [key, on] : enabled.asKeyValueRange()) (*m_tools)[key].setEnabled(on);
    (*m_tools)["SUPPRESSCHASING"].setTicked(glb_blnCmdLineStart);
    m_signOff->setButtons();
}

void FrmWorkFlow2::showWorkflowProgress(const QString& message, int progress, int maximum) {
    (*m_status)["MESSAGE"].setText(message);
    m_progress->setVisible(maximum > 0);
    if (maximum > 0) m_progress->setMaximum(maximum);
    m_progress->setValue(progress);
}

void FrmWorkFlow2::resubmit() {
    if (!mayResubmit(m_note.doc)) return;
    const auto comment = AskQuestion(this, {"Please enter a note to accompany this approval request",
                                            ask::productName, m_note.doc.ComReject, 255, true});
    if (comment) take(Resubmit(m_note, *comment));
}

void FrmWorkFlow2::deleteShown() {
    const WorkflowDocRecord doc = m_note.doc;
    if (!ask::confirmed("Are you sure you wish to delete your " + doc.Type + "\nNumber " + doc.DocId,
                        ask::Icon::Question, "Velumark", 2))
        return;
    if (!deleteNote(m_note)) return subDisplayFullWfDoc(doc.DocId);
    display({});
    m_search->refreshRow(doc.DocId, std::nullopt);
    refreshDesk(doc);
    ask::message(doc.DocId + " has been deleted", ask::Icon::Information);
}

void FrmWorkFlow2::subPrintWfDoc() {
    showWorkflowProgress("Sending Workflow Document to To Preview", 0, 0);
    const report::Document report =
        noteReport(m_note.doc, gridTable(m_signOff->states()), gridTable(m_signOff->attachments().grid()));
    showWorkflowProgress({}, 0, 0);
    ShowPreview(this, report, {.style = "Workflow Status"});
}

}  // namespace

void showWorkflowList(QWidget* owner, NoteList list) {
    if (auto* open = Form::loaded<FrmWorkFlow2>()) return open->bringToFront();
    auto& window = Form::of<FrmWorkFlow2>();
    window.showList(list);
    window.showAndWait(owner);
}

void showWorkflowNote(QWidget* owner, const QString& id) {
    const bool wasOpen = Form::loaded<FrmWorkFlow2>();
    auto& window = Form::of<FrmWorkFlow2>();
    window.subDisplayFullWfDoc(id);
    if (!wasOpen) window.showAndWait(owner);
}
