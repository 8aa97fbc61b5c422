#include "detail/windows/detail_page.h"

#include <QBoxLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QScrollBar>

#include "desktop/windows/site_logo.h"
#include "docfiles/windows/frm_printer.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "platform/wait/wait.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/theme.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/access_rights.h"

DetailPage::DetailPage(Tab tab, const QString& title, const QString& picture,
                       const std::vector<ToolItem>& tools)
    : m_grid(new Grid("DetailGrid" + QString::number(tab))),
      m_tools(new ToolBar("DetailToolBar" + QString::number(tab))),
      m_options(new QWidget) {
    setObjectName("PanelDetail" + QString::number(tab));
    m_grid->setAccessibleName(title);
    m_tools->setAccessibleName(title + " Tools");
    m_tools->addAll(tools);
    for (const ToolItem& tool : tools) m_keys.append(tool.key);

    auto* options = new QHBoxLayout(m_options);
    options->setContentsMargins({});
    options->setSpacing(Theme::gap);
    auto* banner = new Banner(title, picture);
    banner->setObjectName("DetailBanner" + QString::number(tab));
    banner->addControl(m_options);
    banner->addControl(m_tools);
    addSiteLogo(*banner);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(banner);
    rows->addWidget(m_grid, 1);

    connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) {
        if (m_grid->finishEdit()) run([&] { DetailToolCommand(key); });
    });
    connect(m_grid, &Grid::keyDown, this, [this](const QKeyEvent* event) { DetailGrid_KeyDown(*event); });
}

void DetailPage::load() {
    m_grid->commitEdit();
    m_grid->clearRows();
    m_document = glb_CurrentDoc;
    enableTools();
    attempt("ShowtabDetail:", [this] { fill(); });
}

void DetailPage::enableTools() {
    for (const QString& key : std::as_const(m_keys)) (*m_tools)[key].setEnabled(isEnabledNow(key));
}

void DetailPage::reload() {
    int row = m_grid->currentRow();
    const int column = m_grid->currentColumn(), scrolled = m_grid->verticalScrollBar()->value();
    const QString name = nameOf(row);
    load();
    m_grid->verticalScrollBar()->setValue(scrolled);
    if (row == Grid::noRow) return;
    const int last = m_grid->lastRow();
    if (row > last || nameOf(row) != name)
        for (row = m_grid->firstRow(); row <= last && nameOf(row) != name;) ++row;
    if (row <= last) m_grid->setCurrentCell(row, column);
}

QString DetailPage::nameOf(int) const {
    return {};
}

bool DetailPage::followLink(int, int) {
    return false;
}

bool DetailPage::isEnabledNow(const QString&) const {
    return hasDocument();
}

DocKey DetailPage::documentKey() const {
    return GetDocKey(m_document);
}

void DetailPage::run(const std::function<void()>& command) {
    // A window that one tab has opened may stay open beside the desktop.
    const waits::Command alone(objectName());
    if (alone && !attempt({}, command, ask::Icon::Exclamation)) load();
}

ChoiceBox* DetailPage::addOption(const QString& name, const QString& tag) {
    auto* box = new ChoiceBox(name, ChoiceBox::Typing::ListOnly);
    box->setAccessibleName(tag);
    box->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    m_options->layout()->addWidget(new QLabel(tag));
    m_options->layout()->addWidget(box);
    connect(box, &ChoiceBox::chosen, this, [this] { load(); });
    return box;
}

void DetailPage::showRows(const QList<QStringList>& rows, int stretchColumn) {
    for (const QStringList& row : rows) m_grid->addRow(row);
    m_grid->setStretchColumn(stretchColumn);
    m_grid->fitColumns();
}

QList<QStringList> DetailPage::shownRows() const {
    QList<QStringList> rows;
    for (int row = m_grid->firstRow(); row <= m_grid->lastRow(); ++row) {
        rows.emplace_back();
        for (int column = 0; column < m_grid->columnCount(); ++column)
            rows.last().append(m_grid->text(row, column));
    }
    return rows;
}

void DetailPage::preview(const DetailReport& report) {
    writePrintFile(report.pages, report.about);
    ShowPreview(window(), report.pages, report.about);
    showStatus({});
}

void DetailPage::DetailGrid_KeyDown(const QKeyEvent& event) {
    const int row = m_grid->currentRow();
    // Whoever pastes wants what he has copied, and Ctrl is the first key that he presses for that.
    static const QSet<int> held = {Qt::Key_Control, Qt::Key_Shift, Qt::Key_Alt, Qt::Key_Meta};
    if (row == Grid::noRow || held.contains(event.key()) || event.matches(QKeySequence::Paste)) return;
    QGuiApplication::clipboard()->setText(m_grid->text(row, m_grid->currentColumn()));
    if (event.key() != Qt::Key_Insert || event.modifiers() & ~Qt::KeypadModifier) return;
    if (glb_strUserName.trimmed() != builtInManager) return;
    const int level = m_grid->rowOutlineLevel(row);
    m_grid->setRowOutlineLevel(m_grid->addRow(QString(), row), level);
}
