#include "transmittals/windows/inbox_page.h"

#include "foundation/user.h"
#include "platform/values/values.h"
#include "platform/windows/grid.h"
#include "platform/windows/panes.h"
#include "register/doc_key_list.h"
#include "transmittals/windows/frm_alter_list.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/outbound_page.h"

namespace {

enum Column { Read, Urgency, Clip, MailId, From, Subject, Date };
constexpr int attachmentRow = 6;

QString timeOf(const VmMail& mail) {
    return mail.TimeSent.isValid() ? values::format(mail.TimeSent, u"dd/mm/yyyy hh:nn:ss") : QString();
}

}  // namespace

InboxPage::InboxPage(FrmTrans& centre)
    : CentrePage(centre, "szMailIn", "Vellumark - Mail Received", "MAILIN"),
      m_list(new Grid("GridMailIn")),
      m_detail(new Grid("GridMailDetail")) {
    m_list->setAccessibleName("Mail Received");
    m_list->setFormatText("|^!||<ID|<From|<Subject|<Date");
    m_list->setColumnType(Date, Grid::Type::Date);
    m_list->setColumnHidden(Read, true);
    m_list->setStretchColumn(Subject);
    m_detail->setAccessibleName("Mail Detail");
    m_detail->setHeadingRow(false);
    m_detail->setColumnCount(2);
    for (const int column : {0, 1}) m_detail->setColumnAlignment(column, Qt::AlignLeft | Qt::AlignTop);
    m_detail->setStretchColumn(1);
    auto* panes = new Panes("panesMailIn", Qt::Vertical);
    panes->add(m_list);
    panes->add(m_detail);
    m_detail->hide();
    addPanel(panes, 1);

    addCommand("NEW", [&centre] {
        if (centre.showPage(Outbound)) centre.outbound().startMailTo({});
    });
    addCommand("DELETE", [this] { deleteSelected(); });
    addCommand("MAILREPLY", [this] { reply(); });
    connect(m_list, &Grid::cellClicked, this, &InboxPage::select);
    connect(m_list, &Grid::currentRowChanged, this, [this](int row, Grid::By by) {
        if (by != Grid::By::Click) select(row);
    });
    connect(m_detail, &Grid::cellClicked, this, [this, &centre](int row) {
        if (row != attachmentRow || !m_shown) return;
        centre.perform("GridMailDetail_RowChange:",
                       [&] { ShowAttachments(&centre, ParseDocList(m_shown->Attachment).keys()); });
    });
}

void InboxPage::entered(Id) {
    m_list->clearRows();
    for (const VmMail& mail : LoadVmMailList(glb_strUserName.trimmed())) {
        const int row = m_list->addRow(QStringList{values::text(mail.Read),
                                                   {},
                                                   {},
                                                   mail.ID.trimmed(),
                                                   mail.From.trimmed(),
                                                   mail.Subject.trimmed(),
                                                   timeOf(mail)});
        if (values::same(mail.urgency.trimmed(), u"URGENT")) m_list->setPicture(row, Urgency, "URGENT");
        if (!mail.Attachment.trimmed().isEmpty()) m_list->setPicture(row, Clip, "CLIP");
        m_list->setBold(row, !mail.Read);
        if (m_shown && m_shown->ID == mail.ID.trimmed()) m_list->setCurrentRow(row);
    }
    m_list->fitColumns(MailId, -1, 12);
    for (const int column : {Urgency, Clip}) m_list->setColumnWidth(column, 28);
    m_list->setFocus();
}

void InboxPage::select(int row) {
    if (row < m_list->firstRow()) return;
    centre().perform("DisplayVmMail:", [&] {
        const QString id = m_list->text(row, MailId);
        DisplayVmMail(readVmMail(id));
        markVmMailRead(id);
        m_list->setBold(row, false);
    });
}

void InboxPage::DisplayVmMail(const std::optional<VmMail>& mail) {
    m_shown = mail;
    m_detail->clearRows();
    if (!mail) return;
    const QList<QStringList> rows = {{"Mail ID:", mail->ID},
                                     {"To:", mail->TO},
                                     {"CC:", mail->CC},
                                     {"From:", mail->From},
                                     {"Subject", mail->Subject},
                                     {"Date:", timeOf(*mail)},
                                     {"Attachment:", mail->Attachment},
                                     {"Message", QString(mail->Message).remove('\r')}};
    for (const QStringList& row : rows) m_detail->addRow(row);
    m_detail->setUnderline({attachmentRow, 1}, true);
    m_detail->fitColumns(0, 0);
    m_detail->fitRows(1);
    m_detail->show();
}

void InboxPage::deleteSelected() {
    const int row = m_list->currentRow();
    if (row < m_list->firstRow()) return;
    deleteVmMail(m_list->text(row, MailId));
    m_list->removeRow(row);
    // A second click must not take a message that nobody has looked at.
    m_list->setCurrentRow(Grid::noRow);
    DisplayVmMail(std::nullopt);
}

void InboxPage::reply() {
    if (m_shown) centre().outbound().startReply(m_shown->From, m_shown->Subject, m_shown->Message);
}
