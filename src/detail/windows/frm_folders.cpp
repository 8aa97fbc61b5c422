#include "detail/windows/frm_folders.h"

#include <QBoxLayout>
#include <QKeyEvent>

#include "config/state.h"
#include "desktop/current_document.h"
#include "desktop/desk_documents.h"
#include "desktop/row_colour.h"
#include "detail/folder_list.h"
#include "foundation/report.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"
#include "startup/visible_projects.h"

namespace {

QList<DocKey> documentsFor(const QString& key) {
    if (key == "ADDSINGLE") return {CurrentDocument::key()};
    return knownDeskDocs(key == "ADDSELECTED" ? DeskDocs::Selected : DeskDocs::All);
}

class FrmFolders : public Form {
public:
    FrmFolders()
        : Form("frmFolders"),
          m_tools(new ToolBar("Toolbar1")),
          m_projects(new ChoiceBox("lstProjects", ChoiceBox::Typing::ListOnly)),
          m_register(new ChoiceBox("lstData", ChoiceBox::Typing::ListOnly)),
          m_grid(new Grid("grdFolders")),
          m_status(new StatusBar("StatusBar1")) {
        setWindowTitle(" Vellumark Folders");
        setTitleButtons(false, false);
        m_tools->setAccessibleName("Folder Tools");
        m_tools->addAll({{"DELETE", "Delete Entry"},
                         {"ADDSINGLE", "Add currently selected document"},
                         {"ADDSELECTED", "Add desktop selections"},
                         {"ADDDESKTOP", "Add whole desktop"},
                         {"EXIT", "Leave Folders"}});
        m_grid->setAccessibleName("Folders");
        m_grid->setFormatText("<+|<DwgNo|<Sht|<Db|<Title");
        m_grid->setStretchColumn(4);
        m_status->add("MESSAGE", {}, true).setText("Choose a project");
        m_status->add("MODE");
        setStatusBar(m_status);
        setCentralWidget(makePage());
        resize(720, 500);
        keepSize();

        connect(m_projects, &ChoiceBox::chosen, this, [this] { showFolders(); });
        connect(m_grid, &Grid::currentRowChanged, this, [this] { showTools(); });
        connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) { run(key); });
    }

protected:
    void load() override {
        CentreForm(*this);
        m_projects->setItems(LoadProjectList(Entries::All) << allProjects);
        m_register->setItems({"MAIN", "ARCH"});
        m_register->setText("MAIN");
        m_projects->setFocus();
        m_grid->fitColumns();
        showTools();
    }

    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Escape) return Form::keyPressEvent(event);
        unload();
    }

private:
    QWidget* makePage() {
        auto* banner = new Banner("Folder Entries", "OPENFOLD");
        banner->addControl(m_tools);
        auto* fields = new FieldPanel(2);
        fields->add(m_projects, "&Project");
        fields->add(m_register, "&Data");
        fields->setContentsMargins(Theme::margin, Theme::gap, Theme::margin, Theme::gap);
        auto* page = new QWidget;
        auto* rows = new QVBoxLayout(page);
        rows->setContentsMargins({});
        rows->setSpacing(0);
        rows->addWidget(banner);
        rows->addWidget(fields);
        rows->addWidget(m_grid, 1);
        return page;
    }

    /// The row of a folder becomes the current one; without one, the last row does.
    void showFolders(const std::optional<DocKey>& folder = {}) {
        m_rows.clear();
        m_grid->clearRows();
        attempt("Loadfolders:", [this] { m_rows = Loadfolders(m_projects->text(), m_register->text()); });
        int current = int(m_rows.size()), folders = 0;
        for (const FolderRow& listed : std::as_const(m_rows)) {
            const DocKey& document = listed.document;
            const int row = m_grid->addRow(
                QStringList{{}, document.DWGNO, document.SHEETNO, document.DBSOURCE, listed.title});
            if (listed.isEntry) {
                m_grid->setRowOutlineLevel(row, 1);
                m_grid->setBackColour({row}, behindTexts(glb_UserDeskSettings.FolderColour));
                m_grid->setBackColour({row, 0}, softened(glb_UserDeskSettings.FolderColour));
                continue;
            }
            ++folders;
            if (listed.folder == folder) current = row;
        }
        m_grid->fitColumns();
        if (!m_rows.isEmpty()) m_grid->setCurrentRow(current);
        (*m_status)["MESSAGE"].setText(folders == 1 ? "1 folder" : QString::number(folders) + " folders");
        (*m_status)["MODE"].setText(m_register->text());
        showTools();
    }

    [[nodiscard]] std::optional<FolderRow> currentRow() const {
        if (m_grid->currentRow() < m_grid->firstRow()) return {};
        return m_rows.at(m_grid->currentRow() - m_grid->firstRow());
    }

    void showTools() {
        const std::optional<FolderRow> row = currentRow();
        (*m_tools)["DELETE"].setEnabled(row.has_value());
        for (const char* key : {"ADDSINGLE", "ADDSELECTED", "ADDDESKTOP"})
            (*m_tools)[key].setEnabled(row && !row->isEntry);
        if (!CurrentDocument::isSelected()) (*m_tools)["ADDSINGLE"].setEnabled(false);
    }

    void run(const QString& key) {
        if (key == "EXIT") return void(unload());
        const std::optional<FolderRow> row = currentRow();
        if (!row) return;
        const auto change = [&] {
            if (key == "DELETE")
                removeFolderRow(*row);
            else
                (void)addToFolder(row->folder, documentsFor(key));
        };
        attempt({}, change, ask::Icon::Exclamation);
        showFolders(row->folder);
    }

    ToolBar* m_tools;
    ChoiceBox *m_projects, *m_register;
    Grid* m_grid;
    StatusBar* m_status;
    QList<FolderRow> m_rows;  ///< as the grid has them
};

}  // namespace

void ShowFolders(QWidget* owner) {
    Form::of<FrmFolders>().showAndWait(owner);
}
