#include "desktop/windows/desk_panel.h"

#include <QVBoxLayout>

#include "config/state.h"
#include "platform/windows/banner.h"
#include "register/state.h"
#include "startup/state.h"

DeskPanel::DeskPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent),
      m_context(context),
      m_banner(new Banner("Tray 1", "DOCS")),
      m_trays(new TabStrip("tabTitle", nullptr, TabStrip::Side::Left)),
      m_grid(new Grid("Titlegrid")) {
    setObjectName("PanelDesk");
    m_banner->setObjectName("ResultsBanner");
    m_banner->setPictureTip("Reload Desktop");
    connect(m_banner, &Banner::pictureClicked, this, [this] { m_context.run("mnuDeskUpdate"); });

    m_trays->addTab("Tray 1", m_grid);
    for (const char* tray : {"Tray 2", "Tray 3", "Recent", "Parts", "Items"}) m_trays->addTab(tray);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_banner);
    rows->addWidget(m_trays, 1);
}

void DeskPanel::load() {
    m_grid->clearRows();
    m_context.document.clear();
}

void DeskPanel::showState(const desk::Situation& now) {
    for (int tray = 0; tray < m_trays->count(); ++tray)
        m_trays->setOffered(tray, desk::tabOffered(desk::Strip::Title, tray, now));
}

bool DeskPanel::isRowGreyed() const {
    const int row = m_grid->currentRow();
    return row >= m_grid->firstRow() && m_grid->textColour(row, 4).rgb() == glb_lngGrey;
}
