#pragma once

#include "config/state.h"

/// Reads what the site and the user have set up into the state of config/state.h. What an older database
/// doesn't have keeps its usual value.

/// The definitions of document fields.
void LoadDataFields();
/// The site's switches, and what goes with them: where reports are written, whose company this is. A data set
/// without them ends the program.
void LoadServerSettings();
/// The names of the registers.
void LoadRegisterNames();

/// The user's desktop. Settings are kept by type, USER or DEFAULT; any other word takes what there is. What
/// the user's profile leaves empty gets its usual value as well: layout and kind of desk, type of user and
/// extension of markup files.
void LoadUserSettings(const QString& user, const QString& type = {});
/// Keeps the desktop as it is now. While the program closes, colours, limits and the default parts list stay
/// as they are stored: the set-up program may have changed them meanwhile.
void SaveUserSettings(const QString& user, const QString& type, const UserDeskSettings& settings,
                      bool closing = false);
