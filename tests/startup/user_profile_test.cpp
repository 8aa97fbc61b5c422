#include "startup/user_profile.h"

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "foundation/user.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

void set(const QString& name, const QString& column, const QVariant& value) {
    const BorrowedTable names("NAMESTBL", "MAIN");
    names->execute("UPDATE [NAMESTBL] SET [" + column + "] = ? WHERE [NAME] = ?", {value, name});
}

void join(const QString& group, const QString& member) {
    const BorrowedTable groups("GROUPTABLE", "MAIN");
    groups->execute("INSERT INTO [GROUPTABLE] ([GroupName],[GroupMember]) VALUES (?,?)", {group, member});
}

}  // namespace

TEST(UserProfile, HasTheRightsOfTheUserAndOfHisGroups) {
    const TestDataSet data;
    ScriptedPerson person;
    set("MANAGER", "EMAILPROFILE", "Office");
    LoadUserProfile("MANAGER");
    EXPECT_TRUE(glb_blnSecDel && glb_blnSecSuper);
    EXPECT_EQ(glb_strEmailProfile, "Office");

    set("ENGINEER", "RedlineExt", "..XEE");
    join("ACCOUNTS", "ENGINEER");
    set("CHECKERS", "Preferences", "(COMPRESSION=VMPACKAGE)");
    set("CHECKERS", "SecIssuedDocOnly", true);
    LoadUserProfile("ENGINEER");
    EXPECT_TRUE(glb_blnSecEditDoc) << "his own right";
    EXPECT_TRUE(glb_blnSecCheck && glb_blnSecIssuedDocOnly) << "his group's";
    EXPECT_FALSE(glb_blnSecDel || glb_blnSecSuper) << "the last user's";
    EXPECT_EQ(glb_strEmailProfile, "");
    EXPECT_EQ(glb_strRedlineExt, ".XEE");
    EXPECT_EQ(glb_strPreferences, "(COMPRESSION=VMPACKAGE)");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "UserName Not Found in group");

    LoadUserProfile("");
    EXPECT_TRUE(glb_blnSecEditDoc) << "nobody changes nothing";
    LoadUserProfile("O'Neil");
    EXPECT_FALSE(glb_blnSecEditDoc);
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_EQ(person.messages[1].text, "Username Not Found");
    EXPECT_EQ(person.messages[1].title, "Warning !!!");
    EXPECT_EQ(person.messages[1].icon, ask::Icon::Exclamation);

    for (int gone = 0; gone < 50; ++gone) join("GONE" + QString::number(gone), "ENGINEER");
    LoadUserProfile("ENGINEER");
    EXPECT_EQ(person.messages.size(), 3) << "nobody could close a box for each group";
}

TEST(UserProfile, AddsTheColumnsThatAnOlderUsersTableLacks) {
    const TestDataSet data;
    const ScriptedPerson person;
    const QStringList later = {"REDLINECOLOUR", "REDLINEWIDTH", "REDLINELAYER", "EMAILPROFILE",
                               "ENABLEREFERENCES"};
    {
        const BorrowedTable names("NAMESTBL", "MAIN");
        for (const QString& column : later) names->catalogue().dropColumn("NAMESTBL", column);
    }
    LoadUserProfile("ENGINEER");
    EXPECT_TRUE(glb_blnSecEditDoc);
    EXPECT_EQ(glb_lngRedlineWidth, 0);
    set("ENGINEER", "REDLINEWIDTH", 2);
    LoadUserProfile("ENGINEER");
    EXPECT_EQ(glb_lngRedlineWidth, 2);
    EXPECT_TRUE(person.messages.isEmpty());
}
