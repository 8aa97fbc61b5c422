#include <sys/wait.h>
#include <unistd.h>
#include <QScopedValueRollback>

#include "config/settings.h"
#include "docfiles/document_moves.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/plans.h"
#include "parts/lists.h"
#include "platform/clock/clock.h"
#include "platform/database/data_file.h"
#include "platform/drawing/apart/pdf_file.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "platform/zip/zip.h"
#include "register/distribution.h"
#include "register/exchange_file.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "startup/operations.h"
#include "support/both_kinds.h"
#include "support/failure_of.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "viewer/file_settings.h"

namespace {

using Next = ImportPlan::Next;
const QString file = "C:\\In\\it's \"v1.2\".final.PDF", markup = "C:\\In\\it's \"v1.2\".final.001";

void prepareSite() {
    LoadUserProfile("MANAGER");
    glb_ServerSettings.RealNames = glb_ServerSettings.Owners = glb_ServerSettings.DocumentSecurity = true;
    files::createFolder("C:\\In");
    files::write(file, "new drawing");
    files::write(markup, "new markup");
    files::write("C:\\In\\it's \"v1.2\".final.V_I", "Vellumark Title File\r\n");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DRAWINGREGISTER] = 'GENERAL'");
}

DocRecord incoming(const QString& number, const QString& status = "REGISTERED") {
    return {.DWGNO = number,
            .TITLE = "Incoming",
            .EXT = ".PDF",
            .ISSUE = status,
            .REVDESCRIPTION = number.section('-', -1),
            .SHEETNO = "01",
            .PROJECT = "BRIDGE",
            .SEEDFILE = file};
}

DocRecord stored(const QString& number, const QString& source = "MAIN", const QString& sheet = "01") {
    return findDocument(number, sheet, source).value_or(DocRecord());
}

QByteArray contentOf(const DocRecord& document) {
    return files::read(document.FILEDESC + document.EXT);
}

void change(const QString& number, const QString& assignment) {
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET " + assignment + " WHERE [DWGNO] = ?", {number});
}

bool registers(ImportPlan plan) {
    return plan.next == Next::Register && subRegisterDoc(plan.record, {.predecessor = plan.predecessor});
}

class Importing : public testing::Test {
protected:
    Importing() { prepareSite(); }
    [[nodiscard]] QString told() const {
        return person.messages.isEmpty() ? QString() : person.messages.last().text;
    }

    TestDataSet data;
    ScriptedPerson person;
};

/// A PDF document that only opens with a password, or that is only kept from being changed.
QByteArray encryptedPdf(bool needsPassword) {
    const QByteArray owner = needsPassword
                                 ? "d24c39a7feb70cf46d8805b65a5624beed81b17f84675c08e7bbea00739b0286"
                                 : "9292059bdfb7f4873fa0f4aefbe2503c82cbb18702f09889c0996dfea11803c2",
                     user = needsPassword
                                ? "40cc5053fe5a0bea706ddf4d954e1b766c0cc8f6d2d7981c1707cba83e09c674"
                                : "9f01104582dca6130497b98dec01fce7936caac393e7c45adc82bb79b43c54bb";
    return pdfPage({}, {}, {"<</Filter/Standard/V 1/R 2/O<" + owner + ">/U<" + user + ">/P -4>>"},
                   "/Encrypt 5 0 R/ID[(K-180)(K-180)]");
}

class ImportingOnBoth : public OnBothKinds {
protected:
    ImportingOnBoth() { prepareSite(); }
    [[nodiscard]] QString told() const {
        return person.messages.isEmpty() ? QString() : person.messages.last().text;
    }
    ScriptedPerson person;
};

}  // namespace

TEST_P(ImportingOnBoth, RegistersWithCompanionsAndOptions) {
    DocRecord record = incoming("..\\O'Neil/1.5-A");
    ASSERT_TRUE(subRegisterDoc(
        record, {.own = true, .restrictAccess = true, .asFolder = true, .folder = "BR-100-B,01,MAIN"}));
    const QString base = data.set.centralPath + "\\Projects\\Bridge\\---O'Neil-1-5_01_A";
    EXPECT_EQ(stored(record.DWGNO).FILEDESC, base);
    EXPECT_EQ(files::set(base), QStringList({base + ".001", base + ".PDF"}));
    EXPECT_EQ(stored(record.DWGNO).CHECKED, "MANAGER");
    const QList<Trustee> trustees = docTrustees(record.DWGNO, "01");
    ASSERT_EQ(trustees.size(), 1);
    EXPECT_EQ(trustees[0].rights, TrusteeRights::all());
    EXPECT_TRUE(fnIsFolder(record.DWGNO, "01", "MAIN"));
    EXPECT_EQ(ReturnFolderSubEntries({"BR-100-B", "01", "MAIN"}), QList<DocKey>({GetDocKey(record)}));
    EXPECT_EQ(desktopDb().value("SELECT [DWGNO] FROM [DESKTABLE0]"), record.DWGNO);
    EXPECT_TRUE(person.messages.isEmpty());

    EXPECT_EQ(proposeNumber("BRIDGE", "GENERAL").whole(), "BR-1001-A");
    const BorrowedTable sent("TRANSENTRIES");  // a draft that was deleted since
    sent->execute("INSERT INTO " + sent.quoted() + " ([Transid],[Dwgno]) VALUES ('TR1','BR-1001-A')");
    EXPECT_EQ(proposeNumber("BRIDGE", "GENERAL").whole(), "BR-1002-A");
    DocRecord deleted = incoming("BR-1002-A");
    ASSERT_TRUE(subRegisterDoc(deleted, {}));
    ASSERT_TRUE(SendToRecycle(stored("BR-1002-A")));  // a colleague may have it before him still
    EXPECT_EQ(proposeNumber("BRIDGE", "GENERAL").whole(), "BR-1003-A");
    EXPECT_EQ(objectionTo({.number = "BR-100", .sheet = "01", .revision = "C"}),
              "BR-100 Sht. 01 is taken by BR-100-B.");
    EXPECT_EQ(objectionTo({.number = "BR-1%0", .sheet = "01", .revision = "B"}), "");
    for (const int isSent : {0, -1}) {
        sent->execute("DELETE FROM " + sent.quoted());
        sent->execute("INSERT INTO " + sent.quoted() +
                          " ([Transid],[Dwgno],[Sheetno],[Commited]) VALUES ('TR2','BR-1005-A','01',?)",
                      {isSent});
        EXPECT_EQ(objectionTo({.number = "BR-1005", .sheet = "1", .revision = "A"}).contains("TR2"), !isSent);
    }
    const BorrowedTable log("LOGTBL", "LOGDB");
    log->execute("DROP TABLE " + log.quoted());
    EXPECT_EQ(proposeNumber("BRIDGE", "GENERAL").whole(), "BR-1001-A") << "it is damaged";
}

TEST_P(ImportingOnBoth, ArchivesTheOldRevisionOnlyAfterTheNewOneIsRegistered) {
    const DocRecord old = stored("BR-100-B");
    const QByteArray oldContent = contentOf(old);
    ASSERT_TRUE(AddHistoryItem(GetDocKey(old), {"A", "B", "01-02-2020", "ENGINEER", "Widened"}));
    EXPECT_TRUE(Addtofold({"BR-300-A", "01", "MAIN"}, GetDocKey(old)));
    glb_ServerSettings.PartsEnabled = true;
    const QList<PartsListRow> parts = {{"P-1", "1", 4}, {"P-2", "ND", 1}};
    for (const PartsListRow& part : parts)
        ASSERT_TRUE(UpdatePartsListRow(GetDocKey(old), part, ListAction::New));
    const ImportPlan plan = subApplyImportSolution(solutions::nextRevision, incoming("BR-100-B", "ISSUED"));
    EXPECT_EQ(stored("BR-100-B"), old);

    ASSERT_TRUE(registers(plan));
    EXPECT_TRUE(person.messages.isEmpty()) << person.messages.value(0).text.toStdString();
    const DocRecord next = stored("BR-100-C");
    EXPECT_EQ(next.ISSUE + next.TITLE + QString::number(next.REV), "ISSUEDDeck, plan3");
    EXPECT_EQ(contentOf(next), "new drawing");
    EXPECT_FALSE(CheckDocExists("BR-100-B", "01"));
    EXPECT_EQ(contentOf(stored("BR-100-B", "ARCH")), oldContent);
    QStringList steps;
    for (const HistoryItem& step : historyOf(GetDocKey(next)))
        steps.append(step.Revfrom + '>' + step.Revto + ' ' + step.reason);
    EXPECT_EQ(steps, (QStringList{"A>B Widened", "B>C Collected"}));
    EXPECT_EQ(historyOf({"BR-100-B", "01", "ARCH"}).size(), 1);
    for (const DocKey& key : {DocKey{"BR-100-B", "01", "ARCH"}, GetDocKey(next)})
        EXPECT_EQ(GetPartsListRows(key), parts) << key.DWGNO.toStdString();
    EXPECT_FALSE(fnHasPartsList("BR-100-B"));
    EXPECT_TRUE(ReturnFolderSubEntries({"BR-300-A", "01", "MAIN"}).contains(GetDocKey(next)));

    files::move(next.DWGFILE, next.FILEDESC + " final" + next.EXT);  // by a colleague
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::nextRevision, incoming("BR-100-C", "ISSUED"))));
    EXPECT_TRUE(person.messages.value(0).text.contains("archived without its file"));
}

TEST_P(ImportingOnBoth, ARevisionWithAPartsListOfItsOwnLeavesTheOldOneBehind) {
    glb_ServerSettings.PartsEnabled = true;
    const DocRecord old = stored("BR-100-B");
    for (const PartsListRow& part : {PartsListRow{"P-1", "1", 4}, {"P-2", "ND", 1}})
        ASSERT_TRUE(UpdatePartsListRow(GetDocKey(old), part, ListAction::New));
    const QString list = "C:\\In\\it's \"v1.2\".final.PLO";
    files::write(list, "1,P-1,6\r\n");
    files::write(old.FILEDESC + ".PLO", "1,P-1,6\r\n");  // people have corrected what was taken over from it
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::nextRevision, incoming("BR-100-B", "ISSUED"))));
    EXPECT_EQ(GetPartsListRows(GetDocKey(stored("BR-100-C"))).size(), 2);
    files::write(list, "1,P-1,7\r\n");
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::nextRevision, incoming("BR-100-C", "ISSUED"))));
    EXPECT_EQ(GetPartsListRows(GetDocKey(stored("BR-100-D"))), QList<PartsListRow>({{"P-2", "ND", 1}}));
    EXPECT_EQ(GetPartsListRows({"BR-100-C", "01", "ARCH"}).size(), 2);

    change("BR-100-D", "[ISSUE] = '60%-COMPLETE'");
    files::write(list, "1,P-1,8\r\n");
    EXPECT_EQ(subApplyImportSolution(solutions::replace, incoming("BR-100-D")).next, Next::Finished);
    EXPECT_TRUE(person.messages.last().text.contains("still shows the parts of the earlier one"));
    EXPECT_TRUE(person.messages.last().text.contains("delete there")) << "they would be ordered again";
}

TEST_F(Importing, ACollectedFileMayTellWhichRevisionItIs) {
    const std::pair<const char*, const char*> cases[] = {
        {"BR-100 Rev D.PDF", "BR-100-D"}, {"BR-200 Rev D.PDF", "BR-100-C"}, {"BR-100 Rev A.PDF", "BR-100-C"}};
    for (const auto& [name, expected] : cases) {
        const QString collected = QString("C:\\In\\") + name;
        files::write(collected, "new drawing");
        person.answers = {ask::Answer::Yes};  // that is asked about another drawing's name
        const ImportPlan plan = planNextRevision(stored("BR-100-B"), collected, {});
        EXPECT_EQ(plan.record.DWGNO, expected) << name;
    }
}

TEST_F(Importing, AFileThatHasNotArrivedTakesNoDrawingsPlace) {
    const std::pair<const char*, QByteArray> cases[] = {
        {"BR-100-C.PDF", {}},
        {"BR-100-C.PDF", "%PDF-1.4 the first half"},
        {"BR-100-C.PDF", "%PDF-1.4 made for the web %%EOF 12 0 obj"},
        {"BR-100-C.PDF", encryptedPdf(true)},
        {"BR-100-C.PDF.part", "%PDF-1.4 the first half"},
        {"BR-100-C.PDF.nextcloud", " "}};
    for (const auto& [name, content] : cases) {
        DocRecord dropped = incoming("BR-100-C", "ISSUED");
        dropped.SEEDFILE = QString("C:\\In\\") + name;
        files::write(dropped.SEEDFILE, content);
        const auto asNext = [](const ImportStatus&) { return solutions::nextRevision; };
        EXPECT_EQ(planImport(dropped, asNext).next, Next::Cancelled) << name;
        EXPECT_EQ(planNextRevision(stored("BR-100-B"), dropped.SEEDFILE, asNext).next, Next::Cancelled)
            << name;

        DocRecord made = incoming("BR-900-A");
        made.SEEDFILE = dropped.SEEDFILE;
        made.DSIZE = importedBase;
        EXPECT_FALSE(subRegisterDoc(made)) << name;
        EXPECT_TRUE(told().endsWith("Register it all the same ?")) << name;
    }
    zips::pack({"C:\\In\\BR-100-C.PDF"}, "C:\\In\\Applicant's.ZIP", {});
    DocRecord packed = incoming("BR-900-A");
    packed.SEEDFILE = "C:\\In\\Applicant's.ZIP";
    packed.EXT = ".ZIP";
    packed.DSIZE = importedBase;
    EXPECT_TRUE(subRegisterDoc(packed)) << "stays as it came";
    for (const QByteArray& whole :
         {"%PDF-1.4 all of it %%EOF" + QByteArray(5000, ' '), encryptedPdf(false)}) {
        files::write("C:\\In\\BR-100-C.PDF", whole);
        EXPECT_EQ(planNextRevision(stored("BR-100-B"), "C:\\In\\BR-100-C.PDF", {}).next, Next::Register);
    }

    // Nobody is shown one in place of the drawing that it came with.
    files::write("C:\\In\\BR-901-A.PDF", encryptedPdf(true));
    files::write("C:\\In\\BR-901-A.DWG", "drawing");
    DocRecord drawing = incoming("BR-901-A");
    drawing.SEEDFILE = "C:\\In\\BR-901-A.DWG";
    drawing.EXT = ".DWG";
    drawing.DSIZE = importedBase;
    ASSERT_TRUE(subRegisterDoc(drawing));
    EXPECT_TRUE(told().startsWith("BR-901-A.DWG comes without BR-901-A.PDF. The PDF file only opens with"))
        << told().toStdString();
    EXPECT_FALSE(files::exists(stored("BR-901-A").FILEDESC + ".PDF"));
}

TEST_P(ImportingOnBoth, WhatIsMadeFromAProtectedDocumentIsProtectedToo) {
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {true, true, true});
    SetDocTrustee("CHECKERS", "G", "BR-100-B", "01", {true, true});
    const struct {
        QString solution, number, sheet;
        bool restricted;
        QString trustees;
    } cases[] = {{solutions::nextSheet, "BR-100-B", "03", false, "CHECKERS11000 ENGINEER11100 MANAGER11111"},
                 {solutions::nextSheet, "BR-100-B", "04", true, "MANAGER11111"},
                 {solutions::statedRevision, "BR-100-A1", "01", false, "CHECKERS11000 ENGINEER11100"},
                 {solutions::nextRevision, "BR-100-C", "01", true, "CHECKERS11000 ENGINEER11100"}};
    const auto trusteesOf = [](const QString& number, const QString& sheet) {
        QStringList all;
        for (const auto& [name, isGroup, rights] : docTrustees(number, sheet)) {
            all.append(name);
            for (const bool right : {rights.Exist, rights.View, rights.Edit, rights.Issue, rights.Supervise})
                all.last() += right ? '1' : '0';
            EXPECT_EQ(isGroup, name == u"CHECKERS");
        }
        all.sort();
        return all.join(' ');
    };
    for (const auto& [solution, number, sheet, restricted, trustees] : cases) {
        const bool stated = solution == solutions::statedRevision;
        ImportPlan plan = subApplyImportSolution(solution, incoming(stated ? number : "BR-100-B"));
        ASSERT_TRUE(subRegisterDoc(
            plan.record,
            {.restrictAccess = restricted, .predecessor = plan.predecessor, .original = plan.original}))
            << told().toStdString();
        EXPECT_EQ(trusteesOf(number, sheet), trustees) << solution.toStdString();
    }

    // Only the archive has the earlier revision now.
    change("BR-100-B", "[DWGNO] = 'BR-100-X', [SHEETNO] = '99', [DRGNO] = 'X99'");
    change("BR-100-C", "[DWGNO] = 'BR-100-X', [SHEETNO] = '98', [DRGNO] = 'X98'");
    SetDocTrustee("READER", "P", "BR-100-A1", "01", {true});
    ImportPlan plan = planWithoutConflict(incoming("BR-100-D"));
    ASSERT_TRUE(subRegisterDoc(plan.record, {.original = plan.original}));
    EXPECT_EQ(trusteesOf("BR-100-D", "01"), "CHECKERS11000 ENGINEER11100 READER10000");

    SetDocTrustee("READER", "P", "OLD-1", "01", {true});
    takeOverTrustees({"BR-100-D", "01", "MAIN"}, {"OLD-1", "01", "MAIN"}, "ENGINEER");
    EXPECT_EQ(trusteesOf("OLD-1", "01"), "READER10000") << "the scan of that number is none of his";
}

TEST_F(Importing, ASendersFileNameWritesNoLinesOfOurQuestions) {
    const DocRecord wanted = stored("BR-300-A");
    for (const QString lineEnd : {"\n", "\r\n", "\u2028"}) {
        DocRecord sent = incoming("BR-100-B");
        sent.SEEDFILE = "C:\\In\\BR-100-C" + lineEnd + "Checked, answer Yes.PDF";
        files::write(sent.SEEDFILE, "drawing");
        files::write(RemoveExtension(sent.SEEDFILE) + ".EXE" + lineEnd + "Checked", "program");
        person.messages.clear();
        (void)planNextRevision(wanted, sent.SEEDFILE, [](const ImportStatus&) { return QString(); });
        (void)subApplyImportSolution(solutions::markUps, sent);
        ASSERT_GE(person.messages.size(), 2);
        EXPECT_EQ(person.messages[0].text.section("\r\n", 0, 0),
                  "BR-100-C Checked, answer Yes.PDF has the name of another drawing, BR-100-B Sht. 01.");
        EXPECT_EQ(person.messages[1].text.section("\r\n", 1, 1), "BR-100-C Checked, answer Yes.EXE Checked");
    }
}

TEST_F(Importing, APrivateDocumentIsNeverThereWithoutItsTrustee) {
    data.databases.connection("CRVDB").execute(
        "CREATE TRIGGER [full] BEFORE INSERT ON [SECURITYTBL] BEGIN SELECT RAISE(ABORT, 'no room'); END");
    DocRecord record = incoming("N-1-A");
    EXPECT_FALSE(subRegisterDoc(record, {.restrictAccess = true}));
    EXPECT_EQ(stored("N-1-A").DWGNO, "");
}

TEST_P(ImportingOnBoth, TwoProgramsAtOnceShareNeitherAFileNorANumber) {
    glb_ServerSettings.RealNames = false;
    CloseAllConnections();
    database::releaseFiles();
    QList<pid_t> programs;
    for (const QString name : {"ONE", "TWO"}) {
        if (programs.emplace_back(fork()) != 0) continue;
        for (int n = 0; n < 5; ++n)
            for (const QString& stem : {QString("N-BOTH"), "N-" + name}) {
                DocRecord record = incoming(stem + QString::number(n) + "-A");
                (void)subRegisterDoc(record);
            }
        _exit(0);
    }
    for (const pid_t program : programs) waitpid(program, nullptr, 0);
    for (const QString counted : {"*", "DISTINCT [DWGNO]", "DISTINCT [FILEDESC]"})
        EXPECT_EQ(BorrowedTable("NEWMAIN")
                      ->value("SELECT COUNT(" + counted + ") FROM [NEWMAIN] WHERE [TITLE] = 'Incoming'")
                      .toInt(),
                  15);
}

ON_FILES_AND_SERVER(ImportingOnBoth);

TEST_F(Importing, RefusesWhatCannotBeRegisteredAndTouchesNoOtherDocument) {
    const DocRecord other = stored("BR-300-A");
    const QByteArray content = contentOf(other);
    files::write("C:\\In\\A1 .PDF", "");
    files::write("C:\\In\\A2.PDF", "");
    for (int beside = 0; beside < 100; ++beside) files::write("C:\\In\\A2.Q" + QString::number(beside), "");
    const std::pair<std::function<void(DocRecord&)>, QString> cases[] = {
        {[](DocRecord& r) { r.EXT.clear(); }, "has no file extension"},
        {[](DocRecord& r) { r.PROJECT = "Unknown"; }, "path for this project could not be found"},
        {[](DocRecord& r) { r.SEEDFILE += 'X'; }, "is missing !!"},
        {[](DocRecord& r) { r.SEEDFILE = "C:\\In\\A1 .PDF"; }, "has a space"},
        {[](DocRecord& r) { r.SEEDFILE = "C:\\In\\A2.PDF"; }, "too many files"},
        {[](DocRecord& r) { r.EXT = ".DWG"; }, "File did not copy"},
        {[](DocRecord& r) { r.DWGNO.prepend(QString(30, 'X')); }, "at most 30 characters"},
        {[](DocRecord& r) { r.DWGNO = "BR/300-A"; },
         "Exists !!"},  // its file would share the base name of BR-300-A
        {[](DocRecord& r) { r.DWGNO = "BR-300-A", glb_ServerSettings.RealNames = false; },
         "An existing record"},
        {[](DocRecord&) { BorrowedTable("COUNTERTBL")->execute("DELETE FROM [COUNTERTBL]"); },
         "No number could be drawn"},
        {[](DocRecord&) { glb_blnSecCreateDoc = false; }, "You do not have the rights"}};
    for (const auto& [spoil, reason] : cases) {
        DocRecord record = incoming("NEW-1-A");
        spoil(record);
        EXPECT_FALSE(subRegisterDoc(record));
        EXPECT_TRUE(told().contains(reason)) << told().toStdString();
    }
    EXPECT_FALSE(CheckDocExists("NEW-1-A", "01"));
    EXPECT_EQ(files::set(other.FILEDESC).size(), 1);
    EXPECT_EQ(contentOf(stored("BR-300-A")), content);
}

TEST_F(Importing, GoesOnToTheNextFileNumberOnALaptopWithDrawingsThatTheOfficeHasNumbered) {
    glb_ServerSettings.RealNames = false;
    DocRecord first = incoming("NEW-1-A"), second = incoming("NEW-2-A");
    ASSERT_TRUE(subRegisterDoc(first));
    BorrowedTable("COUNTERTBL")->execute("UPDATE [COUNTERTBL] SET [DNOCOUNT] = [DNOCOUNT] - 1");
    EXPECT_TRUE(subRegisterDoc(second)) << told().toStdString();
    EXPECT_NE(first.FILEDESC, second.FILEDESC);
}

TEST_F(Importing, NamesEachConflictWithItsResolutions) {
    using namespace solutions;
    const QString related = "The document does not exist but a related Document Exists";
    const struct {
        QString number, problem, about;
        QStringList offered;
    } cases[] = {
        {"BR-100-B", "Document Exists (Issued)", "BR-100-B", {nextRevision, nextSheet, markUps, cancel}},
        {"BR-200-A", "Document Exists (Issued - Under Change)", "BR-200-A", {nextSheet, markUps, cancel}},
        {"BR-200-B",
         "Document Exists (Under Modification)",
         "BR-200-B",
         {replace, nextSheet, markUps, cancel}},
        {"BR-300-A",
         "Document Exists (Non-Issued)",
         "BR-300-A",
         {replace, nextRevision, nextSheet, markUps, cancel}},
        {"BR-100-A",
         "The Document Exists (Archived) and also a later one",
         "BR-100-B",
         {cancel, nextRevision, nextSheet, markUps}},
        {"BR-100-C",
         related + " (Issued) - Details:",
         "BR-100-B",
         {nextRevision, nextSheet, markUps, cancel}},
        {"BR-100-D",
         related + " (Issued) - Details:",
         "BR-100-B",
         {latestAtStated, nextRevision, nextSheet, markUps, cancel}},
        {"BR-200-C",
         related + " (Under Modification)- Details:",
         "BR-200-B",
         {latestAtStated, replace, nextSheet, cancel}},
        {"BR-1_0-C", "Ok"},
        {"BR-%%%-C", "Ok"},
        {"OLD-1", ""}};
    for (const auto& [number, problem, about, offered] : cases) {
        DocRecord record = incoming(number);
        const ImportStatus found = subCheckImportStatus(record).value();
        EXPECT_EQ(found.status.section("\r\n", 0, 0), problem) << number.toStdString();
        EXPECT_EQ(found.status.section("Doc No. ", 1).section(' ', 0, 0), about);
        EXPECT_EQ(found.solutions, offered) << number.toStdString();
        EXPECT_EQ(found.status.contains("REPLACES the later drawing"), number == u"BR-100-A");
        EXPECT_EQ(found.status.contains("makes it revision C"),
                  number == u"BR-100-B" || number == u"BR-100-D");
        EXPECT_EQ(found.status.contains("leaves it revision B"), number == u"BR-200-C");
    }

    for (const QString& title : {stored("BR-300-A").TITLE, QString("Another photograph")}) {
        DocRecord photograph = incoming("BR-300-A");
        photograph.TITLE = title;
        EXPECT_EQ(subCheckImportStatus(photograph)->status.contains("title: Notes of a meeting"),
                  title == u"Another photograph");
    }
    change("BR-300-A", "[DRAWNBY] = 'Calder Pumps'");
    for (const QString& sender : {QString(), QString("Calder Pumps"), QString("Renn & Sons")}) {
        DocRecord datasheet = incoming("BR-300-A");
        datasheet.DRAWNBY = sender;
        EXPECT_EQ(subCheckImportStatus(datasheet)->status.contains("drawn by: Calder Pumps"),
                  sender == u"Renn & Sons");
    }
    for (const char* status : {"ISSUED", "READY_FOR_REISSUE"}) {
        DocRecord draftOfOurs = incoming("BR-200-B", status);
        const QString told = subCheckImportStatus(draftOfOurs)->status;
        EXPECT_EQ(told.contains("brings it in force"), status == std::string_view("ISSUED"));
        EXPECT_TRUE(told.contains("is a .SVG file. Replace makes it a .PDF.")) << told.toStdString();
    }
    DocRecord ours = stored("BR-200-B");
    ours.DWGNO = "BR-200/B";
    EXPECT_TRUE(replacingBy(incoming("BR-200-B", "ISSUED"), ours).inForce) << "it is the same revision";
    DocRecord later = incoming("BR-200-C", "ISSUED");
    EXPECT_TRUE(subCheckImportStatus(later)->status.contains("BR-200-C Sht. 01 is another revision"));
    files::remove(stored("BR-200-B").DWGFILE);
    DocRecord lost = incoming("BR-200-B", "ISSUED");
    EXPECT_TRUE(subCheckImportStatus(lost)->solutions.contains(solutions::replace)) << "its file is missing";

    BorrowedTable("NEWMAIN")->execute("DELETE FROM [NEWMAIN] WHERE [DWGNO] = 'BR-100-B'");
    DocRecord afterArchived = incoming("BR-100-C");
    EXPECT_EQ(subCheckImportStatus(afterArchived)->status, "Ok");
    EXPECT_EQ(afterArchived.TITLE, "Deck, plan");
    afterArchived.TITLE = "Deck, as built";
    EXPECT_EQ(subCheckImportStatus(afterArchived, {}, {"TITLE"})->status, "Ok");
    EXPECT_EQ(afterArchived.TITLE, "Deck, as built") << "somebody has typed it";
}

TEST_F(Importing, WhatWasSentOutMayComeBackWithRemarks) {
    for (const QString number : {"BR-100-B", "BR-200-B"}) {
        DocRecord marked = incoming(number, "ISSUED");
        marked.SEEDFILE = "C:\\In\\" + stored(number).DRGNO + " (marked).PDF";
        files::write(marked.SEEDFILE, "with remarks");
        EXPECT_EQ(subCheckImportStatus(marked)->notice, "");
        ASSERT_TRUE(AddDistributionItem({number, "01", "MAIN"}, {.Name = "CLIENT", .Actioned = true}));
        EXPECT_EQ(subCheckImportStatus(marked)->notice, "May be a copy with remarks");
        marked.SEEDFILE = file;
        EXPECT_EQ(subCheckImportStatus(marked)->notice, "May be a copy with remarks") << "we have drawn it";
        change(number, "[DSIZE] = '[IMPORT]'");
        EXPECT_EQ(subCheckImportStatus(marked)->notice, "") << "it has its sender's name";
        change(number, "[DRGNO] = 'D1001A1'");  // where files are named by a counter
        marked.SEEDFILE = "C:\\In\\" + MakeRealFileName({}, number, "01", "B") + ".PDF";
        files::write(marked.SEEDFILE, "with remarks");
        EXPECT_EQ(subCheckImportStatus(marked)->notice, "May be a copy with remarks") << "it was sent so";
    }
}

TEST_F(Importing, ARevisionIsOlderThanALaterOneOfItsFileName) {
    change("BR-100-B", "[DWGNO] = 'BR-100-C', [REVDESCRIPTION] = 'C'");
    // Its name tells the revision, or else its side file does.
    for (const auto& [number, name] : {std::pair("BR-100-B", "BR-100-B"),
                                       {"BR-100-B", "BR-100"},
                                       {"BR-100-A", "BR-100(A)"},
                                       {"BR-100-A", "BR-100-A Deck"}}) {
        DocRecord comesAgain = incoming(number, "ISSUED");
        comesAgain.SEEDFILE = QString("C:\\In\\%1.PDF").arg(name);
        change("BR-100-C", "[SEEDFILE] = '" + comesAgain.SEEDFILE + "'");
        EXPECT_EQ(subCheckImportStatus(comesAgain)->notice, "Older than BR-100-C") << name;
    }
}

TEST_F(Importing, TheNextRevisionIsNotCalledOlderAfterItsSenderHasCorrectedOneTwice) {
    change("BR-100-B",
           "[DWGNO] = 'BR-100-D', [REVDESCRIPTION] = 'D', [DSIZE] = '[IMPORT]', "
           "[SEEDFILE] = 'C:\\In\\BR-100 Rev B.PDF'");
    for (const auto& [legend, isOlder] : {std::pair("A", true), {"B", false}, {"C", false}}) {
        DocRecord record = incoming(QString("BR-100-") + legend, "ISSUED");
        record.SEEDFILE = QString("C:\\In\\BR-100 Rev %1.PDF").arg(legend);
        const auto status = subCheckImportStatus(record);
        EXPECT_EQ(status->status.contains("your file is OLDER"), isOlder) << legend;
        EXPECT_EQ(status->notice, isOlder ? "Older than BR-100-D" : "May be older than BR-100-D") << legend;
    }
    // He left out B, so that his C became B here. Now his B comes after all.
    change("BR-100-D",
           "[DWGNO] = 'BR-100-B', [REVDESCRIPTION] = 'B', [SEEDFILE] = 'C:\\In\\BR-100 Rev C.PDF'");
    DocRecord late = incoming("BR-100-B", "ISSUED");
    late.SEEDFILE = "C:\\In\\BR-100 Rev B.PDF";
    EXPECT_EQ(subCheckImportStatus(late)->notice, "Older than BR-100-B");
}

TEST_F(Importing, OnlyARevisionThatIsStillToReplaceAnotherComesInBesideIt) {
    const struct {
        QString number, status, replaces, storedStatus, storedReplaces;
        bool clashes;
    } cases[] = {{"BR-100-C", "RELEASED_FOR_CHANGE", "BR-100-B", "ISSUED_", "", false},
                 {"BR-100-C", "ISSUED", "BR-100-B", "ISSUED", "", true},
                 {"BR-100-0", "ISSUED_", "", "RELEASED_FOR_CHANGE", "BR-100-0", false},
                 {"BR-100-0", "REGISTERED", "", "ISSUED", "BR-100-0", true}};
    for (const auto& [number, status, replaces, storedStatus, storedReplaces, clashes] : cases) {
        change("BR-100-B", "[ISSUE] = '" + storedStatus + "', [TMPOS] = '" + storedReplaces + "'");
        DocRecord record = incoming(number, status);
        record.TMPOS = replaces;
        EXPECT_EQ(subCheckImportStatus(record)->status != u"Ok", clashes)
            << (number + ' ' + status).toStdString();
    }
}

TEST_F(Importing, ADraftPutsAnIssuedRevisionUnderChangeOnlyForWhoMayReleaseIt) {
    DocRecord draft = incoming("BR-100-C", "RELEASED_FOR_CHANGE");
    draft.TMPOS = "BR-100-B";
    EXPECT_EQ(planWithoutConflict(draft).next, Next::Register);
    ASSERT_TRUE(registers(planWithoutConflict(draft)));
    draft.DWGNO = "OTHER-1";
    const DocRecord second = planWithoutConflict(draft).record;
    EXPECT_EQ(second.ISSUE + second.TMPOS, "REGISTERED") << "BR-100-B was to be replaced twice";
    glb_blnSecRelease = false;
    EXPECT_EQ(planWithoutConflict(draft).next, Next::Cancelled);
    EXPECT_EQ(planWithoutConflict(incoming("N-1-A", "IN-WORKFLOW")).record.ISSUE, "REGISTERED");
    EXPECT_EQ(planWithoutConflict(incoming("N-1-A", "ISSUED_")).record.ISSUE, "ISSUED") << "for good";
    EXPECT_TRUE(told().contains("you do not have the rights to release it")) << told().toStdString();
}

TEST_F(Importing, RevisionsAreRelatedWhateverTheirNumbersLookLike) {
    const struct {
        QString registered, legend, number;
    } cases[] = {{"BR-100-C4", "C4", "BR-100-D"}, {"BR-100-9", "9", "BR-100-10"}, {"DWG-1", "A", "DWG-1/B"}};
    QString before = "BR-100-B";
    for (const auto& [registered, legend, number] : cases) {
        change(before, "[DWGNO] = '" + registered + "', [REVDESCRIPTION] = '" + legend + "'");
        before = registered;
        DocRecord record = incoming(number, "ISSUED");
        record.REVDESCRIPTION = number.section(QRegularExpression("[-/]"), -1);
        EXPECT_TRUE(subCheckImportStatus(record)->isConflict()) << number.toStdString();
    }
    change(before, "[DWGNO] = 'DWG-1', [REVDESCRIPTION] = '1'");
    DocRecord third = incoming("DWG-1/3", "ISSUED");
    third.REVDESCRIPTION = "3";
    EXPECT_EQ(subApplyImportSolution(solutions::latestAtStated, third).record.DWGNO, "DWG-1/3");
    change("DWG-1", "[DWGNO] = 'KIOSK/C', [REVDESCRIPTION] = 'C'");
    DocRecord comesBack = incoming("KIOSK-C", "ISSUED");
    EXPECT_TRUE(subCheckImportStatus(comesBack)->status.startsWith("Document Exists (Issued)"));
}

TEST_F(Importing, TheSendersLaterRevisionComesInForceAndHisEarlierOneDoesNot) {
    files::createFolder(glb_strCentralPath + "\\REGS");
    files::writeLines(glb_strCentralPath + "\\REGS\\SITE.RSF", {"P1", "P2", "..Approved Section..", "C1"});
    const struct {
        QString ours, theirs;
        bool later = true;
    } cases[] = {{"P2", "C1"}, {"9", "11"}, {"11", "9", false}, {"Z", "AB"},
                 {"C", "1"},   {"1", "D"},  {"T1", "C1"}};
    QString before = "BR-100-B";
    for (const auto& [ours, theirs, later] : cases) {
        SCOPED_TRACE((ours + ' ' + theirs).toStdString());
        change(before, "[DWGNO] = 'BR-100-" + ours + "', [REVDESCRIPTION] = '" + ours +
                           "', [DRAWINGREGISTER] = 'SITE'");
        before = "BR-100-" + ours;
        DocRecord record = incoming("BR-100-" + theirs, "ISSUED");
        record.REVDESCRIPTION = theirs;
        EXPECT_EQ(subCheckImportStatus(record)->status.contains("a related"), later);
        const ImportPlan plan = subApplyImportSolution(solutions::latestAtStated, record);
        EXPECT_EQ(plan.record.ISSUE, later ? "ISSUED" : "ARCHIVED");
        EXPECT_EQ(plan.predecessor.has_value(), later);
    }
}

TEST_F(Importing, ResolutionsPlanTheirRecordAndTheOldRevisionsFate) {
    using Fate = Predecessor::Fate;
    change("SC-100-A", "[DWGNO] = 'SC-100-9', [REVDESCRIPTION] = '9', [DRAWINGREGISTER] = 'NONE'");
    const struct {
        QString solution, number, planned;
        std::optional<Fate> fate;
    } cases[] = {
        {solutions::nextRevision, "BR-100-B", "BR-100-C 01 RELEASED_FOR_CHANGE MAIN", Fate::UnderChange},
        {solutions::latestAtStated, "BR-100-E", "BR-100-E 01 RELEASED_FOR_CHANGE MAIN", Fate::UnderChange},
        {solutions::latestAtStated, "BR-100-A1", "BR-100-A1 01 ARCHIVED ARCH"},
        {solutions::statedRevision, "BR-100-E", "BR-100-E 01 RELEASED_FOR_CHANGE MAIN", Fate::UnderChange},
        {solutions::nextSheet, "BR-100-A", "BR-100-B 03 REGISTERED MAIN"},
        {solutions::archiveOld, "SC-100-9", "SC-100-10 01 40%-COMPLETE MAIN", Fate::Archived},
        {"Up Issue Document", "BR-300-A", "BR-300-B 01 REGISTERED MAIN", Fate::Archived}};
    for (const auto& [solution, number, planned, fate] : cases) {
        const ImportPlan plan = subApplyImportSolution(solution, incoming(number));
        const DocRecord& r = plan.record;
        EXPECT_EQ(QStringList({r.DWGNO, r.SHEETNO, r.ISSUE, r.DBSOURCE}).join(' '), planned);
        EXPECT_EQ(plan.predecessor ? std::optional(plan.predecessor->fate) : std::nullopt, fate)
            << planned.toStdString();
        EXPECT_EQ(r.SEEDFILE + r.EXT, file + ".PDF");
    }
    EXPECT_EQ(subApplyImportSolution("cancel", incoming("BR-100-B")).next, Next::Cancelled);
    EXPECT_EQ(told(), "cancel Not Handled");

    change("BR-100-B", "[ISSUEBY] = 'ENGINEER'");
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::nextRevision, incoming("BR-100-B"))));
    EXPECT_EQ(stored("BR-100-B").ISSUE + stored("BR-100-C").TMPOS, "ISSUED_BR-100-B");
    EXPECT_EQ(stored("BR-100-C").ISSUEBY, "NOT ISSUED");
    // It waited for its issue when it came back from a laptop with the next one.
    change("SC-100-9",
           "[DWGNO] = 'BR-100-D', [REVDESCRIPTION] = 'D', [ISSUE] = 'RELEASED_FOR_CHANGE', [TMPOS] = "
           "'BR-100-C'");
    DocRecord issued = incoming("BR-100-E", "ISSUED");
    issued.REVDESCRIPTION = "E";
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::latestAtStated, issued)));
    EXPECT_EQ(stored("BR-100-C").TMPOS, "BR-100-B") << "that waits for a change which has gone";
}

TEST_F(Importing, WhatIsInForceStaysSoWhenTheNextLegendCountsAsAnEarlierOne) {
    // Somebody has chosen a register that counts with letters.
    change("BR-100-B", "[DWGNO] = 'BR-100-10', [REVDESCRIPTION] = '10', [DRAWINGREGISTER] = 'GENERAL'");
    const ImportPlan plan = subApplyImportSolution(solutions::archiveOld, incoming("BR-100-10", "ISSUED"));
    ASSERT_TRUE(registers(plan));
    EXPECT_EQ(stored("BR-100-10").ISSUE + ' ' + stored("BR-100-2").ISSUE, "ISSUED_ RELEASED_FOR_CHANGE");
}

TEST_F(Importing, WhatComesInForceHasAnIssuerAndAReplacedChangeDoesNot) {
    const auto issueOf = [](const DocRecord& document) {
        return QStringList(
                   {document.ISSUE, document.ISSUEBY, values::format(document.ISSDATE, u"dd-mm-yyyy")})
            .join(' ');
    };
    const QString today = values::format(QDateTime::currentDateTime(), u"dd-mm-yyyy");
    DocRecord issued = incoming("BR-100-B", "ISSUED");
    issued.ISSUEBY = "Not Issued";
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::nextSheet, issued)));
    EXPECT_EQ(issueOf(stored("BR-100-B", "MAIN", "03")), "ISSUED MANAGER " + today);
    EXPECT_EQ(historyOf({"BR-100-B", "03", "MAIN"}).value(0).Revby, "MANAGER");

    issued.ISSUEBY = "O'NEILL";
    issued.ISSDATE = values::date(u"05-03-2007");
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::nextRevision, issued)));
    EXPECT_EQ(issueOf(stored("BR-100-C")), "ISSUED O'NEILL 05-03-2007");
    issued.DWGNO = "BR-300-A";
    EXPECT_EQ(subApplyImportSolution(solutions::replace, issued).next, Next::Finished);
    EXPECT_EQ(issueOf(stored("BR-300-A")), "ISSUED O'NEILL 05-03-2007");
    const HistoryItem step = historyOf({"BR-300-A", "01", "MAIN"}).value(0);
    EXPECT_EQ(step.Revby + ": " + step.reason, "O'NEILL: First Issue (registered by MANAGER)");

    LoadDataFields();
    issued.ISSUEBY.clear();
    const PropertySheet rows = PendingDocument(issued).subLoadDocRows();
    EXPECT_TRUE(findProperty(rows, "ISSUEBY") && findProperty(rows, "ISSUEBY")->locked)
        << "a colleague's name could be typed in";
}

TEST_F(Importing, AReceivedDraftHasNeverBeenInForce) {
    DocRecord drafts[2];
    for (const int at : {0, 1}) {
        const QString path = QString("C:\\In\\NX-1_01_%1.PDF").arg(at == 0 ? 'C' : 'B');
        files::write(path, "draft");
        DocRecord draft = FillImportRec(path, GetFileNameOfPath(path));
        draft.ISSUE = "REGISTERED";
        draft.PROJECT = "BRIDGE";
        ASSERT_TRUE(registers(planWithoutConflict(draft)));
        drafts[at] = stored(draft.DWGNO);
        ASSERT_TRUE(at == 1 || archiveDocument(drafts[at]));
    }
    EXPECT_EQ(objectionTo(Operation::Issue, drafts[1]).toStdString(), "");
    EXPECT_TRUE(values::isUnset(drafts[1].ISSDATE));
}

TEST_F(Importing, ARevisionSpellsItsFileTypeAsTheOneBefore) {
    for (const QString file : {"C:\\In\\form.pdf", "C:\\In\\form.tif"})
        EXPECT_EQ(PendingDocument({.EXT = ".PDF", .SEEDFILE = file}).record().EXT,
                  file.endsWith("pdf") ? ".PDF" : ".tif");
}

TEST_F(Importing, ANewDocumentIsBasedOnTheFileThatAnArchiveHolds) {
    files::write("C:\\In\\Sent.TXT", "sent");
    zips::pack({"C:\\In\\Sent.TXT"}, "C:\\In\\Sent.ZIP", {});
    PendingDocument pending{DocRecord()};
    pending.attach("C:\\In\\Sent.ZIP");
    EXPECT_EQ(files::read(pending.record().SEEDFILE) + pending.record().EXT.toUtf8(), "sent.TXT");
    EXPECT_TRUE(pending.record().NOTES.endsWith("C:\\In\\Sent.ZIP"));
    zips::pack({"C:\\In\\Sent.TXT"}, "C:\\In\\Sent.VZP", {});
    pending.attach("C:\\In\\Sent.VZP");
    EXPECT_EQ(pending.record().EXT, ".TXT") << "a package may hold several";
    LoadDataFields();
    EXPECT_EQ(pending.set("DSIZE", externalBase), PendingDocument::Next::Nothing);
    files::remove(pending.attached());
    EXPECT_EQ(pending.set("DSIZE", externalBase), PendingDocument::Next::ChooseFile) << "another one";

    data.databases.insert("CRVDB", "DSIZETBL", {"Dsize", "Filename"}, {"OURS", "A1.DFT"});
    data.databases.insert("CRVDB", "DSIZETBL", {"Dsize", "Filename"}, {"HERS", "..\\..\\ann\\salary.txt"});
    EXPECT_EQ(pending.set("DSIZE", "OURS"), PendingDocument::Next::Nothing);
    EXPECT_EQ(failureOf([&] { (void)pending.set("DSIZE", "HERS"); }), failures::invalidArgument);
    EXPECT_EQ(pending.record().DSIZE + pending.record().EXT, "OURS.DFT");
}

TEST_F(Importing, ADraftThatItsSenderHasIssuedComesInForceForWhoMayReleaseIt) {
    DocRecord issued = incoming("BR-200-B", "ISSUED");
    issued.ISSUEBY = "O'NEILL";
    const DocRecord draft = stored("BR-200-B"), inForce = stored("BR-200-A");
    ASSERT_EQ(draft.ISSUE + inForce.ISSUE, "RELEASED_FOR_CHANGEISSUED_");
    glb_blnSecRelease = false;
    EXPECT_EQ(subApplyImportSolution(solutions::replace, issued).next, Next::Finished);
    EXPECT_EQ(contentOf(stored("BR-200-B")), "new drawing");
    EXPECT_EQ(stored("BR-200-B").ISSUE + stored("BR-200-A").ISSUE, draft.ISSUE + inForce.ISSUE);

    glb_blnSecRelease = true;
    // Nor does the file of a later revision come in force under the draft's number.
    EXPECT_EQ(subApplyImportSolution(solutions::replace, incoming("BR-200-C", "ISSUED")).next,
              Next::Finished);
    EXPECT_EQ(stored("BR-200-B").ISSUE + stored("BR-200-A").ISSUE, draft.ISSUE + inForce.ISSUE);

    QString source = "MAIN";
    ASSERT_TRUE(AddToDeskTray("BR-200-A", "01", {}, source));
    files::write(draft.FILEDESC + ".002", "Not accepted: the beam is too weak");
    EXPECT_EQ(subApplyImportSolution(solutions::replace, issued).next, Next::Finished);
    EXPECT_EQ(files::set(draft.FILEDESC), QStringList({draft.FILEDESC + ".001", stored("BR-200-B").DWGFILE}))
        << "remarks on the draft stayed, or what has come with the new file went";
    EXPECT_EQ(files::read(told().section("are kept at\r\n", 1)), "Not accepted: the beam is too weak");
    EXPECT_EQ(stored("BR-200-B").ISSUE + ' ' + stored("BR-200-B").ISSUEBY, "ISSUED O'NEILL");
    EXPECT_EQ(desktopDb().value("SELECT MAX([DWGNO]) FROM [DESKTABLE0]").toString(), "BR-200-B");
    EXPECT_FALSE(findDocument("BR-200-A", "01", "MAIN"));
    EXPECT_TRUE(findDocument("BR-200-A", "01", "ARCH"));
}

TEST_F(Importing, WhatAColleagueDrawsWhileTheFileIsReplacedStaysWithTheMarkupsThatCome) {
    const DocRecord document = stored("SC-100-A");
    files::write(document.FILEDESC + ".001", drawing::written({{.id = "before"}}));
    files::write(markup, drawing::written({{.id = "arriving"}}));
    const QString drawn = files::native(document.DWGFILE);
    bool isBegun = false;
    const auto taking = files::onTaking([&](const QString& path, files::Taking how) {
        if (path != drawn || how != files::Taking::Changed || std::exchange(isBegun, true)) return;
        EXPECT_TRUE(drawing::MarkupFile(document.DWGFILE, "001").make({.after = {{.id = "meanwhile"}}}));
    });
    EXPECT_EQ(subApplyImportSolution(solutions::replace, incoming("SC-100-A")).next, Next::Finished);
    QStringList ids;
    for (const drawing::Markup& one : drawing::readMarkups(files::read(document.FILEDESC + ".001")))
        ids += one.id;
    EXPECT_EQ(ids, (QStringList{"arriving", "before", "meanwhile"}));
}

TEST_F(Importing, AnEarlierDrawingStaysBesideANewPlotOnlyWhenBothHaveComeTogether) {
    for (const QString ours : {".DXF", ".PDF"})
        for (const QStringList& delivered : {QStringList(), QStringList(".DXF")}) {
            person.messages.clear();
            change("BR-200-B", "[DSIZE] = '" + importedBase + "', [EXT] = '" + ours + '\'');
            const DocRecord draft = stored("BR-200-B");
            const QString drawing = draft.FILEDESC + ".DXF";
            files::write(draft.DWGFILE, "earlier");
            files::write(drawing, "earlier drawing");
            EXPECT_EQ(subApplyImportSolution(solutions::replace, incoming("BR-200-B"), {}, {},
                                             [&](const DocRecord&) { return delivered; })
                          .next,
                      Next::Finished);
            EXPECT_EQ(contentOf(stored("BR-200-B")), "new drawing");
            EXPECT_EQ(files::exists(drawing), !delivered.isEmpty());
            const QString kept = told().section(" is at ", 1);
            EXPECT_EQ(kept.isEmpty() ? "" : files::read(kept), delivered.isEmpty() ? "earlier drawing" : "");
        }
}

TEST_F(Importing, WhoseFileHasBeenReplacedIsToldAlsoIfTheRestFails) {
    const DocRecord draft = stored("BR-200-B");
    const QByteArray workedOn = contentOf(draft);
    data.databases.connection("CRVDB").execute(
        "CREATE TRIGGER [full] BEFORE UPDATE ON [NEWMAIN] WHEN NEW.[NOTES] IS NOT OLD.[NOTES] "
        "BEGIN SELECT RAISE(ABORT, 'no room'); END");
    DocRecord arriving = incoming("BR-200-B");
    arriving.SEEDFILE = RemoveExtension(arriving.SEEDFILE) + draft.EXT;
    files::write(arriving.SEEDFILE, "of the sender");
    EXPECT_EQ(subApplyImportSolution(solutions::replace, arriving).next, Next::Cancelled);
    ASSERT_EQ(contentOf(stored("BR-200-B")), "of the sender");
    const QString earlier = told().section(" is at ", 1).trimmed();
    ASSERT_FALSE(earlier.isEmpty()) << "told only: " << told().toStdString();
    EXPECT_EQ(files::read(earlier), workedOn);
}

TEST_F(Importing, ARevisionComesInForceWhileTheDesktopShowsParts) {
    const QScopedValueRollback desk(glb_IntCurrentDesktop, qint16(partsDesk));
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::nextRevision, incoming("BR-100-B", "ISSUED"))));
    EXPECT_EQ(told(), "");
}

TEST_F(Importing, ALaterRevisionTakesThePlaceOfTheChangeThatIsUnderWay) {
    const auto plan = [] {
        return subApplyImportSolution(solutions::latestAtStated, incoming("BR-200-C", "ISSUED"));
    };
    // The window for the new document may be open for long.
    const ImportPlan planned = plan();
    files::write(stored("BR-200-B").DWGFILE, "a colleague has gone on with it");
    EXPECT_FALSE(registers(planned));
    EXPECT_TRUE(told().contains("has been changed meanwhile")) << told().toStdString();
    ASSERT_TRUE(registers(plan()));
    EXPECT_TRUE(told().contains("BR-200-C Sht. 01 replaces it once you issue it")) << told().toStdString();
    EXPECT_EQ(stored("BR-200-C").ISSUE + ' ' + stored("BR-200-C").TMPOS, "RELEASED_FOR_CHANGE BR-200-A");
    EXPECT_EQ(stored("BR-200-A").ISSUE, "ISSUED_");
    EXPECT_FALSE(findDocument("BR-200-B", "01", "MAIN"));
    EXPECT_FALSE(findDocument("BR-200-B", "01", "ARCH")) << "it would keep its number from the next revision";
    EXPECT_FALSE(files::list(glb_strCentralPath + "\\Recycle", "BR-200*").isEmpty());
}

TEST_F(Importing, AnIssuedRevisionTakesThePlaceOfAllDraftsBeforeIt) {
    change("BR-200-A", "[ISSUE] = 'READY_FOR_CHECKING'");
    ASSERT_TRUE(AddDistributionItems({{"BR-200-A", "01", "MAIN"}}, {.Name = "Harbour Board"}));
    DocRecord checked = incoming("BR-200-C", "ISSUED");
    EXPECT_TRUE(subCheckImportStatus(checked)->status.contains("it comes in force, and BR-200-B"));
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::latestAtStated, incoming("BR-200-C", "ISSUED"))))
        << told().toStdString();
    EXPECT_EQ(stored("BR-200-C").ISSUE + stored("BR-200-C").TMPOS, "ISSUED");
    for (const char* draft : {"BR-200-A", "BR-200-B"})
        EXPECT_TRUE(findDocument(draft, "01", "ARCH")) << draft;
    EXPECT_EQ(LoadDistributionList({"BR-200-C", "01", "MAIN"}).size(), 1);
}

TEST_F(Importing, ReplacesTheNamedDocumentAndBringsMarkupsWithoutTouchingTheDrawing) {
    change("BR-200-A", "[ISSUE] = '20%-COMPLETE', [NOTES] = 'Waits for steel'");
    const DocRecord later = stored("BR-200-B");
    const QByteArray laterContent = contentOf(later), workedOn = contentOf(stored("BR-200-A"));
    const DocRecord arriving = incoming("BR-200-A");
    clsRxViewSettings ours(stored("BR-200-A").DWGFILE), theirs(arriving.SEEDFILE);
    ours.values.Rotation = 90;
    ours.Save();
    theirs.Save();
    EXPECT_EQ(subApplyImportSolution(solutions::replace, arriving).next, Next::Finished);
    EXPECT_FALSE(told().contains(".XML")) << told().toStdString();
    EXPECT_TRUE(files::read(ours.SettingsFileName()).contains("90"));
    files::remove(theirs.SettingsFileName());
    const DocRecord replaced = stored("BR-200-A");
    EXPECT_EQ(replaced.EXT + replaced.APP + replaced.ISSUE + replaced.USE, ".PDFPDFREGISTEREDNO");
    EXPECT_EQ(contentOf(replaced), "new drawing");
    const QString recycled = glb_strCentralPath + "\\Recycle\\";
    EXPECT_EQ(files::read(recycled + files::list(recycled, "BR-200*").value(0)), workedOn);
    const QString imported = "\r\n(Imported file on " + values::format(clocks::now(), u"dd/mm/yyyy") + ')';
    EXPECT_EQ(replaced.NOTES, "Waits for steel" + imported);
    EXPECT_EQ(subApplyImportSolution(solutions::replace, incoming("BR-200-A")).next, Next::Finished);
    EXPECT_EQ(stored("BR-200-A").NOTES, replaced.NOTES);
    change("BR-200-A", "[NOTES] = 'UNKNOWN'");
    EXPECT_EQ(subApplyImportSolution(solutions::replace, incoming("BR-200-A")).next, Next::Finished);
    EXPECT_EQ(stored("BR-200-A").NOTES, imported.trimmed()) << "there were none";

    files::write("C:\\In\\it's \"v1.2\".final.svg", "not a markup");
    files::write(later.FILEDESC + ".001", "drawn before");
    BorrowedTable("NAMESTBL")
        ->execute("UPDATE [NAMESTBL] SET [RedlineExt] = '.001' WHERE [Name] = 'ENGINEER'");
    EXPECT_EQ(subApplyImportSolution(solutions::markUps, incoming("BR-200-B")).next, Next::Finished);
    EXPECT_EQ(files::set(later.FILEDESC), QStringList({later.FILEDESC + ".001", later.FILEDESC + ".SVG"}));
    EXPECT_EQ(files::read(later.FILEDESC + ".001"), "new markup");
    EXPECT_TRUE(told().contains("The markups of ENGINEER on BR-200-B Sht. 01 were replaced."));
    EXPECT_EQ(files::read(told().section("The earlier ones are at ", 1)), "drawn before");
    DocRecord alone = incoming("BR-200-B");
    alone.SEEDFILE = "C:\\In\\Remarks.001";
    const QByteArray remarks = "VELLUMARK MARKUPS 1\nEND\n";
    files::write(alone.SEEDFILE, remarks);
    EXPECT_EQ(subCheckImportStatus(alone)->solutions, QStringList({solutions::markUps, solutions::cancel}));
    EXPECT_EQ(subApplyImportSolution(solutions::markUps, alone).next, Next::Finished);
    EXPECT_EQ(files::read(later.FILEDESC + ".001"), remarks);
    for (const char* client : {"PENROW", "SALTER"}) {  // their people have the same extensions
        files::write(alone.SEEDFILE, drawing::written({{.id = client}}));
        EXPECT_EQ(subApplyImportSolution(solutions::markUps, alone).next, Next::Finished);
    }
    EXPECT_EQ(drawing::readMarkups(files::read(later.FILEDESC + ".001")).size(), 2);
    alone.SEEDFILE = "C:\\In\\Parts.PLO";
    files::write(alone.SEEDFILE, "1,P-1,6\r\n");
    EXPECT_EQ(subCheckImportStatus(alone)->solutions, QStringList({solutions::markUps, solutions::cancel}));
    EXPECT_EQ(subApplyImportSolution(solutions::markUps, alone).next, Next::Finished);
    EXPECT_EQ(files::read(later.FILEDESC + ".PLO"), "1,P-1,6\r\n");
    alone.DWGNO = "BR-200-C";
    alone.REVDESCRIPTION = "C";
    EXPECT_EQ(subCheckImportStatus(alone)->solutions, QStringList(solutions::cancel))
        << "the list of another";
    EXPECT_EQ(contentOf(later), laterContent);
    EXPECT_EQ(stored("BR-200-B"), later);
}

TEST_F(Importing, LeavesADocumentAloneThatIsInUseInAWorkflowOrNotTheUsers) {
    const QByteArray content = contentOf(stored("BR-300-A"));
    const ImportPlan madeEarlier = subApplyImportSolution(solutions::archiveOld, incoming("BR-300-A"));
    const std::pair<std::function<void()>, QString> cases[] = {
        {[] { change("BR-300-A", "[USE] = 'BY READER'"); }, "in use (BY READER)"},
        {[] { change("BR-300-A", "[USE] = 'NO', [ISSUE] = 'IN-WORKFLOW'"); }, "in a workflow"},
        {[] {
             change("BR-300-A", "[ISSUE] = 'REGISTERED'");
             glb_strUserName = "ENGINEER";
             SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {.Exist = true, .View = true});
         },
         "rights to change"},
        {[] {
             SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", TrusteeRights::all());
             change("BR-300-A", "[ISSUE] = 'ISSUED'");
             glb_blnSecRelease = glb_blnSecEditDoc = false;
         },
         "rights to"}};
    for (const auto& [hinder, reason] : cases) {
        hinder();
        for (const QString& solution : {solutions::replace, solutions::nextRevision, solutions::archiveOld})
            EXPECT_EQ(subApplyImportSolution(solution, incoming("BR-300-A")).next, Next::Cancelled);
        EXPECT_FALSE(registers(madeEarlier));
        EXPECT_TRUE(told().contains(reason)) << told().toStdString();
    }
    EXPECT_EQ(contentOf(stored("BR-300-A")), content);
    EXPECT_FALSE(CheckDocExists("BR-300-B", "01"));
}

TEST_F(Importing, OnlyThePredecessorGivesWayToAnIssuedRevision) {
    // A draft that was never linked to the revision in force.
    change("BR-300-A", "[DWGNO] = 'BR-100-C', [REVDESCRIPTION] = 'C', [ISSUE] = 'REGISTERED'");
    ASSERT_TRUE(registers(subApplyImportSolution(solutions::latestAtStated, incoming("BR-100-D", "ISSUED"))));
    EXPECT_TRUE(told().contains("BR-100-B Sht. 01 is in force. BR-100-D Sht. 01 replaces it"));
    EXPECT_EQ(stored("BR-100-B").ISSUE + stored("BR-100-D").ISSUE, "ISSUEDREGISTERED");
}

TEST_F(Importing, TellsNothingOfADocumentThatThePersonMayNotKnowOf) {
    SetDocTrustee("READER", "P", "BR-300-A", "01", TrusteeRights::all());
    LoadUserProfile(glb_strUserName = "ENGINEER");
    for (const QString number : {"BR-300-A", "BR-300-B"}) {
        DocRecord record = incoming(number);
        const auto status = subCheckImportStatus(record);
        ASSERT_TRUE(status);
        EXPECT_FALSE(status->status.contains("Notes of a meeting"));
        for (const QString& solution : {solutions::nextSheet, solutions::nextRevision, solutions::markUps})
            EXPECT_EQ(subApplyImportSolution(solution, record).next, Next::Cancelled);
    }
    DocRecord archived = stored("BR-300-A"), next = incoming("BR-300-B");
    ASSERT_TRUE(archiveDocument(archived));
    EXPECT_EQ(subCheckImportStatus(next)->status, "Ok");
    EXPECT_EQ(next.TITLE, "Incoming");
}

TEST_F(Importing, AFileWithoutANameBeforeItsTypeReplacesNothing) {
    DocRecord hidden = incoming("BR-200-B");
    hidden.SEEDFILE = "C:\\In\\.BR-200-B";
    files::write(hidden.SEEDFILE, "new");
    const QByteArray before = files::read(stored("BR-200-B").DWGFILE);
    EXPECT_EQ(subApplyImportSolution(solutions::replace, hidden).next, Next::Cancelled);
    EXPECT_EQ(files::read(stored("BR-200-B").DWGFILE), before);
}

TEST_F(Importing, OffersOnlyFoldersThatThePersonMayKnowOf) {
    for (const char* folder : {"BR-100-B", "BR-300-A"})
        ASSERT_TRUE(Createfold(folder, "01", "BRIDGE", "MAIN"));
    EXPECT_EQ(subLoadFoldersInProject("BRIDGE").size(), 2);
    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(subLoadFoldersInProject("BRIDGE"), QStringList("BR-100-B,01,MAIN"));
}

TEST_F(Importing, BesideADocumentThatOneMayOnlyLookAtComeOnlyOnesOwnMarkups) {
    LoadUserProfile(glb_strUserName = "ENGINEER");
    SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {.Exist = true, .View = true});
    const QString base = stored("BR-300-A").FILEDESC;
    files::write(base + ".001", "hers");
    glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
    glb_strRedlineExt = "XCM";
    EXPECT_EQ(subApplyImportSolution(solutions::markUps, incoming("BR-300-A")).next, Next::Cancelled);
    EXPECT_EQ(files::read(base + ".001"), "hers");
    EXPECT_TRUE(told().contains("rights to change")) << told().toStdString();
    glb_strRedlineExt = "001";
    EXPECT_EQ(subApplyImportSolution(solutions::markUps, incoming("BR-300-A")).next, Next::Finished);
    EXPECT_EQ(files::read(base + ".001"), "new markup");

    DocRecord record = incoming("BR-900-A");
    EXPECT_FALSE(subRegisterDoc(record, {.folder = "BR-300-A,01,MAIN"})) << "nor is anything filed in it";
    EXPECT_TRUE(told().contains("rights to change")) << told().toStdString();
    EXPECT_FALSE(CheckDocExists("BR-900-A", "01"));
}

TEST_F(Importing, TakesTheNumberFromTheSitesProgramButNotFromALeftOverFile) {
    const QString program = glb_strProgPath + "\\TALLOX.EXE",
                  exchange = data.set.localPath + "\\TALLOX2K.XML";
    WriteTalloxXml({.DWGNO = "N-1-A"});
    files::copy(exchange, "C:\\In\\answer.xml");
    files::createFolder(glb_strProgPath);
    files::write(program, QString("#!/bin/sh\n[ \"$1\" = '[RULE=DETAIL]' ] && cp '%1' '%2'\n")
                              .arg(files::native("C:\\In\\answer.xml"), files::native(exchange))
                              .toUtf8());
    QFile::setPermissions(files::native(program), QFile::ReadOwner | QFile::ExeOwner);

    DocRecord record;
    EXPECT_FALSE(NumberDocument(record, NumberFor::Document));
    EXPECT_TRUE(NumberDocument(record, NumberFor::Detail));
    EXPECT_EQ(record.DWGNO, "N-1-A");
}
