#include "desktop/windows/query_panel.h"

#include <QVBoxLayout>

#include "desktop/windows/search/criteria_page.h"
#include "desktop/windows/search/search_tree.h"

QueryPanel::QueryPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent), m_tabs(new TabStrip("tabQuery")), m_tree(new SearchTree(context)) {
    setObjectName("PanelQuery");
    for (const char* caption : {"Search", "View", "Query", "Tree"}) m_tabs->addTab(caption);
    setPage(Search, m_tree);
    auto* around = new QVBoxLayout(this);
    around->setContentsMargins({});
    around->addWidget(m_tabs);

    connect(m_tabs, &TabStrip::switched, this, [this](int, int now) { m_chosen = now; });
}

void QueryPanel::setCriteria(CriteriaPage* page) {
    m_criteria = page;
    setPage(Query, page);
}

void QueryPanel::showState(const desk::Situation& now) {
    if (m_criteria) m_criteria->follow(now.desk);
    for (int tab = 0; tab < m_tabs->count(); ++tab)
        m_tabs->setOffered(tab, m_tabs->hasPage(tab) && desk::tabOffered(desk::Strip::Query, tab, now));
    const int suitable = desk::suitableTab(desk::Strip::Query, m_chosen, now);
    if (m_tabs->offered(suitable)) m_tabs->showTab(suitable);
}
