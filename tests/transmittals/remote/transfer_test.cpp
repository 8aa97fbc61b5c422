#include "transmittals/remote/transfer.h"

#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include "config/settings.h"
#include "docfiles/file_copies.h"
#include "foundation/machine.h"
#include "foundation/status_line.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/session/recovery.h"
#include "platform/clock/clock.h"
#include "platform/database/data_file.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/save.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/portable_data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "transmittals/inbound/delivery.h"

namespace {

const DocKey notes{"BR-300-A", "01", "MAIN"}, deck{"BR-100-B", "01", "MAIN"}, hall{"SC-100-A", "01", "MAIN"},
    scan{"OLD-1", "01", "SCAN"}, archived{"BR-100-A", "01", "ARCH"}, sketch{"SITE-1-A", "01", "MAIN"};

DocRecord host(const DocKey& key) {
    return findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
}

void changeOnHost(const DocKey& key, const QString& assignment) {
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET " + assignment + " WHERE [DWGNO] = ?",
                                      {key.DWGNO});
}

constexpr int hour = 3600;

void writeLater(const QString& path, const QByteArray& content, int seconds = hour) {
    files::write(path, content);
    QFile file(files::native(path));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.setFileTime(QDateTime::currentDateTime().addSecs(seconds), QFile::FileModificationTime);
}

struct LastStatus : StatusLine {
    void show(const QString& message) override { text = message; }
    void progress(int, const QString&) override {}
    bool stopWanted() override { return text == stopAt; }
    QString text, stopAt = "never";
};

/// ENGINEER is logged on to the host.
struct Office {
    Office() {
        glb_strUserName = "ENGINEER";
        LoadUserProfile(glb_strUserName);
        LoadDataFields();
    }

    /// Each gives a letter a row: Y transferred, - not.
    QString out(const QList<DocKey>& documents) {
        QList<TransferRow> rows = rowsOf(documents);
        Portable portable(LoadDataset(portableName), status);
        std::ignore = subRW_CopyOut(rows, portable, session, status);
        return outcome(rows);
    }
    QString back(const QList<DocKey>& documents, bool deleteRemote = true) {
        QList<TransferRow> rows = rowsOf(documents);
        Portable portable(LoadDataset(portableName), status);
        Delivery delivery;
        subRW_CopyIn(rows, portable, {session, deleteRemote}, delivery, status);
        return outcome(rows);
    }
    QStringList sessions() { return Portable(LoadDataset(portableName), status).sessions(); }
    [[nodiscard]] QString told() const {
        return person.messages.isEmpty() ? QString() : person.messages.last().text;
    }

    /// The notes are edited on the laptop, and a sketch is made in their folder.
    void workAway() const {
        DocRecord made = laptop.read(notes.DWGNO).value();
        writeLater(made.DWGFILE, "edited");
        writeLater(made.FILEDESC + ".XCM", "markup");
        made.DWGNO = sketch.DWGNO;
        made.ISSUE = "60%-COMPLETE";
        made.ONLINE = made.LOCATION = "ONLINE";
        setFileBase(made, laptop.bridge + "\\Sketch");
        files::write(made.DWGFILE, "sketch");
        Databases there(laptop.set);
        ASSERT_TRUE(fnRW_WriteToMain(made, SaveMode::New, there.connection("MAIN")));
        fnRW_Addtofold(notes, sketch, there.connection("MAIN"));
    }
    static void expectWorkOnHost() {
        EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
        EXPECT_EQ(files::read(host(notes).FILEDESC + ".XCM"), "markup");
        EXPECT_EQ(host(notes).ONLINE + host(notes).LOCATION + host(notes).LOCATIONNOTE, "ONLINEONLINEn/a");
        EXPECT_EQ(files::read(host(sketch).DWGFILE) + host(sketch).ISSUE, "sketch60%-COMPLETE");
        EXPECT_TRUE(host(sketch).DWGFILE.startsWith("C:"));
        EXPECT_TRUE(ReturnFolderSubEntries(notes).contains(sketch));
    }

    static QList<TransferRow> rowsOf(const QList<DocKey>& documents) {
        QList<TransferRow> rows;
        for (const DocKey& document : documents) rows.append({document});
        return rows;
    }
    static QString outcome(const QList<TransferRow>& rows) {
        QString letters;
        for (const TransferRow& row : rows)
            letters += row.actioned == row.ticked ? '?' : row.actioned ? 'Y' : '-';
        return letters;
    }

    TestDataSet data;
    PortableDataSet laptop{data};
    ScriptedPerson person;
    LastStatus status;
    QString portableName = "Laptop", session = newSessionName();
};

class RemoteWorking : public testing::Test, public Office {};
class RemoteWorkingOnBoth : public testing::TestWithParam<const char*>, public Office {};

TEST_F(RemoteWorking, AStoppedTransferLeavesTheRestAsItIs) {
    status.stopAt = "Transferring 2 of 2";
    EXPECT_EQ(out({notes, deck}), "Y-");
    EXPECT_EQ(status.text, "1 not transferred");
    EXPECT_EQ(host(notes).ONLINE, "REMOTE");
    EXPECT_NE(host(deck).ONLINE, "REMOTE");
}

TEST_F(RemoteWorking, ADocumentWhoseFileDoesNotArriveIsNotTransferredAndTheOthersAre) {
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    writeLater(host(notes).DWGFILE, "new");
    files::write(host(notes).FILEDESC + ".XCM", "markup");
    files::createFolder(laptop.bridge + "\\BR-300_01_A.XCM");  // where it would go
    EXPECT_EQ(out({notes, deck}), "-Y") << told().toStdString();
    EXPECT_EQ(host(notes).ONLINE, "ONLINE");
}

TEST_F(RemoteWorking, ADocumentThatGotAnotherNumberWhileItWasOutComesBackToThat) {
    ASSERT_EQ(out({deck}), "Y");
    writeLater(laptop.read(deck.DWGNO)->FILEDESC + ".XCM", "cloud");
    changeOnHost(deck, "[DWGNO] = 'BR-100-C1', [REVDESCRIPTION] = 'C1'");
    ASSERT_EQ(back({deck}), "Y");
    const DocRecord approved = host({"BR-100-C1", "01", "MAIN"});
    EXPECT_EQ(approved.ONLINE + files::read(approved.FILEDESC + ".XCM"), "ONLINEcloud");
    EXPECT_FALSE(findDocument(deck.DWGNO, "01", "MAIN"));
}

TEST(RemoteClashes, ADrawingThatTheOfficeHasIssuedOrSupersededMeanwhileWaitsToBeSolved) {
    for (const QString meanwhile : {"issued", "superseded", "approved and superseded"}) {
        SCOPED_TRACE(meanwhile.toStdString());
        Office office;
        LoadUserProfile(glb_strUserName = "MANAGER");
        ASSERT_EQ(office.out({notes}), "Y");
        if (meanwhile.startsWith("approved"))
            changeOnHost(notes, "[DWGNO] = 'BR-300-X', [REVDESCRIPTION] = 'X'");
        DocKey now{meanwhile.startsWith("approved") ? "BR-300-X" : notes.DWGNO, "01", "MAIN"};
        changeOnHost(now, "[ISSUE] = 'ISSUED'");
        if (meanwhile.endsWith("superseded")) {
            DocRecord superseded = host(now), successor = superseded;
            ASSERT_TRUE(archiveDocument(superseded)) << office.told().toStdString();
            now.DBSOURCE = "ARCH";
            successor.DWGNO = "BR-300-Y";
            successor.REVDESCRIPTION = "Y";
            successor.DRGNO = successor.FILEDESC = "C:\\Next\\BR-300-Y";
            ASSERT_TRUE(fnSaveDoc(successor, SaveMode::New));
        }

        writeLater(office.laptop.read(notes.DWGNO)->DWGFILE, "edited");
        EXPECT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(
            BorrowedTable("NEWMAIN")->value("SELECT COUNT(*) FROM [NEWMAIN] WHERE [DWGNO] LIKE 'BR-300-%'"),
            1);
        EXPECT_EQ(files::read(host(now).DWGFILE), "Notes of a meeting");
        Delivery delivery;
        delivery.LoadGridXmitIn({});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        EXPECT_EQ(files::read(delivery.rows().first().file()), "edited");
        EXPECT_TRUE(delivery.selected()->solutions.contains("Import Document at Next Available Rev"));
    }
}

TEST_P(RemoteWorkingOnBoth, DocumentsTravelOutAndBackWithWhatWasMadeInTheirFolder) {
    std::optional<MovedToServer> server;
    if (QLatin1String(GetParam()) == u"Server") server.emplace(data);
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    EXPECT_TRUE(Addtofold(notes, deck));
    person.answers = {ask::Answer::Yes};
    ASSERT_EQ(out({notes, deck, hall, scan, archived}), "YYYYY") << told().toStdString();
    EXPECT_EQ(
        told(),
        "The project SCHOOL doesn't exist on the portable data set\r\nCreate a project with this name ?");
    EXPECT_EQ(status.text, "Transfer Complete");
    EXPECT_EQ(laptop.read(hall.DWGNO)->FILEDESC, "P:\\Laptop\\Central\\Projects\\SCHOOL\\SC-100_01_A");
    EXPECT_EQ(laptop.read(scan.DWGNO, "SCAN")->LOCATION, "REMOTE<" + session);
    EXPECT_TRUE(host(deck).LOCATIONNOTE.endsWith(" TO>" + fnComputerName() + " SID>" + session));
    EXPECT_EQ(sessions(), QStringList(3, session));

    workAway();
    laptop.execute("UPDATE [NEWMAIN] SET [TITLE] = 'Changed'");
    writeLater(laptop.read(deck.DWGNO)->FILEDESC + ".XCM", "cloud");
    ASSERT_EQ(back({notes, hall, scan, archived}), "YYYY") << told().toStdString();
    expectWorkOnHost();
    EXPECT_TRUE(told().startsWith(
        "During the import the following were noted\r\n1 Documents added in inbound Transmittal-"))
        << told().toStdString();
    EXPECT_EQ(host(notes).TITLE, "Notes of a meeting");
    EXPECT_EQ(files::read(host(deck).FILEDESC + ".XCM"), "cloud") << "markups come with the folder";
    EXPECT_FALSE(laptop.read(notes.DWGNO));

    EXPECT_EQ(back({deck}, false), "Y");
    EXPECT_EQ(sessions(), QStringList());
    session = "AGAIN";
    EXPECT_EQ(out({deck, notes}), "YY");
    EXPECT_EQ(laptop.read(deck.DWGNO)->LOCATION, "REMOTE<AGAIN");
    EXPECT_EQ(laptop.read(notes.DWGNO)->DRGNO, "BR-300_01_A") << "its own files of last time are taken up";
}
ON_FILES_AND_SERVER(RemoteWorkingOnBoth);

TEST_F(RemoteWorking, ThePortableDataSetMayBeOnAServerAndSoMayItsHost) {
    const ServerDatabase branch;
    DataSet set = DataSet::in("P:\\Branch", portableName = "Branch");
    set.server = branch.source();
    Databases there(set);
    for (const char* alias : {"CRVDB", "SCANDB", "ARCHDB"}) there.createTables(alias);
    offerDataSet(data.databases, set);
    const MovedToServer server(data);

    person.answers = {ask::Answer::Yes};
    ASSERT_EQ(out({notes, scan, archived}), "YYY") << told().toStdString();
    EXPECT_EQ(sessions(), QStringList(3, session));
    writeLater(Portable(LoadDataset(portableName), status).read(notes).value().DWGFILE, "edited");
    ASSERT_EQ(back({notes, scan, archived}), "YYY") << told().toStdString();
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
    EXPECT_EQ(sessions(), QStringList());
}

void restrictBridge(const TrusteeRights& rights) {
    glb_ServerSettings.ProjectSecurity = true;
    SetProjectTrustee("ENGINEER", "P", "BRIDGE", rights);
}

struct Obstacle {
    const char* told;
    std::function<void(Office&)> arrange;
};

TEST(RemoteRefusals, WhatCannotGoOutIsMarkedOnNeitherSide) {
    const Obstacle obstacles[] = {
        {"security clearence", [](Office&) { glb_blnSecEditDoc = false; }},
        {"rights to view", [](Office&) { restrictBridge({.Exist = true}); }},
        {"is in use", [](Office&) { changeOnHost(notes, "[USE] = 'MANAGER'"); }},
        {"is not online", [](Office&) { changeOnHost(notes, "[ONLINE] = 'OFFLINE'"); }},
        {"has no file", [](Office&) { files::remove(host(notes).DWGFILE); }},
        {"did not arrive",
         [](Office&) {
             files::move(host(notes).DWGFILE, host(notes).FILEDESC + ".V_I");  // which stays with a delivery
             changeOnHost(notes, "[EXT] = '.V_I'");
         }},
        {"Create a project", [](Office&) { changeOnHost(notes, "[PROJECT] = 'SCHOOL'"); }},
        {"isn't its own",
         [](Office& o) {
             o.laptop.execute("UPDATE [PROJECTBL] SET [PATH] = ?", {glb_strCentralPath + "\\Projects"});
         }},
        {"isn't its own",
         [](Office& o) {
             files::createFolder("C:\\Private");
             o.laptop.execute("UPDATE [PROJECTBL] SET [PATH] = 'C:\\Private'");
         }},
        {"Failed to Connect", [](Office& o) { o.portableName = "Test"; }}};
    for (const auto& [told, arrange] : obstacles) {
        SCOPED_TRACE(told);
        Office office;
        arrange(office);
        const DocRecord before = host(notes);
        EXPECT_EQ(office.out({notes}), "-");
        EXPECT_TRUE((office.told() + office.status.text).contains(told)) << office.told().toStdString();
        EXPECT_TRUE(host(notes) == before);
        EXPECT_FALSE(office.laptop.read(notes.DWGNO));
    }
}

TEST(RemoteRefusals, WhatCannotComeBackStaysInItsSession) {
    const Obstacle obstacles[] = {
        {"rights to change", [](Office&) { restrictBridge({.Exist = true, .View = true}); }},
        {"is in use (MANAGER)", [](Office&) { changeOnHost(notes, "[USE] = 'MANAGER'"); }},
        {"on the portable data set",
         [](Office& o) { o.laptop.execute("UPDATE [NEWMAIN] SET [USE] = 'ENGINEER'"); }},
        {"has an earlier date",
         [](Office& o) { writeLater(o.laptop.read(notes.DWGNO)->DWGFILE, "restored", -48 * hour); }},
        {"its newer file stays", [](Office&) { changeOnHost(notes, "[ISSUE] = 'IN-WORKFLOW'"); }},
        {"has no file", [](Office& o) { files::remove(o.laptop.read(notes.DWGNO)->DWGFILE); }},
        {"isn't its own",
         [](Office& o) { o.laptop.execute("UPDATE [NEWMAIN] SET [FILEDESC] = ?", {host(deck).FILEDESC}); }},
        {"isn't its own",
         [](Office& o) {
             writeLater("C:\\Private.PDF", "salaries");
             o.laptop.execute("UPDATE [NEWMAIN] SET [FILEDESC] = 'C:\\Private', [EXT] = '.PDF'");
         }},
        {"isn't its own", [](Office& o) {
             writeLater("C:\\Private.PDF", "salaries");
             QFile::link(files::native("C:\\Private.PDF"),
                         files::native(o.laptop.read(notes.DWGNO)->FILEDESC + ".001"));
         }}};
    for (const auto& [told, arrange] : obstacles) {
        SCOPED_TRACE(told);
        Office office;
        ASSERT_EQ(office.out({notes}), "Y");
        writeLater(office.laptop.read(notes.DWGNO)->DWGFILE, "edited");
        arrange(office);
        EXPECT_EQ(office.back({notes}), "-");
        EXPECT_TRUE(office.told().contains(told)) << office.told().toStdString();
        EXPECT_EQ(office.status.text, "1 not transferred");
        EXPECT_EQ(files::read(host(notes).DWGFILE), "Notes of a meeting");
        EXPECT_EQ(host(notes).ONLINE, "REMOTE");
        EXPECT_EQ(office.sessions(), QStringList{office.session});
    }
}

TEST_F(RemoteWorking, WhoeverMayOnlyLookAtADocumentBringsBackHisMarkupsAndLocksNothing) {
    restrictBridge({.Exist = true, .View = true});
    glb_strRedlineExt = "XCM";
    glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
    const DocRecord before = host(notes);
    ASSERT_EQ(out({notes}), "Y") << told().toStdString();
    EXPECT_TRUE(host(notes) == before) << "colleagues can go on with it";
    const DocRecord copy = laptop.read(notes.DWGNO).value();
    writeLater(copy.FILEDESC + ".XCM", "cloud");
    ASSERT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_EQ(files::read(before.FILEDESC + ".XCM"), "cloud");
    EXPECT_TRUE(host(notes) == before);
}

TEST_F(RemoteWorking, OfTwoRevisionsThatNameEachOtherAsPredecessorOneWaitsToBeSolved) {
    ASSERT_EQ(out({notes}), "Y");
    DocRecord made = laptop.read(notes.DWGNO).value();
    for (const QString number : {"SITE-1-A", "SITE-1-B"}) {
        made.TMPOS = std::exchange(made.DWGNO, number) == "SITE-1-A" ? "SITE-1-A" : "SITE-1-B";
        made.REVDESCRIPTION = number.right(1);
        made.DRGNO = number;
        setFileBase(made, laptop.bridge + '\\' + number);
        files::write(made.DWGFILE, "sketch");
        Databases there(laptop.set);
        ASSERT_TRUE(fnRW_WriteToMain(made, SaveMode::New, there.connection("MAIN")));
    }
    EXPECT_EQ(back({{"SITE-1-B", "01", "MAIN"}}), "Y") << told().toStdString();
    EXPECT_TRUE(findDocument("SITE-1-A", "01", "MAIN"));
    EXPECT_TRUE(told().contains("SITE-1-B Sht. 01 clashes")) << told().toStdString();
}

TEST_F(RemoteWorking, ALaptopMayKeepItsProjectsElsewhere) {
    files::createFolder("C:\\Jobs");
    laptop.execute("UPDATE [PROJECTBL] SET [PATH] = 'C:\\Jobs'");
    person.answers = {ask::Answer::Yes, ask::Answer::Yes};
    ASSERT_EQ(out({notes, deck}), "YY") << told().toStdString();
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited");
    EXPECT_EQ(back({notes, deck}), "YY") << told().toStdString();
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
    EXPECT_TRUE(person.answers.isEmpty()) << "asks once on each way";
}

TEST_F(RemoteWorking, NobodyElsesFileIsLost) {
    const QString stranger = laptop.bridge + "\\BR-300_01_A.TXT";
    files::createFolder(laptop.bridge);
    writeLater(stranger, "stranger");
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_EQ(files::read(stranger), "stranger");
    EXPECT_EQ(files::read(laptop.read(notes.DWGNO)->DWGFILE), "Notes of a meeting");
}

TEST(RemoteRivals, TheLaterFileWinsAndTheOtherIsKept) {
    const struct {
        int office, site;    ///< seconds from now
        bool isKept = true;  ///< what went out; older sessions can only tell by the minute of their name
    } cases[] = {{5, 10}, {10, 5}, {hour, 2 * hour, false}, {2 * hour, hour, false}};
    for (const auto& [officeTime, siteTime, isKept] : cases) {
        SCOPED_TRACE(testing::Message() << officeTime << ' ' << siteTime);
        Office office;
        ASSERT_EQ(office.out({notes}), "Y");
        if (!isKept) BorrowedTable("REMOTEFILES")->execute("DROP TABLE [REMOTEFILES]");
        writeLater(host(notes).DWGFILE, "in the office", officeTime);
        writeLater(office.laptop.read(notes.DWGNO)->DWGFILE, "on site", siteTime);
        ASSERT_EQ(office.back({notes}), "Y");
        const bool siteWins = siteTime > officeTime;
        EXPECT_EQ(files::read(host(notes).DWGFILE), siteWins ? "on site" : "in the office");
        const QString kept = office.told().section("the earlier file is at ", 1);
        EXPECT_TRUE(kept.contains("\\Recycle\\"));
        EXPECT_EQ(files::read(kept), siteWins ? "in the office" : "on site");
    }
}

TEST_F(RemoteWorking, ACopyThatComesBackUnchangedLeavesWhatTheHostHas) {
    ASSERT_EQ(out({notes}), "Y");
    writeLater(host(notes).DWGFILE, "restored", -48 * hour);
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "restored");
    EXPECT_EQ(told(), "");
}

TEST_F(RemoteWorking, TwoWhoTookTheSameDocumentAlongLoseNothing) {
    const PortableDataSet tablet(data, "Tablet", 'Q');
    ASSERT_EQ(out({notes}), "Y");
    portableName = "Tablet";
    const QString first = std::exchange(session, "PC2-010124-1200");
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_TRUE(told().contains("BR-300-A Sht. 01 is out already (" + first)) << told().toStdString();
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "first", 5);
    writeLater(tablet.read(notes.DWGNO)->DWGFILE, "second", 10);

    const QString second = std::exchange(session, first);
    portableName = "Laptop";
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "first");
    EXPECT_EQ(host(notes).ONLINE, "REMOTE") << "the tablet still has it";
    session = second;
    portableName = "Tablet";
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "second");
    EXPECT_EQ(files::read(told().section("the earlier file is at ", 1)), "first");
    EXPECT_EQ(host(notes).ONLINE, "ONLINE");
    EXPECT_FALSE(BorrowedTable("REMOTEFILES")->value("SELECT [DWGNO] FROM [REMOTEFILES]").isValid());
}

TEST_F(RemoteWorking, CopyingOutAgainKeepsWorkThatHasNotComeBack) {
    ASSERT_EQ(out({notes}), "Y");
    const QString away = laptop.read(notes.DWGNO)->DWGFILE;
    writeLater(host(notes).DWGFILE, "corrected", -48 * hour);
    EXPECT_EQ(out({notes}), "Y");
    EXPECT_EQ(files::read(away), "corrected");

    writeLater(away, "on site", 5);
    writeLater(host(notes).DWGFILE, "in the office", 10);
    EXPECT_EQ(out({notes}), "-");
    EXPECT_TRUE(told().contains("changed on both sides")) << told().toStdString();
    EXPECT_EQ(files::read(away), "on site");
}

TEST_F(RemoteWorking, WorkOnACopyThatStayedAfterItsReturnIsKept) {
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    const QString away = laptop.read(notes.DWGNO)->DWGFILE;
    writeLater(away, "afterwards", 5);
    writeLater(host(notes).DWGFILE, "in the office", 10);
    session = "PC2-010124-1200";
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_EQ(files::read(away), "in the office");
    EXPECT_EQ(files::read(told().section("the earlier file is at ", 1)), "afterwards");
}

TEST_F(RemoteWorking, WorkFromOneLaptopReachesTheCopyThatStayedOnAnother) {
    // The data sets of two laptops may have the same name; a workstation knows one of them.
    const PortableDataSet tablet(data, "Tablet", 'Q');
    const QString first = session, second = newSessionName();
    const auto use = [&](const QString& dataSet, const QString& its) {
        portableName = dataSet;
        session = its;
    };
    EXPECT_NE(first, second) << "both begin in one minute";
    ASSERT_EQ(out({notes}), "Y");
    use("Tablet", second);
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    use("Laptop", first);
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited on site", 5);
    ASSERT_EQ(back({notes}, false), "Y");

    use("Tablet", newSessionName());
    ASSERT_EQ(out({notes}), "Y") << told().toStdString();
    const QString away = tablet.read(notes.DWGNO)->DWGFILE;
    EXPECT_EQ(files::read(away), "edited on site");
    writeLater(away, "edited on site, and again", 10);
    ASSERT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited on site, and again");
}

TEST_F(RemoteWorking, WhatWasMadeInNoFolderThatWentAlongIsNamed) {
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_EQ(out({notes, deck}), "YY");
    workAway();
    DocRecord made = laptop.read(sketch.DWGNO).value();
    Databases there(laptop.set);
    for (int number = 1; number <= 12; ++number) {
        made.DWGNO = QString("SITE-%1-A").arg(number + 1, 2, 10, QChar('0'));
        made.DATE = clocks::now().addDays(number == 12 ? -1 : 0);
        ASSERT_TRUE(fnRW_WriteToMain(made, SaveMode::New, there.connection("MAIN")));
    }
    ASSERT_EQ(back({deck}), "Y");
    EXPECT_TRUE(
        told().endsWith("left there: SITE-02-A Sht. 01, SITE-03-A Sht. 01, SITE-04-A Sht. 01, "
                        "SITE-05-A Sht. 01, SITE-06-A Sht. 01, SITE-07-A Sht. 01, SITE-08-A Sht. 01, "
                        "SITE-09-A Sht. 01, SITE-10-A Sht. 01, SITE-11-A Sht. 01 and 1 more"))
        << told().toStdString();
}

TEST(RemoteClashes, ANewDocumentWhoseNumberTheHostHasUsedWaitsToBeSolved) {
    for (const char* alike : {"its title", "its folder"}) {
        SCOPED_TRACE(alike);
        const bool hasTitle = QLatin1String(alike) == u"its title";
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_EQ(office.out({notes}), "Y");
        office.workAway();
        writeLater(office.laptop.read(sketch.DWGNO)->DWGFILE, "sketch");
        changeOnHost(hall, "[DWGNO] = '" + sketch.DWGNO + "', [TITLE] = '" +
                               (hasTitle ? host(notes).TITLE : "Hall") + "'");
        if (!hasTitle) (void)Addtofold(notes, sketch);
        ASSERT_EQ(office.back({notes}), "Y");
        EXPECT_TRUE(office.told().contains("0 Documents added,1 Documents failed in inbound"))
            << office.told().toStdString();
        EXPECT_EQ(files::read(host(sketch).DWGFILE), "Hall, plan");
        EXPECT_EQ(ReturnFolderSubEntries(notes).isEmpty(), hasTitle);
        const auto waiting = stagedFiles({});
        ASSERT_EQ(waiting.size(), 1);
        EXPECT_EQ(files::read(waiting.first().file()), "sketch");

        ASSERT_EQ(office.out({notes}), "Y");
        ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(stagedFiles({}), waiting);
    }
}

TEST_F(RemoteWorking, ADocumentThatTheHostHasLostIsRegisteredAgainUnderACleanName) {
    ASSERT_EQ(out({notes}), "Y");
    DocRecord lost = host(notes);
    ASSERT_TRUE(fnSaveDoc(lost, SaveMode::Delete));
    laptop.execute("UPDATE [NEWMAIN] SET [PROJECT] = ?, [DRGNO] = ?", {"..\\Up", "..\\..\\X"});
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_EQ(back({notes}), "-");
    EXPECT_FALSE(findDocument(notes.DWGNO, "01", "MAIN"));
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(host(notes).FILEDESC, glb_strCentralPath + "\\-Up\\-..-X");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "Notes of a meeting");
}

TEST_F(RemoteWorking, ALostDocumentDoesNotComeBackUnderANumberThatAnotherHas) {
    ASSERT_EQ(out({archived}), "Y");
    DocRecord lost = host(archived);
    ASSERT_TRUE(fnSaveDoc(lost, SaveMode::Delete));
    changeOnHost(hall, "[DWGNO] = '" + archived.DWGNO + "'");
    EXPECT_EQ(back({archived}), "-");
    EXPECT_FALSE(findDocument(archived.DWGNO, "01", "ARCH"));
    changeOnHost(archived, "[DWGNO] = '" + hall.DWGNO + "'");
    EXPECT_EQ(back({archived}), "Y");
}

TEST_F(RemoteWorking, ARevisionReleasedOnTheHostMeanwhileIsNotOut) {
    LoadUserProfile(glb_strUserName = "MANAGER");
    glb_ServerSettings.RealNames = true;
    ASSERT_EQ(out({deck}), "Y");
    ASSERT_TRUE(Releasedb(
        {.document = host(deck), .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "wider"}))
        << told().toStdString();
    const DocRecord next = host({"BR-100-C", "01", "MAIN"});
    EXPECT_EQ(next.ONLINE + next.LOCATION + next.LOCATIONNOTE, "ONLINEONLINEn/a");
    EXPECT_EQ(madeFrom(laptop.read(deck.DWGNO).value(), MadeAs::Revision).LOCATION, "REMOTE<" + session)
        << "what is made from the portable copy comes back with it";
    EXPECT_EQ(back({deck}), "Y");
    EXPECT_EQ(host(deck).ONLINE, "ONLINE");
}

/// As a release on the laptop does and, with a revision that is issued, the issue after it.
void reviseAway(const PortableDataSet& laptop, const QString& from, const QString& to,
                const QString& status) {
    Databases there(laptop.set);
    const auto save = [&](DocRecord& record, SaveMode how) {
        EXPECT_TRUE(fnRW_WriteToMain(record, how, there.connection(registerKey(record.DBSOURCE))));
    };
    DocRecord previous = laptop.read(from).value(), next = madeFrom(previous, MadeAs::Revision);
    next.DWGNO = to;
    next.REVDESCRIPTION = to.right(1);
    next.TMPOS = from;
    next.ISSUE = status;
    next.ISSUEBY = "EVA";
    setFileBase(next, laptop.bridge + '\\' + to);
    files::write(next.DWGFILE, to.toUtf8());
    save(next, SaveMode::New);
    there.insert("CRVDB", "HISTORY", {"DWGNO", "SHEETNO", "REVFROM", "REVTO", "REASON"},
                 {to, "01", from.right(1), to.right(1), "WIDER"});
    if (status == u"ISSUED") {
        save(previous, SaveMode::Delete);
        previous.DBSOURCE = "ARCH";
    }
    previous.ISSUE = status == u"ISSUED" ? "ARCHIVED" : "ISSUED_";
    save(previous, SaveMode::Old);
}

TEST(RemoteRevisions, ComeBackAsIfTheyHadBeenMadeHere) {
    const auto release = [](Office&) {
        glb_ServerSettings.RealNames = true;
        LoadUserProfile(glb_strUserName = "MANAGER");
        ASSERT_TRUE(Releasedb(
            {.document = host(deck), .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "wider"}));
        files::write(host({"BR-100-C", "01", "MAIN"}).DWGFILE, "ours");
    };
    const struct {
        const char* what;
        QStringList made;  ///< with their statuses, one after the other
        std::function<void(Office&)> meanwhile;
        QString expected;  ///< of the main register
        const char* told = "";
    } cases[] = {
        {"issued", {"C ISSUED"}, [](Office&) { glb_blnSecIssue = true; }, "C ISSUED"},
        {"issued twice", {"C ISSUED", "D ISSUED"}, [](Office&) { glb_blnSecIssue = true; }, "D ISSUED"},
        {"issued, and released again",
         {"C ISSUED", "D RELEASED_FOR_CHANGE"},
         [](Office&) { glb_blnSecIssue = true; },
         "C ISSUED_ D RELEASED_FOR_CHANGE"},
        {"under change", {"C READY_FOR_REISSUE"}, [](Office&) {}, "B ISSUED_ C READY_FOR_REISSUE"},
        {"under change, while the office archives what it is to replace",
         {"C RELEASED_FOR_CHANGE"},
         [](Office&) {
             DocRecord document = host(deck);
             ASSERT_TRUE(archiveDocument(document));
         },
         "C REGISTERED"},
        {"issued by somebody who may not do so here",
         {"C ISSUED"},
         [](Office&) {},
         "B ISSUED_ C READY_FOR_REISSUE",
         "waits here to be issued"},
        {"issued on one side, released on the other",
         {"C ISSUED"},
         release,
         "B ISSUED_ C RELEASED_FOR_CHANGE",
         "in inbound Transmittal-"},
        {"released on both sides",
         {"C RELEASED_FOR_CHANGE"},
         release,
         "B ISSUED_ C RELEASED_FOR_CHANGE",
         "in inbound Transmittal-"}};
    for (const auto& [what, made, meanwhile, expected, told] : cases) {
        SCOPED_TRACE(what);
        Office office;
        glb_blnSecRelease = true;
        ASSERT_EQ(office.out({deck}), "Y");
        QString latest = deck.DWGNO;
        for (const QString& revision : made) {
            const QString next = "BR-100-" + revision.section(' ', 0, 0);
            reviseAway(office.laptop, std::exchange(latest, next), next, revision.section(' ', 1));
        }
        meanwhile(office);
        QList<DocKey> rows;
        for (const DocRecord& one :
             Portable(LoadDataset("Laptop"), office.status).documentsOf(office.session))
            rows.append(GetDocKey(one));
        EXPECT_EQ(office.back(rows), QString(rows.size(), 'Y')) << office.told().toStdString();
        EXPECT_TRUE(office.told().contains(told)) << office.told().toStdString();
        EXPECT_EQ(office.sessions(), QStringList());

        QStringList revisions;
        const BorrowedTable documents("NEWMAIN", "MAIN");
        auto row = documents->read(
            "SELECT [REVDESCRIPTION],[ISSUE],[ONLINE] FROM [NEWMAIN] WHERE [DWGNO] LIKE 'BR-100-%' AND "
            "[SHEETNO] = '01' ORDER BY [DWGNO]");
        while (row.next()) {
            revisions.append(row.text(0) + ' ' + row.text(1));
            EXPECT_EQ(row.text(2), "ONLINE");
        }
        EXPECT_EQ(revisions.join(' '), expected);
        const bool clashed = QString(told).contains("inbound");
        EXPECT_EQ(files::read(host({latest, "01", "MAIN"}).DWGFILE), clashed ? "ours" : latest.toUtf8());
        ASSERT_EQ(stagedFiles({}).size(), clashed ? 1 : 0);
        EXPECT_EQ(clashed ? files::read(stagedFiles({}).first().file())
                          : historyOf({latest, "01", "MAIN"}).last().reason.toUtf8(),
                  clashed ? latest.toUtf8() : "WIDER");
    }
}

TEST(RemoteRefusals, WhatWasMadeAwayNeedsTheSameRightsAsHere) {
    const Obstacle obstacles[] = {{"rights to create", [](Office&) { glb_blnSecCreateDoc = false; }},
                                  {"rights to release", [](Office&) {}},
                                  {"rights to change", [](Office&) {
                                       glb_blnSecRelease = glb_ServerSettings.DocumentSecurity = true;
                                       SetDocTrustee("ENGINEER", "P", deck.DWGNO, deck.SHEETNO,
                                                     {.Exist = true, .View = true});
                                   }}};
    for (const auto& [told, arrange] : obstacles) {
        SCOPED_TRACE(told);
        Office office;
        arrange(office);
        ASSERT_EQ(office.out({deck}), "Y") << office.told().toStdString();
        reviseAway(office.laptop, deck.DWGNO, "BR-100-C", "READY_FOR_REISSUE");
        EXPECT_EQ(office.back({deck, {"BR-100-C", "01", "MAIN"}}), "Y-");
        EXPECT_TRUE(office.told().contains(told)) << office.told().toStdString();
        EXPECT_EQ(host(deck).ISSUE, "ISSUED");
        EXPECT_FALSE(findDocument("BR-100-C", "01", "MAIN"));
        EXPECT_TRUE(office.laptop.read("BR-100-C")) << "it stays there";
    }
}

TEST_F(RemoteWorking, NothingIsFiledInTheFolderOfSomebodyWhoMayOnlyLookAtIt) {
    restrictBridge({.Exist = true, .View = true});
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    EXPECT_EQ(back({notes}), "-");
    EXPECT_TRUE(told().contains("what was made in its folder stays there")) << told().toStdString();
    EXPECT_FALSE(findDocument(sketch.DWGNO, sketch.SHEETNO, "MAIN"));
    EXPECT_FALSE(ReturnFolderSubEntries(notes).contains(sketch));
}

TEST_F(RemoteWorking, SessionsAreNamedByTheClockAndPasswordsAreNotShown) {
    clocks::hold(QDateTime({2024, 12, 31}, {23, 59}));
    EXPECT_EQ(newSessionName(), fnComputerName() + "-311224-2359");
    EXPECT_EQ(newSessionName(), fnComputerName() + "-010125-0000");
    clocks::hold({});
    EXPECT_EQ(withoutPassword("DSN=a;Pwd={x;}}y};UID=u;Database Password = z"),
              "DSN=a;Pwd=********;UID=u;Database Password = ********");
}

/// Strikes before the nth step that changes anything: a file that is about to be copied, or a statement that
/// writes. It sees the databases that are opened after it was made.
class Mishap {
public:
    Mishap(int step, std::function<void()> strike) : m_left(step), m_strike(std::move(strike)) {
        present = this;
        sqlite3_auto_extension(reinterpret_cast<void (*)()>(&watch));
    }
    ~Mishap() {
        sqlite3_cancel_auto_extension(reinterpret_cast<void (*)()>(&watch));
        present = nullptr;
    }
    [[nodiscard]] bool struck() const { return m_left < 0; }

private:
    static int watch(sqlite3* database, char**, const void*) {
        const auto starting = [](unsigned, void*, void* statement, void*) {
            auto* const started = static_cast<sqlite3_stmt*>(statement);
            if (present &&
                (!sqlite3_stmt_readonly(started) || qstrnicmp(sqlite3_sql(started), "COMMIT", 6) == 0))
                present->step();
            return 0;
        };
        return sqlite3_trace_v2(database, SQLITE_TRACE_STMT, starting, nullptr);
    }
    void step() {
        if (m_left-- == 0) m_strike();
    }

    static inline Mishap* present = nullptr;
    int m_left;
    std::function<void()> m_strike;
    std::shared_ptr<void> m_files = files::onTaking([this](const QString&, files::Taking taking) {
        if (taking == files::Taking::Changed) step();
    });
};

class RemoteMishaps : public testing::TestWithParam<const char*> {
protected:
    /// Every step gets new data sets, and on a disk most of the time goes to flushing them. What a killed
    /// program has written doesn't depend on that.
    RemoteMishaps() {
        if (QFileInfo("/dev/shm").isWritable()) qputenv("TMPDIR", "/dev/shm");
    }
    ~RemoteMishaps() override { m_temp.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", m_temp); }

    /// False when the work was over before that step.
    static bool interrupted(Office& office, int step, const std::function<void()>& work) {
        CloseAllConnections();
        if (QLatin1String(GetParam()) == u"DriveGone") {
            const Mishap mishap(step, [&] { office.laptop.pullOut(); });
            OpenDatabases();
            work();
            office.laptop.plugIn();
            return mishap.struck();
        }
        const pid_t program = fork();
        if (program == 0) {
            const Mishap mishap(step, [] { raise(SIGKILL); });
            OpenDatabases();
            work();
            _exit(0);
        }
        int ended = 0;
        waitpid(program, &ended, 0);
        EXPECT_TRUE(ended == 0 || WTERMSIG(ended) == SIGKILL);
        OpenDatabases();
        return ended != 0;
    }

private:
    const QByteArray m_temp = qgetenv("TMPDIR");
};

TEST_P(RemoteMishaps, OnTheWayOutNoMarkPromisesWhatIsNotThere) {
    for (int step = 0;; ++step) {
        SCOPED_TRACE(step);
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        files::write(host(notes).FILEDESC + ".XCM", "markup");
        if (!interrupted(office, step, [&] { office.out({notes}); })) {
            ASSERT_GT(step, 3);
            break;
        }
        const auto copy = office.laptop.read(notes.DWGNO);
        EXPECT_TRUE(copy || host(notes).ONLINE == u"ONLINE");
        EXPECT_TRUE(!copy || (files::exists(copy->DWGFILE) && files::exists(copy->FILEDESC + ".XCM")));
        ASSERT_EQ(office.out({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(files::read(office.laptop.bridge + "\\BR-300_01_A.TXT"), "Notes of a meeting");
        EXPECT_EQ(files::read(host(notes).DWGFILE), "Notes of a meeting");
    }
}

TEST_P(RemoteMishaps, OnTheWayBackASecondRunBringsAllTheWork) {
    for (int step = 0;; ++step) {
        SCOPED_TRACE(step);
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_EQ(office.out({notes}), "Y");
        office.workAway();
        if (!interrupted(office, step, [&] { office.back({notes}); })) {
            ASSERT_GT(step, 8);
            break;
        }
        EXPECT_FALSE(ReadRecoverInfo());  // as at every start
        if (!office.sessions().isEmpty()) office.back({notes});
        Office::expectWorkOnHost();
        EXPECT_EQ(office.sessions(), QStringList());
        EXPECT_TRUE(stagedFiles({}).isEmpty()) << "nothing is staged twice, or left there";
    }
}
TEST_P(RemoteMishaps, ARevisionThatWasIssuedAwayIsInForceAloneAfterASecondRun) {
    for (int step = 0;; ++step) {
        SCOPED_TRACE(step);
        Office office;
        glb_blnSecIssue = glb_blnSecRelease = true;
        ASSERT_EQ(office.out({deck}), "Y");
        reviseAway(office.laptop, deck.DWGNO, "BR-100-C", "ISSUED");
        const QList<DocKey> rows{{"BR-100-C", "01", "MAIN"}, {deck.DWGNO, "01", "ARCH"}};
        if (!interrupted(office, step, [&] { office.back(rows); })) {
            ASSERT_GT(step, 8);
            break;
        }
        EXPECT_FALSE(ReadRecoverInfo());
        if (!office.sessions().isEmpty()) office.back(rows);
        EXPECT_FALSE(findDocument(deck.DWGNO, "01", "MAIN")) << office.told().toStdString();
        EXPECT_EQ(host({deck.DWGNO, "01", "ARCH"}).ONLINE, "ONLINE");
        EXPECT_EQ(host(rows.first()).ISSUE + files::read(host(rows.first()).DWGFILE), "ISSUEDBR-100-C");
        EXPECT_EQ(office.sessions(), QStringList());
        EXPECT_TRUE(stagedFiles({}).isEmpty());
    }
}
INSTANTIATE_TEST_SUITE_P(With, RemoteMishaps, testing::Values("DriveGone", "Killed"),
                         [](const auto& kind) { return std::string(kind.param); });

}  // namespace
