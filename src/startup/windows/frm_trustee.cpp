#include "startup/windows/frm_trustee.h"

#include "config/state.h"
#include "foundation/report.h"
#include "platform/windows/form.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "startup/windows/trustee_page.h"

namespace {

constexpr int documentTab = 0, projectTab = 1;

class FrmTrustee : public Form {
public:
    FrmTrustee()
        : Form("frmTrustee"),
          m_document(new DocumentTrustees),
          m_project(new ProjectTrustees),
          m_tabs(new TabStrip("tabTrustee")),
          m_status(new StatusBar("StatusBar1")) {
        setWindowTitle("Vellumark Trustees");
        setTitleButtons(false, false);
        auto* tools = new ToolBar("Toolbar1");
        tools->setAccessibleName("Trustees Toolbar");
        constexpr auto button = ToolItem::Kind::Button;
        tools->addAll({{"UNLOCK", "Remove Security for this item", button, {}, "Make Public"},
                       {"ADDPERSON", "Add a person to the list of trustees", button, "ADDUSER", "Add Person"},
                       {"ADDGROUP", "Add a group to the list of trustees", button, {}, "Add Group"},
                       {"DELETE", "Remove an entry from the list", button, "BIN", "Remove"},
                       {"EXIT", "Leave Security", button, "CROSS", "Close"}});
        (*tools)["EXIT"].setShortcut("Esc");
        addToolBar(tools);
        m_tabs->addTab("Document", m_document);
        m_tabs->addTab("Project", m_project);
        setCentralWidget(m_tabs);
        m_status->add("MESSAGE", {}, true);
        m_status->add("MODE");
        setStatusBar(m_status);
        resize(620, 520);
        keepSize();
        connect(tools, &ToolBar::clicked, this, &FrmTrustee::run);
        connect(m_tabs, &TabStrip::switched, this, &FrmTrustee::showPage);
    }

    void show(QWidget* owner, const DocKey& document) {
        const bool chosen = !document.DWGNO.trimmed().isEmpty();
        m_key = document;
        m_tabs->showTab(chosen ? documentTab : projectTab);
        m_tabs->setOffered(documentTab, chosen);
        showPage();
        CentreForm(*this);
        showAndWait(owner);
    }

private:
    void showPage() {
        const bool document = m_tabs->current() == documentTab;
        if (document)
            m_document->show(m_key);
        else
            m_project->showProjects();
        if (document && !glb_ServerSettings.DocumentSecurity) say("Warning! Document security disabled");
        if (!document && !glb_ServerSettings.ProjectSecurity) say("Warning! Project security disabled");
    }

    void say(const QString& text) { (*m_status)["MESSAGE"].setText(text); }

    void run(const QString& key) {
        TrusteePage& page = m_tabs->current() == documentTab ? static_cast<TrusteePage&>(*m_document)
                                                             : static_cast<TrusteePage&>(*m_project);
        if (key == "EXIT") unload();
        if (key == "DELETE") page.removeCurrent();
        if (key == "ADDPERSON" && page.ready()) page.addPeople();
        if (key == "ADDGROUP" && page.ready()) page.addGroup();
        if (key == "UNLOCK" && page.ready()) makePublic(page);
    }

    void makePublic(TrusteePage& page) {
        const QString question = "Are you sure you want to make \r\n" + page.subject() + "\r\nPublic";
        if (ask::confirmed(question, ask::Icon::Question, "Vellumark - Security", 2)) page.removeAll();
        unload();
    }

    DocKey m_key;
    DocumentTrustees* m_document;
    ProjectTrustees* m_project;
    TabStrip* m_tabs;
    StatusBar* m_status;
};

}  // namespace

void ShowTrustees(QWidget* owner, const DocKey& document) {
    Form::of<FrmTrustee>().show(owner, document);
}
