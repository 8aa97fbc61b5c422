#include "docfiles/owners.h"

#include <gtest/gtest.h>

#include "foundation/user.h"
#include "register/read.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

TEST(Owners, AloneMayEditTheirDocuments) {
    const TestDataSet data;
    ScriptedPerson person;
    const DocRecord document = *ReadRdb("BR-100-B", "01", "MAIN");
    glb_strUserName = " engineer";
    EXPECT_TRUE(CheckDocOwner(document));

    SetDocOwner("BR-100-B", "01", "Engineer");
    EXPECT_EQ(GetDocOwner("BR-100-B", "01"), "ENGINEER");
    EXPECT_TRUE(CheckDocOwner(document));
    EXPECT_TRUE(person.messages.isEmpty());
    glb_strUserName = "READER";
    EXPECT_FALSE(CheckDocOwner(document));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text,
              "Document BR-100-B sht. 01\r\nis checked out to ENGINEER\r\nYou will only have view access");

    SetDocOwner("BR-100-B", "01", "");
    EXPECT_EQ(GetDocOwner("BR-100-B", "01"), "");
    EXPECT_EQ(ReadRdb("BR-100-B", "01", "MAIN")->CHECKED, "No");
    EXPECT_EQ(GetDocOwner("NONE", "01"), "");
}
