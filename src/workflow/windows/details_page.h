#pragma once

#include <QWidget>

#include "workflow/records.h"

class FieldPanel;
class QPlainTextEdit;
class ShownText;

/// Adds a field that shows a longer text, so many lines of it at a time.
QPlainTextEdit* addReasonField(FieldPanel& panel, const QString& name, const QString& tag, int lines);

/// The second tab of the workflow window: every field of a note.
class DetailsPage : public QWidget {
public:
    DetailsPage();
    void subDisplayWfDocDetails(const WorkflowDocRecord& doc);

private:
    ShownText *m_id, *m_type, *m_path, *m_lastAction, *m_state, *m_submitted, *m_link;
    QPlainTextEdit *m_reason, *m_rejection;
};
