#pragma once

#include <QHash>
#include <QWidget>

#include "desktop/windows/desk_context.h"
#include "platform/windows/grid.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"

class Banner;

/// The lower left of the desktop: what is known of the current document. It follows the current document by
/// itself.
class InformationPanel : public QWidget, public desk::InformationTabs {
    Q_OBJECT

public:
    explicit InformationPanel(const DeskContext& context, QWidget* parent = nullptr);

    /// Says how the list is filled for a tab: labels in the first column, values in the second. The
    /// subsystems of parts and of equipment fill theirs; a tab that nobody fills is not offered.
    void provide(Tab tab, std::function<void(Grid&)> fill);
    /// Adds a button to the tool bar above a tab's list. The list is filled anew when its work is done.
    void addTool(Tab tab, const ToolItem& button, const desk::Rule& rule, const std::function<void()>& run);
    /// Offers the tabs that fit the situation, and leaves one that doesn't.
    void showState(const desk::Situation& now);
    void refill();

    [[nodiscard]] Grid& grid() { return *m_grid; }
    [[nodiscard]] TabStrip& tabs() { return *m_tabs; }

private:
    struct Tool {
        Tab tab;
        QString key;
        desk::Rule rule;
    };
    void showTools(const desk::Situation& now);
    void copyCell() const;

    DeskContext m_context;
    Banner* m_banner;
    TabStrip* m_tabs;
    int m_chosen = Details;  ///< by the person; shown again as soon as it fits
    Grid* m_grid;
    ToolBar* m_toolBar;
    QList<Tool> m_tools;
    QHash<int, std::function<void(Grid&)>> m_fill;
};
