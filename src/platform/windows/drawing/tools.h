#pragma once

#include "platform/windows/drawing_view.h"
#include "platform/windows/tool_bar.h"

class QLabel;
class QSpinBox;

/// The tool bar of a drawing view. It knows the buttons and what they are called, not what they do.
class DrawingTools : public ToolBar {
    Q_OBJECT

public:
    using Tool = DrawingView::Tool;

    explicit DrawingTools(QWidget* parent = nullptr);

    /// The buttons that the bar keeps, once for all. What the view does by itself stays in the menu and on
    /// the keys.
    void showTools(const QList<Tool>& tools);
    [[nodiscard]] Entry& tool(Tool tool) const;
    /// What there is to show: the page, from 0, of so many. Without pages there is nothing to zoom.
    void setPages(int page, int pages, bool raster);
    void addTo(QMenu& menu) const;

Q_SIGNALS:
    void pageTyped(int page);

private:
    void addPageBox();

    QSpinBox* m_page;
    QLabel* m_count;
};
