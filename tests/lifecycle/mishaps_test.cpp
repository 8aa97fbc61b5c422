// Commands that move documents, when they are killed, meet a bad disk or run on two workstations at once.

#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "foundation/paths.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "lifecycle/import/solution.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/session/check_out.h"
#include "parts/lists.h"
#include "platform/database/reach.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "register/references.h"
#include "register/trustees.h"
#include "revising.h"
#include "support/at_once.h"
#include "support/both_kinds.h"
#include "support/broken_line.h"
#include "support/disk_trouble.h"
#include "support/failing_calls.h"
#include "support/kills.h"
#include "support/scripted_person.h"

using namespace revising;

namespace {

const QString outside = "C:\\In\\new.PDF";

bool import(const QString& number) {
    DocRecord record{.DWGNO = number,
                     .TITLE = "Incoming",
                     .EXT = ".PDF",
                     .ISSUE = "REGISTERED",
                     .REVDESCRIPTION = "A",
                     .SHEETNO = "01",
                     .PROJECT = "BRIDGE",
                     .SEEDFILE = outside};
    return subRegisterDoc(record);
}

bool release(const DocRecord& issued) {
    return Releasedb(
        {.document = issued, .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "wider"});
}

QByteArray contentOf(const DocRecord& document) {
    return files::exists(document.DWGFILE) ? files::read(document.DWGFILE) : "no file";
}

class Mishaps : public OnBothKinds {
protected:
    Mishaps() {
        logOn("MANAGER");
        glb_ServerSettings.RealNames = glb_ServerSettings.PartsEnabled = true;
        files::createFolder("C:\\In");
        files::write(outside, "new drawing");
    }

    /// Kills the command at one step after the other, until its work is done. Each try meets what the one
    /// before has left behind, and must not be stopped by that.
    static void repeatUntil(
        const std::function<bool()>& isDone, const std::function<void()>& command,
        const std::function<void()>& afterEach = [] {}) {
        int step = 1;
        for (; !isDone(); ++step) {
            SCOPED_TRACE(step);
            const bool killed = killedAt(step, [&] {
                stepAtCommits();
                command();
            });
            afterEach();
            ASSERT_TRUE(killed || isDone());
        }
        EXPECT_TRUE(onServer() || step > 2);
    }

    ScriptedPerson person;
    const QString bridge = *fnGetProjectPath("BRIDGE"), archive = glb_strCentralPath + "\\OLDIDG";
};
ON_FILES_AND_SERVER(Mishaps);

TEST_P(Mishaps, AKilledImportReleaseOrProjectChangeIsFinishedByRepeatingIt) {
    repeatUntil([] { return CheckDocExists("NEW-1-A", "01"); }, [] { import("NEW-1-A"); });
    EXPECT_EQ(contentOf(stored("NEW-1-A")), "new drawing");

    ASSERT_TRUE(UpdatePartsListRow({"BR-100-B", "01", "MAIN"}, {"P-1", "1", 4}, ListAction::New));
    repeatUntil([] { return CheckDocExists("BR-100-C", "01"); }, [] { release(stored("BR-100-B")); });
    EXPECT_EQ(contentOf(stored("BR-100-C")) + stored("BR-100-B").ISSUE, "Deck, planISSUED_");
    EXPECT_EQ(countOf("PARTSLISTBL", "PARTSDB", "BR-100-C"), 1);

    repeatUntil([] { return stored("BR-300-A").PROJECT == u"SCHOOL"; },
                [] { (void)moveToProject(stored("BR-300-A"), "SCHOOL"); },
                [] { EXPECT_EQ(contentOf(stored("BR-300-A")), "Notes of a meeting"); });

    const QString drawn = "C:\\In\\drawn.TXT", plot = stored("BR-300-A").FILEDESC + ".PDF";
    files::write(drawn, "another drawing");
    files::write(plot, "plot");
    const DocRecord incoming{.DWGNO = "BR-300-A", .EXT = ".TXT", .SHEETNO = "01", .SEEDFILE = drawn};
    repeatUntil([] { return stored("BR-300-A").NOTES.contains("Imported file"); },
                [&] { (void)subApplyImportSolution(solutions::replace, incoming); },
                [&] {
                    endInterruptedMark();  // as the next start does
                    const bool isReplaced = contentOf(stored("BR-300-A")) == "another drawing";
                    EXPECT_FALSE(isReplaced && files::exists(plot)) << "it would go out with another drawing";
                });
    EXPECT_EQ(files::read(plot + '~'), "plot");
}

TEST_P(Mishaps, AFileWhoseRowWasNotStoredBlocksNoNumber) {
    const QString base = bridge + "\\NEW-1_01_A";
    if (onServer()) {
        BrokenLine line(data, server);
        BorrowedTable("NEWMAIN")->execute(
            "CREATE TRIGGER [ends] BEFORE INSERT ON [NEWMAIN] FOR EACH ROW KILL CONNECTION_ID()");
        ASSERT_EQ(std::system(line.cutting().constData()), 0);
        EXPECT_FALSE(import("NEW-1-A"));
        EXPECT_FALSE(files::exists(base + ".PDF"));
    }
    // Where nobody knows whether it was stored, the file stays for it.
    EXPECT_FALSE(copyThenStore("C:\\In\\new", base, [] {
        database::leftInDoubt();
        return false;
    }));
    EXPECT_TRUE(files::exists(base + ".PDF"));
}

TEST_P(Mishaps, ADocumentHasItsFileThoughTheAnswerThatItWasReplacedIsLost) {
    if (!onServer()) return;
    const DocRecord incoming{.DWGNO = "BR-300-A", .EXT = ".PDF", .SHEETNO = "01", .SEEDFILE = outside};
    for (int call = 1; stored("BR-300-A").EXT != u".PDF"; ++call) {
        ASSERT_LT(call, 20);
        changed("BR-300-A", &DocRecord::USE, "NO");
        failing::begin({}, {.calls = failing::Calls::Storing, .call = call, .reason = failing::answerLost});
        (void)subApplyImportSolution(solutions::replace, incoming);
        failing::end();
        EXPECT_NE(contentOf(stored("BR-300-A")), "no file") << failing::struck().constData();
    }
    EXPECT_TRUE(plotOf(stored("BR-300-A").FILEDESC + ".TXT").isEarlier) << "it would show another drawing";
}

TEST_P(Mishaps, ADocumentIsFreeAgainForThePersonWhoseCommandLostTheShare) {
    BrokenLine line(data, server);
    {
        const InUseMark mark(stored("BR-300-A"));
        line.cut();
    }
    line.mend();
    ASSERT_EQ(stored("BR-300-A").USE, "BY MANAGER");
    const DocRecord incoming{.DWGNO = "BR-300-A", .EXT = ".PDF", .SHEETNO = "01", .SEEDFILE = outside};
    EXPECT_EQ(subApplyImportSolution(solutions::replace, incoming).next, ImportPlan::Next::Finished);
    EXPECT_EQ(contentOf(stored("BR-300-A")) + stored("BR-300-A").USE, "new drawingNO");

    // Only what is left over goes, not what the same person works on now.
    changed("BR-300-A", &DocRecord::USE, "BY MANAGER");
    EXPECT_EQ(withoutLeftMark(stored("BR-300-A")).USE, "BY MANAGER");
}

/// It was free, and is open since: the next start must not take that for what the command has left.
TEST_P(Mishaps, ADocumentThatIsOpenedAfterTheServerWasGoneStaysInUse) {
    if (!onServer()) return;
    constexpr int connectionCut = failing::answerLost - 1;
    const DocRecord incoming{.DWGNO = "BR-300-A", .EXT = ".PDF", .SHEETNO = "01", .SEEDFILE = outside};
    failing::begin({}, {.calls = failing::Calls::Storing, .call = 1, .reason = connectionCut});
    (void)subApplyImportSolution(solutions::replace, incoming);
    failing::end();
    ASSERT_EQ(withoutLeftMark(stored("BR-300-A")).USE, "NO");
    changed("BR-300-A", &DocRecord::USE, "BY MANAGER");
    endInterruptedMark();
    EXPECT_EQ(stored("BR-300-A").USE, "BY MANAGER");
}

TEST_P(Mishaps, AKilledImportOfANewRevisionNeverLeavesBothInForce) {
    const DocRecord incoming{
        .DWGNO = "BR-100-B", .ISSUE = "ISSUED", .REVDESCRIPTION = "B", .SHEETNO = "01", .SEEDFILE = outside};
    repeatUntil([] { return CheckDocExists("BR-100-C", "01"); },
                [&] {
                    ImportPlan plan = subApplyImportSolution(solutions::nextRevision, incoming);
                    (void)subRegisterDoc(plan.record, {.predecessor = plan.predecessor});
                },
                [] { EXPECT_NE(CheckDocExists("BR-100-B", "01"), CheckDocExists("BR-100-C", "01")); });
    EXPECT_EQ(contentOf(stored("BR-100-B", "ARCH")) + contentOf(stored("BR-100-C")), "Deck, plannew drawing");
}

TEST_P(Mishaps, AKilledReissueIsFinishedByRepeatingItAndFillsTheArchiveOnce) {
    const QByteArray content = contentOf(stored("BR-200-A"));
    repeatUntil([] { return stored("BR-200-B").ISSUE == u"ISSUED"; },
                [] {
                    DocRecord next = stored("BR-200-B");
                    (void)IssueDoc(next, IssuedFrom::Workflow);
                });
    EXPECT_EQ(contentOf(stored("BR-200-A", "ARCH")), content);
    EXPECT_EQ(files::list(archive, "BR-200*").size(), 1);

    // People go on working with a document whose move was cut short.
    const QString markup = stored("BR-300-A").FILEDESC + ".XCM";
    files::write(markup, "remarks");
    repeatUntil([] { return !CheckDocExists("BR-300-A", "01"); },
                [] {
                    DocRecord document = stored("BR-300-A");
                    (void)ArchiveDocumentFull(document);
                },
                [&] {
                    if (!CheckDocExists("BR-300-A", "01")) return;
                    files::append(markup, " and more");
                    changed("BR-300-A", &DocRecord::TITLE, stored("BR-300-A").TITLE + '.');
                });
}

TEST_P(Mishaps, AKilledApprovalIsFinishedByRepeatingIt) {
    const DocKey archived{"BR-100-A", "01", "ARCH"}, scanned{"OLD-1", "01", "SCAN"};
    for (const DocKey& key : {archived, scanned}) AddReference(key, {"BR-100-B", "01", "MAIN"});
    ASSERT_TRUE(UpdatePartsListRow({"BR-100-B", "01", "MAIN"}, {"P-1", "1", 4}, ListAction::New));
    changed("BR-100-B", &DocRecord::APPROVED, "No");
    changed("BR-100-B", &DocRecord::DRAWINGREGISTER, "GENERAL");
    files::createFolder(glb_strCentralPath + "\\REGS");
    files::writeLines(glb_strCentralPath + "\\REGS\\GENERAL.RSF", {"..Approved Section..", "C1"});
    person.answers = {ask::Answer::Yes};
    person.texts = {"Fine"};
    repeatUntil([] { return CheckDocExists("BR-100-C1", "01"); },
                [] {
                    DocRecord document = stored("BR-100-B");
                    (void)approveDocument(document);
                });
    for (const DocKey& key : {archived, scanned}) EXPECT_EQ(ReturnRefs(key).value(0).DWGNO, "BR-100-C1");
    EXPECT_EQ(countOf("PARTSLISTBL", "PARTSDB", "BR-100-C1"), 1);
}

TEST_P(Mishaps, AKilledDeletionLeavesNothingToTheNextDocumentOfThatNumber) {
    SetDocTrustee("MANAGER", "P", "BR-300-A", "01", TrusteeRights::all());
    ASSERT_TRUE(UpdatePartsListRow({"BR-300-A", "01", "MAIN"}, {"P-1", "1", 4}, ListAction::New));
    repeatUntil([] { return !CheckDocExists("BR-300-A", "01"); },
                [] { (void)SendToRecycle(stored("BR-300-A")); },
                [] {
                    const int expected = CheckDocExists("BR-300-A", "01");
                    EXPECT_EQ(countOf("SECURITYTBL", "MAIN", "BR-300-A"), expected);
                    // Database files are committed one after the other.
                    if (!onServer()) return;
                    EXPECT_EQ(countOf("PARTSLISTBL", "PARTSDB", "BR-300-A"), expected);
                });
}

TEST_P(Mishaps, ABadDiskIsReportedAndChangesNothing) {
    const DocRecord issued = stored("BR-100-B"), notes = stored("BR-300-A");
    const QByteArray large(roomOnDisk + 1, 'x');
    for (const QString& file : {outside, issued.DWGFILE, notes.DWGFILE}) files::write(file, large);
    const QString school = *fnGetProjectPath("SCHOOL");
    const std::pair<QString, std::function<bool()>> commands[] = {
        {bridge, [] { return import("NEW-1-A"); }},
        {bridge, [&] { return release(issued); }},
        {school, [&] { return moveToProject(notes, "SCHOOL").done; }}};
    for (const auto& command : commands) {
        const QString& folder = command.first;
        const QStringList before = files::list(folder);
        const auto fails = [&] {
            person.messages.clear();
            EXPECT_FALSE(command.second() || person.messages.isEmpty());
            EXPECT_EQ(files::list(folder), before);
        };
        withFullDisk(fails);
        withReadOnlyFolder(folder, fails);
        EXPECT_TRUE(command.second());
    }
    for (const char* number : {"NEW-1-A", "BR-100-B", "BR-100-C", "BR-300-A"})
        EXPECT_TRUE(contentOf(stored(number)) == large) << number;
}

TEST_P(Mishaps, OfTwoWorkstationsOneMovesADocumentAndItKeepsItsFile) {
    DocRecord read = stored("BR-300-A");
    EXPECT_EQ(atOnce([&](int) { return moveToProject(read, "SCHOOL").done; }).size(), 1);
    EXPECT_EQ(contentOf(stored("BR-300-A")), "Notes of a meeting");

    read = stored("BR-200-B");
    const QByteArray superseded = contentOf(stored("BR-200-A"));
    EXPECT_EQ(atOnce([&](int) { return IssueDoc(read, IssuedFrom::Workflow); }).size(), 1);
    EXPECT_EQ(countOf("NEWMAIN", "ARCH", "BR-200-A"), 1);
    EXPECT_EQ(contentOf(stored("BR-200-A", "ARCH")), superseded);

    read = stored("SC-100-A");
    files::createFolder("C:\\Disc");
    const RelocationOrder order{Relocation::TakeOffline, "C:\\Disc", "Disc 7"};
    EXPECT_EQ(atOnce([&](int) { return relocate(read, order).done; }).size(), 1);
    EXPECT_TRUE(files::exists(stored("SC-100-A").LOCATION + ".PDF"));

    read = stored("BR-100-B");
    EXPECT_EQ(atOnce([&](int) { return release(read); }).size(), 1);
    EXPECT_EQ(countOf("NEWMAIN", "MAIN", "BR-100-C"), 1);
    EXPECT_EQ(contentOf(stored("BR-100-C")), "Deck, plan");

    const QString bin = glb_strCentralPath.trimmed() + "\\Recycle";
    const qsizetype before = files::list(bin, "*.BAK").size();
    atOnce([&](int who) {  // projects may have files of one name
        const QString replaced = "C:\\In\\earlier" + QString::number(who) + ".BAK";
        files::write(replaced, QByteArray::number(who));
        return files::read(keepInRecycle(replaced, read)) == QByteArray::number(who);
    });
    EXPECT_EQ(files::list(bin, "*.BAK").size(), before + 2);

    EXPECT_EQ(atOnce([&](int) { return import("NEW-1-A"); }).size(), 1);
    EXPECT_EQ(contentOf(stored("NEW-1-A")), "new drawing");
}

TEST_P(Mishaps, OfTwoWorkstationsOneChecksOutOneIssuesAndEachDrawsItsOwnNumbers) {
    DocRecord read = stored("BR-300-A");
    const QStringList users{"MANAGER", "ENGINEER"};
    const QList<int> editing = atOnce([&](int who) {
        logOn(users[who]);
        files::createFolder(glb_strLocalPath += users[who]);
        return checkOut(read, {.sourceBase = read.FILEDESC, .edits = true}) == CheckedOut::Done;
    });
    ASSERT_EQ(editing.size(), 1);
    EXPECT_EQ(stored("BR-300-A").USE, "BY " + users[editing[0]]);

    read = stored("SC-100-A");
    EXPECT_EQ(atOnce([&](int) { return IssueDoc(read, IssuedFrom::Workflow); }).size(), 1);
    EXPECT_EQ(countOf("HISTORY", "MAIN", "SC-100-A"), 1);

    const QString drawn = "C:\\In\\numbers";
    atOnce([&](int) {
        for (int times = 0; times < 20; ++times) files::appendLine(drawn, GetNumber("DNO"));
        return true;
    });
    const QStringList numbers = files::readLines(drawn);
    EXPECT_EQ(QSet(numbers.begin(), numbers.end()).size(), 40);
}

}  // namespace
