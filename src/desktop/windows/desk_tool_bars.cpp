#include "desktop/windows/desk_tool_bars.h"

#include "desktop/windows/key_panel.h"

namespace {

const ToolItem line{{}, {}, ToolItem::Kind::Line};

const ToolItem items[] = {
    {"NEW", "Create New Documents"},
    {"SEARCH", "Search for Documents"},
    {"VIEW", "View Selected Document"},
    {"OPEN", "Open Selected document"},
    line,
    {"SEND", "Send Mail"},
    {"MAILIN", "View Mail In"},
    {"UPDATE", "Refresh Desktop"},
    {"DETAIL", "Toggle Desktop Detail"},
    line,
    {"REPORTS", "Vellumark Report Generator"},
    {"TRANSMIT", "View/Create transmittals"},
    {"WORKFLOW", "View currently outstanding workflow documents"},
    {"WORKFLOWDOCS", "View any workflows associated with selected document"},
    line,
    {"KEYPANEL", "Colour Key"},
    {"EXIT", "Leave Vellumark"},
};

}  // namespace

DeskToolBar::DeskToolBar(const DeskContext& context, QWidget* parent)
    : ToolBar("Toolbarmain", parent), m_keys(new KeyPanel(context)) {
    for (const ToolItem& item : items) {
        if (item.key == "KEYPANEL")
            addPanel(item.key, m_keys);
        else if (item.kind == ToolItem::Kind::Line || context.commands.has(desk::commandOfKey(item.key)))
            add(item);
        else
            continue;
        if (!item.key.isEmpty()) m_buttons.append(item.key);
    }
    connect(this, &ToolBar::clicked, this,
            [run = context.run](const QString& key) { run(desk::commandOfKey(key)); });
}

void DeskToolBar::showState(const desk::Situation& now) {
    for (const QString& key : std::as_const(m_buttons)) {
        const desk::State state = desk::buttonState(key, now);
        Entry& button = (*this)[key];
        button.setVisible(state.visible);
        button.setEnabled(state.enabled);
    }
    m_keys->showState(now);
    showLines();
}

void DeskToolBar::showLines() {
    QAction* line = nullptr;
    bool any = false;
    for (QAction* action : actions()) {
        if (action->isSeparator()) {
            action->setVisible(false);
            if (any) line = action;
        } else if (action->isVisible()) {
            if (line) std::exchange(line, nullptr)->setVisible(true);
            any = true;
        }
    }
}
