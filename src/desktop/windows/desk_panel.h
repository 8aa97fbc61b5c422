#pragma once

#include <QWidget>
#include <array>

#include "desktop/windows/desk_context.h"
#include "platform/windows/grid.h"
#include "platform/windows/tab_strip.h"

class Banner;

/// The middle of the desktop: the trays and the list of the one that is shown. Selecting a row, ticking it
/// and clicking it are three things.
class DeskPanel : public QWidget {
    Q_OBJECT

public:
    explicit DeskPanel(const DeskContext& context, QWidget* parent = nullptr);

    /// Fills the list anew from the table of the tray that is shown. No document is current afterwards.
    void load();
    /// Chooses a tray as a click on its tab does.
    void showTray(int tray) { m_trays->setCurrent(tray); }

    /// Offers the trays that fit the situation.
    void showState(const desk::Situation& now);
    /// The marked row is shown in grey: its document can't be worked on in this start.
    [[nodiscard]] bool isRowGreyed() const;

    [[nodiscard]] Grid& grid() { return *m_grid; }
    [[nodiscard]] TabStrip& trays() { return *m_trays; }

private:
    DeskContext m_context;
    Banner* m_banner;
    TabStrip* m_trays;
    Grid* m_grid;
};
