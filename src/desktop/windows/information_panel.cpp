#include "desktop/windows/information_panel.h"

#include <QVBoxLayout>

#include "platform/windows/banner.h"

InformationPanel::InformationPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent),
      m_context(context),
      m_banner(new Banner("Document Info.", "DOCS")),
      m_tabs(new TabStrip("tabInformation")),
      m_grid(new Grid("GridDetail")) {
    setObjectName("PanelInformation");
    m_banner->setObjectName("SelectedBanner");
    m_grid->setHeadingRow(false);

    auto* page = new QWidget;
    page->setObjectName("BackPanelDoc");
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_banner);
    rows->addWidget(m_grid, 1);
    m_tabs->addTab("Details", page);
    for (const char* tab : {"Part Info", "File Detail", "Item"}) m_tabs->addTab(tab);

    auto* around = new QVBoxLayout(this);
    around->setContentsMargins({});
    around->addWidget(m_tabs);

    connect(m_tabs, &TabStrip::switched, this, &InformationPanel::refill);
    connect(&m_context.document, &CurrentDocument::changed, this, &InformationPanel::refill);
}

void InformationPanel::showState(const desk::Situation& now) {
    for (int tab = 0; tab < m_tabs->count(); ++tab)
        m_tabs->setOffered(tab, desk::tabOffered(desk::Strip::Information, tab, now));
    const int suitable = desk::suitableTab(desk::Strip::Information, m_tabs->current(), now);
    if (suitable == m_tabs->current()) return;
    m_tabs->showTab(suitable);
    refill();
}

void InformationPanel::refill() {
    m_grid->clearRows();
}
