#include "workflow/windows/attachment_panel.h"

#include <QScopeGuard>
#include <QVBoxLayout>

#include "desktop/current_document.h"
#include "desktop/desk_documents.h"
#include "docfiles/services.h"
#include "foundation/provided.h"
#include "platform/wait/busy.h"
#include "platform/windows/banner.h"
#include "platform/windows/grid.h"
#include "platform/windows/tool_bar.h"
#include "register/document_files.h"
#include "register/folders.h"
#include "register/references.h"
#include "workflow/attachments.h"
#include "workflow/buttons.h"

using namespace workflow;

AttachmentPanel::AttachmentPanel(const NoteContext& context)
    : m_context(context), m_tools(new ToolBar("tlbrAttach")), m_grid(new Grid("grdAttachMents")) {
    m_tools->setAccessibleName("Attach Options");
    m_tools->addAll({{"ADDSINGLE", "Add currently selected document"},
                     {"ADDSELECTED", "Add all documents selected on the desktop"},
                     {"ADDDESKTOP", "Add all documents on your desktop"},
                     {"ADDOTHER", "Add other documents to your Mail/Transmittal"},
                     {"VIEW", "View Attached Document"},
                     {"DELETE", "Remove Selected Attachment", ToolItem::Kind::Button, "REMATTACH"},
                     {"SENDTODESKTOP", "Send Attachments to you desktop list"}});
    m_tools->addEntry("ADDOTHER", "ADDFOLD", "Add documents in the same folder");
    m_tools->addEntry("ADDOTHER", "ADDREFS", "Add reference documents");
    m_grid->setAccessibleName("Documents Effected");
    m_grid->setFormatText("<No.|<Doc No|<Sht.|<DB|<Rev|<Title");
    m_grid->setStretchColumn(5);

    auto* banner = new Banner("Documents Effected", "CLIP");
    banner->addControl(m_tools);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(banner);
    rows->addWidget(m_grid, 1);

    const auto command = [this](const QString& key) { m_context.run([&] { run(key); }); };
    connect(m_tools, &ToolBar::clicked, this, command);
    connect(m_tools, &ToolBar::entryClicked, this,
            [command](const QString&, const QString& key) { command(key); });
    connect(m_grid, &Grid::cellDoubleClicked, this, [command] { command("VIEW"); });
    connect(m_grid, &Grid::currentRowChanged, this, &AttachmentPanel::setButtons);
}

void AttachmentPanel::subDisplayAttachMents() {
    m_grid->clearRows();
    m_seen.clear();
    // Each is a look at the share.
    const bool mayChange = m_context.note.doc.is(issueNote) && awaitsFirstSignature(m_context.note);
    for (const DocKey& key : ParseDocList(m_context.note.doc.Document)) {
        const auto found = findToShow(key);
        const DocRecord document = found.value_or(DocRecord());
        if (found && mayChange) m_seen[DocKeyList({key}).text()] = markOfFile(document);
        m_grid->addRow(QStringList{values::format(m_grid->rowCount(), u"00"), key.DWGNO, key.SHEETNO,
                                   key.DBSOURCE, document.REVDESCRIPTION, document.TITLE});
    }
    m_grid->fitColumns(0, 4, 16);
}

void AttachmentPanel::setButtons() {
    const auto enabled = attachmentButtons(m_context.note.doc, selected().has_value());
    for (const auto& [key, on] : enabled.asKeyValueRange()) (*m_tools)[key].setEnabled(on);
}

std::optional<DocKey> AttachmentPanel::selected() const {
    const int row = m_grid->currentRow();
    if (row < m_grid->firstRow()) return {};
    return DocKey{m_grid->text(row, 1), m_grid->text(row, 2), m_grid->text(row, 3)};
}

void AttachmentPanel::run(const QString& key) {
    const WorkflowDocRecord doc = m_context.note.doc;
    if (key == "VIEW") return subViewAttachment();
    if (key == "SENDTODESKTOP") return subSendAttachToDesktop();
    if (key == "ADDSELECTED") return save(withDeskDocuments(doc, GetDeskDocs(DeskDocs::Selected)));
    if (key == "ADDDESKTOP") return save(withDeskDocuments(doc, GetDeskDocs(DeskDocs::All)));
    if (key == "ADDSINGLE") {
        if (fnNoDocSelected()) return m_context.showProgress("No document is selected on the desktop", 0, 0);
        return save(withDocuments(doc, {CurrentDocument::key()}));
    }
    if (key == "ADDOTHER") return;

    const auto attachment = selected();
    if (!attachment) return m_context.showProgress("Select an attached document first", 0, 0);
    if (key == "ADDFOLD") return save(withDocuments(doc, ReturnFolderEntries(*attachment)));
    if (key == "ADDREFS") return save(withDocuments(doc, ReturnRefs(*attachment)));
    save(withoutDocument(doc, *attachment));
}

void AttachmentPanel::save(const DocKeyList& attached) {
    m_context.take(subSaveAttachList(m_context.note, attached));
}

void AttachmentPanel::subViewAttachment() {
    const auto key = selected();
    const auto document = key ? findToShow(*key) : std::nullopt;
    if (auto* viewer = provided<FullView>(); viewer && document) viewer->subLoadFullView(*document);
}

void AttachmentPanel::subSendAttachToDesktop() {
    const DocKeyList attached = ParseDocList(m_context.note.doc.Document);
    auto failed = qScopeGuard([this] { m_context.showProgress({}, 0, 0); });
    const waits::Busy busy;
    int count = 0;
    for (const DocKey& key : attached) {
        m_context.showProgress("Sending Attachments to Desktop", ++count, int(attached.size()));
        sendToDesktop(key);
    }
    failed.dismiss();
    m_context.showProgress("Finished sending attachments to Desktop", 0, 0);
}
