#include "workflow/windows/search_page.h"

#include <QCheckBox>
#include <QVBoxLayout>

#include "desktop/current_document.h"
#include "foundation/date_ranges.h"
#include "platform/wait/busy.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/grid.h"
#include "workflow/note_report.h"

namespace {

QStringList cellsOf(const WorkflowDocRecord& doc) {
    return {doc.DocId,
            doc.Type,
            doc.Waiting,
            doc.WorkflowState,
            values::text(doc.Complete),
            workflow::dateAndTime(doc.LastAction)};
}

}  // namespace

SearchPage::SearchPage() : m_results(new Grid("grdSearchResults")) {
    auto* criteria = new FieldPanel(2);
    criteria->setObjectName("elaSearchCriteria");
    const auto add = [&](const QString& name, const QString& tag) {
        auto* box = new ChoiceBox(name);
        criteria->add(box, tag);
        return box;
    };
    m_type = add("lstSearchWFType", "Workflow Type");
    m_waiting = add("lstSearchWfWaiting", "Waiting for Action By");
    m_submittedBy = add("lstSearchWfSubmittedBy", "Submitted By");
    m_submitDate = add("lstSearchWfSubmitDate", "Submit Date");
    m_lastAction = add("lstSearchWFLastAction", "Last Action Date");
    m_complete = add("lstSearchWFComplete", "Workflow Complete");
    auto* current = criteria->add<ShownText>("lblCurrentDoc", "Current Doc");
    if (const DocKey key = CurrentDocument::key(); CurrentDocument::isSelected())
        current->setText(key.DWGNO + ',' + key.SHEETNO);
    m_currentDoc = criteria->add<QCheckBox>("chkCurrentDoc", "Containing Current Document");

    m_results->setAccessibleName("Search Results");
    m_results->setFormatText("<ID|<Wf.Type|<Waiting For|<State|<Complete|<Last Action");
    m_results->setColumnType(5, Grid::Type::Date);
    m_results->setStretchColumn(5);
    m_results->setSortable(true);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(new Banner("  Search for Workflow Documents", "SEARCH"));
    rows->addWidget(criteria);
    rows->addWidget(new Banner("  Search Results", "WORKFLOWDOCS"));
    rows->addWidget(m_results, 1);
}

void SearchPage::loadChoices() {
    m_submitDate->setItems(LoadDateRangeChoices(DateDirection::Back));
    m_lastAction->setItems(LoadDateRangeChoices(DateDirection::Back));
    m_complete->setItems({"Yes", "No"});
    m_type->setItems(subLoadSearchCombo("Type"));
    m_waiting->setItems(subLoadSearchCombo("Waiting"));
    m_submittedBy->setItems(subLoadSearchCombo("SubMit"));
}

void SearchPage::showList(const ListedNotes& listed) {
    m_type->setText(listed.type);
    m_waiting->setText(listed.waiting);
    subFillResultsGrid(listed.notes);
}

void SearchPage::search() {
    const waits::Busy busy;
    NoteCriteria criteria{m_type->text(),        m_waiting->text(),    m_complete->text(),
                          m_submittedBy->text(), m_submitDate->text(), m_lastAction->text()};
    if (const DocKey key = CurrentDocument::key(); m_currentDoc->isChecked() && CurrentDocument::isSelected())
        criteria.containing = DocKey{key.DWGNO, key.SHEETNO, "MAIN"};
    subFillResultsGrid(subSearchWfDocs(criteria));
}

void SearchPage::subClearSearch() {
    for (ChoiceBox* box : {m_type, m_waiting, m_submittedBy, m_submitDate, m_lastAction, m_complete})
        box->setText({});
    m_currentDoc->setChecked(false);
}

void SearchPage::refreshRow(const QString& id, const std::optional<WorkflowDocRecord>& doc) {
    const int row = m_results->findRow(0, id, m_results->firstRow(), Qt::CaseInsensitive);
    if (row == Grid::noRow) return;
    if (doc)
        m_results->setRowText(row, cellsOf(*doc));
    else
        m_results->removeRow(row);
}

void SearchPage::subFillResultsGrid(const QList<WorkflowDocRecord>& notes) {
    m_results->clearRows();
    for (const WorkflowDocRecord& doc : notes) m_results->addRow(cellsOf(doc));
    m_results->fitColumns(0, 4, 24);
    if (!notes.isEmpty()) m_results->setCurrentRow(m_results->firstRow());
}
