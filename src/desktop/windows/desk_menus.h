#pragma once

#include "desktop/windows/desk_context.h"
#include "platform/windows/menus.h"

/// The menus of the desktop window: of the menu table, what the subsystems have added, and of that, what the
/// person may use now.
class DeskMenus : public QObject {
    Q_OBJECT

public:
    DeskMenus(Menus& menus, const DeskContext& context);

    void showState(const desk::Situation& now);
    /// Shows a menu at a place on the screen, unless it has nothing to offer.
    void popUp(const QString& key, const QPoint& place);

private:
    /// Whether the menu has an entry to choose.
    bool showState(const std::vector<MenuItem>& items, bool allowed, const desk::Situation& now);

    Menus& m_menus;
    const desk::Commands& m_commands;
    std::vector<MenuItem> m_items;
};
