#include "desktop/windows/search/criteria_page.h"

#include <QKeyEvent>
#include <QRegularExpression>
#include <QVBoxLayout>

#include "config/doc_value.h"
#include "config/state.h"
#include "desktop/folfound_settings.h"
#include "foundation/windows/frm_question.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/state.h"

namespace {

enum { label, value, type, field, table, columns };

constexpr const char* documentHint =
    "Several values, parted by a semicolon, find any of them: Plan;Section\n"
    "* stands for any text: AB* finds what begins with AB\n"
    "A date finds that day and the next; 1/3/04..15/3/04 all from one to the other";

const ToolItem line{{}, {}, ToolItem::Kind::Line};
using enum ToolItem::Kind;

/// Search comes first: a narrow bar hides its last buttons.
const std::vector<ToolItem> buttons = {
    {"SEARCHREPLACE", "Search", Button, {}, "Search"},
    line,
    {"DBMAIN", "Search Main Data", TwoState},
    {"DBARCH", "Search Archive Data", TwoState},
    {"DBSCAN", "Search Scanned Data", TwoState},
    line,
    {"POWERSEARCH", "Launch Power Search"},
    line,
    {"SAPSUB", "Only Look for Submissions", TwoState},
    line,
    {"CLEARSEARCH", "Clear Search Criteria"},
    {"CLEARDESK", "Clear Current Desk List"},
    {"SEARCHADD", "Toggle Add/Replace desk docs", TwoState},
};

/// The buttons that keep a setting, each with its own.
struct Switch {
    const char* button;
    bool FolfoundSettings::*setting;
};
constexpr std::array registers = {Switch{"DBMAIN", &FolfoundSettings::searchMain},
                                  Switch{"DBARCH", &FolfoundSettings::searchArchive},
                                  Switch{"DBSCAN", &FolfoundSettings::searchScanned}};

/// Numbers from a spreadsheet stand one below the other, and any of them is meant.
QString fromCells(const QString& numbers) {
    static const QRegularExpression ends("\\s*[\\r\\n]\\s*");
    return numbers.trimmed().replace(ends, ";");
}

}  // namespace

CriteriaPage::CriteriaPage(const DeskContext& context, const CriteriaSet& criteria, QWidget* parent)
    : QWidget(parent),
      m_context(context),
      m_usual(criteria),
      m_grid(new Grid("QueryGrid")),
      m_tools(new ToolBar("tlbrSearch")) {
    m_grid->setAccessibleName("Search Criteria");
    m_grid->setHeadingRow(false);
    m_grid->setColumnCount(columns);
    m_grid->setStretchColumn(value);
    m_grid->setColumnLine(label);
    for (int column = type; column < columns; ++column) m_grid->setColumnHidden(column, true);
    m_grid->setColumnToolTip(value, documentHint);
    m_grid->setEditable(true);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_grid, 1);
    rows->addWidget(m_tools);

    addButtons();
    listen();
    hold(criteria);
}

void CriteriaPage::addButtons() {
    m_tools->addAll(buttons);
    for (const Switch& one : registers) (*m_tools)[one.button].setTicked(glb_FolfoundSettings.*one.setting);
    (*m_tools)["SEARCHADD"].setTicked(desk::buttonState("SEARCHADD", m_context.situation()).ticked);
    (*m_tools)["SAPSUB"].setVisible(glb_blnTesser);
    connect(m_tools, &ToolBar::clicked, this, &CriteriaPage::SearchToolbarCommand);
}

void CriteriaPage::listen() {
    connect(m_grid, &Grid::cellClicked, this, &CriteriaPage::pick);
    connect(m_grid, &Grid::keyDown, this,
            [this](const QKeyEvent* event, bool& refuse) { keyDown(*event, refuse); });
    connect(m_grid, &Grid::beforeEdit, this, &CriteriaPage::prepareEdit);
    connect(m_grid, &Grid::afterEdit, this, &CriteriaPage::settleEdit);
    connect(m_grid, &Grid::entered, this, &CriteriaPage::search);
}

void CriteriaPage::follow(int desk) {
    const bool own = m_others.contains(desk);
    const CriteriaSet& criteria = own ? m_others[desk] : m_usual;
    if (m_grid->tag() == criteria.name) return;
    hold(criteria);
    for (const Switch& one : registers) (*m_tools)[one.button].setEnabled(!own);
    for (const char* button : {"SAPSUB", "SEARCHADD"}) (*m_tools)[button].setEnabled(!own);
    m_grid->setColumnToolTip(value, own ? "" : documentHint);
}

void CriteriaPage::hold(const CriteriaSet& criteria) {
    if (m_grid->tag() == criteria.name) return;
    m_grid->commitEdit();
    m_set = criteria;
    m_grid->clearRows();
    for (const Criterion& one : m_set.fields())
        m_grid->addRow({one.label, one.value, one.type, one.field, one.table});
    m_grid->fitColumns(label, label);
    m_grid->setTag(criteria.name);
}

void CriteriaPage::searchMain() {
    glb_FolfoundSettings.searchMain = true;
    (*m_tools)["DBMAIN"].setTicked(true);
}

void CriteriaPage::begin() {
    m_grid->setFocus();
    if (m_grid->rowCount() > 0) m_grid->setCurrentCell(0, value);
}

Criterion CriteriaPage::criterion(int row) const {
    return {m_grid->text(row, label), m_grid->text(row, value), m_grid->text(row, type),
            m_grid->text(row, field), m_grid->text(row, table)};
}

// --- editing a value

/// A click opens the list or the calendar; people who type instead get what they type.
void CriteriaPage::pick(int row) {
    m_grid->setCurrentCell(row, value);
    m_picking = true;
    m_grid->editCell();
    m_picking = false;
    m_grid->openComboList();
}

void CriteriaPage::prepareEdit(int row, int column, bool& refuse) {
    refuse = column != value;
    if (refuse) return;
    const Criterion edited = criterion(row);
    m_grid->setBackColour({row, value}, glb_UserDeskSettings.EditColour);
    if (edited.asksDate()) {
        if (m_picking) m_grid->setDateList();
        return;
    }
    QStringList choices = m_set.choicesFor(edited);
    if (choices.isEmpty()) return;
    if (!edited.value.isEmpty()) choices.prepend(noValue);
    if (edited.type == "SELECT") choices.prepend(QString());
    m_grid->setComboList(choices);
}

void CriteriaPage::settleEdit(int row) {
    m_grid->setBackColour({row, value}, {});
    const Criterion edited = criterion(row);
    QString text = edited.field == "DWGNO" ? fromCells(edited.value) : edited.value;
    text = inOneLine(text);  // as it is stored
    if (text == otherValue)
        text = AskQuestion(window(), {.message = "Enter alternative value",
                                      .title = "Alternative Value for Select List",
                                      .limit = 256,
                                      .filtered = true,
                                      .allowed = ";,'\""})
                   .value_or(QString());
    if (text == noValue) text.clear();
    // People see which day a date such as 5/3/04 has been taken for.
    const QDateTime day = edited.asksDate() ? values::date(text) : QDateTime();
    if (!values::isUnset(day)) text = values::format(day, u"dd-mmm-yyyy");
    m_grid->setText(row, value, text);
}

void CriteriaPage::keyDown(const QKeyEvent& event, bool& refuse) {
    const int row = m_grid->currentRow();
    if (row == Grid::noRow) return;
    m_grid->setCurrentCell(row, value);
    refuse = true;
    switch (event.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return search();
        case Qt::Key_Delete:
        case Qt::Key_Backspace:
            return m_grid->setText(row, value, {});
        case Qt::Key_Left:
        case Qt::Key_Right:
            return;
        case Qt::Key_Down:
            if (event.modifiers() & Qt::AltModifier) return pick(row);
            [[fallthrough]];
        default:
            refuse = false;
    }
}

// --- the tool bar

void CriteriaPage::SearchToolbarCommand(const QString& button) {
    if (!m_grid->finishEdit()) return;
    if (const QString reason = whyNot(button, glb_IntCurrentDesktop); !reason.isEmpty()) {
        ask::message(reason, ask::Icon::Information);
        return;
    }
    const bool pressed = (*m_tools)[button].ticked();
    for (const Switch& one : registers)
        if (button == one.button) glb_FolfoundSettings.*one.setting = pressed;
    if (button == "SEARCHADD") glb_UserDeskSettings.ReplaceDesktop = !pressed;
    if (button == "POWERSEARCH") startPowerSearch(m_context);
    if (button == "CLEARSEARCH") clearValues();
    if (button == "CLEARDESK") clearDesk();
    if (button == "SEARCHREPLACE") search();
}

void CriteriaPage::search() {
    QList<Criterion> wanted;
    for (int row = 0; row < m_grid->rowCount(); ++row) wanted.append(criterion(row));
    m_context.search([this, wanted] {
        Entry& onlySubmissions = (*m_tools)["SAPSUB"];
        if (!onlySubmissions.ticked() || m_set.name != m_usual.name) return m_set.search(wanted);
        onlySubmissions.setTicked(false);  // it serves one search
        return searchSubmissions(wanted);
    });
}

void CriteriaPage::clearValues() {
    for (int row = 0; row < m_grid->rowCount(); ++row) m_grid->setText(row, value, {});
}

void CriteriaPage::clearDesk() {
    m_context.search([] {
        EmptyDeskTable(deskTable(glb_IntCurrentDesktop));
        return true;
    });
}
