#pragma once

#include <QWidget>

#include "workflow/lists.h"

class ChoiceBox;
class Grid;
class QCheckBox;

/// The third tab of the workflow window: search criteria and a list of notes.
class SearchPage : public QWidget {
public:
    SearchPage();

    void loadChoices();
    void showList(const ListedNotes& listed);
    void search();
    void subClearSearch();
    /// Keeps the row of a listed note up to date; one that is gone leaves the list.
    void refreshRow(const QString& id, const std::optional<WorkflowDocRecord>& doc);

    [[nodiscard]] Grid& results() { return *m_results; }

private:
    void subFillResultsGrid(const QList<WorkflowDocRecord>& notes);

    ChoiceBox *m_type, *m_waiting, *m_submittedBy, *m_submitDate, *m_lastAction, *m_complete;
    QCheckBox* m_currentDoc;
    Grid* m_results;
};
