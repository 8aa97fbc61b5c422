#include "desktop/windows/desk_status.h"

#include <QShortcut>
#include <QTimer>

#include "desktop/services.h"
#include "desktop/state.h"
#include "foundation/provided.h"
#include "foundation/user.h"
#include "platform/database/silence.h"
#include "startup/state.h"

DeskStatus::DeskStatus(const DeskContext& context, QWidget* parent)
    : StatusBar("StatusBar1", parent),
      m_document(context.document),
      m_progress(new ProgressPanel("Progressbar")) {
    add("MESSAGE", {}, true);
    StatusPanel& silence = add("SILENCE", "What you do with documents fails at once until it answers");
    silence.setText("The database server doesn't answer");
    silence.hide();
    m_progress->setToolTip("Progress of Operation");
    m_progress->setFixedWidth(160);
    m_progress->hide();
    addWidget(m_progress);
    add("MAIL", "Mail Status").setPicture("NOMAIL");
    add("ASSEMBLY", "Assembly Status");
    add("WORKFLOW", "Workflow is active").setPicture("WORKFLOW");
    add("REDLINE", "Selected document has redline").setPicture("REDLINE");
    add("ONLINE", "File status");
    StatusPanel& documents = add("DOCUMENTS", "Items on desktop");
    documents.setPicture("DOCS");
    documents.setClickable(context.commands.has("mnuDeskUpdate"));
    StatusPanel& dataSet = add("DATASET", "Current Data-Set");
    dataSet.setPicture("DATABANK");
    dataSet.setText(glb_strDataSetName.trimmed());
    dataSet.setVisible(!dataSet.text().isEmpty());
    add("lblPages", "Pages of document in viewer").hide();
    StatusPanel& user = add("statusUserName", "Name of Logged In User");
    user.setPicture("SMALLPERSON");
    user.setText(glb_strUserName.trimmed());

    connect(this, &StatusBar::clicked, this, [run = context.run](const QString& key) {
        if (key == "DOCUMENTS") run("mnuDeskUpdate");
    });
    connect(m_progress, &ProgressPanel::clicked, this, [] { glbInterrupt = true; });
    // It takes the key only while the bar is shown.
    new QShortcut(Qt::Key_Escape, m_progress, [] { glbInterrupt = true; });
    connect(&context.document, &CurrentDocument::changed, this, &DeskStatus::showDocument);
    connect(&context.document, &CurrentDocument::marksChanged, this, &DeskStatus::showMarks);
    auto* line = new QTimer(this);
    line->callOnTimeout([this] { showSilence(); });
    line->start(std::chrono::seconds(1));
    showDocument();
    show("Vellumark Desktop");
}

void DeskStatus::show(const QString& message) {
    StatusPanel& panel = (*this)["MESSAGE"];
    panel.setPicture(message.isEmpty() ? "" : "TIP");
    panel.setText(message);
    panel.repaint();  // the work that it speaks of may let no paint events through
}

void DeskStatus::progress(int done, const QString& caption) {
    m_progress->setVisible(!caption.isEmpty());
    m_progress->setCaption(caption);
    m_progress->setFill(done);
}

void DeskStatus::showRows(int rows) {
    (*this)["DOCUMENTS"].setText(QString::number(rows));
}

void DeskStatus::showSilence() {
    const bool silent = database::silence::lasts();
    if (std::exchange(m_silent, silent) == silent) return;
    (*this)["SILENCE"].setVisible(silent);
    if (!silent) show("The database server answers again");
}

void DeskStatus::showDocument() {
    const auto* submissions = provided<DeskSubmissions>();
    const QString failure = submissions ? submissions->currentOnWebSite().failure : QString();
    show(failure.isEmpty() ? m_document.marks().message : failure);
    showMarks();
}

void DeskStatus::showMarks() {
    const SelectionMarks& marks = m_document.marks();
    (*this)["WORKFLOW"].setVisible(marks.workflow);
    (*this)["REDLINE"].setVisible(marks.redline);
    StatusPanel& file = (*this)["ONLINE"];
    file.setVisible(CurrentDocument::isSelected());
    file.tag = marks.online ? "ONLINE" : "OFFLINE";
    file.setPicture(file.tag);
}
