#include "register/messages.h"

#include "platform/clock/clock.h"
#include "register/doc_key_list.h"
#include "support/both_kinds.h"
#include "support/printing.h"

TEST(DocKeyList, HoldsWholeKeysOnce) {
    DocKeyList list = ParseDocList("101,A1,MAIN;junk;A_1,01,;101,A1,MAIN;");
    EXPECT_EQ(list.text(), "101,A1,MAIN;A_1,01,MAIN;101,A1,MAIN");
    EXPECT_TRUE(list.contains({" a_1", "01", ""}));
    for (const DocKey& other : {DocKey{"01", "A1", "MAIN"}, {"101", "A1", "ARCH"}, {"AB1", "01", "MAIN"}})
        EXPECT_FALSE(list.contains(other)) << other.DWGNO.toStdString();
    EXPECT_TRUE(list.containsSheet("101", "a1"));

    for (const char* refused : {"a_1", "....", "", "A;B", "A,B"}) EXPECT_FALSE(list.add({refused, "01", ""}));
    EXPECT_TRUE(list.add({"A_1", "01", "SCAN"}));
    EXPECT_TRUE(list.remove({"101", "a1", "main"}));
    EXPECT_EQ(list.text(), "A_1,01,MAIN;A_1,01,SCAN");
}

class InternalMessages : public OnBothKinds {};
ON_FILES_AND_SERVER(InternalMessages);

TEST_P(InternalMessages, ReachWholeNamesOnlyAndNeverReplaceOneAnother) {
    VmMail mail{.ID = "M1", .TO = "JOANNE", .TimeSent = clocks::now(), .Subject = QString(31, 's')};
    EXPECT_TRUE(SendVmMail(mail));
    mail.CC = "Bob; ann";
    mail.Read = true;
    EXPECT_TRUE(SendVmMail(mail));

    EXPECT_EQ(messagesFor("JOANNE").size(), 2);
    EXPECT_EQ(messagesFor("JOANNE", Messages::Unread).size(), 1);
    const QList<VmMail> hers = messagesFor("ANN");
    ASSERT_EQ(hers.size(), 1);
    EXPECT_EQ(hers[0].ID, "M1-2");
    EXPECT_EQ(hers[0].Subject, QString(30, 's'));

    mail.TO = "[REMOTE]";
    EXPECT_FALSE(SendVmMail(mail));
    mail.TO = QString(300, 'x');
    EXPECT_FALSE(SendVmMail(mail)) << "the column can't hold it";
    EXPECT_EQ(messagesFor("ANN").size(), 1);
}
