#pragma once

#include <QWidget>

#include "desktop/windows/desk_context.h"
#include "platform/windows/grid.h"
#include "platform/windows/tab_strip.h"

class Banner;

/// The lower left of the desktop: the fields of the current document. It follows the current document by
/// itself.
class InformationPanel : public QWidget {
    Q_OBJECT

public:
    explicit InformationPanel(const DeskContext& context, QWidget* parent = nullptr);

    /// Offers the tabs that fit the situation, and leaves one that doesn't.
    void showState(const desk::Situation& now);
    /// Fills the list for the tab that is shown.
    void refill();

    [[nodiscard]] Grid& grid() { return *m_grid; }
    [[nodiscard]] TabStrip& tabs() { return *m_tabs; }

private:
    DeskContext m_context;
    Banner* m_banner;
    TabStrip* m_tabs;
    Grid* m_grid;
};
