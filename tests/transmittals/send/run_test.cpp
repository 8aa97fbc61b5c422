#include "transmittals/send/run.h"

#include <QScopedValueRollback>
#include <ctime>

#include "config/settings.h"
#include "config/state.h"
#include "docfiles/outdated_files.h"
#include "docfiles/packages.h"
#include "docfiles/title_file.h"
#include "lifecycle/archive/archive.h"
#include "platform/drawing/apart/pdf_file.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/zip/entries.h"
#include "register/distribution.h"
#include "register/messages.h"
#include "register/read.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/kills.h"
#include "support/mail_server.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/sending_page.h"
#include "transmittals/inbound/delivery.h"

namespace {

const DocKey deck{"BR-100-B", "01", "MAIN"}, notes{"BR-300-A", "01", "MAIN"},
    archived{"BR-100-A", "01", "ARCH"};

DocRecord read(const DocKey& key) {
    return findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
}

QStringList namesIn(const QByteArray& archive) {
    QStringList names;
    for (const zips::Member& member : zips::membersOf(archive))
        names += member.name.mid(member.name.lastIndexOf('.'));
    names.sort();
    return names;
}

/// Three documents with files, a template and a mail server.
struct Sending : RunObserver {
    Sending() {
        LoadUserProfile("MANAGER");
        glb_strCompany = "Hollin";
        glb_ServerSettings.TransMittalDoc = "TRANSMITTAL.HTML";
        files::write(templateFile, "[D^:MAINFAO] of [D^:MAINTO]<TR>[D^:DWGNO]</TR>");
        for (const DocKey& key : {deck, notes, archived}) {
            const QString path = read(key).DWGFILE;
            files::createFolder(path.left(path.lastIndexOf('\\')));
            files::write(path, key.DWGNO.toLatin1());
        }
        smtp.useAsDefault();
    }

    void prepare(const QString& to, const QList<DocKey>& documents) {
        Outgoing transmittal{
            .id = documents.isEmpty() ? "" : "TR7", .to = to, .subject = "Deck", .message = "For you"};
        for (const DocKey& key : documents) transmittal.entries += {key, "Auto", ""};
        // The sender wants them to go together.
        const bool isAsked = (documents.contains(deck) && documents.contains(archived)) ||
                             (glb_ServerSettings.DocumentSecurity && documents.size() > 1);
        if (isAsked) person.answers.prepend(ask::Answer::Yes);
        distribution = prepareDistribution(transmittal, page).value();
        if (isAsked) person.messages.removeFirst();
        options.transId = distribution->transmittal.id;
        options.documentsPerRecipient = int(documents.size());
    }
    /// Gives the rows that were delivered.
    QList<int> run() {
        deliveries.clear();
        subProcessMailEntries(distribution->rows, options, distribution->sheets, *this);
        QList<int> rows;
        for (const SentMessage& delivery : deliveries) rows += delivery.row;
        return rows;
    }
    /// Whom the register names as having got it, perhaps with another column.
    [[nodiscard]] static QString history(const QString& column = {}) {
        const BorrowedTable distribution("DISTRIBUTION");
        auto row = distribution->read("SELECT * FROM [DISTRIBUTION] WHERE [TransID] = 'TR7' ORDER BY [Name]");
        QStringList names;
        while (row.next())
            names += column.isEmpty() ? row.text(u"Name") : row.text(u"Name") + ": " + row.text(column);
        return names.join(column.isEmpty() ? " " : ", ");
    }
    [[nodiscard]] QString told() const {
        QStringList texts;
        for (const ask::Message& message : person.messages) texts += message.text;
        return texts.join('|');
    }

    void subSetHelpText(const QString& text) override {
        if (text == killedWhen) raise(SIGKILL);
        if (text == issuedWhen) issueSome();
        if (text.startsWith(replacedWhen)) files::write(transmittalDocumentPath("TR7", 1), "for another");
        if (text.startsWith(scannedWhen))
            for (QDirIterator copies(files::native(glb_strLocalPath + "\\TEMP\\SEND"), {"*.PDF"}, QDir::Files,
                                     QDirIterator::Subdirectories);
                 copies.hasNext();)
                QFile::remove(copies.next());
        status = text;
    }
    /// The notes, and the next revision of the deck. The girder is approved.
    static void issueSome() {
        const BorrowedTable documents("NEWMAIN");
        documents->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'BR-200-X' WHERE [DWGNO] = 'BR-200-A'");
        documents->execute("UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED' WHERE [DWGNO] = 'BR-300-A'");
        documents->execute(
            "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[REVDESCRIPTION],[REV],[ISSUE],[DRAWINGREGISTER]) "
            "SELECT 'BR-100-C',[SHEETNO],'C',[REV] + 1,'ISSUED',[DRAWINGREGISTER] FROM [NEWMAIN] "
            "WHERE [DWGNO] = 'BR-100-B' AND [SHEETNO] = '01'");
        DocRecord replaced = read(deck);
        EXPECT_TRUE(archiveDocument(replaced));
    }
    void subSetProgress(int, int) override {}
    void delivered(const SentMessage& delivery) override { deliveries += delivery; }
    bool stopWanted() override { return deliveries.size() >= stopAfter; }

    const QString templateFile = glb_strCentralPath + "\\BORDERS\\TRANSMITTAL.HTML";
    ScriptedPerson person;
    MailServer smtp;
    NotingPage page;
    RunOptions options{.singleMails = true};
    std::optional<Distribution> distribution;
    QList<SentMessage> deliveries;
    QString status, killedWhen, replacedWhen = "-";  ///< its sheet, by a colleague
    QString issuedWhen = "-";                        ///< some documents, by a colleague
    QString scannedWhen = "-";                       ///< by a virus scanner, which takes the copies away
    int stopAfter = INT_MAX;
};

struct WithData : testing::Test {
    TestDataSet data;
};
struct SendTest : WithData, Sending {};
struct SendOnBoth : OnBothKinds, Sending {};

TEST_F(SendTest, NamesThoseToWhomSomebodyHasToHandIt) {
    const BorrowedTable names("NAMESTBL");
    const std::pair<const char*, const char*> mailTypes[] = {
        {"ENGINEER", "VELLUMARK"}, {"READER", "paper"}, {"CLIENT", "VELLUMARK"}, {"MANAGER", "DISK"}};
    for (const auto& [name, type] : mailTypes)
        names->execute("UPDATE [NAMESTBL] SET [MailType] = ? WHERE [Name] = ?", {type, name});
    prepare("ENGINEER;READER;CLIENT;MANAGER", {deck});
    EXPECT_EQ(run(), QList({0, 1, 2, 3}));
    EXPECT_EQ(told(),
              "These recipients don't get it by mail. Please hand it over to them:\r\n"
              "READER (on paper)\r\nCLIENT\r\nMANAGER");
    EXPECT_EQ(history("Comment"),
              "CLIENT: To be handed over, ENGINEER: Sent by RavoZoro on Tranmittal TR7, "
              "MANAGER: To be handed over, READER: To be handed over");
    EXPECT_TRUE(messagesFor("CLIENT").isEmpty()) << "nobody could read it";
}

TEST_F(SendTest, NamesColleaguesWhoMayNotOpenWhatTheyAreSent) {
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("MANAGER", "P", deck.DWGNO, "01", TrusteeRights::all());
    SetDocTrustee("DRAWERS", "G", "BR-200-A", "01", TrusteeRights::all());
    BorrowedTable("GROUPTABLE")
        ->execute("INSERT INTO [GROUPTABLE] ([GroupName],[GroupMember]) VALUES ('DRAWERS','ENGINEER')");
    BorrowedTable("NAMESTBL")
        ->execute("INSERT INTO [NAMESTBL] ([Name],[SecIssuedDocOnly]) VALUES ('DRAWERS',-1)");
    prepare("ENGINEER", {deck, {"BR-200-A", "01", "MAIN"}, notes});
    EXPECT_EQ(run().size(), 3);
    EXPECT_EQ(told(),
              "These recipients do not have the rights to see what they were sent:\r\n"
              "ENGINEER: BR-100-B Sht. 01\r\nENGINEER: BR-300-A Sht. 01");
}

TEST_F(SendTest, WhoeverIsNamedInSeveralWaysGetsItOnce) {
    const BorrowedTable names("NAMESTBL"), members("GROUPTABLE");
    names->execute(
        "INSERT INTO [NAMESTBL] ([Name],[Full Name],[UserType],[MailType],[EmailAddress]) VALUES "
        "('OFFICE','The office','GROUP','','office@site'), ('CLERK','Cem "
        "Clerk','USER','EMAIL','SMTP:client@elsewhere'), "
        "('tilda@before','Tilda Voss','USER','EMAIL','tilda@now'), ('FIRM','The firm','GROUP','',''), "
        "('info@firm','Ida Past','USER','EMAIL','ida@now'), ('NICK','Nick New','USER','EMAIL','info@firm')");
    for (const char* member : {"ENGINEER", "READER"})
        members->execute("INSERT INTO [GROUPTABLE] ([GroupName],[GroupMember]) VALUES ('OFFICE',?)",
                         {member});
    members->execute("INSERT INTO [GROUPTABLE] ([GroupName],[GroupMember]) VALUES ('FIRM','info@firm')");
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"reader;Ron  Reader;READER@site;READER", "reader@site", "READER"},
        {"the office;engineer;reader", "reader@site", "ENGINEER READER"},
        {"office@site", "office@site", "office@site"},
        {"CLIENT;CLERK", "client@elsewhere client@elsewhere", "CLERK CLIENT"},
        {"client@elsewhere;Cora Client", "client@elsewhere", "CLIENT"},
        {"tilda@before;tilda@now", "tilda@now", "tilda@before"},
        {"info@firm", "info@firm", "NICK"},
        {"FIRM", "ida@now", "info@firm"},
        {"READER\r\nCLIENT\r\n", "reader@site client@elsewhere", "CLIENT READER"},
        {"\u200Breader@site\u200B", "reader@site", "READER"},
        {"client@elsewhere;Client@Elsewhere", "client@elsewhere", "client@elsewhere"}};
    qsizetype before = 0;
    for (const auto& [to, addresses, registered] : cases) {
        BorrowedTable("DISTRIBUTION")->execute("DELETE FROM [DISTRIBUTION]");
        prepare(to, {deck});
        run();
        QStringList reached;
        for (const auto& mail : smtp.received().mid(before)) reached += mail.to;
        before += reached.size();
        EXPECT_EQ(reached.join(' '), addresses) << to;
        EXPECT_EQ(history(), registered) << to;
    }
    BorrowedTable("DISTRIBUTION")->execute("DELETE FROM [DISTRIBUTION]");
    distribution->rows[0].to = "reader@site\u200B";  // pasted in the place of another one
    run();
    EXPECT_EQ(history(), "READER");
    EXPECT_EQ(messagesFor("ENGINEER").size(), 1);
    EXPECT_EQ(takenForNames("a@x.example;READER, The office, Ann Lee <ann@x.example>;CLERK\r\n  Bob "
                            "<bob@x.example>\nEve\te@x.example\tJo <jo@x.example>")
                  .join('|'),
              "READER|The office|CLERK|e@x.example");
    EXPECT_EQ(
        takenForNames(
            "Reader, Ann <a@x.example>;Reader, Jo Ann <jo.reader@x.example>, \"READER, Jo\" "
            "<jo@x.example>;Clerk, Cem "
            "<client@elsewhere>; READER, Ron <reader@site>; CLIENT\nREADER\nb@x.example, Bob <b@y.example>")
            .size(),
        0);
}

TEST_F(SendTest, ALongSubjectReachesColleaguesWhole) {
    for (const QString subject : {"Lunch", "Who comes to the meeting on the deck, and when ?"}) {
        distribution = prepareDistribution({.to = "ENGINEER", .subject = subject, .message = "Ada"}, page);
        run();
        const VmMail message = messagesFor("ENGINEER").last();
        EXPECT_EQ((message.Subject + message.Message).count(subject), 1) << message.Message.toStdString();
    }
}

TEST_F(SendTest, AGroupWithoutMembersIsNotSentTo) {
    BorrowedTable("NAMESTBL")->execute("INSERT INTO [NAMESTBL] ([Name],[UserType]) VALUES ('EMPTY','GROUP')");
    EXPECT_FALSE(prepareDistribution({.id = "TR7", .to = "EMPTY", .message = "Hello"}, page));
    EXPECT_EQ(told(), "The group EMPTY has no members: nothing is sent to it");
}

TEST_F(SendTest, AStoppedRunSendsNothingMoreAndTheNextOneTheRest) {
    prepare("client@elsewhere;ENGINEER", {deck, notes});
    options.singleMails = false;
    stopAfter = 1;
    EXPECT_EQ(run(), QList({0}));
    EXPECT_EQ(told() + status, "Stopped - 3 of 4 not sent");
    EXPECT_EQ(smtp.received().size(), 1);
    EXPECT_TRUE(messagesFor("ENGINEER").isEmpty());

    stopAfter = INT_MAX;
    options.done = {0};
    EXPECT_EQ(run(), QList({1, 2, 3}));
    EXPECT_EQ(told() + status, "Send Complete");
    ASSERT_EQ(smtp.received().size(), 2);
    EXPECT_TRUE(smtp.received()[1].files[0].contains("BR-100-B")) << "the sheet lists all documents";
    EXPECT_TRUE(smtp.received()[1].text.contains("Desc\r\n2   BR-300-A")) << "but only one is attached";
}

TEST_F(SendTest, WhatIsIssuedMeanwhileGoesToNobodyElseAsItWasBefore) {
    const DocKey girder{"BR-200-A", "01", "MAIN"};
    files::write(read(girder).DWGFILE, "girder");
    prepare("READER;CLIENT;MANAGER", {archived, deck, notes, girder});
    issuedWhen = "Composing Single e-Mail to CLIENT";
    EXPECT_EQ(run(), QList({0, 1, 2, 3, 4, 5, 6, 7, 8}));
    EXPECT_TRUE(
        told().endsWith("BR-100-B Sht. 01 has been replaced by BR-100-C Sht. 01\r\n"
                        "BR-200-A Sht. 01 has been renumbered, perhaps by an approval, or deleted\r\n"
                        "BR-300-A Sht. 01 has been issued or approved"));
    ASSERT_EQ(smtp.received().size(), 3);
    EXPECT_EQ(smtp.received()[2].names, QStringList({"TR7-3.HTML", "BR-100_01_A.PDF"}));
    EXPECT_FALSE(smtp.received()[2].text.contains("BR-300-A"));
    const auto waitingFor = [](const QString& number) {
        QStringList names;
        for (const DistributionItem& one : LoadDistributionList({number, "01", "MAIN"}))
            if (!one.Actioned) names += one.Name;
        return names;
    };
    EXPECT_EQ(waitingFor("BR-100-C"), QStringList("CLIENT")) << "who was just being sent the one before";
    EXPECT_EQ(waitingFor("BR-300-A"), QStringList("CLIENT")) << "and had a draft of the other";
}

TEST_F(SendTest, AMessageThatCouldNotBeStoredHasNotGone) {
    prepare("ENGINEER", {deck});
    BorrowedTable("MAILTBL")->execute("DROP TABLE [MAILTBL]");
    EXPECT_EQ(run(), QList<int>());
    EXPECT_EQ(history(), "");
    EXPECT_TRUE(told().contains("could not be stored"));
}

TEST_F(SendTest, APackageHoldsBothOfTwoDocumentsWhoseFilesGetOneName) {
    const DocKey alike{"BR/100-B", "01", "MAIN"};
    files::move(read(notes).DWGFILE, read(notes).FILEDESC + ".PDF");
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = ?, [REVDESCRIPTION] = 'B', [EXT] = '.PDF' WHERE [DWGNO] = ?",
        {alike.DWGNO, notes.DWGNO});
    prepare("CLIENT", {deck, alike});
    options.singleMails = false;
    options.onePackage = true;
    scannedWhen = "Logging onto";
    EXPECT_EQ(run(), QList<int>());
    scannedWhen = "-";
    ASSERT_EQ(run(), QList({0, 1})) << told().toStdString();
    QSet<QByteArray> names;
    for (const zips::Member& member : zips::membersOf(smtp.received()[0].files[1]))
        names += member.name.toUtf8();
    EXPECT_EQ(names.size(), 4);
}

TEST_F(SendTest, NothingMoreGoesWhileTheRegisterCantSayIt) {
    prepare("READER;CLIENT", {deck});
    const BorrowedTable entries("DISTRIBUTION");
    entries->execute(
        "INSERT INTO [DISTRIBUTION] ([DWGNO],[SHEETNO],[Name],[TransID]) VALUES "
        "('BR-100-B','01','READER','TR6')");
    // There is no room beside this entry.
    entries->execute(
        "CREATE UNIQUE INDEX [full] ON [DISTRIBUTION] ([TransID] >= 'TR6') WHERE [TransID] >= 'TR6'");
    EXPECT_EQ(run(), QList({0}));
    EXPECT_EQ(status, "Stopped - 1 of 2 not sent");
    EXPECT_FALSE(enterMissing(deliveries, "TR7"));

    entries->execute("DROP INDEX [full]");
    EXPECT_TRUE(enterMissing(deliveries, "TR7"));
    EXPECT_EQ(history("Comment"), "READER: Sent by RavoZoro on Tranmittal TR7");
    options.recorded = deliveries;
    options.done = {0};
    EXPECT_EQ(run(), QList({1}));
    EXPECT_EQ(history(), "CLIENT READER");
    EXPECT_EQ(smtp.received().size(), 2);
}

TEST_P(SendOnBoth, EachRecipientGetsTheDocumentsAndTheRegistersRecordIt) {
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [TITLE] = ? WHERE [DWGNO] = ? AND [SHEETNO] = '01'",
        {"Deck,\r\n\r\nplan", deck.DWGNO});
    prepare("client@elsewhere; ENGINEER;engineer@site", {deck, archived});
    EXPECT_EQ(run(), QList({0, 1, 2, 3}));
    EXPECT_EQ(told() + status, "Send Complete");

    const auto mails = smtp.received();
    ASSERT_EQ(mails.size(), 1);
    EXPECT_EQ(mails[0].subject, "Hollin - Transmittal :TR7 - Deck");
    EXPECT_TRUE(mails[0].text.contains(
        "For you\r\n\r\n\r\nThe following documents have been attached for your attention:\r\n"
        "No. DocNo                          Sht. Rev  Desc\r\n"
        "1   BR-100-B                       01   B    Deck, plan\r\n2   BR-100-A"));
    ASSERT_EQ(mails[0].names, QStringList({"TR7-1.HTML", "BR-100_01_B.PDF", "BR-100_01_A.PDF"}));
    EXPECT_TRUE(mails[0].files[0].startsWith("client@elsewhere of TOWN"));
    EXPECT_EQ(mails[0].files[2], "BR-100-A");

    const QList<VmMail> internal = messagesFor("ENGINEER");
    ASSERT_EQ(internal.size(), 1);
    EXPECT_EQ(internal[0].Attachment, "BR-100-B,01,MAIN;BR-100-A,01,ARCH");
    EXPECT_EQ(internal[0].Subject + '|' + internal[0].Message,
              "Transmittal :TR7|Hollin - Deck\r\n\r\nFor you");

    for (const DocKey& key : {deck, archived}) {
        const BorrowedTable history("DISTRIBUTION", key.DBSOURCE);
        for (const char* name : {"CLIENT", "ENGINEER"})
            EXPECT_EQ(history->value("SELECT count(*) FROM " + history.quoted() +
                                         " WHERE [DWGNO] = ? AND [Name] = ? AND [TransID] = 'TR7' AND "
                                         "[Actioned] <> 0",
                                     {key.DWGNO, name}),
                      1);
    }
}

TEST_P(SendOnBoth, WhoeverHasGotADocumentNoLongerWaitsForIt) {
    for (const DistributionItem& item : {DistributionItem{"client", "01/03/2024"},
                                         {"Cora Client", "01/03/2024"},
                                         {"client@elsewhere", "01/03/2024"},
                                         {"CLIENT", "01/03/2024", "Wants two"},
                                         {"TOWN", "01/03/2024"}})
        ASSERT_TRUE(AddDistributionItem(deck, item));
    ASSERT_TRUE(AddDistributionItem({"BR-100-B", "02", "MAIN"}, {"CLIENT", "01/03/2024"}));
    prepare("CLIENT", {deck});
    run();
    QStringList rows;
    for (const DistributionItem& item : LoadDistributionList(deck))
        rows += item.Name + (item.Actioned ? " got " : " waits ") + item.TransID;
    EXPECT_EQ(rows.join(','), "CLIENT got ,CLIENT got TR7,TOWN waits ");
    EXPECT_FALSE(LoadDistributionList({"BR-100-B", "02", "MAIN"}).value(0).Actioned);
}

TEST_P(SendOnBoth, AKilledSendHasRecordedWhatWent) {
    prepare("READER;CLIENT", {deck});
    killedWhen = "Composing Single e-Mail to CLIENT";
    ASSERT_TRUE(killedAt(0, [&] { run(); }));
    EXPECT_EQ(smtp.received().size(), 1);
    const BorrowedTable history("DISTRIBUTION");
    EXPECT_EQ(history->value("SELECT group_concat([Name]) FROM " + history.quoted()).toString(), "READER");
}
ON_FILES_AND_SERVER(SendOnBoth);

TEST_F(SendTest, OnlyWhatTheServerAcceptedCountsAsSent) {
    prepare("READER;refused@site;rejected@site;hangup@site;CLIENT;MANAGER;ENGINEER", {deck});
    distribution->rows[5].mailType.clear();
    EXPECT_EQ(run(), QList({0, 4, 6}));
    EXPECT_EQ(smtp.received().size(), 2);
    EXPECT_EQ(person.messages.size(), 4);
    EXPECT_TRUE(told().contains("550 No such mailbox") && told().contains("552 Too large"))
        << told().toStdString();
    EXPECT_EQ(told().count("may have arrived all the same"), 1) << "of the one whose text the server had";
    EXPECT_TRUE(messagesFor("MANAGER").isEmpty());
    EXPECT_EQ(status, "Send Complete - 4 of 7 not sent");
}

TEST_F(SendTest, AServerThatNeverAnswersIsWaitedForOnceWhileEventsRun) {
    smtp.useAsDefault({"Security=None", "Timeout=1"});
    prepare("READER;CLIENT;ENGINEER", {deck});
    distribution->rows[0].address = "silent@site";
    QString seen;
    QTimer::singleShot(0, [&] { seen = status; });
    EXPECT_EQ(run(), QList({2}));
    EXPECT_EQ(person.messages.size(), 1) << told().toStdString();
    EXPECT_TRUE(smtp.received().isEmpty());
    EXPECT_EQ(seen, "Composing Single e-Mail to READER");
}

TEST_F(SendTest, DocumentsThatCantGoAreReportedOnceAndLeftOutOfMailAndSheet) {
    files::remove(read(deck).DWGFILE);
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", archived.DWGNO, "01", TrusteeRights::all());
    LoadUserProfile(glb_strUserName = "READER");
    options.singleMails = false;
    prepare("CLIENT;MANAGER", {deck, {"GONE", "01", "MAIN"}, notes, archived});
    EXPECT_EQ(run(), QList({2, 6}));
    EXPECT_EQ(person.messages.size(), 3) << told().toStdString();

    const auto mails = smtp.received();
    ASSERT_EQ(mails.size(), 2);
    EXPECT_TRUE(mails[1].subject.endsWith("Deck (3 of 4)"));
    EXPECT_TRUE(mails[1].text.contains("Desc\r\n3   BR-300-A"));
    ASSERT_EQ(mails[1].names, QStringList({"TR7-2.HTML", "BR-300_01_A.TXT"}));
    EXPECT_FALSE(mails[1].text.contains("BR-100") || mails[1].files[0].contains("BR-100"));

    files::write(read(deck).DWGFILE, {});  // as a full disk or another program leaves it
    prepare("CLIENT", {deck});
    person.messages.clear();
    EXPECT_EQ(run(), QList<int>());
    EXPECT_TRUE(told().contains("The file is empty"));

    QList<DocKey> lost;
    for (const char* number : {"L1", "L2", "L3", "L4", "L5", "L6", "L7"}) lost += {number, "01", "MAIN"};
    prepare("CLIENT", lost);
    person.messages.clear();
    EXPECT_EQ(run(), QList<int>());
    EXPECT_EQ(person.messages.size(), 1) << told().toStdString();
}

TEST_F(SendTest, AConverterReadsNoFileThatALinkPutInTheDocumentsPlaceMeanwhileLeadsTo) {
    files::write("C:\\letter.txt", "private");
    files::write(read(deck).FILEDESC + ".TFW", "0.5");
    desktopDb().execute(
        "INSERT INTO [UTILITY] ([NAME], [RUNLINE], [outputtype]) VALUES ('SWAPPED', ?, '.PNG')",
        {QString("sh -c \"ln -sf %1 %2; cat $0 ${0%.*}.TFW > $1\" <INFILE> <OUTFILE>")
             .arg(files::native("C:\\letter.txt"), files::native(read(deck).DWGFILE))});
    const QByteArray content = files::read(read(deck).DWGFILE);
    prepare("READER", {deck});
    distribution->rows[0].sendFormat = "SWAPPED";
    distribution->rows[0].compression = "ORIGINAL";
    EXPECT_EQ(run(), QList({0})) << told().toStdString();
    EXPECT_EQ(smtp.received()[0].files.value(1).trimmed(), content + "0.5");
}

TEST_F(SendTest, EveryRowGetsItsOwnFormOfTheFile) {
    files::write(read(deck).FILEDESC + ".XCM", "markup");
    files::setReadOnly(read(deck).FILEDESC + ".XCM", true);
    files::write(read(deck).FILEDESC + ".BAK", "before the last save");
    WriteTitleFile(read(deck), TitleForm::Cad, read(deck).FILEDESC + ".DAT");  // by an issue command
    files::write(read(deck).FILEDESC + ".DHF", "reasons of revisions");
    files::write(read(deck).FILEDESC + ".MSG", "what its sender wrote");
    files::write(read(deck).FILEDESC + ".JBS", drawing::written({}));  // whose owner has left the office
    desktopDb().execute(
        "INSERT INTO [UTILITY] ([NAME], [RUNLINE], [outputtype]) VALUES ('TOPNG', 'cp <INFILE> <OUTFILE>', "
        "'.PNG')");
    BorrowedTable("NAMESTBL")
        ->execute(
            "UPDATE [NAMESTBL] SET [Preferences] = '(TIF=X)(pdf=TOPNG)' WHERE [Name] IN "
            "('CLIENT','MANAGER')");
    prepare("READER;a@site;CLIENT;MANAGER;b@site", {deck});
    const QStringList compressions{"VMPACKAGE", "INTERNAL", "INTERNAL", "ORIGINAL", "VZP2"};
    for (int row = 0; row < 5; ++row) distribution->rows[row].compression = compressions[row];
    EXPECT_EQ(run(), QList({0, 1, 2, 3}));
    EXPECT_TRUE(told().endsWith("VZP Not supported in this version"));

    const auto mails = smtp.received();
    ASSERT_EQ(mails.size(), 4);
    EXPECT_EQ(namesIn(mails[0].files.value(1)), QStringList({".PDF", ".V_I"})) << "markups stay at home";
    EXPECT_EQ(namesIn(mails[1].files.value(1)), QStringList({".PDF"}));
    EXPECT_EQ(namesIn(mails[2].files.value(1)), QStringList({".PNG"}));
    EXPECT_EQ(mails[3].names.value(1), "BR-100_01_B.PNG");

    // Since it was approved it has another number than its file.
    const QString preliminary = read(deck).FILEDESC + "_P2";
    files::moveSet(read(deck).FILEDESC, preliminary);
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [FILEDESC] = ? WHERE [DWGNO] = 'BR-100-B'",
                                      {preliminary});
    files::write(read(deck).FILEDESC + ".V_I", "of an earlier package");
    prepare("READER", {deck});
    distribution->rows[0].compression = "INTERNAL";
    options.wholeSet = true;
    replacedWhen = "Composing";
    EXPECT_EQ(run(), QList({0}));
    EXPECT_EQ(namesIn(smtp.received()[4].files.value(1)), QStringList({".JBS", ".PDF", ".XCM"}));
    EXPECT_TRUE(zips::membersOf(smtp.received()[4].files.value(1))[0].name.startsWith("BR-100_01_B."));
    EXPECT_TRUE(smtp.received()[4].files[0].startsWith("READER of"));

    // A drawing's own .PDF needs no converter.
    files::write(read(notes).FILEDESC + ".PDF", "the plot");
    const auto sendAsPdf = [&](const char* compression, const DocKey& document = notes) {
        prepare("READER", {document});
        distribution->rows[0].sendFormat = "PDF";
        distribution->rows[0].compression = compression;
        return run();
    };
    for (const char* compression : {"ORIGINAL", "INTERNAL", "VMPACKAGE"})
        EXPECT_EQ(sendAsPdf(compression), QList({0}));
    EXPECT_EQ(smtp.received()[5].names.value(1), "BR-300_01_A.PDF");
    EXPECT_EQ(smtp.received()[5].files.value(1).trimmed(), "the plot");
    EXPECT_EQ(namesIn(smtp.received()[6].files.value(1)), QStringList({".PDF"}));
    EXPECT_EQ(namesIn(smtp.received()[7].files.value(1)), QStringList({".PDF", ".V_I"})) << "and no drawing";
    outdatePlot(read(notes).DWGFILE, {});
    EXPECT_TRUE(sendAsPdf("ORIGINAL").isEmpty());
    EXPECT_TRUE(told().endsWith("Its .PDF is from before the last change"));
    EXPECT_EQ(sendAsPdf("ORIGINAL", deck), QList({0})) << "it is one";
    files::write(read(deck).FILEDESC + ".DWG", "what it was plotted from");
    EXPECT_EQ(sendAsPdf("VMPACKAGE", deck), QList({0}));
    EXPECT_EQ(namesIn(smtp.received().last().files.value(1)), QStringList({".PDF", ".V_I"}));

    // One that another application has for its own files may run what is in this one.
    desktopDb().execute(
        "INSERT INTO [UTILITY] ([NAME], [RUNLINE], [outputtype]) VALUES ('CHART', 'cp <INFILE> <OUTFILE>', "
        "'.PNG')");
    desktopDb().execute(
        "INSERT INTO [AppsTable] ([APPNAME],[EXT],[TYPE],[Plot]) VALUES ('CHARTS', '.GP', 'EDIT', 'CHART')");
    for (const auto& [answer, sent] : {std::pair(ask::Answer::No, 0), std::pair(ask::Answer::Yes, 1)}) {
        prepare("READER", {deck});
        distribution->rows[0].sendFormat = "CHART";
        person.answers = {answer};
        EXPECT_EQ(run().size(), sent) << told().toStdString();
    }

    // Replaced since it was put on the transmittal.
    prepare("READER", {{archived.DWGNO, archived.SHEETNO, "MAIN"}});
    EXPECT_TRUE(run().isEmpty());
    EXPECT_TRUE(told().contains("has been replaced by BR-100-B Sht. 01"));
}

TEST_F(SendTest, WhatColleaguesNoteLeavesTheOfficeOnlyWithTheirMarkups) {
    LoadDataFields();
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [NOTES] = 'Beam B4 is weak'");
    for (const bool withMarkups : {false, true}) {
        options.wholeSet = withMarkups;
        prepare("READER", {deck});
        distribution->rows[0].compression = "VMPACKAGE";
        EXPECT_EQ(run(), QList({0}));
        for (const zips::Member& member : zips::membersOf(smtp.received().last().files.value(1)))
            if (member.name.endsWith(".V_I")) {
                EXPECT_TRUE(member.content.contains("\nNOTES\r\n"));
                EXPECT_EQ(member.content.contains("Beam B4"), withMarkups);
            }
    }

    // Some write into a drawing's .PDF.
    const QByteArray written = pdfWith(pdfRemark);
    files::write(read(notes).FILEDESC + ".PDF", written);
    for (const bool wanted : {false, true}) {
        options.wholeSet = false;
        const auto send = [&](const char* format, const char* compression) {
            prepare("READER", {notes});
            distribution->rows[0].sendFormat = format;
            distribution->rows[0].compression = compression;
            person.answers = {wanted ? ask::Answer::Yes : ask::Answer::No};
            const bool isSent = !run().isEmpty();
            EXPECT_TRUE(person.answers.isEmpty());
            return isSent;
        };
        EXPECT_EQ(send("PDF", "ORIGINAL"), wanted);
        EXPECT_TRUE(send("ORIGINAL", "VMPACKAGE"));
        EXPECT_EQ(namesIn(smtp.received().last().files.value(1)).contains(".PDF"), wanted);
    }

    // CAD programs leave a note on each of a plan's texts, and reading them takes long.
    const QByteArray text = "<</Type/Annot/Subtype/Square/T(SHX Text)/Rect[9 9 50 50]>>";
    files::write(read(notes).FILEDESC + ".PDF", pdfWith(text.repeated(40'000) + pdfRemark));
    prepare("READER", {notes});
    distribution->rows[0].sendFormat = "PDF";
    person.answers = {ask::Answer::No};
    EXPECT_EQ(run(), QList<int>());
}

TEST_F(SendTest, WhatOnlyLiesBesideADrawingGoesWithItIfThatIsMeant) {
    const QString base = read(notes).FILEDESC, offer = base + ".XLSX", exported = base + ".DXF";
    files::write(base + ".PLO", "beside");
    const std::pair<const char*, bool> ways[] = {
        {"VMPACKAGE", false}, {"VMPACKAGE", true}, {"INTERNAL", true}};
    for (const QString& beside : {offer, exported}) {
        files::write(beside, "beside");
        QFile file(files::native(beside));
        ASSERT_TRUE(
            file.open(QIODevice::ReadWrite) &&
            file.setFileTime(files::modified(read(notes).DWGFILE).addDays(-1), QFile::FileModificationTime));
        file.close();
        for (const auto& [compression, withMarkups] : ways)
            for (const bool wanted : {false, true}) {
                options.wholeSet = withMarkups;
                prepare("READER;CLIENT", {notes});
                for (DistributionRow& row : distribution->rows) row.compression = compression;
                person.answers = {wanted ? ask::Answer::Yes : ask::Answer::No};
                EXPECT_EQ(run().size(), 2);
                const QStringList names = namesIn(smtp.received().last().files.value(1));
                EXPECT_EQ(names.contains('.' + beside.section('.', -1)), wanted) << compression;
                EXPECT_TRUE(names.contains(".PLO")) << compression;
            }
        files::remove(beside);
    }
    files::write(exported, "as the drawing is now");
    prepare("READER", {notes});
    distribution->rows[0].compression = "VMPACKAGE";
    person.answers.clear();
    person.messages.clear();
    EXPECT_EQ(run().size(), 1);
    EXPECT_EQ(told(), "");
    EXPECT_TRUE(namesIn(smtp.received().last().files.value(1)).contains(".DXF"));
}

TEST_F(SendTest, OnePackageCarriesAllDocumentsToAnotherOfficesInboundList) {
    LoadDataFields();
    files::write(read(deck).FILEDESC + ".XCM", "markup");
    files::remove(read(notes).DWGFILE);
    prepare("READER;CLIENT", {deck, notes, archived});
    for (DistributionRow& row : distribution->rows) row.compression = "VZP2";
    options.singleMails = false;
    options.onePackage = options.wholeSet = true;
    EXPECT_EQ(run(), QList({0, 2, 3, 5}));
    EXPECT_EQ(told().count("is left out"), 1);

    const auto mails = smtp.received();
    ASSERT_EQ(mails.size(), 2);
    ASSERT_EQ(mails[1].names, QStringList({"TR7-2.HTML", "TR7-2.VZP"}));
    const QString package = glb_strLocalPath + "\\TR7-2.VZP";
    files::write(package, mails[1].files[1]);
    Delivery delivery;
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Hollin"));
    delivery.receivePackage(package);
    ASSERT_EQ(delivery.rows().size(), 2);
    for (const ImportFileRecord& row : delivery.rows())
        EXPECT_EQ(files::read(row.file()), row.DWGNO.toLatin1());
    EXPECT_EQ(files::read(delivery.rows()[1].PATH + "\\BR-100_01_B.XCM"), "markup");

    EXPECT_EQ(files::read(UnpackPackage(package)), "BR-100-A");
    EXPECT_TRUE(told().contains("holds 2 documents"));
}

TEST_F(SendTest, WhatIsHardlyMeantToGoWithTheOthersIsAskedAbout) {
    const auto mayGo = [this](const QStringList& numbers, ask::Answer answer) {
        Outgoing transmittal{.id = "TR7", .to = "READER", .message = "For you"};
        for (const QString& number : numbers)
            transmittal.entries += SendEntry{{number, "01", number == u"BR-100-A" ? "ARCH" : "MAIN"}};
        person.answers = {answer};
        return prepareDistribution(transmittal, page).has_value();
    };
    EXPECT_FALSE(mayGo({"BR-200-A", "BR-200-B"}, ask::Answer::No));
    EXPECT_TRUE(told().contains("BR-200-B Sht. 01, which isn't issued yet\r\n"));
    EXPECT_TRUE(mayGo({"BR-200-A", "BR-200-B"}, ask::Answer::Yes));
    EXPECT_TRUE(mayGo({"BR-200-B", "BR-100-B"}, ask::Answer::No)) << "somebody is to comment on it";
    EXPECT_FALSE(mayGo({"BR-100-A", "BR-100-B"}, ask::Answer::No));
    EXPECT_TRUE(told().contains("BR-100-A Sht. 01, which has been replaced\r\n"));
    EXPECT_TRUE(mayGo({"BR-100-A", "BR-200-A"}, ask::Answer::No)) << "somebody wants to see that one again";

    const QScopedValueRollback<QString> submission(glb_strSubIDField, "VMUSER4"),
        reference(glb_strBcIDField, "VMUSER10");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [VMUSER4] = [DWGNO] WHERE [DWGNO] <> 'BR-300-A'");
    EXPECT_FALSE(mayGo({"BR-100-B", "BR-200-A"}, ask::Answer::No));
    EXPECT_TRUE(told().contains("BR-200-A Sht. 01, which belongs to another application than BR-100-B"));
    EXPECT_TRUE(mayGo({"BR-100-B", "BR-300-A"}, ask::Answer::No)) << "that is our own letter";
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [VMUSER10] = '26/0141'");
    EXPECT_TRUE(mayGo({"BR-100-B", "BR-200-A"}, ask::Answer::No)) << "those are his amended plans";

    glb_ServerSettings.DocumentSecurity = true;
    restrictToUser(notes);
    EXPECT_FALSE(mayGo({"BR-300-A", "BR-100-B"}, ask::Answer::No));
    EXPECT_TRUE(told().contains("BR-300-A Sht. 01, which its trustees keep from others\r\n"));
    EXPECT_TRUE(mayGo({"BR-300-A"}, ask::Answer::No));
    restrictToUser(deck);
    EXPECT_TRUE(mayGo({"BR-300-A", "BR-100-B"}, ask::Answer::No)) << "so is all of it";
    for (const DocKey& key : {notes, deck})
        SetDocTrustee("CHECKERS", "G", key.DWGNO, key.SHEETNO, TrusteeRights::all());
    SetDocTrustee("ENGINEER", "P", deck.DWGNO, deck.SHEETNO, TrusteeRights::all());
    EXPECT_TRUE(mayGo({"BR-300-A", "BR-100-B"}, ask::Answer::No)) << "he is one of the checkers";

    BorrowedTable("SECURITYTBL", "CRVDB")->execute("DELETE FROM [SECURITYTBL]");
    glb_ServerSettings.ProjectSecurity = true;
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [PROJECT] = 'DETAILS' WHERE [DWGNO] = 'BR-300-A'");
    SetProjectTrustee("MANAGER", "P", "DETAILS", TrusteeRights::all());
    EXPECT_FALSE(mayGo({"BR-300-A", "BR-100-B"}, ask::Answer::No)) << "the applicant isn't to see our papers";
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [VMUSER4] = ''");
    EXPECT_TRUE(mayGo({"BR-300-A", "BR-100-B"}, ask::Answer::No)) << "a job's own team isn't to be asked";
}

TEST_F(SendTest, WithoutDocumentsEveryRecipientGetsTheMessage) {
    prepare("READER;ENGINEER;CLIENT", {});
    options.singleMails = false;
    EXPECT_EQ(run(), QList({0, 1, 2}));
    const auto mails = smtp.received();
    ASSERT_EQ(mails.size(), 2);
    ASSERT_FALSE(page.id.isEmpty());
    EXPECT_EQ(mails[1].subject, "Deck   Our Ref:" + page.id);
    EXPECT_TRUE(mails[1].names.isEmpty());
    EXPECT_EQ(messagesFor("ENGINEER").value(0).Message, "For you");
}

TEST_F(SendTest, AFailedStepStopsWhatReliesOnIt) {
    EXPECT_FALSE(prepareDistribution({.to = " ; ", .message = "Hello"}, page));
    EXPECT_EQ(told() + page.id, "Your Email/Transmittal is incomplete !!!");

    prepare("READER;ENGINEER", {deck});
    files::write(templateFile, {});
    EXPECT_EQ(run(), QList({1}));

    options.includeTransmittalDocument = false;
    smtp.useAsDefault({"Login=office"});
    EXPECT_TRUE(run().isEmpty());
    EXPECT_EQ(status, "User Cancelled");
    EXPECT_TRUE(smtp.received().isEmpty());

    page.canSave = false;
    EXPECT_FALSE(prepareDistribution({.to = "READER", .message = "Hello"}, page));
}

TEST_F(SendTest, EntryApplicationAndPreferencesDecideFormatAndCompression) {
    desktopDb().execute("UPDATE [AppsTable] SET [CompressType] = 'PACKER'");
    BorrowedTable("NAMESTBL")
        ->execute(
            "UPDATE [NAMESTBL] SET [Preferences] = '(.PDF=PLOT)(COMPRESSION=VMPACKAGE)' WHERE [Name] = "
            "'CLIENT'");
    Outgoing transmittal{.to = "READER;CLIENT",
                         .entries = {{deck}, {deck, "PLOT", "original"}, {notes, "Auto", "x"}}};
    const auto decided = [&] {
        QStringList rows;
        for (const DistributionRow& row :
             distributionRows(transmittal, recipientsOf(transmittal.to), documentsOf(transmittal)))
            rows += row.sendFormat + '/' + row.compression;
        return rows.join(' ');
    };
    EXPECT_EQ(decided(),
              "ORIGINAL/PACKER ORIGINAL/INTERNAL ORIGINAL/ORIGINAL PLOT/VMPACKAGE ORIGINAL/INTERNAL "
              "ORIGINAL/ORIGINAL");
    transmittal.vzp2 = true;
    EXPECT_EQ(decided(), QStringList(6, "ORIGINAL/VZP2").join(' ')) << "what goes is one package";
}

TEST(Recipients, AreReadAsOtherProgramsCopyThem) {
    EXPECT_EQ(
        splitRecipients("DUNNOCK\r\na@x.example\r\n\r\nJo Smith <jo@x.example>,\r\nLee\r\n <ann@x.example>,"
                        "\r\n Bob <bob@x.example>\r\nREADER\r\n")
            .join('|'),
        "DUNNOCK|a@x.example|jo@x.example|ann@x.example|bob@x.example|READER");
    EXPECT_EQ(
        splitRecipients("Jo Smith <jo@x.example>; READER;\"Lee, Ann\" <ann@x.example>, Bob <bob@x.example>;"
                        "a@x.example, b@x.example\nc@x.example;d@x.example, Eve <e@x.example>,\n"
                        "'f@x.example' <f@x.example>, g@x.example,;'h.o'neill@x.example';jo smith@x.example")
            .join('|'),
        "jo@x.example|READER|ann@x.example|bob@x.example|a@x.example|b@x.example|c@x.example|"
        "d@x.example|e@x.example|f@x.example|g@x.example|h.o'neill@x.example|jo smith@x.example");
    // Everybody's commands read the lines that colleagues have stored.
    const std::clock_t start = std::clock();
    EXPECT_EQ(splitRecipients(QString(200'000, ',')).size(), 1);
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

TEST(Recipients, WithoutAnAddressStayDifferentPeople) {
    EXPECT_FALSE(covers({.name = "CLIENT", .mailType = "EMAIL"}, {.name = "SOMEBODY WHO HAS LEFT"}));
}

}  // namespace
