#pragma once

#include <QPoint>
#include <functional>

#include "desktop/commands.h"
#include "desktop/current_document.h"

/// What the panels of the desktop window share. The window owns all of it.
struct DeskContext {
    desk::Commands& commands;
    CurrentDocument& document;
    /// The facts that the state of every command is worked out from, as they are now.
    std::function<desk::Situation()> situation;
    /// Runs a command by the name of its menu entry, if it may run now.
    std::function<void(const QString& name)> run;
    /// Runs a search, which says whether the tray on the screen has changed, and shows that tray anew. While
    /// one runs, or a list is being loaded, no other begins.
    std::function<void(const std::function<bool()>& search)> search;
    /// Asks the window to show the states of menus, buttons and tabs anew.
    std::function<void()> update;
    /// Shows a menu of the menu table at a place on the screen.
    std::function<void(const QString& key, const QPoint& place)> popUp;
};
