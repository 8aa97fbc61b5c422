#include "startup/user_groups.h"

#include "config/settings.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/user.h"

namespace {

/// One column of the memberships in which the other one has a value.
QStringList memberships(const QString& column, const QString& other, const QString& value) {
    const BorrowedTable groups("GROUPTABLE", "CRVDB");
    auto rows = groups->read("SELECT [" + column + "] FROM " + groups.quoted() + " WHERE [" + other +
                                 "] = ? ORDER BY [" + column + "]",
                             {value});
    QStringList names;
    while (rows.next())
        if (const QString name = rows.text(0).trimmed(); !name.isEmpty()) names.append(name);
    return names;
}

}  // namespace

QStringList GetUserGroups(const QString& user) {
    return memberships("GroupName", "GroupMember", user);
}

QStringList GetGroupMembers(const QString& group) {
    return memberships("GroupMember", "GroupName", group);
}

void LoadCacheGroupMember(const QString& user) {
    attempt("LoadCacheGroupMember:", [&] { glb_UserGroups = GetUserGroups(user); });
}

bool IsUserInGroup(const QString& group) {
    return glb_UserGroups.contains(group, Qt::CaseInsensitive);
}

void LoadStartupCaches() {
    LoadRegisterNames();
    LoadCacheGroupMember(glb_strUserName);
}
