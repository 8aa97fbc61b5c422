#pragma once

#include "desktop/windows/desk_context.h"
#include "platform/windows/tool_bar.h"

class KeyPanel;

/// The desktop's main tool bar, with the colour key in it. Its buttons run commands of the menus.
class DeskToolBar : public ToolBar {
    Q_OBJECT

public:
    explicit DeskToolBar(const DeskContext& context, QWidget* parent = nullptr);

    void showState(const desk::Situation& now);

private:
    /// A line stands only between buttons that are shown.
    void showLines();

    KeyPanel* m_keys;
    QStringList m_buttons;
};
