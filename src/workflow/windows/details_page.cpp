#include "workflow/windows/details_page.h"

#include <QPlainTextEdit>
#include <QVBoxLayout>

#include "platform/windows/banner.h"
#include "platform/windows/field_panel.h"
#include "workflow/note_report.h"

QPlainTextEdit* addReasonField(FieldPanel& panel, const QString& name, const QString& tag, int lines) {
    auto* field = panel.add<QPlainTextEdit>(name, tag, true);
    field->setReadOnly(true);
    QPalette flat;
    flat.setBrush(QPalette::Base, Qt::NoBrush);
    field->setPalette(flat);
    field->setFixedHeight(lines * field->fontMetrics().lineSpacing() + 14);
    return field;
}

DetailsPage::DetailsPage() {
    auto* fields = new FieldPanel(2);
    m_id = fields->add<ShownText>("lbl_detail_WfDocID", "WF Doc No");
    m_type = fields->add<ShownText>("lbl_detail_Type", "Doc Type");
    m_path = fields->add<ShownText>("lbl_detail_Path", "Workflow Path");
    m_path->setToolTip("Waiting For");
    m_lastAction = fields->add<ShownText>("lbl_detail_LastAction", "Last Action");
    m_state = fields->add<ShownText>("lbl_detail_State", "Current State");
    m_submitted = fields->add<ShownText>("lbl_detail_Submitted", "Date Submitted");
    m_reason = addReasonField(*fields, "lbl_detail_Reason", "Reason for Workflow", 5);
    m_rejection = addReasonField(*fields, "lbl_detail_Rejection", "Reason for Rejection", 5);
    m_link = fields->add<ShownText>("lbl_detail_LinkDoc", "Link Wf Doc");

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(new Banner("  Full Details", "PROPERTIES"));
    rows->addWidget(fields);
    rows->addStretch(1);
}

void DetailsPage::subDisplayWfDocDetails(const WorkflowDocRecord& doc) {
    m_id->setText(doc.DocId);
    m_type->setText(doc.Type);
    m_path->setText(doc.WorkPath);
    m_lastAction->setText(workflow::dateAndTime(doc.LastAction));
    m_state->setText(doc.WorkflowState);
    m_submitted->setText(workflow::dateAndTime(doc.DateSubMit));
    m_reason->setPlainText(doc.ComApply);
    m_rejection->setPlainText(doc.ComReject);
    m_link->setText(doc.LinkDoc);
}
