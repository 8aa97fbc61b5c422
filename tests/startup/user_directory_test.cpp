#include "startup/user_directory.h"

#include <gtest/gtest.h>

#include "support/data_set.h"

TEST(UserDirectory, KnowsEachUsersCustomer) {
    const TestDataSet dataSet;
    EXPECT_EQ(fnGetUserCustomer("client"), "TOWN");
    EXPECT_EQ(fnGetUserCustomer("MANAGER"), "");
    EXPECT_EQ(fnGetUserCustomer("O'Neil"), std::nullopt);
}
