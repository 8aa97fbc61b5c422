// One workstation's command meets another's on the same document: in its middle, or on a record that was read
// before it.

#include <QProcess>
#include <QScopedValueRollback>

#include "docfiles/document_moves.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "lifecycle/access/locks.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "lifecycle/import/solution.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/check_out.h"
#include "lifecycle/session/recovery.h"
#include "platform/database/reach.h"
#include "platform/files/lines.h"
#include "register/trustees.h"
#include "revising.h"
#include "support/at_once.h"
#include "support/both_kinds.h"
#include "support/edit_sessions.h"
#include "support/kills.h"
#include "support/printing.h"
#include "support/scripted_person.h"

using namespace revising;
using ask::Answer;

namespace {

const QString outside = "C:\\In\\new.TXT";

void setUpOffice() {
    logOn("MANAGER");
    glb_ServerSettings.RealNames = true;
    files::createFolder("C:\\In");
    files::write(outside, "from outside");
}

ImportPlan import(const QString& solution) {
    return subApplyImportSolution(
        solution, {.DWGNO = "BR-300-A", .REVDESCRIPTION = "A", .SHEETNO = "01", .SEEDFILE = outside});
}

bool replace() {
    return import(solutions::replace).next == ImportPlan::Next::Finished;
}

bool beginEdit(DocRecord document) {
    if (checkOut(document, {.sourceBase = document.FILEDESC, .edits = true}) != CheckedOut::Done)
        return false;
    files::write(workingBase() + document.EXT, "edited");
    return true;
}

/// Does something once, when a file whose path ends so is about to be replaced or deleted.
auto beforeChanging(const QString& ending, const std::function<void()>& work) {
    return files::onTaking([=, done = false](const QString& path, files::Taking how) mutable {
        if (how == files::Taking::Changed && path.endsWith(ending, Qt::CaseInsensitive) &&
            !std::exchange(done, true))
            work();
    });
}

class Crossing : public testing::Test {
protected:
    Crossing() { setUpOffice(); }

    bool collect(DocRecord document, const QString& file) {
        person.answers = {Answer::Yes};
        return CollectFile(document, [&] { return file; });
    }

    TestDataSet data;
    ScriptedPerson person;
};

TEST_F(Crossing, WhatIsCheckedInOrDrawnDuringAMoveFollowsTheDocument) {
    const DocRecord read = minutes();
    DocRecord moved = read;
    moved.PROJECT = "SCHOOL";
    ASSERT_TRUE(MoveDocToProject(moved, read, [&] {
        EXPECT_TRUE(beginEdit(read) && CheckInDoc(*ReadSessionRecord(), {}) == CheckedIn::Done);
        files::write(read.FILEDESC + ".XCM", "remarks");
        return bool(changeDocument(read, moved, {"USE"}));
    }));
    EXPECT_EQ(files::read(minutes().DWGFILE), "edited");
    EXPECT_EQ(files::read(minutes().FILEDESC + ".XCM"), "remarks");
    EXPECT_EQ(extensionsOf(read.FILEDESC), "");
}

TEST_F(Crossing, AFileThatIsChangedInBothPlacesDuringAMoveStaysInBoth) {
    const DocRecord read = minutes();
    DocRecord moved = read;
    moved.PROJECT = "SCHOOL";
    ASSERT_TRUE(MoveDocToProject(moved, read, [&] {
        files::write(read.DWGFILE, "saved in the old place");
        files::write(moved.DWGFILE, "saved in the new one");
        return bool(changeDocument(read, moved));
    }));
    EXPECT_EQ(files::read(read.DWGFILE), "saved in the old place");
    EXPECT_EQ(files::read(minutes().DWGFILE), "saved in the new one");
    EXPECT_TRUE(person.messages.last().text.contains("has stayed at " + read.FILEDESC));
}

TEST_F(Crossing, MarkupsThatMissTheDocumentAreNotReportedAsImported) {
    files::write("C:\\In\\new.XCM", "remarks");
    const auto other = beforeChanging(".XCM", [] { EXPECT_TRUE(moveToProject(minutes(), "SCHOOL").done); });
    EXPECT_EQ(import(solutions::markUps).next, ImportPlan::Next::Cancelled);
}

TEST_F(Crossing, ACollectedFileReplacesNeitherAnIssuedOneNorOneThatArrivedMeanwhile) {
    const DocRecord read = minutes();
    files::write("C:\\In\\other.TXT", "collected");
    ASSERT_TRUE(replace());
    EXPECT_FALSE(collect(read, "C:\\In\\other.TXT"));
    EXPECT_EQ(files::read(read.DWGFILE), "from outside");

    const auto other = beforeChanging(".TXT", [] {
        DocRecord document = minutes();
        EXPECT_FALSE(IssueDoc(document, IssuedFrom::Workflow));
    });
    EXPECT_TRUE(collect(minutes(), "C:\\In\\other.TXT"));
    EXPECT_EQ(minutes().USE + files::read(read.DWGFILE), "NOcollected");
}

TEST_F(Crossing, AReplacedDocumentIsFreeAfterAChangeOfItsNotesAndAfterAKill) {
    {
        const auto other = beforeChanging(".TXT", [] { changeMinutes("[NOTES] = 'urgent'"); });
        EXPECT_TRUE(replace());
        EXPECT_EQ(minutes().USE, "NO");
    }
    for (const QString colleague : {"", "BY ENGINEER"}) {
        SCOPED_TRACE(colleague.toStdString());
        ASSERT_TRUE(killedAt(1000, [] {
            const auto kill = beforeChanging(".TXT", [] { raise(SIGKILL); });
            replace();
        }));
        EXPECT_EQ(minutes().USE, "BY MANAGER");
        {
            const QScopedValueRollback other(glb_strCentralPath, QString("C:\\Laptop"));
            EXPECT_FALSE(ReadRecoverInfo());
            EXPECT_EQ(minutes().USE, "BY MANAGER") << "another data set has documents of the same numbers";
        }
        // He may have cleared the lock, and have it open now.
        if (!colleague.isEmpty()) changeMinutes("[USE] = '" + colleague + "'");
        EXPECT_FALSE(ReadRecoverInfo());
        EXPECT_EQ(minutes().USE, colleague.isEmpty() ? "NO" : colleague);
    }
    changeMinutes("[USE] = 'NO'");
    const auto other = beforeChanging(".TXT", [] { changeMinutes("[USE] = 'BY ENGINEER'"); });
    EXPECT_TRUE(replace());
    EXPECT_EQ(minutes().USE, "BY ENGINEER");
}

TEST_F(Crossing, AnImportThatWasDecidedEarlierLeavesWhatHappenedSince) {
    ImportPlan plan = import(solutions::archiveOld);
    changeMinutes("[TITLE] = 'Another', [DATE] = '2026-01-01 12:00:00'");
    EXPECT_FALSE(subRegisterDoc(plan.record, {.predecessor = plan.predecessor}));

    plan = import(solutions::archiveOld);
    ASSERT_TRUE(moveToProject(minutes(), "SCHOOL").done);
    EXPECT_FALSE(subRegisterDoc(plan.record, {.predecessor = plan.predecessor}));

    plan = import(solutions::archiveOld);
    ASSERT_TRUE(subRegisterDoc(plan.record, {.predecessor = plan.predecessor}));
    files::write(outside, "meant for the revision before");
    EXPECT_FALSE(replace());
    EXPECT_EQ(files::read(plan.record.DWGFILE), "from outside");
}

TEST_F(Crossing, ANewRevisionIsRegisteredOnlyTogetherWithItsHandover) {
    changeMinutes("[ISSUE] = 'ISSUED'");
    const Release release{
        .document = minutes(), .number = "BR-300-X", .legend = "X", .revision = 2, .reason = "more"};
    ImportPlan plans[] = {import(solutions::archiveOld), import(solutions::nextRevision)};
    for (ImportPlan& plan : plans) {
        changeMinutes("[ISSUE] = 'ISSUED'");
        const QString folder = SplitPath(minutes().FILEDESC).folder;
        files::write(folder + "BR-300_01_B.XLS", "somebody's");
        const auto other = beforeChanging("_B.TXT", [] { changeMinutes("[ISSUE] = 'ISSUED_'"); });
        EXPECT_FALSE(subRegisterDoc(plan.record, {.predecessor = plan.predecessor}));
        EXPECT_FALSE(CheckDocExists("BR-300-B", "01"));
        EXPECT_EQ(files::list(folder, "BR-300*"), QStringList({"BR-300_01_A.TXT", "BR-300_01_B.XLS"}));
        files::remove(folder + "BR-300_01_B.XLS");
    }
    changeMinutes("[ISSUE] = 'ISSUED'");
    ASSERT_TRUE(Releasedb(release));
    EXPECT_EQ(import(solutions::nextRevision).next, ImportPlan::Next::Cancelled)
        << "it would supersede the change";
}

TEST_F(Crossing, ARevisionThatMayHaveBeenStoredKeepsItsFile) {
    changeMinutes("[ISSUE] = 'ISSUED'");
    ImportPlan plan = import(solutions::archiveOld);
    const auto other = beforeChanging("_B.TXT", [] { changeMinutes("[ISSUE] = 'ISSUED_'"); });
    // The line goes dead once the earlier revision is on its way to the archive.
    const auto deadLine = files::onTaking([](const QString& path, files::Taking) {
        if (path.endsWith("_A.TXT", Qt::CaseInsensitive)) database::leftInDoubt();
    });
    EXPECT_FALSE(subRegisterDoc(plan.record, {.predecessor = plan.predecessor}));
    EXPECT_TRUE(files::exists(SplitPath(minutes().FILEDESC).folder + "BR-300_01_B.TXT"));
}

TEST_F(Crossing, ARevisionBeginsWithWhatIsCorrectedWhileItsFilesAreCopied) {
    changeMinutes("[ISSUE] = 'ISSUED'");
    const auto other =
        files::onTaking([](const QString&, files::Taking) { changeMinutes("[TITLE] = 'Corrected'"); });
    ASSERT_TRUE(Releasedb(
        {.document = minutes(), .number = "BR-300-B", .legend = "B", .revision = 2, .reason = "more"}));
    EXPECT_EQ(findDocument("BR-300-B", "01", "MAIN")->TITLE, "Corrected");
}

TEST_F(Crossing, WhatIsIssuedWhileItsChangeIsDeletedWaitsForNone) {
    changeMinutes("[ISSUE] = 'ISSUED'");
    ASSERT_TRUE(Releasedb(
        {.document = minutes(), .number = "BR-300-B", .legend = "B", .revision = 2, .reason = "more"}));
    changeMinutes("[ISSUE] = 'REGISTERED'");
    const auto other = files::onTaking([](const QString& path, files::Taking) {
        if (path.contains("Recycle", Qt::CaseInsensitive)) changeMinutes("[ISSUE] = 'ISSUED_'");
    });
    person.answers = {Answer::Yes};
    EXPECT_TRUE(subDeleteChangeDoc("BR-300-B", "01"));
    EXPECT_EQ(minutes().ISSUE, "ISSUED");
}

TEST_F(Crossing, WorkIsRescuedWhenItsPlaceIsNoLongerTheDocuments) {
    files::write("C:\\In\\other.PDF", "collected");
    const std::function<bool()> others[] = {[] { return moveToProject(minutes(), "SCHOOL").done; },
                                            [&] { return collect(minutes(), "C:\\In\\other.PDF"); }};
    int rescued = 0;
    for (const auto& other : others) {
        ASSERT_TRUE(beginEdit(minutes()));
        changeMinutes("[USE] = 'NO'");
        ASSERT_TRUE(other());
        person.answers = {Answer::Yes};  // to the place that it was opened from
        EXPECT_TRUE(CheckInDoc(*ReadSessionRecord(), {}) == CheckedIn::Done);
        EXPECT_EQ(files::list(localFile("Orphans"), "*.TXT").size(), ++rescued);
        EXPECT_EQ(minutes().USE, "NO");
    }
}

TEST_F(Crossing, ARecordThatHasGoneStaleChangesNothing) {
    files::createFolder("C:\\Disc");
    const RelocationOrder away{Relocation::TakeOffline, "C:\\Disc", "Disc 7"}, back{Relocation::BringOnline};
    ASSERT_TRUE(relocate(minutes(), away).done);
    DocRecord read = minutes();
    ASSERT_TRUE(relocate(read, back).done && replace());
    files::write(read.LOCATION + ".TXT", "on the disc");
    EXPECT_FALSE(relocate(read, back).done);
    EXPECT_EQ(files::read(read.DWGFILE), "from outside");

    read = minutes();
    changeMinutes("[ACTIVEWFID] = 'ISN1'");
    EXPECT_FALSE(SendToRecycle(read));
    changeMinutes("[USE] = 'BY ENGINEER'");
    person.answers = {Answer::Yes};
    clearLock(read);
    EXPECT_NE(person.messages.last().text, "Document unlocked");
    DocRecord inUse = minutes();
    EXPECT_FALSE(archiveDocument(inUse));

    read = stored("BR-100-B");
    Release release{.document = read, .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "wider"};
    ASSERT_TRUE(relocate(read, away).done);
    EXPECT_FALSE(Releasedb(release));
    ASSERT_TRUE(relocate(stored("BR-100-B"), back).done && Releasedb(release));
    EXPECT_FALSE(IssueDoc(read, IssuedFrom::Workflow));

    changeMinutes("[ISSUE] = 'ISSUED', [ACTIVEWFID] = '', [USE] = 'NO', [DRAWINGREGISTER] = 'GENERAL'");
    files::createFolder(glb_strCentralPath + "\\REGS");
    files::writeLines(glb_strCentralPath + "\\REGS\\GENERAL.RSF", {"..Approved Section..", "X"});
    read = minutes();
    changeMinutes("[USE] = 'BY ENGINEER'");
    person.answers = {Answer::Yes};
    person.texts = {"Fine"};
    EXPECT_FALSE(approveDocument(read));
    changeMinutes("[USE] = 'NO'");

    release = {.document = minutes(), .number = "BR-300-B", .legend = "B", .revision = 2, .reason = "wider"};
    DocRecord archived = minutes();
    ASSERT_TRUE(archiveDocument(archived, {}));
    EXPECT_FALSE(Releasedb(release));
    EXPECT_TRUE(person.messages.last().text.contains("has been archived")) << "not that its file is missing";
}

TEST_F(Crossing, ARightThatIsTakenAwayWhileAQuestionIsOpenIsGone) {
    struct : ScriptedPerson {
        static void loseRights() { SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {true, true}); }
        ask::Answer message(const ask::Message& question) override {
            const bool isHeld = holder.state() == QProcess::Running,
                       isAboutThat = question.buttons == ask::Buttons::RetryCancel;
            if (isAboutThat) {
                holder.kill();
                holder.waitForFinished();
            }
            if (isHeld ? isAboutThat : question.buttons != ask::Buttons::Ok) loseRights();
            return isAboutThat ? Answer::Retry : ScriptedPerson::message(question);
        }
        std::optional<QString> input(const ask::Input& question) override {
            loseRights();
            return ScriptedPerson::input(question);
        }
        QProcess holder;  ///< of the document's file
    } asked;
    glb_ServerSettings.DocumentSecurity = glb_ServerSettings.Owners = true;
    for (bool* right : {&glb_blnSecEditDoc, &glb_blnSecIssue, &glb_blnSecDel, &glb_blnSecSuper})
        *right = true;
    glb_strUserName = "ENGINEER";
    const auto archive = [](DocRecord document) { (void)archiveOnRequest(document); };
    const auto recycle = [](const DocRecord& document) { (void)subRecycleDoc(document); };
    const auto deleteChange = [](const DocRecord&) { (void)subDeleteChangeDoc("BR-300-A", "01"); };
    const struct {
        const char *name, *status;
        std::function<void(DocRecord)> command;
        bool isHeld = false;
    } cases[] = {
        {"issue", "REGISTERED", [](DocRecord document) { (void)IssueDoc(document, IssuedFrom::Desktop); }},
        {"archive", "REGISTERED", archive},
        {"archive once it is closed", "REGISTERED", archive, true},
        {"recycle", "REGISTERED", recycle},
        {"recycle once it is closed", "REGISTERED", recycle, true},
        {"owner", "REGISTERED", setOwner},
        {"change", "RELEASED_FOR_CHANGE", deleteChange},
        {"change once it is closed", "RELEASED_FOR_CHANGE", deleteChange, true}};
    for (const auto& [name, status, command, isHeld] : cases) {
        SCOPED_TRACE(name);
        RemoveDocTrustees(allTrustees, "BR-300-A", "01");
        changeMinutes(QString("[ISSUE] = '%1'").arg(status));
        const DocRecord before = minutes();
        if (isHeld) {
            asked.holder.setStandardInputFile(files::native(before.DWGFILE));
            asked.holder.start("sleep", {"60"});
            ASSERT_TRUE(asked.holder.waitForStarted());
        }
        asked.answers = {Answer::Yes, Answer::Yes, Answer::Yes};
        asked.texts = {"ENGINEER"};
        asked.messages.clear();
        command(before);
        EXPECT_EQ(minutes(), before);
        EXPECT_TRUE(std::ranges::any_of(asked.messages, [](const ask::Message& one) {
            return one.text.contains("You do not have the rights to");
        })) << asked.messages.last().text.toStdString();
    }
}

TEST_F(Crossing, TheIssueCommandKeepsItsDocumentInPlaceAndLeavesNewMarkups) {
    DocRecord document = minutes();
    const QString markup = document.FILEDESC + ".XCM";
    files::write(markup, "first");
    // The markup changes while the utility runs.
    desktopDb().execute(
        "INSERT INTO [UTILITY] ([NAME],[RUNLINE]) VALUES ('Stamp',?)",
        {R"(sh -c "printf stamped > $0; printf second > $1" <INFILE> ")" + files::native(markup) + '"'});
    desktopDb().execute("UPDATE [AppsTable] SET [IssueCommand] = 'Stamp' WHERE [APPNAME] = 'NOTE'");
    const auto other =
        beforeChanging("FOLIANT.TXT", [&] { EXPECT_FALSE(moveToProject(minutes(), "SCHOOL").done); });
    EXPECT_TRUE(IssueDoc(document, IssuedFrom::Workflow));
    EXPECT_EQ(minutes().USE + files::read(minutes().DWGFILE) + files::read(markup), "NOstampedsecond");
}

class CrossingAtOnce : public OnBothKinds {
protected:
    CrossingAtOnce() { setUpOffice(); }

    /// Where the first command calls its argument, the second runs in another process. The first goes on when
    /// that has ended, or seems to be kept waiting. Gives the numbers of those that succeeded.
    static QList<int> within(const std::function<bool(std::function<void()>)>& first,
                             const std::function<bool()>& second) {
        const auto waitFor = [](const QString& sign, int patience) {
            for (const QDeadlineTimer end(patience); !files::exists(sign) && !end.hasExpired();)
                QThread::msleep(2);
        };
        const QString reached = "C:\\In\\reached", ended = "C:\\In\\ended";
        return atOnce([&](int who) {
            if (who == 0)
                return first([&] {
                    files::write(reached, "");
                    waitFor(ended, 1500);
                });
            waitFor(reached, 60'000);
            const bool done = second();
            files::write(ended, "");
            return done;
        });
    }

    ScriptedPerson person;
};
ON_FILES_AND_SERVER(CrossingAtOnce);

TEST_P(CrossingAtOnce, ADocumentThatIsMovedStraightBackKeepsItsFile) {
    ASSERT_TRUE(moveToProject(minutes(), "SCHOOL").done);
    const DocRecord read = minutes();
    const auto away = [&](const std::function<void()>& pause) {
        const auto leaving = files::onTaking([&](const QString&, files::Taking) {
            if (minutes().PROJECT == u"BRIDGE") pause();
        });
        return moveToProject(read, "BRIDGE").done;
    };
    EXPECT_EQ(within(away, [] { return moveToProject(minutes(), "SCHOOL").done; }).size(), 2);
    EXPECT_EQ(files::read(minutes().DWGFILE), "Notes of a meeting");
}

TEST_P(CrossingAtOnce, ADocumentOnItsWayToTheArchiveIsNotIssued) {
    DocRecord read = minutes();
    const auto archive = [&](const std::function<void()>& pause) {
        return archiveDocument(read, {.together = pause});
    };
    EXPECT_EQ(within(archive, [&] { return IssueDoc(read, IssuedFrom::Workflow); }), QList<int>{0});
}

TEST_P(CrossingAtOnce, ADocumentThatIsBeingDeletedGetsNoTrustee) {
    const DocRecord read = minutes();
    const auto add = [&] {
        return attempt({}, [&] { SetDocTrustee("READER", "P", read.DWGNO, "01", TrusteeRights::all()); });
    };
    EXPECT_EQ(within([&](const auto& pause) { return SendToRecycle(read, pause); }, add), QList<int>{0});
    EXPECT_TRUE(docTrustees(read.DWGNO, "01").isEmpty()) << "the next one of that number would have them";
}

}  // namespace
