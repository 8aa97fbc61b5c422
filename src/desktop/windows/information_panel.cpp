#include "desktop/windows/information_panel.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QVBoxLayout>

#include "config/doc_details.h"
#include "foundation/report.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"
#include "platform/windows/banner.h"
#include "register/state.h"

namespace {

constexpr std::array captions = {"Details", "Part Info", "File Detail", "Item"};
constexpr std::array titles = {"Document Info.", "Parts Info.", "File Info.", "Item Info."};

/// The same fields stand in the same places for every document, so the person's place in the list stays.
void list(DetailFields which, Grid& grid) {
    const QList<DetailRow> fields = docDetails(glb_CurrentDoc, which);
    const bool selected = CurrentDocument::isSelected();
    grid.setRowCount(static_cast<int>(fields.size()));
    for (int row = 0; row < fields.size(); ++row) {
        QString value = fields[row].value;
        if (fields[row].field == "ISSDATE" && values::isUnset(glb_CurrentDoc.ISSDATE)) value = "Not Issued";
        if (!selected && fields[row].field != "TITLE") value.clear();
        grid.setRowText(row, {fields[row].label, value});
    }
}

}  // namespace

InformationPanel::InformationPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent),
      m_context(context),
      m_banner(new Banner(titles[Details], "DOCS")),
      m_tabs(new TabStrip("tabInformation")),
      m_grid(new Grid("GridDetail")),
      m_toolBar(new ToolBar("InfoTools")) {
    setObjectName("PanelInformation");
    m_banner->setObjectName("SelectedBanner");
    m_grid->setAccessibleName("Information");
    m_grid->setHeadingRow(false);
    m_grid->setFormatText("<|<");
    m_grid->setStretchColumn(1);
    m_grid->fitRows(1);

    auto* page = new QWidget;
    page->setObjectName("BackPanelDoc");
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_banner);
    rows->addWidget(m_toolBar);
    m_toolBar->hide();
    rows->addWidget(m_grid, 1);
    for (const char* caption : captions) m_tabs->addTab(caption, m_tabs->count() == 0 ? page : nullptr);
    auto* around = new QVBoxLayout(this);
    around->setContentsMargins({});
    around->addWidget(m_tabs);

    provide(Details, [](Grid& grid) { list(DetailFields::Full, grid); });
    provide(FileDetail, [](Grid& grid) { list(DetailFields::File, grid); });
    connect(m_tabs, &TabStrip::switched, this, [this](int, int tab) {
        m_chosen = tab;
        refill();
    });
    connect(&m_context.document, &CurrentDocument::changed, this, &InformationPanel::refill);
    connect(m_grid, &Grid::menuWanted, this,
            [this](int, int, QPoint place) { m_context.popUp("mnuCopy", place); });
    m_context.commands.add({"mnuCopyToClipboard", desk::rules::always, [this] { copyCell(); }});
}

void InformationPanel::provide(Tab tab, std::function<void(Grid&)> fill) {
    m_fill.insert(tab, std::move(fill));
}

void InformationPanel::addTool(Tab tab, const ToolItem& button, const desk::Rule& rule,
                               const std::function<void()>& run) {
    m_tools.append({tab, button.key, rule});
    connect(&m_toolBar->add(button), &Entry::clicked, this, [this, key = button.key, run] {
        const waits::Command once("InfoTools " + key);
        if (!once) return;
        const QPointer<InformationPanel> alive(this);
        attempt("InfoTools:", run);
        if (alive) refill();
    });
}

void InformationPanel::showTools(const desk::Situation& now) {
    bool any = false;
    for (const Tool& tool : std::as_const(m_tools)) {
        const desk::State state = tool.rule(now);
        Entry& button = (*m_toolBar)[tool.key];
        button.setVisible(state.visible && tool.tab == m_tabs->current());
        button.setEnabled(state.enabled);
        any |= button.visible();
    }
    m_toolBar->setVisible(any);
}

void InformationPanel::showState(const desk::Situation& now) {
    showTools(now);
    for (int tab = 0; tab < m_tabs->count(); ++tab)
        m_tabs->setOffered(tab, m_fill.contains(tab) && desk::tabOffered(desk::Strip::Information, tab, now));
    const int suitable = desk::suitableTab(desk::Strip::Information, m_chosen, now);
    if (suitable == m_tabs->current() || !m_tabs->offered(suitable)) return;
    m_tabs->showTab(suitable);
    refill();
}

void InformationPanel::refill() {
    const int tab = m_tabs->current();
    m_banner->setTitle(titles[tab]);
    m_fill.value(tab)(*m_grid);
    m_grid->fitColumns(0, 0);
    showTools(m_context.situation());
}

void InformationPanel::copyCell() const {
    const QString value = m_grid->text(m_grid->currentRow(), m_grid->currentColumn());
    if (m_grid->currentRow() != Grid::noRow) QGuiApplication::clipboard()->setText(value);
}
