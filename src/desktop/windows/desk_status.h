#pragma once

#include "desktop/windows/desk_context.h"
#include "foundation/status_line.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/status_bar.h"

/// The desktop's status bar: messages of the work that is done, how far it has come, and the state of the
/// selected document. Longer work in other subsystems reaches it as the program's status line.
class DeskStatus final : public StatusBar, public StatusLine {
    Q_OBJECT

public:
    explicit DeskStatus(const DeskContext& context, QWidget* parent = nullptr);

    void show(const QString& message) override;
    void progress(int done, const QString& caption) override;

    void showRows(int rows);

private:
    void showDocument();
    void showMarks();
    void showSilence();

    const CurrentDocument& m_document;
    ProgressPanel* m_progress;
    bool m_silent = false;
    Provided<StatusLine> m_provided{*this};
};
