#include "desktop/windows/detail_panel.h"

#include <QVBoxLayout>

#include "desktop/windows/document_card.h"

DetailPanel::DetailPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent), m_card(new DocumentCard(context.document)), m_tabs(new TabStrip("tabDetail")) {
    setObjectName("PanelDetail");
    for (const char* caption : {"Dist.", "History", "B.O.M", "Activity", "Items", "Insp."})
        m_tabs->addTab(caption);
    auto* around = new QVBoxLayout(this);
    around->setContentsMargins({});
    around->setSpacing(0);
    around->addWidget(m_card);
    around->addWidget(m_tabs, 1);
    showTabs(false);
}

void DetailPanel::showState(const desk::Situation& now) {
    int first = -1;
    for (int tab = m_tabs->count() - 1; tab >= 0; --tab) {
        m_tabs->setOffered(tab, m_tabs->hasPage(tab) && desk::tabOffered(desk::Strip::Detail, tab, now));
        if (m_tabs->offered(tab)) first = tab;
    }
    if (first >= 0 && !m_tabs->offered(m_tabs->current())) m_tabs->setCurrent(first);
    showTabs(first >= 0);
}

void DetailPanel::showTabs(bool shown) {
    m_hasTabs = shown;
    m_tabs->setVisible(shown);
    m_card->setVisible(!shown);
    setMaximumHeight(shown ? QWIDGETSIZE_MAX : m_card->sizeHint().height());
}
