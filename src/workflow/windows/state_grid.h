#pragma once

#include "platform/windows/grid.h"
#include "workflow/windows/note_context.h"

/// The sign-off entries of the note that is shown, and the questions that signing and rejecting one asks.
class StateGrid : public Grid {
public:
    explicit StateGrid(const NoteContext& context);

    /// Lists the entries and selects the current one.
    void subDisplayStates(const QList<WorkflowStateRecord>& path, const workflow::SeenFiles& seen);
    /// Counted from 0; negative for none.
    [[nodiscard]] int selectedEntry() const { return currentRow() - firstRow(); }

    void signOff(workflow::Acting acting);
    void reject(workflow::Acting acting);

private:
    void prepareEdit(int row, int column, bool& refuse);
    void takeEdit(int row, int column);
    void askForReason();
    void offerOverride(int row, int column, QPoint place);
    [[nodiscard]] bool confirmOverride(const QString& verb) const;
    /// The Signed cell of an entry as it is stored.
    void restoreCell(int entry);

    NoteContext m_context;
    QList<WorkflowStateRecord> m_path;
    workflow::SeenFiles m_seen;
};
