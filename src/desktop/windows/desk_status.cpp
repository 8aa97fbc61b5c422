#include "desktop/windows/desk_status.h"

#include "desktop/state.h"
#include "foundation/file_helpers.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "register/state.h"
#include "startup/state.h"

namespace {

/// What people should know about a document of this status before they work with it.
QString warningOf(const QString& issue) {
    if (issue == "ISSUED_") return "A later version is available !!";
    if (issue == "ARCHIVED") return "This document is archived !!";
    if (issue == "RELEASED_FOR_CHANGE" || issue == "READY_FOR_REISSUE")
        return "This document is under modification !!";
    if (issue == "ISSUED") return "This document is Issued and read only !!";
    return {};
}

}  // namespace

DeskStatus::DeskStatus(const DeskContext& context, QWidget* parent)
    : StatusBar("StatusBar1", parent), m_progress(new ProgressPanel("Progressbar")) {
    add("MESSAGE", {}, true).setPicture("TIP");
    m_progress->setToolTip("Progress of Operation");
    m_progress->setFixedWidth(160);
    m_progress->hide();
    addWidget(m_progress);
    add("ONLINE", "File status");
    StatusPanel& documents = add("DOCUMENTS", "Items on desktop");
    documents.setPicture("DOCS");
    documents.setClickable(context.commands.has("mnuDeskUpdate"));
    StatusPanel& dataSet = add("DATASET", "Current Data-Set");
    dataSet.setPicture("DATABANK");
    dataSet.setText(glb_strDataSetName.trimmed());
    dataSet.setVisible(!dataSet.text().isEmpty());
    StatusPanel& user = add("statusUserName", "Name of Logged In User");
    user.setPicture("SMALLPERSON");
    user.setText(glb_strUserName.trimmed());

    connect(this, &StatusBar::clicked, this, [run = context.run](const QString& key) {
        if (key == "DOCUMENTS") run("mnuDeskUpdate");
    });
    connect(m_progress, &ProgressPanel::clicked, this, [] { glbInterrupt = true; });
    connect(&context.document, &CurrentDocument::changed, this, &DeskStatus::showDocument);
    show("Vellumark Desktop");
    showDocument();
    statusLineIs(this);
}

DeskStatus::~DeskStatus() {
    statusLineIs(nullptr);
}

void DeskStatus::show(const QString& message) {
    (*this)["MESSAGE"].setText(message);
}

void DeskStatus::progress(int fill, const QString& caption) {
    m_progress->setVisible(!caption.isEmpty());
    m_progress->setCaption(caption);
    m_progress->setFill(fill);
}

void DeskStatus::showRows(int rows) {
    (*this)["DOCUMENTS"].setText(QString::number(rows));
}

void DeskStatus::showDocument() {
    const bool selected = CurrentDocument::isSelected();
    if (selected) show(warningOf(fnSafeTrim(glb_CurrentDoc.ISSUE)));
    StatusPanel& file = (*this)["ONLINE"];
    file.setVisible(selected);
    if (!selected) return;
    file.tag = fnFileExists(glb_CurrentDoc.DWGFILE.trimmed()) ? "ONLINE" : "OFFLINE";
    file.setPicture(file.tag);
}
