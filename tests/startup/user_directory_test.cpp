#include "startup/user_directory.h"

#include <gtest/gtest.h>

#include "support/data_set.h"
#include "support/printing.h"

TEST(UserDirectory, KnowsEachUsersKind) {
    const TestDataSet dataSet;
    EXPECT_EQ(GetNameUserType("CHECKERS"), "GROUP");
    EXPECT_EQ(GetNameUserType("O'Neil"), "");
    EXPECT_EQ(GetUserType("O'Neil"), "[FAILED]");
}

TEST(UserDirectory, AsksTheMailSystemOnlyForStrangers) {
    const TestDataSet dataSet;
    struct Book : AddressBook {
        Provided<AddressBook> here{*this};
        QString resolve(const QString& name, const QString& address, const QString&,
                        const QString&) override {
            asked.append(name + "<" + address + ">");
            return name == "Post Room" ? "post@site" : address;
        }
        QStringList asked;
    } book;
    const auto found = [](const QString& name, const QString& address) {
        const EmailProps props = errGetEmailProps(name, address);
        return QStringList{props.name, props.mailType, props.address}.join('|');
    };
    EXPECT_EQ(found("engineer", ""), "ENGINEER|VELLUMARK|engineer@site");
    EXPECT_EQ(found("", "client@elsewhere"), "CLIENT|EMAIL|client@elsewhere");
    EXPECT_TRUE(book.asked.isEmpty());
    EXPECT_EQ(found("Post Room", ""), "Post Room|EMAIL|post@site");
    EXPECT_EQ(found("Nobody", ""), "Nobody||");
    EXPECT_EQ(found("Nobody", "new@elsewhere"), "|EMAIL|new@elsewhere");
    EXPECT_EQ(book.asked, QStringList({"Post Room<>", "Nobody<>", "<new@elsewhere>"}));
}
