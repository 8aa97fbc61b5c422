#pragma once

#include <QString>

/// Fills in who a person is and what he may do (foundation/user.h): his row of the users table, then the
/// rights of his groups, of which he has all. Nothing of an earlier profile remains. The person at the screen
/// is told when there is no such user or group; what can't be read for another reason grants nothing.
/// False when the profile is not whole: it may lack a restriction, so nobody is logged on with it.
bool LoadUserProfile(const QString& user);
/// The second half alone.
bool MergeGroupRights(const QString& user);
/// Leaves a person who may do nothing.
void ClearUserProfile();
