#include "desktop/windows/search/register_tree_page.h"

#include <QShowEvent>
#include <QTimer>
#include <QVBoxLayout>

#include "desktop/desk_documents.h"
#include "desktop/search/search.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/query_panel.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "register/read.h"

namespace {

/// So many nodes are added before the window is drawn again.
constexpr qsizetype atOnce = 10'000;

}  // namespace

RegisterTreePage::RegisterTreePage(const DeskContext& context, QWidget* parent)
    : QWidget(parent),
      m_context(context),
      m_names(new ChoiceBox("Treelist", ChoiceBox::Typing::ListOnly)),
      m_registers(new ChoiceBox("TreeDataList", ChoiceBox::Typing::ListOnly)),
      m_nodes(new Tree("TreeView1")) {
    m_names->setAccessibleName("Register Tree");
    m_names->setPlaceholderText("Choose a tree");
    m_registers->setAccessibleName("Data Type");
    m_registers->setToolTip("Database to search");
    m_registers->setMinimumContentsLength(5);
    m_registers->setItems({"MAIN", "ARCH", "SCAN"});
    m_registers->setText("MAIN");
    m_nodes->setAccessibleName("Register Tree");

    auto* choices = new QHBoxLayout;
    choices->addWidget(m_names, 1);
    choices->addWidget(m_registers);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addLayout(choices);
    rows->addWidget(m_nodes, 1);

    connect(m_names, &ChoiceBox::chosen, this, &RegisterTreePage::LoadRegisterTree);
    connect(m_registers, &ChoiceBox::chosen, this, [this] {
        if (m_tree.kind == RegisterTree::Kind::Fields) LoadRegisterTree();
    });
    connect(m_nodes, &Tree::nodeOpened, this, &RegisterTreePage::open);
    connect(m_nodes, &Tree::nodeClicked, this, &RegisterTreePage::search);
    connect(m_nodes, &Tree::menuWanted, this,
            [this](const QString&, const QPoint& place) { showMenu(place); });
    addCommands();
}

void RegisterTreePage::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    // Reading takes time; the page is there first.
    if (!event->spontaneous()) QTimer::singleShot(0, this, &RegisterTreePage::LoadTreeNames);
}

void RegisterTreePage::LoadTreeNames() {
    attempt("LoadTreeNames:", [this] { m_names->setItems(registerTreeNames()); });
    if (m_names->count() != 1 || m_names->itemText(0) == m_shown) return;
    m_names->setCurrentIndex(0);
    LoadRegisterTree();
}

void RegisterTreePage::LoadRegisterTree() {
    const QString name = m_names->text();
    if (name.isEmpty()) return;
    bool begun = false;
    m_context.search([&] {
        begun = true;
        m_shown.clear();
        m_documents.clear();
        m_nodes->clearNodes();
        m_tree = readRegisterTree(name);
        m_tree.levels = knownLevels(m_tree.levels, m_registers->text());
        m_names->setToolTip(m_tree.levels.isEmpty() ? QString()
                                                    : "Tree structure >" + m_tree.levels.join('>'));
        showFolders();
        if (!m_tree.levels.isEmpty()) AddFieldNodes({});
        // One that failed or was stopped is read again when people come back to the page.
        if (m_nodes->topLevelItemCount() > 0) m_shown = name;
        return false;
    });
    // A tray is still being loaded.
    if (!begun) QTimer::singleShot(100, this, &RegisterTreePage::LoadRegisterTree);
}

void RegisterTreePage::showFolders() {
    for (const RegisterFolder& folder : m_tree.folders)
        m_nodes->add(folder.parent, {folder.name, folder.caption, folder.empty ? "HOLD" : "FOLD",
                                     folder.empty ? "" : "OPENFOLD"});
}

void RegisterTreePage::AddFieldNodes(const QString& parent) {
    const qsizetype level = parent.isEmpty() ? 0 : m_nodes->path(parent).size();
    const bool last = level + 1 == m_tree.levels.size();
    attempt("AddFieldNodes:", [&] {
        const waits::Busy busy;
        const auto values =
            readFieldValues(m_registers->text(), m_tree.levels[level], m_documents.value(parent));
        if (!values) return;
        for (qsizetype i = 0; i < values->size(); ++i) {
            if (i % atOnce == atOnce - 1) waits::yield();
            const QString node = parent + 'k' + QString::number(i + 1);
            m_nodes->add(parent, {node, (*values)[i].text, "FOLD", "OPENFOLD", {}, !last});
            m_documents.insert(node, (*values)[i].documents);
        }
        if (!parent.isEmpty()) m_nodes->setMore(parent, false);
    });
}

void RegisterTreePage::open(const QString& node) {
    if (m_tree.kind != RegisterTree::Kind::Fields || !m_nodes->childrenOf(node).isEmpty()) return;
    m_context.search([&] {
        AddFieldNodes(node);
        return false;
    });
    // It could not be read now: the next time it is opened.
    if (m_nodes->childrenOf(node).isEmpty()) m_nodes->setOpen(node, false);
}

void RegisterTreePage::search(const QString& node) {
    m_context.search([&] {
        const QString source = m_registers->text();
        return m_tree.kind == RegisterTree::Kind::Folders ? LoadTreeGroupDocs(node, source)
                                                          : SQLSearchByADO(source, m_documents.value(node));
    });
}

// --- filing

QString RegisterTreePage::folder() const {
    const bool marked = m_tree.kind == RegisterTree::Kind::Folders && !m_nodes->selectedItems().isEmpty();
    return marked ? m_nodes->current() : QString();
}

void RegisterTreePage::showMenu(const QPoint& place) {
    if (!folder().isEmpty()) m_context.popUp("mnuAdd", place);
}

void RegisterTreePage::file(const QList<DocKey>& documents) {
    if (folder().isEmpty()) return;
    attempt("MnuAddSel:", [&] {
        QList<DocKey> filed, gone;
        for (const DocRecord& document : stillThere(documents, &gone)) filed.append(GetDocKey(document));
        fileInFolder(filed, folder());
        const QString what = documents.isEmpty() ? QStringLiteral("No document is ticked: nothing")
                             : filed.size() == 1 ? filed.first().DWGNO
                                                 : QString("%1 documents").arg(filed.size());
        showStatus(what + " added to " + m_nodes->text(folder()));
        tellOfGone("These documents have not been filed", gone);
    });
}

void RegisterTreePage::addCommands() {
    desk::Commands& commands = m_context.commands;
    commands.add({"MnuAddSel0", desk::rules::withDocument, [this] { file({CurrentDocument::key()}); },
                  desk::Command::Needs::Document});
    commands.add({"MnuAddSel1", desk::rules::always, [this] { file(knownDeskDocs(DeskDocs::Selected)); }});
    commands.add({"MnuAddSel2", desk::rules::always, [this] {
                      if (ask::confirmed("Are you sure you wish to add all desktop items to this folder"))
                          file(knownDeskDocs(DeskDocs::All));
                  }});
}

void addRegisterTrees(const DeskContext& desk) {
    Form::of<Folfound>().query().setPage(QueryPanel::RegisterTree, new RegisterTreePage(desk));
}
