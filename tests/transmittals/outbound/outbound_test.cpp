#include <gtest/gtest.h>

#include <QScopedValueRollback>

#include "config/state.h"
#include "foundation/connections.h"
#include "foundation/provided.h"
#include "foundation/status_line.h"
#include "lifecycle/archive/relations.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "register/references.h"
#include "register/save.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/scripted_person.h"
#include "transmittals/inbox.h"
#include "transmittals/outbound/adding.h"
#include "transmittals/outbound/copy_out.h"
#include "transmittals/outbound/sent_search.h"
#include "transmittals/services.h"

namespace {

const DocKey plan{"BR-100-B", "01", "MAIN"}, sections{"BR-100-B", "02", "MAIN"},
    notes{"BR-300-A", "01", "MAIN"}, archived{"BR-100-A", "01", "ARCH"};

struct Editing : StatusLine {
    Editing() { LoadUserProfile("MANAGER"); }
    void show(const QString&) override {}
    void progress(int, const QString&) override {}

    static DocRecord read(const DocKey& key) {
        return findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
    }
    QString start(const QString& to, const QList<DocKey>& documents) {
        transmittal.subCreateNewTransmittal();
        transmittal.setTo(to);
        for (const DocKey& key : documents) transmittal.subAddDocToTransmittal(read(key));
        return transmittal.id();
    }
    /// As they are stored, a sent one with "*" behind it.
    static QString stored(const QString& id) {
        QStringList sheets;
        for (const TransEntry& entry : LoadTransEntries(id))
            sheets += entry.document.DWGNO + ':' + entry.document.SHEETNO + (entry.Commited ? "*" : "");
        return sheets.join(' ');
    }
    static void logOnEngineerWith(const DocKey& key, const TrusteeRights& left) {
        glb_ServerSettings.DocumentSecurity = true;
        SetDocTrustee("ENGINEER", "P", key.DWGNO, key.SHEETNO, left);
        glb_strUserName = "ENGINEER";
    }

    ScriptedPerson person;
    OutboundTransmittal transmittal;
};

class Transmittals : public OnBothKinds, protected Editing {};
ON_FILES_AND_SERVER(Transmittals);

class Outbound : public testing::Test, protected TestDataSet, protected Editing {};

TEST_P(Transmittals, AreSavedAsAWholeOrNotAtAll) {
    const QString to = "CLIENT;" + QString(300, 'x');
    const QString id = start(to, {notes, sections, plan});
    transmittal.setCopies(0, "3");
    ASSERT_TRUE(transmittal.SaveTransMittal());
    EXPECT_FALSE(transmittal.hasUnsavedChanges());

    person.messages.clear();
    transmittal.setCopies(0, "5");
    transmittal.setSubject(QString(300, 'x'));
    EXPECT_FALSE(transmittal.SaveTransMittal());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("SaveTransMittal:"));
    EXPECT_TRUE(transmittal.hasUnsavedChanges());

    ASSERT_TRUE(transmittal.ShowTransid(id));
    EXPECT_EQ(stored(id), "BR-100-B:01 BR-100-B:02 BR-300-A:01");
    EXPECT_EQ(transmittal.entries()[0].Copies, 3);
    EXPECT_EQ(transmittal.header().FAO, to);
    EXPECT_EQ(transmittal.header().Company, "TOWN");
}

TEST_P(Transmittals, AreDeletedOnlyWhileNothingHasGoneOut) {
    const QString partly = start("CLIENT", {plan, notes});
    transmittal.subSetActioned(notes);
    ASSERT_TRUE(transmittal.SaveTransMittal());
    person.answers = {ask::Answer::Yes, ask::Answer::Yes};
    transmittal.askAndDelete();
    EXPECT_TRUE(person.messages.last().text.startsWith("The transmittal was not deleted"));
    EXPECT_TRUE(readTransHeader(partly));
    EXPECT_EQ(stored(partly), "BR-100-B:01 BR-300-A:01*");

    const QString unsent = start("CLIENT", {plan});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    transmittal.askAndDelete();
    EXPECT_EQ(person.messages.last().text, "Transmittal Deleted");
    EXPECT_FALSE(readTransHeader(unsent));
    EXPECT_EQ(stored(unsent), "");
}

TEST_P(Transmittals, KeepWhatOthersHaveSentOrChangedMeanwhile) {
    const QString id = start("CLIENT", {plan, notes});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    OutboundTransmittal other, late;
    ASSERT_TRUE(other.ShowTransid(id) && late.ShowTransid(id));
    other.setComment(0, "For approval");
    other.setSubject("Deck");
    ASSERT_TRUE(other.SaveTransMittal());

    transmittal.setCopies(0, "3");
    transmittal.setMessage("Please check");
    ASSERT_TRUE(transmittal.SaveTransMittal());
    EXPECT_EQ(LoadTransEntries(id)[0].Comment + readTransHeader(id)->Comments1, "For approvalDeck");

    person.messages.clear();
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    late.setSubject("Bridge");
    EXPECT_FALSE(late.SaveTransMittal());
    EXPECT_TRUE(person.messages.value(0).text.contains("Subject/Title is now \"Deck\""));
    EXPECT_EQ(readTransHeader(id)->Comments1, "Deck");
    ASSERT_TRUE(late.SaveTransMittal());
    EXPECT_EQ(readTransHeader(id)->Comments1, "Bridge");

    transmittal.setCopies(0, "5");
    transmittal.setComment(1, "Two sheets");
    ASSERT_TRUE(transmittal.SaveTransMittal());
    late.setCopies(0, "2");
    person.messages.clear();
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_FALSE(late.SaveTransMittal());
    EXPECT_TRUE(person.messages.value(0).text.contains("BR-100-B Sht. 01 Copies is now \"5\""));
    EXPECT_EQ(LoadTransEntries(id)[0].Copies, 5);
    ASSERT_TRUE(late.SaveTransMittal());
    EXPECT_EQ(LoadTransEntries(id)[0].Copies, 2);
    EXPECT_EQ(LoadTransEntries(id)[1].Comment, "Two sheets");

    late.subSetActioned(plan);
    ASSERT_TRUE(late.SaveTransMittal());
    EXPECT_THROW(transmittal.removeEntry(0), Failure) << "it has gone already, though not all have";
    late.subSetActioned(notes);
    ASSERT_TRUE(late.SaveTransMittal());
    person.messages.clear();
    transmittal.setTo("READER");
    EXPECT_FALSE(transmittal.SaveTransMittal());
    EXPECT_TRUE(person.messages.value(0).text.contains("has been sent by somebody else meanwhile"));
    EXPECT_THROW(transmittal.removeEntry(0), Failure);
    EXPECT_THROW(transmittal.subAddDocToTransmittal(read(sections)), Failure);
    EXPECT_EQ(stored(id), "BR-100-B:01* BR-300-A:01*");
    EXPECT_EQ(readTransHeader(id)->FAO, "CLIENT");
}

TEST_P(Transmittals, WhoeverSendsToThoseWhoWaitFindsTheOneOfAColleague) {
    start("CLIENT", {plan, notes});  // the notes aren't for whoever else waits for the plan
    ASSERT_TRUE(transmittal.SaveTransMittal());
    person.messages.clear();
    OutboundTransmittal colleague;
    ASSERT_TRUE(colleague.startDistribution(read(plan), {"CLIENT", "READER"}));
    ASSERT_TRUE(transmittal.startDistribution(read(plan), {"ENGINEER"}));
    ASSERT_TRUE(transmittal.startDistribution(read(sections), {"CLIENT"}));
    EXPECT_TRUE(person.messages.isEmpty());
    person.answers = {ask::Answer::Cancel, ask::Answer::Yes, ask::Answer::No};
    EXPECT_FALSE(transmittal.startDistribution(read(plan), {"CLIENT", "MANAGER"}));
    EXPECT_TRUE(transmittal.startDistribution(read(plan), {"CLIENT", "MANAGER"}));
    EXPECT_EQ(transmittal.id(), colleague.id());
    EXPECT_EQ(transmittal.header().FAO, "CLIENT;READER;MANAGER") << "somebody has joined them";
    EXPECT_TRUE(transmittal.startDistribution(read(plan), {"CLIENT"}));
    EXPECT_NE(transmittal.id(), colleague.id());

    for (const QString& id : {transmittal.id(), colleague.id()}) {
        ASSERT_TRUE(colleague.ShowTransid(id));
        colleague.subSetActioned(plan);
        ASSERT_TRUE(colleague.SaveTransMittal(OutboundTransmittal::Confirmation::None));
    }
    EXPECT_TRUE(transmittal.startDistribution(read(plan), {"READER"})) << "he wants it once more";
    EXPECT_EQ(person.messages.size(), 3);
}

TEST_F(Outbound, WhoeverReadsThatItWasNotSavedLetsNobodyWait) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            glb_strUserName = "MANAGER";
            hasStarted = colleague.startDistribution(read(plan), {"CLIENT"});
            return ScriptedPerson::message(message);
        }
        OutboundTransmittal colleague;
        bool hasStarted = false;
    } reader;
    const QScopedValueRollback tooLong(glb_strUserName, QString(300, 'x'));
    EXPECT_FALSE(transmittal.startDistribution(read(plan), {"CLIENT"}));
    EXPECT_TRUE(reader.hasStarted);
    EXPECT_EQ(reader.messages.size(), 1);
}

TEST_P(Transmittals, NeverGetTheNumberOfAnother) {
    glb_ServerSettings.TransPrefix = glb_ServerSettings.MailPrefix = "OUT";
    const QString unsaved = start("CLIENT", {plan}), mail = newTransmittalId("MAILREF");
    EXPECT_NE(mail, unsaved);
    transmittal.subCreateNewTransmittal();
    transmittal.setId(mail);
    transmittal.setTo("CLIENT");
    ASSERT_TRUE(transmittal.SaveTransMittal());
    const QString next = start("CLIENT", {notes});
    EXPECT_NE(next, mail);
    BorrowedTable("COUNTERTBL")->execute("UPDATE [COUNTERTBL] SET [TransCount] = 5000, [MailCount] = 1");
    for (int number = 2; number < 20; ++number)
        storeTransmittal({.Transid = "OUT" + QString::number(number)}, {});
    EXPECT_EQ(newTransmittalId("MAILREF"), "OUT5001") << "and not after each that is taken";
    EXPECT_EQ(stored(unsaved) + '|' + stored(next), "BR-100-B:01|BR-300-A:01");
}

TEST_P(Transmittals, NobodyHasChangedWhatEndsInAnEmptyLine) {
    const QString id = start(" CLIENT", {});
    transmittal.setSubject("Deck ");
    transmittal.setMessage("Please check\r\n");
    ASSERT_TRUE(transmittal.SaveTransMittal());
    transmittal.setMessage("Please check today\r\n");
    ASSERT_TRUE(transmittal.SaveTransMittal());
    transmittal.enterSent({.documents = {},
                           .reachedAnybody = true,
                           .reachedEverybody = true,
                           .to = "CLIENT",
                           .served = "CLIENT"});
    EXPECT_EQ(person.messages.size(), 0) << person.messages.value(0).text.toStdString();
    EXPECT_EQ(readTransHeader(id)->Comments2, "Please check today");
}

TEST_P(Transmittals, SayWhatWentUnderItsNumberOfThen) {
    const QString id = start("CLIENT", {plan, notes});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    DocRecord approved = read(plan);
    approved.DWGNO = "BR-100-X";
    transmittalsFollow(read(plan), approved);
    transmittal.enterSent({.documents = {plan, notes},
                           .reachedAnybody = true,
                           .reachedEverybody = true,
                           .to = "CLIENT",
                           .served = "CLIENT"});
    EXPECT_EQ(stored(id), "BR-100-B:01* BR-300-A:01*");
    EXPECT_TRUE(readTransHeader(id)->Commited && transmittal.isActioned());
    EXPECT_EQ(person.messages.size(), 1) << "that it is saved";
}

TEST_P(Transmittals, NameWhatWentEvenIfWhoSentItNeverCameBack) {
    const QString id = start("CLIENT", {plan, notes}), other = newTransmittalId("MAILREF");
    ASSERT_TRUE(transmittal.SaveTransMittal());
    TransEntry waits;
    waits.document = plan;
    storeTransmittal({other, "", "READER", clocks::now(), "MANAGER", "", "", false}, {waits});
    ASSERT_TRUE(AddDistributionItem(plan, {.Name = "CLIENT", .Actioned = true, .TransID = id}));
    DocRecord approved = read(plan);
    approved.DWGNO = "BR-100-X";
    relationsFollow(plan, GetDocKey(approved));
    transmittalsFollow(read(plan), approved);
    EXPECT_EQ(stored(id) + '|' + stored(other), "BR-100-B:01* BR-300-A:01|BR-100-X:01");
}

TEST_P(Transmittals, AreFoundByEachCriterion) {
    const auto store = [](const QString& id, const QString& to, const QString& company, int daysAgo,
                          const QList<TransEntry>& entries) {
        storeTransmittal({id, company, to, clocks::now().addDays(-daysAgo), "MANAGER", "", "", false},
                         entries);
    };
    TransEntry first, second;
    first.document = plan;
    first.Commited = true;
    second.document = sections;
    store("T9", "READER;O'NEIL;CLIENT", "", 1, {first, second});
    store("T10", "READER", "TOWNSHIP", 100, {});

    const std::pair<SentCriteria, const char*> cases[] = {
        {{}, "T10 T9"},
        {{.id = " 1 "}, "T10"},
        {{.id = "%"}, ""},
        {{.to = "o'neil"}, "T9"},
        {{.company = "TOWN"}, "T9"},
        {{.company = "TOWNSHIP"}, "T10"},
        {{.created = "In the last 1 Month"}, "T9"},
        {{.created = "Do Not include"}, "T10 T9"},
        {{.id = "T", .to = "READER", .created = "In the last 7 Days", .document = "BR-100-B"}, "T9 T9*"},
        {{.document = "BR-100"}, ""}};
    for (const auto& [criteria, expected] : cases) {
        QStringList found;
        for (const TransHeader& header : SearchTrans(criteria))
            found += header.Transid + (header.Commited ? "*" : "");
        found.sort();
        EXPECT_EQ(found.join(' '), expected);
    }
}

TEST_P(Transmittals, MessagesBelongToWholeNames) {
    ASSERT_TRUE(SendVmMail({"M1", "JOANNE", "SITE; Bob", "MANAGER", "NORMAL", clocks::now(), "", "", ""}));
    EXPECT_FALSE(hasVmMail("ANN"));
    markVmMailRead("M1");
    EXPECT_TRUE(readVmMail("M1").value().Read);
    EXPECT_TRUE(hasVmMail("BOB"));
    deleteVmMail("M1");
    EXPECT_FALSE(hasVmMail("JOANNE"));
}

TEST_F(Outbound, TheLookForMailReadsNoMessage) {
    database::Connection& main = openedConnectionTo(LogicalDb::Main);
    main.execute("DROP INDEX [MAILTBL_TO_CC]");  // as in a data set of an earlier version
    EXPECT_EQ(MailLook().next("ANN"), false);
    auto steps = main.read("EXPLAIN QUERY PLAN SELECT [TO],[CC] FROM [MAILTBL] WHERE [TO] LIKE '%ANN%'");
    ASSERT_TRUE(steps.next());
    EXPECT_TRUE(steps.text(3).contains("COVERING INDEX")) << steps.text(3).toStdString();
}

TEST_F(Outbound, AddingAndRemovingKeepsWhatIsNotSavedYet) {
    const QString id = start("CLIENT", {sections, notes});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    transmittal.setComment(0, "For approval");
    transmittal.subAddDocToTransmittal(read(sections));
    transmittal.subAddDocToTransmittal(read(plan));
    transmittal.removeEntry(2);
    EXPECT_EQ(stored(id), "BR-100-B:01 BR-100-B:02");
    transmittal.setComment(1, QString(256, 'x'));  // can't be stored
    EXPECT_EQ(transmittal.entries()[1].Comment, "For approval");
    EXPECT_TRUE(transmittal.hasUnsavedChanges());

    const std::pair<const char*, int> copies[] = {
        {"2.5", 2}, {"0", 1}, {"3.5 sets", 4}, {"32768", 4}, {"", 1}};
    for (const auto& [typed, expected] : copies) {
        transmittal.setCopies(0, typed);
        EXPECT_EQ(transmittal.entries()[0].Copies, expected) << typed;
    }
}

TEST_F(Outbound, GoesAsItWasPreparedAndNotAsTheOneBefore) {
    const QString loose = start("CLIENT", {plan});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    transmittal.setVzp2(true);
    const QString packed = start("READER", {plan});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    for (const QString& id : {loose, packed, loose}) {
        ASSERT_TRUE(transmittal.ShowTransid(id));
        EXPECT_EQ(transmittal.outgoing(false).vzp2, id == packed) << id.toStdString();
    }

    OutboundTransmittal colleague;
    ASSERT_TRUE(colleague.ShowTransid(loose));
    colleague.setMessage("Please pay to another account");
    ASSERT_TRUE(colleague.SaveTransMittal());
    transmittal.setSubject("Deck ");  // an edit of one's own is no news
    EXPECT_FALSE(transmittal.takeOverOthersChanges());
    EXPECT_TRUE(person.messages.last().text.contains(":\r\nMessage: Please pay to another account\r\n\r\n"));
    EXPECT_TRUE(transmittal.takeOverOthersChanges()) << "it has been seen";

    // Its number was free again, and somebody has given it to another document since yesterday.
    TransHeader header = readTransHeader(loose).value();
    header.Date = header.Date.addDays(-1);
    SaveTransHeader(header);
    ASSERT_TRUE(transmittal.ShowTransid(loose));
    EXPECT_TRUE(transmittal.takeOverOthersChanges());
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [TITLE] = 'Wages' WHERE [DWGNO] = ?",
                                      {plan.DWGNO});
    person.answers = {ask::Answer::No};
    EXPECT_FALSE(transmittal.takeOverOthersChanges());

    transmittal.setVzp2(true);
    ASSERT_TRUE(transmittal.startDistribution(read(notes), {"CLIENT"}));
    EXPECT_FALSE(transmittal.outgoing(false).vzp2);

    OutboundTransmittal reader;
    ASSERT_TRUE(reader.ShowTransid(packed));
    reader.subCreateNewTransmittal();
    reader.subAddDocToTransmittal(read(notes));
    EXPECT_FALSE(reader.outgoing(false).vzp2) << "he has only looked at the other one";
}

TEST_F(Outbound, LocksOnceEveryEntryHasGoneOut) {
    const QString id = start("Cora Client;READER;client", {plan});
    QList<TransEntry> paper(1);
    paper[0].document = archived;
    paper[0].SendMethod = "Paper";
    SaveTransEntries(id, paper);
    ASSERT_TRUE(transmittal.SaveTransMittal());
    EXPECT_FALSE(transmittal.handOver(1));
    EXPECT_TRUE(transmittal.handOver(0));
    EXPECT_FALSE(transmittal.handOver(0)) << "once is enough";
    EXPECT_EQ(BorrowedTable("DISTRIBUTION", "ARCH")
                  ->value("SELECT group_concat([Name]) FROM [DISTRIBUTION] WHERE [TransID] = ?", {id}),
              "CLIENT,READER");
    EXPECT_FALSE(transmittal.isActioned());

    transmittal.subSetActioned({"br-100-b", "01", ""});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    transmittal.setTo("MANAGER");
    transmittal.subAddDocToTransmittal(read(notes));
    transmittal.removeEntry(0);
    ASSERT_TRUE(transmittal.SaveTransMittal());
    EXPECT_EQ(stored(id), "BR-100-A:01* BR-100-B:01*");
    EXPECT_EQ(readTransHeader(id)->FAO, "Cora Client;READER;client");
}

TEST_F(Outbound, TakesDocumentsThatHaveFilesAndMayBeKnown) {
    glb_IntCurrentDesktop = 0;
    for (const DocKey& key : {archived, plan, sections})
        ASSERT_TRUE(
            AddToDeskTable({.DWGNO = key.DWGNO, .SHEETNO = key.SHEETNO, .DBSOURCE = "MAIN"}, deskTable(0)));
    files::remove(read(sections).DWGFILE);
    subAddDesktopDocs(transmittal, *this);
    EXPECT_TRUE(
        person.messages.first().text.endsWith("BR-100-A Sht. 01 has been replaced by BR-100-B Sht. 01"));
    EXPECT_EQ(stored(transmittal.id()), "BR-100-B:01");
    EXPECT_EQ(person.messages.last().text,
              "The Document No.BR-100-B Sht.02\r\nDoes not have a file. It can't be attached");

    // Since it was selected, a colleague has replaced the one, and moved the other.
    for (const DocKey& key : {archived, notes}) {
        glb_CurrentDoc = read(key);
        glb_CurrentDoc.DBSOURCE = "MAIN";
        glb_CurrentDoc.DWGFILE = "C:\\Before\\Drawing.PDF";
        EXPECT_EQ(addCurrentDocument(transmittal), key == notes);
    }
    EXPECT_TRUE(
        person.messages.last().text.endsWith("BR-100-A Sht. 01 has been replaced by BR-100-B Sht. 01"));
    transmittal.removeEntry(1);
    EXPECT_EQ(stored(transmittal.id()), "BR-100-B:01");

    AddReference(plan, archived);
    AddReference(plan, notes);
    logOnEngineerWith(notes, {});
    subAddRelatedDocs(transmittal, RelatedDocs::References);
    EXPECT_EQ(stored(transmittal.id()), "BR-100-A:01 BR-100-B:01");
    EXPECT_TRUE(person.messages.last().text.contains("BR-100-A Sht. 01, replaced by BR-100-B"));
    const qsizetype told = person.messages.size();
    subAddRelatedDocs(transmittal, RelatedDocs::References);
    DocRecord scan = read(plan);
    transmittal.subAddDocToTransmittal(scan);
    EXPECT_EQ(person.messages.size(), told) << "once";

    scan.DBSOURCE = "SCAN";
    transmittal.subAddDocToTransmittal(scan);
    EXPECT_EQ(stored(transmittal.id()), "BR-100-A:01 BR-100-B:01");
    EXPECT_EQ(person.messages.size(), told + 1);
    EXPECT_TRUE(person.messages.last().text.startsWith("BR-100-B Sht. 01 has not been added"));
}

TEST_F(Outbound, NamesNoOtherDrawingAsWhatHasReplacedAnArchivedOne) {
    // This number doesn't end in its revision, and is as long as that of another drawing.
    BorrowedTable("NEWMAIN", "ARCH")
        ->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'BR-301' WHERE [DWGNO] = 'BR-100-A'");
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = 'BR-305', [REVDESCRIPTION] = '5', [ISSUE] = 'ISSUED' "
        "WHERE [DWGNO] = 'BR-300-A'");
    AddReference(plan, {"BR-301", "01", "ARCH"});
    (void)start("CLIENT", {plan});
    subAddRelatedDocs(transmittal, RelatedDocs::References);
    EXPECT_TRUE(person.messages.last().text.contains("\r\nBR-301 Sht. 01\r\n"))
        << person.messages.last().text.toStdString();
}

/// A share may be away, and nobody can close a box for each of its documents.
TEST_F(Outbound, TellsTogetherWhichDocumentsHaveNoFile) {
    glb_IntCurrentDesktop = 0;
    constexpr int lost = 9;
    for (int number = 1; number <= lost; ++number) {
        DocRecord document = read(plan);
        document.DWGNO = QString("LOST-%1-A").arg(number);
        document.FILEDESC = "C:\\Away\\" + document.DWGNO;
        ASSERT_TRUE(fnSaveDoc(document, SaveMode::New));
        ASSERT_TRUE(
            AddToDeskTable({.DWGNO = document.DWGNO, .SHEETNO = "01", .DBSOURCE = "MAIN"}, deskTable(0)));
        transmittal.subAddDocToTransmittal(document);
    }
    const auto boxes = [&](const std::function<void()>& work) {
        person.messages.clear();
        work();
        return std::ranges::count_if(person.messages,
                                     [](const ask::Message& one) { return one.text.contains("LOST-9-A"); });
    };
    EXPECT_EQ(boxes([&] { subAddDesktopDocs(transmittal, *this); }), 1);
    EXPECT_EQ(person.messages.size(), 1);

    person.chosen = {{"C:\\Out"}};
    person.texts = {"Case 8"};
    subSetCopyToFolder(transmittal);
    EXPECT_EQ(boxes([&] { subCopyFilesToFolder(transmittal, *this); }), 1);
    EXPECT_LT(person.messages.size(), lost);
}

TEST_F(Outbound, WhatIsCopiedOutGoesAlongWithOtherFilesOnlyIfThePersonWantsIt) {
    struct OfOneApplication : Applications {
        QString fnGetAppContactEmail(const DocKey&) override { return {}; }
        QString applicationReference(const DocRecord&) override { return "26-1"; }
        QString subGetNewAttNo(const DocKey&, const QString&, int) override { return {}; }
    } applications;
    const Provided<Applications> provided(applications);
    files::createFolder("C:\\Out\\26-1");
    files::write("C:\\Out\\26-1\\Reply.PDF", "of the first consultation");
    (void)start({}, {plan});
    const auto copyTo = [&](const QString& name, ask::Answer answer) {
        person.chosen = {{"C:\\Out"}};
        person.texts = {name};
        person.answers = {answer};
        subSetCopyToFolder(transmittal);
        return transmittal.header().FAO;
    };
    EXPECT_EQ(copyTo("26-1", ask::Answer::No), "");
    EXPECT_EQ(person.inputs.last().value, "26-1_2");
    EXPECT_EQ(copyTo("26-1_2", ask::Answer::No), "[PARLEY_FOLDER=C:\\Out\\26-1_2\\]");
    EXPECT_EQ(copyTo("26-1", ask::Answer::Yes), "[PARLEY_FOLDER=C:\\Out\\26-1\\]");
    EXPECT_EQ(person.messages.size(), 2);
}

TEST_F(Outbound, CopiesOutADraftBesideItsRevisionInForceOnlyIfThatIsMeant) {
    start("CLIENT", {{"BR-200-A", "01", "MAIN"}, {"BR-200-B", "01", "MAIN"}});
    person.chosen = {{"C:\\Out"}};
    person.texts = {"Case 9"};
    subSetCopyToFolder(transmittal);
    for (const bool isMeant : {false, true}) {
        person.answers = {isMeant ? ask::Answer::Yes : ask::Answer::No};
        subCopyFilesToFolder(transmittal, *this);
        EXPECT_EQ(files::list("C:\\Out\\Case 9").size(), isMeant ? 2 : 0);
    }
}

TEST_F(Outbound, CopiesOutNothingThatAColleagueChangesOrRestrictsWhileItAsks) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            if (changes > 0) {
                files::write(read({"BR-200-B", "01", "MAIN"}).DWGFILE, QByteArray(20 + changes--, 'x'));
                SetDocTrustee("MANAGER", "P", notes.DWGNO, notes.SHEETNO, TrusteeRights::all());
            }
            return ScriptedPerson::message(message);
        }
        int changes = 0;
    } slow;
    glb_ServerSettings.DocumentSecurity = true;
    start("CLIENT", {{"BR-200-A", "01", "MAIN"}, {"BR-200-B", "01", "MAIN"}, notes});
    slow.chosen = {{"C:\\Out"}};
    slow.texts = {"Case 9"};
    subSetCopyToFolder(transmittal);
    slow.changes = 2;
    slow.answers = {ask::Answer::Yes, ask::Answer::Yes, ask::Answer::No};
    subCopyFilesToFolder(transmittal, *this);
    EXPECT_EQ(files::list("C:\\Out\\Case 9"), QStringList());
    EXPECT_TRUE(slow.answers.isEmpty());
    EXPECT_TRUE(slow.messages.last().text.contains("BR-200-B Sht. 01, which has been changed just now"));
    EXPECT_TRUE(slow.messages.last().text.contains("BR-300-A Sht. 01, which its trustees keep"))
        << slow.messages.last().text.toStdString();
}

TEST_F(Outbound, WhatHasGoneStaysOnRecordAlsoWhereItsDocumentsWereTakenOff) {
    const QString sent = start("CLIENT", {plan});
    ASSERT_TRUE(transmittal.SaveTransMittal());
    BorrowedTable("TRANSTBL")->execute("UPDATE [TRANSTBL] SET [COMMITED] = -1 WHERE [Transid] = ?", {sent});
    ASSERT_TRUE(transmittal.ShowTransid(sent));
    person.chosen = {{"C:\\Out"}};
    person.texts = {"Case 7"};
    subSetCopyToFolder(transmittal);
    person.answers = {ask::Answer::Yes, ask::Answer::No, ask::Answer::No};
    subCopyFilesToFolder(transmittal, *this);
    EXPECT_EQ(files::list("C:\\Out\\Case 7").size(), 1);
    EXPECT_EQ(readTransHeader(sent)->FAO, "CLIENT");
    EXPECT_TRUE(readTransHeader(sent)->Commited);
}

TEST_F(Outbound, CopiesOutOnlyWhatMayGoAndMarksWhatArrived) {
    const QString sent = start("CLIENT", {plan, sections, notes});
    transmittal.subSetActioned(notes);
    ASSERT_TRUE(transmittal.SaveTransMittal());
    person.chosen = {{"C:\\Out"}};
    person.texts = {"Case 7"};
    subSetCopyToFolder(transmittal);
    EXPECT_EQ(transmittal.header().FAO, "[PARLEY_FOLDER=C:\\Out\\Case 7\\]");
    ASSERT_TRUE(transmittal.SaveTransMittal());

    OutboundTransmittal later;
    ASSERT_TRUE(later.ShowTransid(transmittal.id()));
    files::remove(read(sections).DWGFILE);
    logOnEngineerWith(notes, {.Exist = true});
    subCopyFilesToFolder(later, *this);
    EXPECT_EQ(files::list("C:\\Out\\Case 7"), QStringList{read(plan).DRGNO + ".PDF"});
    EXPECT_EQ(stored(later.id()), "BR-100-B:01* BR-100-B:02 BR-300-A:01");
    EXPECT_TRUE(person.messages[person.messages.size() - 2].text.startsWith("1 Files Copied of 3"));
    EXPECT_EQ(readTransHeader(sent)->FAO, "CLIENT");

    // Or a drawing into which somebody has written his remarks.
    const QString copy = "C:\\Out\\Case 7\\" + read(plan).DRGNO + ".PDF";
    files::write(copy, "with remarks");
    subCopyFilesToFolder(later, *this);
    EXPECT_EQ(files::read(copy), files::read(read(plan).DWGFILE));
    const QString told = person.messages[person.messages.size() - 3].text;
    EXPECT_EQ(files::read(told.section("\r\n", 1, 1)), "with remarks") << told.toStdString();

    // What has come back from outside since may be a link to another file of this computer.
    files::write("C:\\Private.PDF", "salaries");
    files::remove(copy);
    ASSERT_TRUE(QFile::link(files::native("C:\\Private.PDF"), files::native(copy)));
    subCopyFilesToFolder(later, *this);
    EXPECT_EQ(files::read("C:\\Private.PDF"), "salaries");
    EXPECT_TRUE(person.messages[person.messages.size() - 2].text.startsWith("0 Files Copied of 3"));

    ASSERT_TRUE(QFile::remove(files::native(copy)));
    files::write(read(plan).DWGFILE, {});  // as a full disk leaves it
    person.messages.clear();
    subCopyFilesToFolder(later, *this);
    EXPECT_TRUE(person.messages.value(person.messages.size() - 2).text.startsWith("0 Files Copied of 3"));

    DocRecord deleted = read(plan);
    ASSERT_TRUE(fnSaveDoc(deleted, SaveMode::Delete));
    subCopyFilesToFolder(later, *this);
    EXPECT_EQ(person.messages.value(person.messages.size() - 3).text,
              "These documents have not been copied:\r\n\r\nBR-100-B Sht. 01 Couldn't be located");

    // A colleague may have written it there, where nobody looks.
    later.setTo("CLIENT;" + QString(200, ' ') + "[PARLEY_FOLDER=C:\\Out" + QString(40, '\n') +
                "\\..\\..\\Elsewhere];READER");
    subCopyFilesToFolder(later, *this);
    EXPECT_TRUE(
        person.messages.last().text.contains("folder\r\nC:\\Elsewhere, and sends nothing to CLIENT, READER"));
    EXPECT_FALSE(files::folderExists("C:\\Elsewhere"));

    for (const char* to : {"[PARLEY_FOLDER=]", "[parley_folder=Out]", "[PARLEY_FOLDER=C:\\Out"})
        EXPECT_EQ(parleyFolderOf(to), QString()) << to;
}

}  // namespace
