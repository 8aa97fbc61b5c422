#include "desktop/windows/detail_panel.h"

#include <QVBoxLayout>
#include <algorithm>

#include "desktop/windows/document_card.h"

DetailPanel::DetailPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent),
      m_card(new DocumentCard("DetailCard", false, context.document)),
      m_tabs(new TabStrip("tabDetail")) {
    setObjectName("PanelDetail");
    int tab = 0;
    for (const char* caption : {"Dist.", "History", "B.O.M", "Activity", "Items", "Insp."}) {
        QWidget* place = m_places[tab++] = new QWidget;
        auto* layout = new QVBoxLayout(place);
        layout->setContentsMargins({});
        m_tabs->addTab(caption, place);
    }
    m_tabs->hide();
    auto* around = new QVBoxLayout(this);
    around->setContentsMargins({});
    around->setSpacing(0);
    around->addWidget(m_card);
    around->addWidget(m_tabs, 1);
    setMaximumHeight(m_card->sizeHint().height());
}

void DetailPanel::setPage(Tab tab, QWidget* page) {
    m_places[tab]->layout()->addWidget(page);
    m_filled[tab] = true;
    m_card->hide();
    m_tabs->show();
    setMaximumHeight(QWIDGETSIZE_MAX);
}

bool DetailPanel::hasPages() const {
    return std::find(m_filled.begin(), m_filled.end(), true) != m_filled.end();
}

void DetailPanel::showState(const desk::Situation& now) {
    for (int tab = 0; tab < m_tabs->count(); ++tab)
        m_tabs->setOffered(tab, m_filled[tab] && desk::tabOffered(desk::Strip::Detail, tab, now));
    if (m_tabs->offered(m_tabs->current())) return;
    for (int tab = 0; tab < m_tabs->count(); ++tab)
        if (m_tabs->offered(tab)) return m_tabs->setCurrent(tab);
}
