#include "lifecycle/windows/create/frm_new_doc.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QVBoxLayout>

#include "config/doc_value.h"
#include "config/state.h"
#include "config/windows/property_grid.h"
#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/pending_part.h"
#include "lifecycle/import/named_alike.h"
#include "lifecycle/windows/create/file_choice.h"
#include "lifecycle/windows/tool_page.h"
#include "parts/part_properties.h"
#include "platform/files/files.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"
#include "register/document_marks.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/state.h"
#include "startup/visible_projects.h"

namespace {

constexpr int documentTab = 0, partTab = 1;

QCheckBox* checkBox(const QString& name, const QString& caption) {
    auto* box = new QCheckBox(caption);
    box->setObjectName(name);
    return box;
}

QWidget* optionPanel(const QString& name, QCheckBox* first, QCheckBox* second) {
    auto* panel = new QWidget;
    panel->setObjectName(name);
    auto* rows = new QVBoxLayout(panel);
    rows->setContentsMargins(Theme::margin, 0, Theme::gap, 0);
    rows->setSpacing(0);
    rows->addWidget(first);
    rows->addWidget(second);
    return panel;
}

/// What somebody should know of a received file before he registers it: which of ours it is like, and what
/// comes with it, though he hasn't chosen that. Whoever copies a document of ours knows which one it is.
QString notesOn(const DocRecord& received, const RegisterOptions& options) {
    const bool isBase = received.DSIZE == externalBase;
    if ((!isBase && received.DSIZE != importedBase) || isFileOfOurs(RemoveExtension(received.SEEDFILE)))
        return {};
    const bool isOfOurs = options.predecessor || !options.original.document.DWGNO.isEmpty();
    const QString likeness = isBase || isOfOurs ? QString() : likenessToOurs(received).text;
    const QStringList with = companionsOf(received.SEEDFILE);
    QStringList notes;
    if (!likeness.isEmpty()) notes += likeness + ". If so, abort and use Collect New Revision.";
    if (!with.isEmpty()) notes += "Comes with " + with.join(", ");
    if (notes.isEmpty()) notes += noteOnWrapping(received.SEEDFILE);
    return notes.join(' ');
}

bool isField(const QString& key, QStringView member) {
    const DocField* field = memberOfField(key);
    return field && field->name == member;
}

}  // namespace

FrmNewDoc::FrmNewDoc()
    : Form("frmNewDoc"),
      m_tools(new ToolBar("Toolbar1")),
      m_banner(new Banner),
      m_tabs(new TabStrip("TabNewDoc")),
      m_grid(new PropertyGrid("GridNewDoc")),
      m_restrict(checkBox("chkRestrict", "Restrict A&ccess")),
      m_own(checkBox("chkOwn", "O&wn Document")),
      m_createPart(checkBox("chkCreatePart", "Create &Part")),
      m_asFolder(checkBox("chkNewFolder", "Create &As Folder")),
      m_folderProject(new ChoiceBox("lstFolderProject", ChoiceBox::Typing::ListOnly)),
      m_folder(new ChoiceBox("lstFolder")),
      m_status(new StatusBar("StatusBar1")) {
    setWindowTitle("Vellumark - Create New Document");
    addTools();
    m_banner->setObjectName("DetailBanner");
    m_grid->setAccessibleName("New Document Details");
    m_tabs->addTab("Document", m_grid);
    m_tabs->addTab("Part");
    m_tabs->setOffered(partTab, false);

    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_tools);
    rows->addWidget(m_banner);
    rows->addWidget(m_tabs, 1);
    rows->addWidget(makeFolderPanel());
    setCentralWidget(page);

    m_status->add("MESSAGE", {}, true);
    StatusPanel& external =
        m_status->add("EXTERNAL", "The document will be based on an external file. Click to clear");
    external.setPicture("CLIP");
    external.setText("External file");
    external.setClickable(true);
    m_status->add("WORKFLOW", "A workflow will be active").setPicture("WORKFLOW");
    setStatusBar(m_status);
    menus().add({"mnuExternal", "External", "", {{"mnuExternalGet", "Get External"}}, false});
    resize(820, 690);
    keepSize();
    listen();
}

void FrmNewDoc::addTools() {
    constexpr auto button = ToolItem::Kind::Button;
    m_tools->setAccessibleName("New Document Toolbar");
    m_tools->addAll({{"OPEN", "Register and Open", button, {}, "Register and Open"},
                     {"REGISTER", "Register Document", button, {}, "Register Document"},
                     {"REMATTACH", "Clear Attached Doc"},
                     {"FOLDER", "Register Doc Against Current Document"},
                     {"ABORT", "Abort Creation of new document", button, {}, "Abort"}});
    m_tools->addPanel("ACCESSHOLDER", optionPanel("OptionPanel", m_restrict, m_own));
    m_tools->addPanel("PARTSHOLDER", optionPanel("PartsOptions", m_createPart, m_asFolder))
        .setVisible(glb_ServerSettings.PartsEnabled);
    m_createPart->setEnabled(glb_blnSecCreatePart);
    (*m_tools)["FOLDER"].setEnabled(!GetDocKey(glb_CurrentDoc).DWGNO.isEmpty());
}

QWidget* FrmNewDoc::makeFolderPanel() {
    auto* panel = new FieldPanel(2);
    m_folderProject->setToolTip("Select project that folder is in");
    m_folder->setToolTip("Select folder to place new document in");
    panel->add(m_folderProject, "Folder Pro&ject");
    panel->add(m_folder, "&Folder");
    return panel;
}

void FrmNewDoc::listen() {
    connect(m_tools, &ToolBar::clicked, this, &FrmNewDoc::runTool);
    connect(m_grid, &PropertyGrid::edited, this, &FrmNewDoc::edited);
    // What is being typed counts too: a click on Register takes it over.
    connect(m_grid, &Grid::typing, this, [this] {
        if (m_grid->missing() != m_missingHere) subSetTools();
    });
    connect(m_grid, &Grid::menuWanted, this, [this](int row, int column, QPoint place) {
        const Property property = m_grid->properties().value(row);
        if (column == PropertyGrid::Value && isField(property.key, u"DSIZE") && !property.locked)
            menus().popUp("mnuExternal", place);
    });
    connect(&menus(), &Menus::clicked, this, [this] {
        subChooseExternalFile();
        showRows();
    });
    connect(m_tabs, &TabStrip::switching, this, [this] { m_grid->commitEdit(); });
    connect(m_tabs, &TabStrip::switched, this, [this] {
        showRows();
        goToFirstOpenRow();
    });
    connect(m_createPart, &QCheckBox::toggled, this, [this](bool ticked) {
        m_grid->commitEdit();
        m_tabs->setOffered(partTab, ticked);
        if (!ticked) m_tabs->showTab(documentTab);
        showRows();
    });
    connect(m_folderProject, &ChoiceBox::chosen, this, &FrmNewDoc::showFolderProject);
    connect(m_status, &StatusBar::clicked, this, [this](const QString& key) {
        if (key == u"EXTERNAL") clearAttachment();
    });
}

std::optional<FrmNewDoc::Outcome> FrmNewDoc::run(QWidget* owner, const DocRecord& prepared,
                                                 const RegisterOptions& options) {
    m_pending.emplace(prepared);
    m_part = partFor(prepared);
    m_options = options;
    m_notes = notesOn(m_pending->record(), options);
    m_folderProject->setItems(LoadProjectList(Entries::Enabled));
    showFolderProject(fnSafeTrim(prepared.PROJECT));
    showRows();
    goToFirstOpenRow();
    m_grid->setFocus();

    std::optional<Outcome> outcome;
    m_outcome = &outcome;
    CentreForm(*this);
    showAndWait(owner);
    return outcome;
}

bool FrmNewDoc::queryUnload(CloseReason reason) {
    if (m_registering) return false;
    if (reason == CloseReason::Code) return true;
    m_grid->commitEdit();
    return !m_entered || mayDiscardEntries();
}

void FrmNewDoc::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        unload(CloseReason::User);
    else
        Form::keyPressEvent(event);
}

void FrmNewDoc::showRows() {
    const bool part = m_tabs->current() == partTab;
    if (part) takeDefaults(m_part, m_pending->record());
    m_banner->setPicture(part ? "PART" : "DOCUMENT");
    m_banner->setTitle(part ? "New Part Info." : "New Document Info.");
    m_grid->setProperties(part ? newPartRows(m_part) : m_pending->subLoadDocRows());
    subSetTools();
}

void FrmNewDoc::goToFirstOpenRow() {
    const PropertySheet& rows = m_grid->properties();
    const auto first = std::ranges::find(rows, false, &Property::locked);
    if (first != rows.end()) m_grid->setCurrentCell(int(first - rows.begin()), PropertyGrid::Value);
}

void FrmNewDoc::subSetTools() {
    const bool part = m_tabs->current() == partTab;
    m_missingHere = m_grid->missing();
    QStringList missing = part ? missingProperties(m_pending->subLoadDocRows()) : m_missingHere;
    if (m_createPart->isChecked()) {
        QStringList ofPart = part ? m_missingHere : missingProperties(newPartRows(m_part));
        if (ofPart.isEmpty()) ofPart.append(CheckNewPart(m_part));
        missing += ofPart;
        missing.removeAll(QString());
    }
    const bool ready = missing.isEmpty();
    (*m_tools)["REGISTER"].setEnabled(ready);
    (*m_tools)["OPEN"].setEnabled(ready && (glb_strSwitch.isEmpty() || glb_strSwitch == u"/NEW"));
    const bool attached = !m_pending->attached().isEmpty();
    const QString notes = attached ? m_notes : QString();
    (*m_status)["MESSAGE"].setText(ready ? notes : stillMissing(missing));
    (*m_tools)["REMATTACH"].setEnabled(attached);
    (*m_status)["EXTERNAL"].setVisible(attached && m_pending->attached() == m_pending->record().SEEDFILE);
    const QString workflow =
        glb_ServerSettings.WORKFLOW ? fnGetDocWorkFlowName(m_pending->record()) : QString();
    (*m_status)["WORKFLOW"].setText(workflow);
    (*m_status)["WORKFLOW"].setVisible(!workflow.isEmpty());
}

/// The folder that has been chosen stays.
void FrmNewDoc::showFolderProject(const QString& project) {
    const QString folder = m_folder->text();
    m_folderProject->setText(project);
    m_folder->setItems(project.isEmpty() ? QStringList() : subLoadFoldersInProject(project));
    m_folder->setText(folder);
}

void FrmNewDoc::edited(const QString& key, const QString& value) {
    m_entered = true;
    bool taken = false;
    attempt("GridNewDoc_AfterEdit:", [&] {
        if (m_tabs->current() == partTab) {
            taken = value.isEmpty() || enterPartValue(m_part, key, value);
            // Where the document doesn't show it, it gets the number only if the part is created.
            if (taken && isField(key, u"PARTNO") && findProperty(m_pending->subLoadDocRows(), key))
                (void)m_pending->set(key, value);
            return;
        }
        const PendingDocument::Next next = m_pending->set(key, value);
        taken = next != PendingDocument::Next::Refused;
        // Both tabs show the same number: the last one that was typed counts.
        if (taken && !value.isEmpty() && isField(key, u"PARTNO")) SetPartFieldValue(m_part, key, value);
        if (next == PendingDocument::Next::ChooseFile)
            subChooseExternalFile();
        else if (taken && isField(key, u"PROJECT") && m_folderProject->text().isEmpty())
            showFolderProject(value);
    });
    showRows();
    if (!taken) m_grid->refuse(key);
}

void FrmNewDoc::subChooseExternalFile() {
    const DocRecord& record = m_pending->record();
    const QString path =
        ChooseDocumentFiles(this,
                            {.title = "Get External",
                             .folder = fnGetSpecialFolder("My Documents"),
                             .filter = documentFileFilter(fnSafeTrim(record.APP), fnSafeTrim(record.EXT))})
            .value(0);
    if (path.isEmpty())
        m_pending->clearAttachment();
    else
        m_pending->attach(path);
    m_notes = notesOn(m_pending->record(), m_options);
}

void FrmNewDoc::clearAttachment() {
    m_pending->clearAttachment();
    showRows();
}

void FrmNewDoc::runTool(const QString& key) {
    if (m_registering) return;
    if (key == u"ABORT") {
        unload();
        return;
    }
    if (!m_grid->finishEdit()) return;
    if (key == u"FOLDER")
        m_folder->setText(fnSafeTrim(glb_CurrentDoc.DWGNO) + ',' + fnSafeTrim(glb_CurrentDoc.SHEETNO));
    if (key == u"REMATTACH") clearAttachment();
    if ((key == u"OPEN" || key == u"REGISTER") && (*m_tools)[key].enabled()) registerDocument(key == u"OPEN");
}

void FrmNewDoc::registerDocument(bool open) {
    const bool withPart = m_createPart->isChecked();
    if (withPart && !mayCreateWithDocument(m_part)) return;
    DocRecord record = m_pending->record();
    // A part that is numbered like the document stays so when somebody else has got the number meanwhile.
    const bool alike = withPart && storedPartNo(record.PARTNO) == storedPartNo(m_part.PartNo);
    if (withPart && !alike) record.PARTNO = storedPartNo(m_part.PartNo);
    {
        const QScopedValueRollback busy(m_registering, true);
        m_options.own = m_own->isChecked();
        m_options.restrictAccess = m_restrict->isChecked();
        m_options.asFolder = m_asFolder->isChecked();
        m_options.folder = m_folder->text();
        const bool registered = subRegisterDoc(record, m_options);
        if (alike) m_part.PartNo = storedPartNo(record.PARTNO);
        if (!registered) {
            if (withPart && !alike) record.PARTNO = m_pending->record().PARTNO;
            m_pending->takeNumber(record);
            if (const QString file = m_pending->attached(); !file.isEmpty() && !files::exists(file))
                m_pending->clearAttachment();  // so that another can be chosen
            showRows();
            if (open)
                ask::message("Failed to Register Document so unable to open it", ask::Icon::Exclamation);
            return;
        }
        if (withPart) createWithDocument(m_part);
    }
    *m_outcome = Outcome{record, open};
    unload();
}
