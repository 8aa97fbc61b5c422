#pragma once

#include <QString>

/// The searches behind the lists of the search tree. Each fills the tray on the screen (search.h) and answers
/// whether it has changed.

/// The documents of a project (kind PROJECT) or of a drawing register (DRAWINGREGISTER) of that name, or
/// those that a saved search asks for (SAVEDSEARCHES).
bool SearchTreeNode(const QString& kind, const QString& value);
/// The documents dated since so many days ago, up to the end of tomorrow: some carry the day on which they
/// will be issued.
bool SearchByDocDate(int days);
