#pragma once

#include <QWidget>
#include <optional>

#include "workflow/windows/note_context.h"

class Grid;
class ToolBar;

/// The documents attached to the note that is shown, with the commands that add, remove and view them.
class AttachmentPanel : public QWidget {
public:
    explicit AttachmentPanel(const NoteContext& context);

    void subDisplayAttachMents();
    void setButtons();
    [[nodiscard]] const Grid& grid() const { return *m_grid; }
    /// As they were when the note was shown, as long as nobody has signed it.
    [[nodiscard]] const workflow::SeenFiles& seen() const { return m_seen; }

private:
    void run(const QString& key);
    [[nodiscard]] std::optional<DocKey> selected() const;
    void save(const DocKeyList& attached);
    void subViewAttachment();
    void subSendAttachToDesktop();

    NoteContext m_context;
    ToolBar* m_tools;
    Grid* m_grid;
    workflow::SeenFiles m_seen;
};
