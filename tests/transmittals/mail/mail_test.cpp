#include "transmittals/mail/mail.h"

#include <gtest/gtest.h>

#include "platform/files/own_settings.h"
#include "platform/settings/installation.h"
#include "register/messages.h"
#include "support/data_set.h"
#include "support/mail_server.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "transmittals/mail/client_settings.h"

namespace {

class MailTest : public testing::Test {
protected:
    MailTest() {
        LoadUserProfile("MANAGER");
        glb_strEmailProfile.clear();
    }
    TestDataSet data;
    ScriptedPerson person;
};

TEST_F(MailTest, AnyTextAndFileArriveUnchangedAndAddNoHeader) {
    const MailServer server;
    server.useAsDefault();
    QByteArray bytes;
    for (int at = 0; at < 70'000; ++at) bytes += char(at * 7);
    files::write("C:\\Plän ü.bin", bytes);
    files::write("C:\\a;b.txt", {});
    const QString text = ".\r\n.dot = 1 \r\n" + QString(1200, u'é') + "\r\nend", wide(60, u'€');

    EXPECT_EQ(SendCdoMessageToAnyone({.recipient = {"Eve \"E\"\r\nBcc: spy@site", " smtp:eve@site "},
                                      .copies = {{"Zoë", "zoe@site"}},
                                      .subject = wide + "\nBcc: spy@site",
                                      .attachments = {"C:\\Plän ü.bin", "C:\\a;b.txt"},
                                      .body = text}),
              "smtp:eve@site");

    const auto mails = server.received();
    ASSERT_EQ(mails.size(), 1);
    EXPECT_EQ(mails[0].from, "manager@site");
    EXPECT_EQ(mails[0].to, "eve@site,zoe@site");
    EXPECT_EQ(mails[0].headers, "Date,Message-ID,From,To,Cc,Subject,MIME-Version,Content-Type");
    EXPECT_EQ(mails[0].name, "Eve \"E\" Bcc: spy@site");
    EXPECT_EQ(mails[0].subject, wide + " Bcc: spy@site");
    EXPECT_EQ(mails[0].text, text + "   \r\n");
    EXPECT_EQ(mails[0].names, QStringList({"Plän ü.bin", "a;b.txt"}));
    EXPECT_TRUE(mails[0].files == QByteArrayList({bytes, {}}));
}

TEST_F(MailTest, NothingGoesWithABadAddressOrWithoutItsAttachment) {
    const MailServer server;
    server.useAsDefault();
    for (const char* address : {"a@site>\r\nRCPT TO:<b@site", "a@site,b@site", "[MANUAL]", "a@"})
        EXPECT_THROW(std::ignore = SendCdoMessageToAnyone({.recipient = {"A", address}}), Failure) << address;
    for (const QString name : {"C:\\one.ZIP", "C:\\two.ZIP"}) {
        files::write(name, "x");
        ASSERT_TRUE(QFile::resize(files::native(name), 600 << 20));
    }
    // Two that fill the memory together.
    for (const QStringList& files : {QStringList("C:\\gone"), {"C:\\one.ZIP", "C:\\two.ZIP"}})
        EXPECT_THROW(
            std::ignore = SendCdoMessageToAnyone({.recipient = {"A", "a@site"}, .attachments = files}),
            Failure);
    EXPECT_TRUE(server.received().isEmpty());
}

TEST_F(MailTest, EncryptsAndLogsInOrSendsNothing) {
    const MailServer starting("starttls"), encrypted("tls"), plain;
    const auto trusting = [](const MailServer& server) { return "Certificates=" + server.file("cert.pem"); };
    settings::setInstalled("MailPassword.Office", "s3cret");
    const struct {
        const MailServer& server;
        QStringList settings;
        QString password;
        bool arrives;
    } cases[] = {{starting, {trusting(starting)}, "s3cret", true},
                 {encrypted, {"Security=TLS", trusting(encrypted)}, {}, true},
                 {starting, {trusting(starting)}, "wrong!", false},
                 {starting, {trusting(encrypted)}, "s3cret", false},
                 {plain, {}, "s3cret", false},
                 {plain, {"Security=None"}, "s3cret", false}};
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        one.server.useAsDefault(one.settings + QStringList("Login=office"));
        const qsizetype before = one.server.received().size();
        bool failed = false;
        try {
            std::ignore = SendCdoMessageToAnyone({.recipient = {"A", "a@site"}, .password = one.password});
        } catch (const Failure& failure) {
            failed = true;
            EXPECT_FALSE(failure.description().contains(one.password));
        }
        EXPECT_NE(failed, one.arrives);
        EXPECT_EQ(one.server.received().size() - before, one.arrives ? 1 : 0);
    }
}

TEST_F(MailTest, ANameIsLookedUpAndAFolderProfileSaysWhereItsMailLies) {
    const own_settings::Writing byHand;
    files::writeLines(mailProfilesFile(), {"[Trial]", "Folder=C:\\Out"});
    EXPECT_EQ(
        SendCdoMessageToAnyone(
            {.recipient = {"engineer"}, .sender = "ME", .kind = "VELLUMARK", .attachments = {"A,01,MAIN"}}),
        "VELLUMARK:ENGINEER");
    EXPECT_EQ(messagesFor("ENGINEER").value(0).Attachment, "A,01,MAIN;");
    EXPECT_EQ(SendCdoMessageToAnyone({.recipient = {"CHECKERS"}}), "");

    EXPECT_EQ(SendCdoMessageToAnyone({.recipient = {"CLIENT"}, .profile = "trial"}), "client@elsewhere");
    EXPECT_EQ(files::list("C:\\Out", "*.eml").size(), 1);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.endsWith(files::native("C:\\Out")));
    EXPECT_THROW(std::ignore = logOnToMail("Other", {}), Failure);
    EXPECT_EQ(subResolveCDOAddress("cora client"), "client@elsewhere");
    data.databases.connection("CRVDB").execute(
        "UPDATE [NAMESTBL] SET [Full Name] = 'Cora Client' WHERE [Name] = 'READER'");
    EXPECT_EQ(subResolveCDOAddress("cora client"), "") << "which of the two is meant";
    data.databases.connection("CRVDB").execute(
        "UPDATE [NAMESTBL] SET [EmailAddress] = '' WHERE [Name] = 'READER'");
    EXPECT_EQ(subResolveCDOAddress("cora client"), "");
}

TEST_F(MailTest, AMessageThatCouldNotBeStoredIsNotReportedAsSent) {
    data.databases.connection("CRVDB").execute("DROP TABLE [MAILTBL]");
    EXPECT_THROW(std::ignore = SendCdoMessageToAnyone({.recipient = {"ENGINEER"}}), Failure);
}

TEST_F(MailTest, ReadsTheClientSettings) {
    const own_settings::Writing byHand;
    files::writeLines(
        glb_strLocalPath + "\\MAILCLIENT.INI",
        {"[clientname]=Main Profile", "[CHECKSPOOLER]=TRUE", "[SMTP] = FALSE", "*[DELETE]=FALSE",
         "[VERBOSE] 0", "[FIRSTMAIL]=2.5", "[FIRSTMAIL]=40000", "[ATTACHLONGNAME]=&H3701001E",
         "[SENDEREMAIL]=0", "NOTE [NAMESTYLE]=DUPLICATE", "[CLIENTNAME]"});
    LoadMailClientSettings();
    EXPECT_EQ(glb_strMailClientName, "MAIN PROFILE");
    EXPECT_FALSE(glb_blnCheckSpooler || glb_blnVerbose);
    EXPECT_TRUE(glb_blnSmtp && glb_blnDelete);
    EXPECT_EQ(glb_intFirstMail, 2);
    EXPECT_EQ(glb_dblAttachLongNameTag, 922812446);
    EXPECT_EQ(glb_dblSenderEmailTag, 203358238);
    EXPECT_EQ(std::exchange(glb_strNameStyle, {}), "YLE]=DUPLICATE");
}

TEST(MailAddress, IsWrittenIntoTheWorkstationsTemplate) {
    const struct {
        const char *pattern, *withSmtp, *without;
    } cases[] = {{"", "SMTP:a@b", "a@b"},
                 {"X[<email>]", "X[SMTP:a@b]", "X[a@b]"},
                 {"X<EMAIL-NQ>", "SMTP:a@b", "a@b"},
                 {"X", "XSMTP:a@b'", "X'a@b'"}};
    for (const auto& one : cases) {
        EXPECT_EQ(subDefineMailAddress(one.pattern, true, "smtp:a@b"), one.withSmtp);
        EXPECT_EQ(subDefineMailAddress(one.pattern, false, "smtp:a@b"), one.without);
    }
}

}  // namespace
