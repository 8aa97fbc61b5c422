#include "transmittals/windows/frm_alter_list.h"

#include <QVBoxLayout>

#include "docfiles/services.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tool_bar.h"
#include "register/desk_list.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/operations.h"
#include "startup/result_security.h"
#include "transmittals/send/outgoing.h"

namespace {

class FrmAlterList : public Form {
public:
    FrmAlterList()
        : Form("FrmAlterList"),
          m_tools(new ToolBar("Toolbar1")),
          m_grid(new Grid("grdAttach")),
          m_status(new StatusBar("StatusBar1")) {
        setWindowTitle("Vellumark Attachments");
        m_tools->setAccessibleName("Attachments Toolbar");
        m_tools->addAll({{"VIEW", "View Document", ToolItem::Kind::TwoState},
                         {"SENDDESKLIST", "Send documents to current desktop list"},
                         {"EXIT", "Accept Attachments", ToolItem::Kind::Button, "ACCEPT"}});
        (*m_tools)["EXIT"].setShortcut("Esc");
        (*m_tools)["VIEW"].setEnabled(provided<FullView>() != nullptr);
        addToolBar(m_tools);
        m_grid->setAccessibleName("Attached Documents");
        m_grid->setFormatText("<DwgNo|<Sht|<Db|<Title");
        m_grid->setStretchColumn(3);
        auto* page = new QWidget;
        auto* rows = new QVBoxLayout(page);
        rows->setContentsMargins(0, 0, 0, 0);
        rows->setSpacing(0);
        rows->addWidget(new Banner("Attached Documents", "CLIP"));
        rows->addWidget(m_grid, 1);
        setCentralWidget(page);
        m_status->add("MESSAGE", {}, true);
        m_status->add("MODE");
        setStatusBar(m_status);
        resize(580, 360);

        connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) {
            if (key == u"VIEW") viewCurrent();
            if (key == u"SENDDESKLIST") sendToDesk();
            if (key == u"EXIT") unload();
        });
        connect(m_grid, &Grid::cellClicked, this, [this] {
            if ((*m_tools)["VIEW"].ticked()) viewCurrent();
        });
    }

    void list(const QList<DocKey>& documents) {
        m_grid->clearRows();
        m_documents = documents;
        const QList<std::optional<DocRecord>> known = knownDocuments(documents);
        for (qsizetype at = 0; at < documents.size(); ++at) {
            const DocKey& key = documents.at(at);
            m_grid->addRow(QStringList{key.DWGNO, key.SHEETNO, key.DBSOURCE,
                                       known.at(at) ? known.at(at)->TITLE : QString()});
        }
        m_grid->fitColumns();
    }

private:
    /// A message may name documents that its reader may not know of, and any number of them.
    static QList<std::optional<DocRecord>> knownDocuments(QList<DocKey> documents) {
        // What names no register isn't looked for, but keeps its place.
        for (DocKey& key : documents)
            if (!namesRegister(key.DBSOURCE)) key = {};
        const QList<bool> known = mayKnowOf(documents);
        QList<std::optional<DocRecord>> found = findDocuments(documents);
        for (qsizetype at = 0; at < found.size(); ++at)
            if (!known.at(at) || documents.at(at).DWGNO.isEmpty()) found[at].reset();
        return found;
    }

    void viewCurrent() {
        auto* viewer = provided<FullView>();
        if (!viewer || m_grid->currentRow() < m_grid->firstRow()) return;
        const DocKey& key = m_documents[m_grid->currentRow() - m_grid->firstRow()];
        attempt("FrmAlterList:", [&] {
            const auto document = knownDocuments({key}).first();
            if (document && objectionTo(Operation::View, *document).isEmpty())
                viewer->subLoadFullView(*document);
            else if (document)
                (*m_status)["MESSAGE"].setText("You may not view this document");
            else if (namesRegister(key.DBSOURCE))
                (*m_status)["MESSAGE"].setText(
                    key.DWGNO + " Sht. " + key.SHEETNO + ' ' +
                    (mayKnowOf({key}).first() ? whatBecameOf(key) : "Couldn't be located"));
        });
    }

    void sendToDesk() {
        int added = 0;
        attempt("FrmAlterList:", [&] {
            for (const auto& document : knownDocuments(m_documents)) {
                if (!document || !AddToDeskTable({document->DWGNO, document->SHEETNO, document->PARTNO,
                                                  document->DBSOURCE, document->PROJECT, -1},
                                                 deskTable(0)))
                    continue;
                ++added;
                // The list on the screen may be that of another tray.
                if (glb_IntCurrentDesktop == 0) RefreshDesktopRow(*document);
            }
        });
        (*m_status)["MESSAGE"].setText(
            QString("%1 of %2 on the first desk tray").arg(added).arg(m_documents.size()));
    }

    ToolBar* m_tools;
    Grid* m_grid;
    StatusBar* m_status;
    QList<DocKey> m_documents;
};

}  // namespace

void ShowAttachments(QWidget* owner, const QList<DocKey>& documents) {
    auto& window = Form::of<FrmAlterList>();
    window.list(documents);
    if (!window.isVisible()) CentreForm(window);
    window.showOwned(owner);
}
