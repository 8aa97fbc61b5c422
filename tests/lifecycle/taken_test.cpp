#include <sys/wait.h>
#include <unistd.h>

#include <QThread>
#include <atomic>
#include <future>
#include <thread>

#include "desktop/desk_documents.h"
#include "docfiles/kept_reports.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/title_file.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "lifecycle/create/prepared_records.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/solution.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "parts/draft_sheet.h"
#include "parts/parts_fixture.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/save.h"
#include "register/state.h"
#include "revising.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

using namespace revising;

namespace {

/// What another document has, in the main register or the archive, is given to no second one.
class Taken : public testing::Test {
protected:
    Taken() {
        logOn("MANAGER");
        glb_ServerSettings.RealNames = true;
        glb_IntCurrentDesktop = 0;
        files::createFolder(glb_strCentralPath + "\\REGS");
        files::writeLines(glb_strCentralPath + "\\REGS\\GENERAL.RSF", {"..Approved Section..", "X"});
    }

    static void add(const QString& source, const QString& number, const QString& sheet,
                    const QString& legend = "A", const QString& fileName = "ELSEWHERE") {
        DocRecord other = stored("SC-100-A");
        other.DWGNO = number;
        other.SHEETNO = sheet;
        other.REVDESCRIPTION = legend;
        other.DRGNO = fileName;
        other.FILEDESC = "C:\\Elsewhere\\" + number;
        other.DBSOURCE = source;
        ASSERT_TRUE(fnSaveDoc(other, SaveMode::New));
    }
    static void remove(const QString& source, const QString& number, const QString& sheet) {
        DocRecord other = findDocument(number, sheet, source).value();
        ASSERT_TRUE(fnSaveDoc(other, SaveMode::Delete));
    }

    /// A file that can be registered under a number.
    static DocRecord incoming(const QString& number, const QString& legend) {
        files::write("C:\\In.PDF", "new drawing");
        return {.DWGNO = number,
                .EXT = ".PDF",
                .ISSUE = "REGISTERED",
                .REVDESCRIPTION = legend,
                .SHEETNO = "01",
                .PROJECT = "BRIDGE",
                .SEEDFILE = "C:\\In.PDF"};
    }
    static bool registers(DocRecord record) { return subRegisterDoc(record); }

    TestDataSet data;
    ScriptedPerson person;
};

TEST_F(Taken, FilesThatNoDocumentHasCanBeSetAside) {
    addParts({"P-100"});
    data.databases.insert("CRVDB", "DSIZETBL", {"Dsize", "Filename"}, {"A3", "A3.DFT"});
    files::write(glb_strCentralPath + "\\BORDERS\\A3.DFT", "border");
    const struct {
        const char *number, *sheet, *legend, *extension;
        std::function<bool()> command;
    } cases[] = {{"BR-800-A", "01", "A", ".PDF", [] { return registers(incoming("BR-800-A", "A")); }},
                 {"BR-801-A", "01", "A", ".DWG", [] { return registers(incoming("BR-801-A", "A")); }},
                 {"BR-100-C", "01", "C", ".PDF",
                  [] {
                      return Releasedb({.document = stored("BR-100-B"),
                                        .number = "BR-100-C",
                                        .legend = "C",
                                        .revision = 3,
                                        .reason = "wider"});
                  }},
                 {"BR-100-B", "90", "B", ".DFT", [] {
                      DocRecord document = stored("BR-100-B");
                      return CreateDraftSheet(document, [](const QStringList&) { return QString("A3"); });
                  }}};
    for (const auto& [number, sheet, legend, extension, command] : cases) {
        SCOPED_TRACE(number);
        const QString name = MakeRealFileName({}, number, sheet, legend),
                      file = *fnGetProjectPath("BRIDGE") + '\\' + name + extension;
        files::write(file, "somebody's");
        person.answers = {ask::Answer::No};
        EXPECT_FALSE(command());
        EXPECT_EQ(files::read(file), "somebody's");
        EXPECT_FALSE(findDocument(number, sheet, "MAIN"));

        person.answers = {ask::Answer::Yes};
        EXPECT_TRUE(command()) << person.messages.last().text.toStdString();
        EXPECT_FALSE(files::exists(file) && files::read(file) == "somebody's");
        EXPECT_EQ(files::read(glb_strLocalPath + "\\Orphans\\" + name + extension), "somebody's");
        EXPECT_TRUE(findDocument(number, sheet, "MAIN"));
    }
}

TEST_F(Taken, NoCommandGivesOutANumberOfTheArchive) {
    addParts({"P-100"});
    data.databases.insert("CRVDB", "DSIZETBL", {"Dsize", "Filename"}, {"A3", "A3.DFT"});
    files::write(glb_strCentralPath + "\\BORDERS\\A3.DFT", "border");
    changed("BR-300-A", &DocRecord::ISSUE, "ISSUED");
    changed("BR-300-A", &DocRecord::APPROVED, "No");
    changed("BR-300-A", &DocRecord::DRAWINGREGISTER, "GENERAL");
    glb_CurrentDoc = stored("BR-100-B");
    glb_ServerSettings.InternalDocFormat = "HTML";

    const struct {
        const char *number, *sheet, *told;
        std::function<bool()> command;
    } cases[] = {{"BR-900", "01", "Dwgno :BR-900 Sht. 01Exists",
                  [&] {
                      person.texts = {"BR-900"};
                      return newConfigurationOf(stored("BR-100-B")).has_value();
                  }},
                 {"BR-800-A", "01", "in the archive", [] { return registers(incoming("BR-800-A", "A")); }},
                 {"BR-100-C", "01", "in the archive",
                  [] {
                      return Releasedb({.document = stored("BR-100-B"),
                                        .number = "BR-100-C",
                                        .legend = "C",
                                        .revision = 3,
                                        .reason = "wider"});
                  }},
                 {"OLD-1", "01", "in the archive",
                  [&] {
                      DocRecord edited = stored("OLD-1", "SCAN");
                      edited.PROJECT = "BRIDGE";
                      person.answers = {ask::Answer::Yes};
                      return subMoveScanToMain(stored("OLD-1", "SCAN"), edited);
                  }},
                 {"BR-300-X", "01", "in the archive",
                  [&] {
                      DocRecord document = stored("BR-300-A");
                      person.answers = {ask::Answer::Yes};
                      person.texts = {"Fine"};
                      return approveDocument(document);
                  }},
                 {"BR-100-B", "90", "in the archive",
                  [] {
                      DocRecord document = stored("BR-100-B");
                      return CreateDraftSheet(document, [](const QStringList&) { return QString("A3"); });
                  }},
                 {"BR-100-B", "PL", "in the archive", [] {
                      const report::Document report("Parts List");
                      return attempt("", [&] { RegisterPreview(report, {"Parts List", "BR-100-B", "PL"}); });
                  }}};
    for (const auto& [number, sheet, told, command] : cases) {
        SCOPED_TRACE(number);
        SCOPED_TRACE(sheet);
        add("ARCH", number, sheet);
        person.messages.clear();
        EXPECT_FALSE(command());
        EXPECT_TRUE(person.messages.last().text.contains(told)) << person.messages.last().text.toStdString();
        EXPECT_FALSE(findDocument(number, sheet, "MAIN"));

        remove("ARCH", number, sheet);
        person.answers.clear();
        // Somebody else is about to store it. What only proposes a number needn't wait for him.
        std::atomic<bool> isFree = false;
        const QString legend = QString(number).section('-', -1);
        std::promise<void> isHeld;
        std::thread other([&] {
            const auto lock = lockRevisions(
                {.DWGNO = number, .REVDESCRIPTION = legend.size() == 1 ? legend : "", .SHEETNO = sheet});
            isHeld.set_value();
            QThread::msleep(300);
            isFree = true;
        });
        isHeld.get_future().wait();
        EXPECT_TRUE(command()) << person.messages.last().text.toStdString();
        EXPECT_EQ(isFree, bool(findDocument(number, sheet, "MAIN")));
        other.join();
    }
    glb_CurrentDoc = {};
}

TEST_F(Taken, AFileNameBelongsToOneDocumentOfTheMainRegisterAndTheArchive) {
    add("ARCH", "BR.800-A", "01", "A", "BR-800_01_A");
    add("SCAN", "BR-700-A", "01", "A", "BR-700_01_A");
    EXPECT_FALSE(registers(incoming("BR-800-A", "A")));
    EXPECT_EQ(GetNewFileNo({}, "BR/800/A", "01", "A"), "");
    EXPECT_TRUE(registers(incoming("BR-700-A", "A"))) << "a scan may share it";

    // One that shares its name since long ago keeps it, but gets no files on top of another's.
    const DocRecord old = changed("BR-300-A", &DocRecord::DRGNO, "BR-800_01_A");
    EXPECT_FALSE(isNamedByAnother(old, "C:\\New\\BR-800_01_A"));
    EXPECT_TRUE(isNamedByAnother(old, "C:\\Elsewhere\\BR.800-A"));
    EXPECT_TRUE(isNamedByAnother(old, "C:\\Elsewhere\\BR-700-A"));
    EXPECT_FALSE(isNamedByAnother(old, old.FILEDESC));
}

TEST_F(Taken, ADrawingsNextSheetFollowsThoseOfAllItsRevisions) {
    for (const auto& [source, number, sheet, legend] : {std::tuple{"ARCH", "BR-300-C10", "04", "C10"},
                                                        {"MAIN", "BR-300/B", "03", "B"},
                                                        {"ARCH", "BR-3001-A", "08", "A"},
                                                        {"ARCH", "BR-300-X", "09", "A"},
                                                        {"SCAN", "BR-300-A", "07", "A"}})
        add(source, number, sheet, legend);
    EXPECT_EQ(nextSheetOf(stored("BR-300-A")).SHEETNO, "05");
    EXPECT_EQ(subApplyImportSolution(solutions::nextSheet, incoming("BR-300-A", "A")).record.SHEETNO, "05");
    EXPECT_EQ(GetNextSheetNo("BR-300-X", "A"), "10") << "a number without its legend is a drawing of its own";

    BorrowedTable("TRANSENTRIES")  // it was deleted before that was sent
        ->execute("INSERT INTO [TRANSENTRIES] ([Transid],[Dwgno],[Sheetno]) VALUES ('TR1','BR-300-A','05')");
    EXPECT_EQ(nextSheetOf(stored("BR-300-A")).SHEETNO, "06");
}

TEST_F(Taken, NumbersWithoutTheirRevisionKeepAllTheirLetters) {
    DocRecord scan = incoming("DWG-0001", "A");
    scan.DBSOURCE = "SCAN";
    DocRecord edited = scan;
    edited.REVDESCRIPTION = "B";
    followLegend(edited, scan);
    EXPECT_EQ(edited.DWGNO, scan.DWGNO);
    glb_FieldDefs = {{.FieldName = "DWGNO"}};
    WriteTitleFile(scan, TitleForm::Cad, "C:\\Title.DAT");
    EXPECT_TRUE(files::read("C:\\Title.DAT").contains("SHORTDWG\r\nDWG-0001\r\n"));

    for (const QString number : {"DWG-0001", "DWG-0002"}) {
        ASSERT_TRUE(registers(incoming(number, "A"))) << person.messages.last().text.toStdString();
        EXPECT_EQ(stored(number).DRGNO, number + "_01_A");
        changed(number, &DocRecord::ISSUE, "ISSUED");
        changed(number, &DocRecord::DRAWINGREGISTER, "GENERAL");
        person.answers = {ask::Answer::Yes};
        auto release = PrepareRevision(stored(number));
        ASSERT_TRUE(release);
        release->reason = "wider";
        ASSERT_TRUE(Releasedb(*release)) << person.messages.last().text.toStdString();
        EXPECT_EQ(stored(number + "/B").DRGNO, number + "_01_B");
    }

    DocRecord approved = changed("DWG-0002", &DocRecord::ISSUE, "ISSUED");
    person.answers = {ask::Answer::Yes};
    person.texts = {"Fine"};
    ASSERT_TRUE(approveDocument(approved)) << person.messages.last().text.toStdString();
    EXPECT_EQ(approved.DWGNO + approved.REVDESCRIPTION, "DWG-0002X");
}

TEST_F(Taken, WhoeverIsSecondGetsTheNextFreeNumber) {
    glb_ServerSettings.MapDwgToPartno = true;
    DocRecord record = incoming("BR-1001-A", "A");
    record.PARTNO = "BR-1001-A";
    record.TITLE = "Ramp";
    ASSERT_TRUE(registers(record));
    add("ARCH", "BR-1002-B", "01", "B");
    files::write(glb_strCentralPath + "\\Projects\\BRIDGE\\BR-1003_01_A.PDF", "somebody else's");
    ASSERT_TRUE(subRegisterDoc(record, {.numberFrom = NumberFrom::Proposal}));
    EXPECT_EQ(record.DWGNO + ' ' + record.PARTNO + ' ' + record.DRGNO, "BR-1004-A BR-1004-A BR-1004_01_A");
    EXPECT_EQ(
        person.messages.last().text,
        "BR-1001-A Sht. 01 has been taken meanwhile. Your document is registered as BR-1004-A Sht. 01.");
    EXPECT_EQ(stored("BR-1004-A").TITLE, "Ramp");

    DocRecord unfit = incoming("BR,5-A", "A");
    EXPECT_FALSE(subRegisterDoc(unfit, {.numberFrom = NumberFrom::Proposal})) << "another wouldn't be better";

    DocRecord sheet = nextSheetOf(record);
    sheet.SEEDFILE = record.SEEDFILE;
    sheet.EXT = ".PDF";
    add("MAIN", "BR-1004-A", "2");
    const Original original{GetDocKey(record), true};
    ASSERT_TRUE(subRegisterDoc(sheet, {.original = original, .numberFrom = NumberFrom::NextSheet}));
    EXPECT_EQ(sheet.SHEETNO + ' ' + sheet.TITLE, "03 Ramp Sheet:-03");
    EXPECT_EQ(nextSheetOf(sheet).TITLE, "Ramp Sheet:-04");
}

TEST_F(Taken, WhatTheRegisterCutsFitsWhereverItIsCopied) {
    glb_ServerSettings.MapDwgToPartno = true;
    const QString number = "PRJ1-ABC-XX-LVL-01-DR-1001-A", sender(60, 'x');
    DocRecord record = incoming(number, "A");
    record.PARTNO = number;
    record.ISSUE = "ISSUED";
    record.ISSUEBY = record.CUSTOMER = record.DRAWNBY = sender;
    ASSERT_TRUE(registers(record)) << person.messages.last().text.toStdString();
    EXPECT_TRUE(person.messages.isEmpty()) << person.messages.first().text.toStdString();
    EXPECT_EQ(GetDeskDocs(DeskDocs::All).size(), 1);
}

TEST_F(Taken, ANumberIsNeverCut) {
    const QString longest(28, '1');
    add("SCAN", longest + "-A", "01");
    const DocRecord scan = findDocument(longest + "-A", "01", "SCAN").value();
    DocRecord edited = scan;
    edited.REVDESCRIPTION = "AB";
    EXPECT_FALSE(subSaveDocProperties(scan, edited)) << "it would be -A again, with legend AB";
}

TEST_F(Taken, FourWhoRegisterAtOnceGetFourNumbers) {
    const DocRecord offered = incoming("BR-1001-A", "A");
    CloseAllConnections();
    QList<pid_t> people;
    while (people.size() < 4) {
        people.append(fork());
        if (people.last() != 0) continue;
        OpenDatabases();
        DocRecord record = offered;
        _exit(subRegisterDoc(record, {.numberFrom = NumberFrom::Proposal}) ? 0 : 1);
    }
    for (const pid_t one : people) {
        int ended = -1;
        waitpid(one, &ended, 0);
        EXPECT_EQ(ended, 0);
    }
    OpenDatabases();
    for (const char* number : {"BR-1001-A", "BR-1002-A", "BR-1003-A", "BR-1004-A"})
        EXPECT_EQ(files::read(stored(number).DWGFILE), "new drawing") << number;
}

TEST_F(Taken, ASheetIsTheSameHoweverItIsWritten) {
    add("MAIN", "BR-800-A", "1");
    EXPECT_EQ(objectionToNumber("BR-800-A", "001"),
              "An existing record for Document BR-800-A Sht. 1 was found");
    EXPECT_EQ(objectionTo({.number = "BR-800", .sheet = "01", .revision = "B"}),
              "BR-800 Sht. 01 is taken by BR-800-A.");
    EXPECT_EQ(objectionToNumber("BR-800-A", "10"), "");
    add("MAIN", "Süd-8-A", "01");
    EXPECT_EQ(objectionToNumber("SÜD-8-A", "01"),
              "An existing record for Document SÜD-8-A Sht. 01 was found");
    for (const ChosenNumber& incomplete : {ChosenNumber{.sheet = "01", .revision = "A"},
                                           {.number = "BR-900", .revision = "A"},
                                           {.number = "BR-900", .sheet = "01"}})
        EXPECT_EQ(objectionTo(incomplete), "Enter a number, a sheet and a revision.");
    // A drawing that has both from before goes on with both.
    add("MAIN", "BR-800-A", "01");
    add("MAIN", "BR-800-B", "01");
    EXPECT_EQ(objectionToNumber("BR-800-B", "1", {"BR-800-A", "1", "MAIN"}), "");
}

}  // namespace
