#include "desktop/windows/search/search_tree.h"

#include "config/state.h"
#include "desktop/search/personal.h"
#include "desktop/search/saved_search.h"
#include "desktop/search/tree_searches.h"
#include "foundation/report.h"
#include "platform/ask/ask.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/visible_projects.h"

namespace {

const QString personal = QStringLiteral("PERSONAL"), searches = QStringLiteral("SEARCH"),
              projects = QStringLiteral("D1"), registers = QStringLiteral("D2"), saved = QStringLiteral("D5"),
              times = QStringLiteral("D6"), document = QStringLiteral("SELDRAW");

/// What can be shown of the current document, and the command that does it.
struct Related {
    const char *key, *text, *picture, *command;
};
constexpr const char* previousRevisions = "OLDVERS";
constexpr std::array related = {
    Related{"PARTS", "Parts", "SHOWPARTS", "mnuQuickShowParts"},
    Related{"REFS", "References", "SHOWREFS", "mnuQuickShowRefs"},
    Related{"FOLD", "Folder", "SHOWFOLD", "mnuQuickShowFolder"},
    Related{"WHEREUSED", "Where Used", "WHEREUSED", "mnuQuickShoWused"},
    Related{"WHEREREF", "Where Referenced", "WHEREREF", "mnuQuickShowReffed"},
    Related{previousRevisions, "Previous Revisions", "OLDVERS", "mnuSearchPrevious"},
};

/// Names may repeat within a list, so that its nodes are numbered, too.
QString keyOf(const QString& kind, qsizetype number, const QString& name) {
    return kind + '\t' + QString::number(number) + '\t' + name;
}

}  // namespace

SearchTree::SearchTree(const DeskContext& context, QWidget* parent)
    : Tree("Maintree", parent), m_context(context) {
    setAccessibleName("Search");
    TreeInit();
    connect(this, &Tree::nodeClicked, this, &SearchTree::choose);
    connect(this, &Tree::nodeOpened, this, [this](const QString& node) {
        if (node != document) showBranch(node);  // that one opens by itself, while people look elsewhere
    });
    connect(&m_context.document, &CurrentDocument::changed, this, &SearchTree::showDocument);
}

void SearchTree::TreeInit() {
    addPersonal();
    add({}, {searches, "Search", "SMALLSEARCHES"});
    const struct {
        TreeNode group;
        void (SearchTree::*fill)();
    } lists[] = {{{projects, "Project", "PROJECTS"}, &SearchTree::addProjects},
                 {{registers, "Register", "PROJECTS"}, &SearchTree::addRegisters},
                 {{saved, "Saved Searches", "SMALLSEARCHES"}, &SearchTree::addSavedSearches},
                 {{times, "Time Searches", "SMALLSEARCHES"}, &SearchTree::addTimeSearches}};
    for (const auto& [group, fill] : lists) {
        add(searches, group);
        attempt("TreeInit:", [&, fill = fill] { (this->*fill)(); });
    }
    setOpen(personal, true);
    setOpen(searches, true);
}

void SearchTree::addPersonal() {
    add({}, {personal, "Personal", "SMALLPERSON"});
    addSearch(personal, {"PERSONAL\tLASTMAIL", "Mail In", "SMALLMAIL"}, LoadMailInTray);
    for (const int count : {5, 10, 25}) {
        const QString number = QString::number(count);
        addSearch(personal, {"PERSONAL\tLAST" + number, "Last " + number, "SMALLCLOCK"},
                  [count] { return SearchLastUsedDocs(count); });
    }
    addSearch(personal, {"PERSONAL\tLASTWFIN", "Workflow docs waiting for me", "WFIN"},
              [] { return SearchWorkflowDocs("IN"); });
    addSearch(personal, {"PERSONAL\tLASTWFOUT", "My workflow docs", "WFOUT"},
              [] { return SearchWorkflowDocs("OUT"); });
}

void SearchTree::addProjects() {
    int number = 0;
    for (const QString& name : LoadProjectList(Entries::All))
        addSearch(projects, {keyOf("PROJECT", ++number, name), name, "PROJECT"},
                  [name] { return SearchTreeNode("PROJECT", name); });
}

void SearchTree::addRegisters() {
    int number = 0;
    for (const QString& name : std::as_const(glb_RegisterNames))
        if (!name.isEmpty())
            addSearch(registers, {keyOf("REGISTER", ++number, name), name, "SMALLREGISTER"},
                      [name] { return SearchTreeNode("DRAWINGREGISTER", name); });
}

void SearchTree::addSavedSearches() {
    int number = 0;
    for (const SavedSearch& one : savedSearches())
        addSearch(saved, {keyOf("SAVEDSEARCH", ++number, one.name), one.name, "SMALLSEARCH"},
                  [statement = one.statement] { return SearchTreeNode("SAVEDSEARCHES", statement); });
}

void SearchTree::addTimeSearches() {
    for (const int days : {1, 2, 7, 14, 31}) {
        const QString number = QString::number(days);
        const QString key = days == 1 ? "TODAY" : number + "DAYS";
        addSearch(times,
                  {"TIMESEARCHES\t" + key + '\t' + number, days == 1 ? "Today" : "Within " + number + "Days",
                   "SMALLSEARCH"},
                  [days] { return SearchByDocDate(days); });
    }
}

void SearchTree::addSearch(const QString& parent, const TreeNode& node, std::function<bool()> search) {
    add(parent, node);
    m_actions.insert(node.key, [this, search = std::move(search)] { m_context.search(search); });
}

void SearchTree::showDocument() {
    remove(document);
    if (!CurrentDocument::isSelected()) return;
    const DocKey key = CurrentDocument::key();
    add({}, {document, key.DWGNO + ":" + key.SHEETNO, "DRAW"});
    const desk::Situation now = m_context.situation();
    for (const Related& one : related) {
        if (!m_context.commands.state(one.command, now).visible) continue;
        if (one.key == previousRevisions && glb_CurrentDoc.REV <= 0) continue;
        const QString node = document + '\t' + one.key;
        add(document, {node, one.text, one.picture});
        m_actions.insert(node, [this, command = one.command] { m_context.run(command); });
    }
    setOpen(document, true);
}

void SearchTree::choose(const QString& node) {
    // Chosen, an action may take its own branch out of the tree.
    const Action action = m_actions.value(node);
    if (glb_IntCurrentDesktop > recentTray)
        ask::message("Select a valid desktop first", ask::Icon::Information);
    else if (action)
        action();
}
