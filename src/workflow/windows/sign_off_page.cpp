#include "workflow/windows/sign_off_page.h"

#include <QBoxLayout>
#include <QPlainTextEdit>

#include "platform/ask/ask.h"
#include "platform/windows/banner.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/panes.h"
#include "platform/windows/pictures.h"
#include "workflow/note_report.h"
#include "workflow/windows/attachment_panel.h"
#include "workflow/windows/details_page.h"
#include "workflow/windows/state_grid.h"

namespace {

QToolButton* smallButton(const QString& name, const QString& picture, const QString& toolTip) {
    auto* button = new QToolButton;
    button->setObjectName(name);
    button->setIcon(pictures::icon(picture));
    button->setToolTip(toolTip);
    button->setAccessibleName(toolTip);
    return button;
}

ShownText* addWithButton(FieldPanel& panel, const QString& name, const QString& tag, QToolButton* button) {
    auto* text = new ShownText;
    text->setObjectName(name);
    text->setAccessibleName(tag);
    auto* both = new QWidget;
    auto* columns = new QHBoxLayout(both);
    columns->setContentsMargins({});
    columns->addWidget(text, 1);
    columns->addWidget(button);
    panel.add(both, tag);
    return text;
}

}  // namespace

SignOffPage::SignOffPage(const NoteContext& context)
    : m_context(context),
      m_banner(new Banner("Workflow Sign-Off", "WORKFLOW")),
      m_states(new StateGrid(context)),
      m_attachments(new AttachmentPanel(context)) {
    m_banner->setObjectName("BannerIcon0");
    auto* signatures = new QWidget;
    auto* above = new QVBoxLayout(signatures);
    above->setContentsMargins({});
    above->setSpacing(0);
    above->addWidget(new Banner("Sign-Off Details", "SIGNOFF"));
    above->addWidget(m_states, 1);
    auto* panes = new Panes("elaDetails", Qt::Vertical);
    panes->add(signatures);
    panes->add(m_attachments);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_banner);
    rows->addWidget(fields());
    rows->addWidget(panes, 1);

    context.window.menus().add(
        {.key = "mnuSelectWaiting", .caption = "Select", .items = {MenuItem::line}, .visible = false});
    connect(m_changeWaiting, &QToolButton::clicked, this,
            [this] { m_context.run([this] { offerWaitingParties(); }); });
    connect(m_complete, &QToolButton::clicked, this, [this] { m_context.run([this] { markComplete(); }); });
}

QWidget* SignOffPage::fields() {
    auto* panel = new FieldPanel(3);
    m_changeWaiting = smallButton("btnChangeWaiting", "GROUP", "Select From Group Members");
    m_complete = smallButton("btnComplete", "ACCEPT", "Mark Rejected Document as Complete");
    m_waiting = addWithButton(*panel, "lblWfWaitingFor", "Waiting for", m_changeWaiting);
    m_state = addWithButton(*panel, "lblWfCurrentState", "Current State", m_complete);
    m_tesser = panel->add<ShownText>("lblTesser", "Tesser Wf");
    m_tesser->setText("No");
    m_reason = addReasonField(*panel, "lblWfApplyComment", "Reason for Workflow", 2);
    m_rejection = addReasonField(*panel, "lblWfRejectComment", "Reason for Rejection", 2);
    return panel;
}

void SignOffPage::showNote(const QList<WorkflowStateRecord>& path) {
    const WorkflowDocRecord& doc = m_context.note.doc;
    const QString word = workflow::typeWord(doc);
    setTitle(word.isEmpty() ? QString("Workflow Sign-Off") : ' ' + word + " - " + doc.DocId);
    m_waiting->setText(doc.Waiting);
    m_state->setText(doc.WorkflowState);
    m_tesser->setText(doc.TesserEnabled ? "Yes" : "No");
    m_reason->setPlainText(doc.ComApply);
    m_rejection->setPlainText(doc.ComReject);
    m_attachments->subDisplayAttachMents();
    m_states->subDisplayStates(path, m_attachments->seen());
}

void SignOffPage::setTitle(const QString& title) {
    m_banner->setTitle(title);
}

void SignOffPage::setButtons() {
    const WorkflowDocRecord& doc = m_context.note.doc;
    m_changeWaiting->setEnabled(workflow::mayChangeWaiting(doc));
    m_complete->setEnabled(workflow::mayMarkComplete(doc));
    m_attachments->setButtons();
}

void SignOffPage::offerWaitingParties() {
    const QStringList parties = workflow::waitingChoices(m_context.note.doc);
    if (parties.isEmpty()) return;
    Menus& menus = m_context.window.menus();
    menus.clear("mnuSelectWaiting");
    menus.add("mnuSelectWaiting", {"mnuBaseSelectLabel", "Select From Group Members"}).setEnabled(false);
    menus.add("mnuSelectWaiting", MenuItem::line);
    QString chosen;
    const QObject whileShown;
    for (int index = 0; index < parties.size(); ++index) {
        const QString party = parties[index];
        Entry& entry = menus.add("mnuSelectWaiting", {"mnuWaitingList" + QString::number(index),
                                                      QString(party).replace('&', "&&")});
        connect(&entry, &Entry::clicked, &whileShown, [&chosen, party] { chosen = party; });
    }
    menus.popUp("mnuSelectWaiting", m_changeWaiting->mapToGlobal(m_changeWaiting->rect().bottomLeft()));
    if (!chosen.isEmpty()) m_context.take(workflow::changeWaiting(m_context.note, chosen));
}

void SignOffPage::markComplete() {
    if (!ask::confirmed("Are you sure you wish to mark to workflow as complete", ask::Icon::Question,
                        ask::productName, 2))
        return;
    const workflow::Stored result = workflow::markComplete(m_context.note);
    m_context.take(result);
    if (result) ask::message("Document Marked as Complete", ask::Icon::Information);
}
