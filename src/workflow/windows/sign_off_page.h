#pragma once

#include <QWidget>

#include "workflow/windows/note_context.h"

class AttachmentPanel;
class Banner;
class QPlainTextEdit;
class QToolButton;
class ShownText;
class StateGrid;

/// The first tab of the workflow window: where a note stands, who has signed it and what it concerns.
class SignOffPage : public QWidget {
public:
    explicit SignOffPage(const NoteContext& context);

    void showNote(const QList<WorkflowStateRecord>& path);
    void setTitle(const QString& title);
    void setButtons();

    [[nodiscard]] StateGrid& states() { return *m_states; }
    [[nodiscard]] AttachmentPanel& attachments() { return *m_attachments; }

private:
    [[nodiscard]] QWidget* fields();
    void offerWaitingParties();
    void markComplete();

    NoteContext m_context;
    Banner* m_banner;
    StateGrid* m_states;
    AttachmentPanel* m_attachments;
    ShownText *m_waiting = nullptr, *m_state = nullptr, *m_tesser = nullptr;
    QPlainTextEdit *m_reason = nullptr, *m_rejection = nullptr;
    QToolButton *m_changeWaiting = nullptr, *m_complete = nullptr;
};
