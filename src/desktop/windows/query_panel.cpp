#include "desktop/windows/query_panel.h"

#include <QVBoxLayout>

#include "register/state.h"

namespace {

const QString documentNode = QStringLiteral("SELDRAW");

constexpr const char* previousRevisions = "OLDVERS";

/// What can be shown of the current document: a node below its own, and the command that it runs.
struct Related {
    const char* key;
    const char* text;
    const char* picture;
    const char* command;
};
constexpr std::array related = {
    Related{"PARTS", "Parts", "SHOWPARTS", "mnuQuickShowParts"},
    Related{"REFS", "References", "SHOWREFS", "mnuQuickShowRefs"},
    Related{"FOLD", "Folder", "SHOWFOLD", "mnuQuickShowFolder"},
    Related{"WHEREUSED", "Where Used", "WHEREUSED", "mnuQuickShoWused"},
    Related{"WHEREREF", "Where Referenced", "WHEREREF", "mnuQuickShowReffed"},
    Related{previousRevisions, "Previous Revisions", "OLDVERS", "mnuSearchPrevious"},
};

QString nodeOf(const Related& one) {
    return documentNode + '\t' + one.key;
}

}  // namespace

QueryPanel::QueryPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent), m_context(context), m_tabs(new TabStrip("tabQuery")), m_tree(new Tree("Maintree")) {
    setObjectName("PanelQuery");
    m_tree->setAccessibleName("Search");
    for (const char* caption : {"Search", "View", "Query", "Tree"}) m_tabs->addTab(caption);
    setPage(Search, m_tree);
    auto* around = new QVBoxLayout(this);
    around->setContentsMargins({});
    around->addWidget(m_tabs);

    connect(m_tabs, &TabStrip::switched, this, [this](int, int now) { m_chosen = now; });
    connect(m_tree, &Tree::nodeClicked, this, &QueryPanel::choose);
    connect(&m_context.document, &CurrentDocument::changed, this, &QueryPanel::showDocument);
}

void QueryPanel::showState(const desk::Situation& now) {
    for (int tab = 0; tab < m_tabs->count(); ++tab)
        m_tabs->setOffered(tab, m_tabs->hasPage(tab) && desk::tabOffered(desk::Strip::Query, tab, now));
    const int suitable = desk::suitableTab(desk::Strip::Query, m_chosen, now);
    if (m_tabs->offered(suitable)) m_tabs->showTab(suitable);
}

void QueryPanel::showDocument() {
    m_tree->remove(documentNode);
    if (!CurrentDocument::isSelected()) return;
    const DocKey document = CurrentDocument::key();
    m_tree->add({}, {documentNode, document.DWGNO + ":" + document.SHEETNO, "DRAW"});
    const desk::Situation now = m_context.situation();
    for (const Related& one : related) {
        if (!m_context.commands.has(one.command) || !desk::menuState(one.command, now).visible) continue;
        if (one.key == previousRevisions && glb_CurrentDoc.REV <= 0) continue;
        m_tree->add(documentNode, {nodeOf(one), one.text, one.picture});
    }
    m_tree->setOpen(documentNode, true);
}

void QueryPanel::choose(const QString& node) {
    for (const Related& one : related)
        if (node == nodeOf(one)) return m_context.run(one.command);
}
