#pragma once

#include <QStringList>

/// Which groups people belong to.

/// In the order of their names.
[[nodiscard]] QStringList GetUserGroups(const QString& user);
[[nodiscard]] QStringList GetGroupMembers(const QString& group);

/// Keeps the groups of the person logged on in glb_UserGroups, which every question about rights looks at.
void LoadCacheGroupMember(const QString& user);
/// Whether the person logged on belongs to a group, whatever the letter case of its name.
[[nodiscard]] bool IsUserInGroup(const QString& group);

/// Reads what would otherwise be looked up again and again: the names of the registers and the groups of the
/// person logged on.
void LoadStartupCaches();
