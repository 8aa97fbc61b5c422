#include "lifecycle/issue/issue.h"

#include "docfiles/backups.h"
#include "docfiles/document_moves.h"
#include "foundation/db_access.h"
#include "foundation/provided.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/archive/succession.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/placed_items.h"
#include "parts/catalogue.h"
#include "parts/lists.h"
#include "platform/drawing/apart/pdf_file.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "program/life/trouble.h"
#include "register/distribution.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/messages.h"
#include "register/references.h"
#include "register/revisions.h"
#include "register/save.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "revising.h"
#include "submissions/publish_requests.h"
#include "submissions/publish_tables.h"
#include "support/both_kinds.h"
#include "support/kills.h"
#include "support/scripted_person.h"

using namespace revising;
using enum ask::Answer;

namespace {

void giveRelations(const QString& number) {
    const DocKey key{number, "01", "MAIN"};
    glb_ServerSettings.PartsEnabled = true;
    ASSERT_TRUE(AddHistoryItem(key, {"0", "A", "01-02-2020", "ENGINEER", "First Issue", {}}));
    ASSERT_TRUE(AddDevHistoryItem(key, {"1", "01-02-2020", "10:00", "ENGINEER", "Sketch"}));
    ASSERT_TRUE(AddDistributionItem(key, {"CLIENT", "01/02/2020", "Sent"}));
    ASSERT_TRUE(UpdatePartsListRow(key, {"P-1", "1", 4}, ListAction::New));
    ASSERT_TRUE(Createfold(number, "01", "BRIDGE", "MAIN") && Addtofold(key, {"BR-300-A", "01", "MAIN"}));
    AddTreeGroup(number, "01", "DECK");
    AddReference(key, {"BR-100-A", "01", "ARCH"});
}

/// History, development history, distribution, parts list, folder links, tree groups and references.
QList<int> relations(const QString& number, const QString& source) {
    return {countOf("HISTORY", source, number),
            countOf("DEVHISTORY", source, number),
            countOf("DISTRIBUTION", source, number),
            countOf("PARTSLISTBL", source == u"MAIN" ? "PARTSDB" : source, number),
            countOf("FOLDERTBL", source, number, "FDWGNO"),
            countOf("TREEGROUP", source, number),
            countOf("REFERENCE", source, number)};
}
const QList<int> all = {1, 1, 1, 1, 2, 1, 1}, none = {0, 0, 0, 0, 0, 0, 0};

/// Makes every statement on a table fail for a scope.
class Broken {
public:
    Broken(const QString& table, const QString& alias, const QString& column)
        : m_table(table, alias), m_column(column) {
        m_table->catalogue().renameColumn(m_table.name(), column, "BROKEN");
    }
    ~Broken() { m_table->catalogue().renameColumn(m_table.name(), "BROKEN", m_column); }

private:
    BorrowedTable m_table;
    QString m_column;
};

class Revisions : public OnBothKinds {
protected:
    Revisions() { logOn("MANAGER"); }
    ScriptedPerson person;
};

TEST_P(Revisions, AReissueHappensWholeOrNotAtAll) {
    giveRelations("BR-200-A");
    const DocKey minutes{"BR-300-A", "01", "MAIN"};
    const DocKey oldMinutes{"BR-100-A", "01", "ARCH"}, successor{"BR-200-B", "01", "MAIN"};
    AddReference(minutes, {"BR-200-A", "01", "MAIN"});
    for (const DocKey& folder : {minutes, oldMinutes})
        ASSERT_TRUE(Addtofold(folder, {"BR-200-A", "01", "MAIN"}));
    const DocRecord old = stored("BR-200-A");
    const QByteArray content = files::read(old.DWGFILE);
    const QString archive = glb_strCentralPath + "\\OLDIDG";
    const QStringList archivedBefore = files::list(archive);
    DocRecord next = stored("BR-200-B");

    for (const auto& [table, column] : {std::pair{"DISTRIBUTION", "Name"},
                                        {"FOLDERTBL", "CDWGNO"},
                                        {"DEVHISTORY", "Revfrom"},
                                        {"HISTORY", "Revto"},
                                        {"PARTSLISTBL", "PartNo"},
                                        {"TREEGROUP", "Container"},
                                        {"REFERENCE", "REFDWGNO"}}) {
        SCOPED_TRACE(table);
        {
            const Broken broken(table, "ARCH", column);
            EXPECT_FALSE(IssueDoc(next, IssuedFrom::Workflow));
        }
        EXPECT_EQ(stored("BR-200-A"), old);
        EXPECT_EQ(stored("BR-200-B").ISSUE, "RELEASED_FOR_CHANGE");
        EXPECT_EQ(countOf("NEWMAIN", "ARCH", "BR-200-A"), 0);
        EXPECT_EQ(relations("BR-200-A", "MAIN"), all);
        EXPECT_EQ(relations("BR-200-A", "ARCH"), none);
        EXPECT_EQ(files::list(archive), archivedBefore);
        ASSERT_EQ(files::read(old.DWGFILE), content);
    }

    person.messages.clear();
    QString source = "MAIN";
    ASSERT_TRUE(AddToDeskTray("BR-200-A", "01", {}, source));
    ASSERT_TRUE(IssueDoc(next, IssuedFrom::Workflow));
    EXPECT_TRUE(person.messages.isEmpty());
    EXPECT_EQ(desktopDb().value("SELECT MAX([DWGNO]) FROM [DESKTABLE0]").toString(), "BR-200-B");
    EXPECT_EQ(stored("BR-200-B").ISSUE, "ISSUED");
    EXPECT_EQ(relations("BR-200-B", "MAIN"), (QList<int>{1, 0, 1, 0, 2, 1, 0}));
    EXPECT_EQ(ReturnFolderSubEntries(successor), QList<DocKey>{minutes});
    EXPECT_EQ(ReturnFolderSubEntries(minutes), QList<DocKey>{successor}) << "nobody is shown the old one";
    EXPECT_EQ(countOf("NEWMAIN", "MAIN", "BR-200-A"), 0);
    EXPECT_EQ(stored("BR-200-A", "ARCH").ISSUE, "ARCHIVED");
    EXPECT_EQ(files::read(stored("BR-200-A", "ARCH").DWGFILE), content);
    EXPECT_EQ(stored("BR-200-A", "ARCH").FILEDESC, archive + '\\' + old.DRGNO);
    EXPECT_FALSE(files::exists(old.DWGFILE));
    EXPECT_EQ(relations("BR-200-A", "MAIN"), none);
    EXPECT_EQ(relations("BR-200-A", "ARCH"), all);
    const QList<DocKey> archived{{"BR-200-A", "01", "ARCH"}};
    EXPECT_EQ(ReturnRefs(minutes), archived);
    EXPECT_EQ(ReturnFolderSubEntries(oldMinutes), archived) << "archived folders keep what they held";
}

TEST_P(Revisions, AKilledReissueLeavesOneRevisionInForceAndEveryFile) {
    glb_ServerSettings.RealNames = true;
    giveRelations("BR-200-A");
    DocRecord old = changed("BR-200-A", &DocRecord::DRAWNBY, ""), next = stored("BR-200-B");
    QByteArray content = files::read(old.DWGFILE);
    struct Items : PlacedItems {
        void move(const DocKey& from, const DocKey& to) override {
            stepOfWork();
            if (drawing() == from.DWGNO) files::write(place, to.DWGNO.toUtf8());
        }
        [[nodiscard]] QString drawing() const { return files::read(place); }
        const QString place = glb_strCentralPath + "\\ITEM.TXT";
    } item;
    files::write(item.place, old.DWGNO.toUtf8());
    const Provided<PlacedItems> equipment(item);
    const auto expectUntouched = [&] {
        EXPECT_EQ(item.drawing(), old.DWGNO);
        EXPECT_EQ(stored(old.DWGNO), old);
        EXPECT_EQ(stored(next.DWGNO), next);
    };
    ASSERT_TRUE(killedAt(-1, [&] { (void)archiveDocument(old, {.together = [] { raise(SIGKILL); }}); }));
    expectUntouched();

    int cutShort = 0, completed = 0;
    for (int step = 1; !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        const QList<int> before = relations(old.DWGNO, "MAIN");
        const bool killed = killedAt(step, [&] {
            stepAtCommits();
            (void)IssueDoc(next, IssuedFrom::Workflow, [](const QString&) { stepOfWork(); });
        });
        for (const DocRecord& row : {stored(old.DWGNO), stored(old.DWGNO, "ARCH")})
            if (!row.DWGNO.isEmpty()) {
                EXPECT_EQ(files::read(row.DWGFILE), content);
            }
        EXPECT_TRUE(files::exists(next.DWGFILE));
        if (stored(next.DWGNO).ISSUE != u"ISSUED") {
            ASSERT_TRUE(killed);
            expectUntouched();
            EXPECT_EQ(relations(old.DWGNO, "MAIN"), before);
            ++cutShort;
            continue;  // the next try meets what this one has left behind
        }
        takeBackUnfinishedMoves();  // as the next start of the program does
        EXPECT_EQ(item.drawing(), next.DWGNO);
        EXPECT_FALSE(CheckDocExists(old.DWGNO, "01"));
        EXPECT_EQ(countOf("NEWMAIN", "ARCH", old.DWGNO), 1);
        EXPECT_EQ(relations(old.DWGNO, "ARCH"), before);
        if (!killed) break;

        const QString legend = 'R' + QString::number(++completed);
        ASSERT_TRUE(Releasedb(
            {stored(next.DWGNO), "BR-200-" + legend, legend, qint16(next.REV + 1), {}, false, "again"}));
        old = stored(next.DWGNO);
        next = stored("BR-200-" + legend);
        content = legend.toLatin1();
        files::write(old.DWGFILE, content);
    }
    EXPECT_GT(cutShort, 4);
    EXPECT_GT(completed, 2);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_P(Revisions, AReleaseHappensWholeOrNotAtAll) {
    giveRelations("BR-100-B");
    glb_ServerSettings.RealNames = true;
    AddReference({"BR-100-B", "01", "MAIN"}, {"BR-300-A", "01", "MAIN"});
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {true, true, true});
    EXPECT_FALSE(Releasedb({.document = changed("BR-100-B", &DocRecord::USE, "BY READER"),
                            .number = "BR-100-C",
                            .legend = "C",
                            .revision = 3,
                            .reason = "wider deck"}));
    changed("BR-100-B", &DocRecord::USE, "NO");
    EXPECT_FALSE(Releasedb({.document = stored("BR-100-B"),
                            .number = "BR-100-C",
                            .legend = "C",
                            .revision = 3,
                            .reason = "wider deck",
                            .drawnBy = QString(31, 'N')}));
    EXPECT_TRUE(person.messages.last().text.endsWith("may have at most 30 characters."));
    changed("BR-100-B", &DocRecord::ONLINE, "REMOVABLE");  // its file is at hand, too
    const DocRecord old = changed("BR-100-B", &DocRecord::APPROVED, "Approved by READER");
    files::write(old.FILEDESC + ".DEV", "notes");
    const Release release{
        .document = old, .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "geniş deck"};
    const QString base = *fnGetProjectPath("BRIDGE") + "\\BR-100_01_C";
    {
        const Broken broken("TREEGROUP", "MAIN", "Container");
        EXPECT_FALSE(Releasedb(release));
    }
    EXPECT_EQ(stored("BR-100-B"), old);
    EXPECT_EQ(countOf("NEWMAIN", "MAIN", "BR-100-C") + countOf("HISTORY", "MAIN", "BR-100-C"), 0);
    EXPECT_TRUE(files::set(base).isEmpty());

    files::write(base + ".PDF", "somebody else's");
    EXPECT_FALSE(Releasedb(release));
    EXPECT_EQ(files::read(base + ".PDF"), "somebody else's");

    files::copy(old.DWGFILE, base + ".PDF");  // as a release that was cut short leaves it
    files::setReadOnly(old.DWGFILE, true);    // somebody looks at it in a program of his own
    ASSERT_TRUE(Releasedb(release)) << person.messages.last().text.toStdString();
    const DocRecord next = stored("BR-100-C");
    EXPECT_FALSE(files::readOnly(next.DWGFILE)) << "people go on there";
    EXPECT_EQ((QStringList{stored("BR-100-B").ISSUE, next.ISSUE, next.TMPOS, next.USE, next.FILEDESC}),
              (QStringList{"ISSUED_", "RELEASED_FOR_CHANGE", "BR-100-B", "NO", base}));
    EXPECT_EQ(next.ONLINE + next.APPROVED, "ONLINENot Approved") << "the old one was approved, and is away";
    EXPECT_FALSE(Releasedb(release)) << "a colleague had the question open, too";
    EXPECT_TRUE(person.messages.last().text.endsWith("has been changed by somebody else meanwhile"));
    EXPECT_EQ(files::set(base).size(), 1);
    EXPECT_EQ(relations("BR-100-C", "MAIN"), (QList<int>{2, 0, 0, 1, 0, 1, 2}));
    EXPECT_EQ(historyOf(GetDocKey(next)).last().reason,
              QLocale::system().language() == QLocale::Turkish ? "GENİŞ DECK" : "GENIŞ DECK");
    ASSERT_EQ(docTrustees("BR-100-C", "01").size(), 1) << "a protected document stays protected";
    EXPECT_EQ(docTrustees("BR-100-C", "01")[0].rights, (TrusteeRights{true, true, true}));
}

TEST_P(Revisions, ApprovalTakesEverythingToTheNewNumberUnlessThatIsTaken) {
    giveRelations("BR-100-B");
    SetDocTrustee("MANAGER", "P", "BR-100-B", "01", TrusteeRights::all());
    AddReference({"BR-300-A", "01", "MAIN"}, {"BR-100-B", "01", "MAIN"});
    const DocKey scanned{"OLD-1", "01", "SCAN"}, archived{"BR-100-A", "01", "ARCH"};
    AddReference(archived, {"BR-100-B", "01", "MAIN"});
    ASSERT_TRUE(Addtofold(scanned, {"BR-100-B", "01", "MAIN"}));
    const BorrowedTable notes("WORKFLOWDOCS", "MAIN");
    notes->execute("INSERT INTO " + notes.quoted() + " ([DocId],[Document]) VALUES ('R1',?)",
                   {"BR-100-B,01,MAIN;BR-100-B,02,MAIN"});
    ASSERT_TRUE(
        SendVmMail({.ID = "M1", .TO = "ENGINEER", .Attachment = "BR-300-A,01,MAIN;BR-100-B,01,MAIN"}));
    const BorrowedTable sendings("TRANSENTRIES", "MAIN");
    for (const bool isSent : {true, false})
        sendings->execute("INSERT INTO " + sendings.quoted() +
                              " ([Transid],[Dwgno],[Sheetno],[Rev],[Commited]) VALUES ('T',?,?,'B',?)",
                          {"BR-100-B", "01", isSent});
    changed("BR-100-B", &DocRecord::APPROVED, "No");
    DocRecord document = changed("BR-100-B", &DocRecord::DRAWINGREGISTER, "GENERAL");
    files::createFolder(glb_strCentralPath + "\\REGS");
    files::writeLines(glb_strCentralPath + "\\REGS\\GENERAL.RSF",
                      {"..Approved Section..", "X", "..Approved Section..", "C1"});
    DocRecord rival = document;
    rival.DWGNO = "BR-100-C1";
    ASSERT_TRUE(fnSaveDoc(rival, SaveMode::New));
    person.answers = {Yes, Yes};
    const QString tooLong(101, 'x');
    person.texts = {" ", tooLong, "Fine [JS]"};
    struct : PlacedItems {
        void move(const DocKey& from, const DocKey& to) override { moves += from.DWGNO + '>' + to.DWGNO; }
        QString moves;
    } items;
    const Provided<PlacedItems> equipment(items);

    EXPECT_TRUE(BackupDocFiles("BR-100-B", "01", "before the change of Monday", GetBackupNumber(),
                               document.FILEDESC, document.EXT));

    EXPECT_FALSE(approveDocument(document));
    EXPECT_EQ(relations("BR-100-B", "MAIN"), all);

    ASSERT_TRUE(fnSaveDoc(rival, SaveMode::Delete));
    ASSERT_TRUE(AddDistributionItem(GetDocKey(document), {.Name = "READER", .Actioned = true}));
    ASSERT_TRUE(approveDocument(document));
    EXPECT_EQ(GetNextRevision(stored("BR-100-C1")).legend, "D") << "whatever the note says";
    EXPECT_EQ(person.inputs.last().value, tooLong) << "he can shorten it";
    EXPECT_EQ(relations("BR-100-C1", "MAIN"), (QList<int>{2, 1, 3, 1, 2, 1, 1}));
    QStringList waiting;
    for (const DistributionItem& item : LoadDistributionList({"BR-100-C1", "01", "MAIN"}))
        if (!item.Actioned) waiting += item.Name;
    EXPECT_EQ(waiting, QStringList({"CLIENT", "READER"})) << "he was sent B, which wasn't approved";
    const HistoryItem step = historyOf({"BR-100-C1", "01", "MAIN"}).last();
    EXPECT_EQ((QStringList{step.Revfrom, step.Revto, step.Revby, step.reason}),
              (QStringList{"B", "C1", "MANAGER", "Fine (JS)"}));
    EXPECT_EQ(docTrustees("BR-100-C1", "01").size(), 1);
    EXPECT_EQ(ReturnRefs({"BR-300-A", "01", "MAIN"}).value(0).DWGNO, "BR-100-C1");
    EXPECT_EQ(ReturnRefs(archived).value(0).DWGNO, "BR-100-C1");
    EXPECT_EQ(ReturnFolderSubEntries(scanned).value(0).DWGNO, "BR-100-C1");
    EXPECT_EQ(notes->value("SELECT [Document] FROM " + notes.quoted()).toString(),
              "BR-100-C1,01,MAIN;BR-100-B,02,MAIN");
    EXPECT_EQ(messagesFor("ENGINEER").value(0).Attachment, "BR-300-A,01,MAIN;BR-100-C1,01,MAIN");
    EXPECT_EQ(sendings
                  ->value("SELECT COUNT(*) FROM " + sendings.quoted() +
                          " WHERE [Dwgno] = 'BR-100-C1' AND [Rev] = 'C1' AND [Commited] = 0")
                  .toInt(),
              1);
    EXPECT_EQ(relations("BR-100-B", "MAIN"), none);
    EXPECT_EQ(items.moves, "BR-100-B>BR-100-C1");
    EXPECT_EQ(backupsOf("BR-100-C1", "01").size(), 1);
    EXPECT_TRUE(backupsOf("BR-100-B", "01").isEmpty()) << "the next of that number would bring back this one";
}

TEST_P(Revisions, WhoGotADeletedRevisionGetsWhatTakesItsPlace) {
    const auto waiting = [](const QString& number) {
        QStringList names;
        for (const DistributionItem& item : LoadDistributionList({number, "01", "MAIN"}))
            if (!item.Actioned) names += item.Name;
        return names;
    };
    const DocKey change{"BR-200-B", "01", "MAIN"};
    ASSERT_TRUE(AddDistributionItem(GetDocKey(stored("BR-200-A")), {.Name = "ENGINEER", .Actioned = true}));
    for (const char* name : {"CLIENT", "ENGINEER"})
        ASSERT_TRUE(AddDistributionItem(change, {.Name = name, .Actioned = true}));
    ASSERT_TRUE(AddDistributionItem(change, {.Name = "READER", .Comment = "Two copies"}));
    person.answers = {Yes};
    ASSERT_TRUE(subDeleteChangeDoc("BR-200-B", "01"));
    EXPECT_EQ(waiting("BR-200-A"), QStringList({"CLIENT", "ENGINEER", "READER"}))
        << "also who had that one before";

    ASSERT_TRUE(Releasedb(
        {.document = stored("BR-200-A"), .number = "BR-200-B", .legend = "B", .revision = 2, .reason = "x"}));
    DocRecord next = stored("BR-200-B");
    ASSERT_TRUE(IssueDoc(next, IssuedFrom::Workflow));
    EXPECT_EQ(waiting("BR-200-B"), QStringList({"CLIENT", "ENGINEER", "READER"}));

    ASSERT_TRUE(AddDistributionItem(change, {.Name = "SITE", .Actioned = true}));
    ASSERT_TRUE(SendToRecycle(stored("BR-200-B")));
    DocRecord again = next;
    ASSERT_TRUE(fnSaveDoc(again, SaveMode::New));
    succeedArchived(stored("BR-200-B"));
    EXPECT_TRUE(waiting("BR-200-B").contains("SITE")) << waiting("BR-200-B").join(' ').toStdString();
}

TEST_P(Revisions, ADocumentThatWasArchivedAloneHandsOnWhatItLeftInTheMainRegister) {
    giveRelations("BR-100-B");
    DocRecord alone = stored("BR-100-B");
    ASSERT_TRUE(archiveDocument(alone, {.relations = false}));
    DocRecord next = stored("BR-300-A");
    next.DWGNO = "BR-100-C";
    next.REVDESCRIPTION = "C";
    next.ISSUE = "REGISTERED";
    next.REV = 3;
    next.FILEDESC += "C";
    next.DWGFILE = next.FILEDESC + next.EXT;
    ASSERT_TRUE(fnSaveDoc(next, SaveMode::New));
    files::write(next.DWGFILE, "wider");
    next = stored("BR-100-C");
    person.answers = {Yes, Yes};
    ASSERT_TRUE(IssueDoc(next, IssuedFrom::Desktop));
    const QList<int> has = relations("BR-100-C", "MAIN");
    EXPECT_EQ((QList<int>{has[2], has[4], has[5]}), (QList<int>{1, 2, 1}))
        << "recipients, folder, tree group";
}

TEST_P(Revisions, ARecycledDocumentLeavesNothingToTheNextOfItsNumber) {
    giveRelations("BR-200-A");
    giveRelations("BR-100-B");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [TMPOS] = '' WHERE [DWGNO] = 'BR-200-B'");
    DocRecord archived = stored("BR-100-B");
    ASSERT_TRUE(archiveDocument(archived, {}));
    for (const DocRecord& document : {stored("BR-200-A"), archived}) {
        ASSERT_EQ(relations(document.DWGNO, document.DBSOURCE), all);
        ASSERT_TRUE(SendToRecycle(document));
        EXPECT_EQ(relations(document.DWGNO, document.DBSOURCE), none);
    }
    giveRelations("BR-300-A");
    DocRecord movedAlone = stored("BR-300-A");
    ASSERT_TRUE(archiveDocument(movedAlone, {.relations = false}));
    ASSERT_TRUE(SendToRecycle(movedAlone));
    EXPECT_EQ(relations("BR-300-A", "MAIN"), none);
}

ON_FILES_AND_SERVER(Revisions);

class Issuing : public testing::Test {
protected:
    Issuing() { logOn("MANAGER"); }
    TestDataSet data;
    ScriptedPerson person;
};

struct Gates : WorkflowGates {
    std::optional<Hold> holdOnIssue(const DocRecord&) override { return hold; }
    void showWorkflow(const QString& docId) override { shown = docId; }
    QList<Note> notesOf(const DocRecord&) override { return notes; }
    QString objectionToNewPath(const DocRecord&, const DocRecord&) override { return {}; }
    std::optional<Hold> hold;
    QList<Note> notes;
    QString shown;
};

TEST_F(Issuing, AFirstIssuePassesItsGatesAndBeginsTheHistory) {
    Gates gates;
    const Provided<WorkflowGates> provided(gates);
    glb_ServerSettings.WORKFLOW = true;
    const auto refusal = [&](DocRecord document, ask::Answer answer) {
        person.answers = {answer};
        EXPECT_FALSE(IssueDoc(document, IssuedFrom::Desktop));
        EXPECT_EQ(stored("BR-300-A").ISSUE, "REGISTERED");
        EXPECT_EQ(countOf("HISTORY", "MAIN", "BR-300-A"), 0);
        return person.messages.last().text;
    };
    const DocRecord read = stored("BR-300-A");
    gates.hold = {"ISN-1", "CHECKERS"};
    EXPECT_TRUE(refusal(changed("BR-300-A", &DocRecord::ONLINE, "offline"), Yes).contains("offline"));
    changed("BR-300-A", &DocRecord::ONLINE, "ONLINE");
    EXPECT_TRUE(refusal(changed("BR-300-A", &DocRecord::USE, "BY ENGINEER"), Yes).contains("in use"));
    EXPECT_EQ(gates.shown, "") << "no workflow starts on what somebody is editing";
    EXPECT_TRUE(refusal(read, Yes).contains("We are waiting for CHECKERS"));
    EXPECT_EQ(gates.shown, "ISN-1");
    gates.hold.reset();
    EXPECT_EQ(refusal(read, No), "Issue Aborted");
    EXPECT_TRUE(refusal(read, Yes).contains("changed by somebody else"));
    changed("BR-300-A", &DocRecord::USE, "NO");
    changed("BR-300-A", &DocRecord::CUSTOMER, "Harbour Board");
    EXPECT_TRUE(refusal(read, Yes).contains("changed by somebody else")) << "others may have to sign it now";

    DocRecord document = changed("BR-300-A", &DocRecord::APPROVED, "Applying for approval [C1]");
    changed("BR-300-A", &DocRecord::TITLE, "Retitled meanwhile");
    person.answers = {Yes};
    person.texts = {"Seen"};
    ASSERT_TRUE(IssueDoc(document, IssuedFrom::Desktop));
    EXPECT_EQ((QStringList{document.ISSUE, document.ISSUEBY, document.APPROVED, document.TITLE}),
              (QStringList{"ISSUED", "MANAGER", "Seen", "Retitled meanwhile"}));
    EXPECT_EQ(historyOf(GetDocKey(document)).value(0).reason, "First Issue");
}

TEST_F(Issuing, WhatWasReceivedAndSignedHereIsIssuedWithoutAPredecessor) {
    ASSERT_TRUE(AddHistoryItem({"BR-300-A", "01", "MAIN"}, {.Revto = "A", .reason = "Received"}));
    DocRecord wanted = stored("BR-300-A");
    wanted.REV = 3;
    wanted.ISSUE = "IN-WORKFLOW";
    DocRecord document = changeDocument(stored("BR-300-A"), wanted).document;
    EXPECT_TRUE(IssueDoc(document, IssuedFrom::Workflow));
    EXPECT_TRUE(person.messages.isEmpty()) << person.messages.value(0).text.toStdString();
}

TEST_F(Issuing, MarkupsThatWereDrawnOnADraftAreKeptAndNoCopiesOfEarlierOnes) {
    DocRecord next = stored("BR-200-B");
    const QString earlier = stored("BR-200-A").FILEDESC + ".001", recycle = glb_strCentralPath + "\\Recycle";
    for (const QString& file : {earlier, next.FILEDESC + ".001"}) files::write(file, "Wider");
    files::write(next.FILEDESC + ".002", "The beam is too weak");
    ASSERT_TRUE(IssueDoc(next, IssuedFrom::Workflow));
    EXPECT_EQ(files::set(next.FILEDESC).size(), 1);
    const QStringList kept = files::list(recycle, "*.00?");
    ASSERT_EQ(kept.size(), 1);
    EXPECT_EQ(files::read(recycle + '\\' + kept[0]), "The beam is too weak");
    EXPECT_TRUE(person.messages.value(0).text.endsWith(kept[0]));
}

TEST_F(Issuing, WhoIssuesAPdfIsToldWhatPeopleHaveWrittenIntoIt) {
    DocRecord plan = stored("SC-100-A");
    for (const bool isMarked : {false, true}) {
        files::write(plan.DWGFILE, pdfWith(isMarked ? pdfRemark : ""));
        person.answers = {ask::Answer::No};
        EXPECT_FALSE(IssueDoc(plan, IssuedFrom::Desktop));
        ASSERT_EQ(person.messages.size(), 2);
        EXPECT_EQ(person.messages[0].text.contains("remarks into its .PDF"), isMarked);
        person.messages.clear();
    }
}

TEST_F(Issuing, AReleaseSaysThatItsRevisionWentOutBeforeAndWasDropped) {
    BorrowedTable("TRANSENTRIES", "MAIN")
        ->execute(
            "INSERT INTO [TRANSENTRIES] ([Transid],[Dwgno],[Sheetno],[Rev],[Commited]) VALUES "
            "('T','BR-100-C','01','C',-1)");
    for (const char* number : {"BR-100-B", "SC-100-A"}) {
        changed(number, &DocRecord::ISSUE, "ISSUED");
        person.answers = {Yes};
        ASSERT_TRUE(PrepareRevision(stored(number)));
        EXPECT_EQ(person.messages.last().text.contains("Another BR-100-C was sent"),
                  number == QString("BR-100-B"));
    }
}

TEST_F(Issuing, ARevisionWhoseNextOneIsUnderWayWaitsForItOnceItIsIssued) {
    changed("BR-200-A", &DocRecord::ISSUE, "60%-COMPLETE");
    DocRecord document = stored("BR-200-A");
    ASSERT_TRUE(IssueDoc(document, IssuedFrom::Workflow));
    EXPECT_EQ(stored("BR-200-A").ISSUE, "ISSUED_");
}

TEST(PreviousRecipients, AreOfferedWhenThereAreAny) {
    const struct {
        const char *issued, *listed;
        bool sent;
        int waiting;
    } cases[] = {{"BR-200-B", "", false, 0},
                 {"BR-200-B", "BR-200-A", false, 1},
                 {"BR-200-B", "BR-200-B", true, 1},  // he has the draft
                 {"BR-300-A", "BR-300-A", true, 1},
                 {"BR-300-A", "BR-300-A", false, 1}};
    for (const auto& [issued, listed, sent, waiting] : cases)
        for (const IssuedFrom caller : {IssuedFrom::Desktop, IssuedFrom::Workflow}) {
            SCOPED_TRACE(QString("%1 %2 %3").arg(issued, listed).arg(sent).toStdString());
            const TestDataSet data;
            logOn("MANAGER");
            ScriptedPerson person;
            const DocKey list{listed, "01", "MAIN"};
            ASSERT_TRUE(!*listed || AddDistributionItem(list, {.Name = "CLIENT", .Actioned = sent}));
            DocRecord next = stored(issued);
            person.answers = {Yes, Yes};
            ASSERT_TRUE(IssueDoc(next, caller));
            const bool asked = std::ranges::any_of(person.messages, [](const auto& message) {
                return message.text.contains("previous recipients");
            });
            EXPECT_EQ(asked, caller == IssuedFrom::Desktop && waiting && (sent || next.DWGNO != listed));
            EXPECT_EQ(
                std::ranges::count(LoadDistributionList(GetDocKey(next)), false, &DistributionItem::Actioned),
                waiting);
        }
}

TEST_F(Issuing, ArchivingFinishesAMoveThatWasCutShortButNeverReplacesAnotherDocument) {
    giveRelations("BR-300-A");
    DocRecord document = stored("BR-300-A"), copy = document, restored = document;
    copy.DBSOURCE = "ARCH";
    copy.FILEDESC = glb_strCentralPath + "\\OLDIDG\\" + document.DRGNO;
    ASSERT_TRUE(fnSaveDoc(copy, SaveMode::New));
    ASSERT_TRUE(AddDevHistoryItem(GetDocKey(copy), {"1", "01-02-2020", "10:00", "ENGINEER", "Sketch"}));
    files::write(copy.FILEDESC + ".TXT", "another document");
    EXPECT_FALSE(ArchiveDocumentFull(document));
    EXPECT_EQ(files::read(stored("BR-300-A", "ARCH").DWGFILE), "another document");

    files::copy(document.DWGFILE, copy.FILEDESC + ".TXT");
    ASSERT_TRUE(ArchiveDocumentFull(document));
    EXPECT_EQ(countOf("NEWMAIN", "ARCH", "BR-300-A"), 1);
    EXPECT_EQ(countOf("DEVHISTORY", "ARCH", "BR-300-A"), 1);
    EXPECT_TRUE(files::exists(stored("BR-300-A", "ARCH").DWGFILE));

    // Somebody restores the main database only, and with it the row.
    ASSERT_TRUE(fnSaveDoc(restored, SaveMode::New));
    ASSERT_TRUE(ArchiveDocumentFull(restored));
    EXPECT_EQ(countOf("NEWMAIN", "ARCH", "BR-300-A"), 1);
    EXPECT_TRUE(files::exists(stored("BR-300-A", "ARCH").DWGFILE));
}

TEST_F(Issuing, NoRowGoesOnWithoutFilesThatAreOutOfReach) {
    glb_ServerSettings.RealNames = true;
    const QString folder = files::native(*fnGetProjectPath("BRIDGE"));
    ASSERT_TRUE(QDir().rename(folder, folder + " gone"));
    DocRecord next = stored("BR-200-B");
    EXPECT_FALSE(IssueDoc(next, IssuedFrom::Workflow));
    EXPECT_FALSE(
        Releasedb({.document = stored("BR-100-B"), .number = "BR-100-C", .legend = "C", .reason = "x"}));
    person.answers = {Yes};
    EXPECT_FALSE(subDeleteChangeDoc("BR-200-B", "01"));
    EXPECT_EQ(stored("BR-200-A").ISSUE + stored("BR-200-B").ISSUE + stored("BR-100-B").ISSUE,
              "ISSUED_RELEASED_FOR_CHANGEISSUED");
}

TEST_F(Issuing, AReleaseThatFailsAtAnyWriteLeavesNoPartsList) {
    giveRelations("BR-100-B");
    life::trouble::reachDatabases();
    const auto released = [](int writesBefore) {
        const life::trouble::Ahead oneFails(writesBefore, false);
        return Releasedb(
            {.document = stored("BR-100-B"), .number = "BR-100-C", .legend = "C", .reason = "x"});
    };
    int writes = 0;
    for (; !released(writes); ++writes) EXPECT_EQ(countOf("PARTSLISTBL", "PARTSDB", "BR-100-C"), 0) << writes;
    life::trouble::leaveDatabases();
    EXPECT_GT(writes, 10);
    EXPECT_EQ(countOf("PARTSLISTBL", "PARTSDB", "BR-100-C"), 1);
}

TEST_F(Issuing, RecyclingAChangeLeavesWhatOthersNeed) {
    changed("BR-300-A", &DocRecord::FILEDESC, stored("BR-200-B").FILEDESC);
    const QString file = stored("BR-200-B").DWGFILE;
    const DocKey change = GetDocKey(stored("BR-200-B")), filed = GetDocKey(stored("BR-100-B"));
    ASSERT_TRUE(Addtofold(change, filed) && Addtofold(filed, change));
    person.answers = {Yes};
    ASSERT_TRUE(subDeleteChangeDoc("BR-200-B", "01"));
    EXPECT_TRUE(files::exists(file));
    EXPECT_EQ(ReturnFolderSubEntries(filed), QList{GetDocKey(stored("BR-200-A"))})
        << "whoever has filed the change means the drawing";
    EXPECT_TRUE(ReturnFolderSubEntries(GetDocKey(stored("BR-200-A"))).contains(filed))
        << "what was filed in the change stays with the document";
}

TEST_F(Issuing, WhoDeletesAChangeIsToldOfWorkInIt) {
    glb_ServerSettings.PartsEnabled = true;
    ASSERT_TRUE(UpdatePartsListRow({"BR-100-B", "01", "MAIN"}, {"P-1", "1", 4}, ListAction::New));
    const std::function<void()> works[] = {
        [] {}, [] { files::write(stored("BR-100-C").DWGFILE, "a day's work"); },
        [] {
            (void)setPartsListQuantity({"BR-100-C", "01", "MAIN"}, {"P-1", "1", 4}, 6);
        }};
    for (const auto& work : works) {
        ASSERT_TRUE(Releasedb(
            {.document = stored("BR-100-B"), .number = "BR-100-C", .legend = "C", .reason = "by mistake"}));
        work();
        person.messages.clear();
        person.answers = {Yes};
        ASSERT_TRUE(subDeleteChangeDoc("BR-100-C", "01"));
        EXPECT_EQ(person.messages.first().text.contains("worked on"), &work != works) << &work - works;
    }
}

TEST_F(Issuing, ChangeRequestsAndNotesDecideOnARelease) {
    Gates gates;
    const Provided<WorkflowGates> provided(gates);
    const WorkflowGates::Note request{"R1", "ecr", false, {}, "CHECKERS"}, note{"N1", "ECN", true, {}, {}},
        draft{"N2", "ECN", false, {}, {}};
    const struct {
        QList<WorkflowGates::Note> notes;
        bool refused, asked;
    } cases[] = {{{}, false, false},
                 {{request, draft}, true, false},
                 {{request, note}, false, true},
                 {{note}, false, false}};
    for (const auto& one : cases) {
        gates.notes = one.notes;
        const ChangeVerdict verdict = CheckChangeRequests(stored("BR-100-B"));
        EXPECT_EQ(std::pair(!verdict.refusal.isEmpty(), !verdict.question.isEmpty()),
                  std::pair(one.refused, one.asked));
        EXPECT_EQ((verdict.refusal + verdict.question).contains("R1 waits for CHECKERS"),
                  one.refused || one.asked);
    }
}

TEST_F(Issuing, ARevisionKeepsAFileOfItsOwnThatIsNamedLikeASideFile) {
    glb_ServerSettings.RealNames = true;
    changed("BR-300-A", &DocRecord::ISSUE, "ISSUED");
    files::move(stored("BR-300-A").DWGFILE, stored("BR-300-A").FILEDESC + ".DEV");
    const DocRecord released = changed("BR-300-A", &DocRecord::EXT, ".DEV");
    ASSERT_TRUE(Releasedb(
        {.document = released, .number = "BR-300-B", .legend = "B", .revision = 2, .reason = "wider"}));
    EXPECT_TRUE(files::exists(stored("BR-300-B").DWGFILE));
}

TEST_F(Issuing, TheSheetsOfADrawingShareThePartOfTheirNextRevision) {
    glb_ServerSettings.PartsEnabled = glb_ServerSettings.MapDwgToPartno = true;
    WritePartRec({.PartNo = "BR-100-B", .DESC = "Deck", .Material = "Steel", .Group = "DECKS"});
    const auto materialOnceReleased = [](const QString& sheet) {
        const DocRecord document = findDocument("BR-100-B", sheet, "MAIN").value();
        DocRecord mapped = document;
        mapped.PARTNO = mapped.DWGNO;
        mapped.ISSUE = "ISSUED";
        mapped = changeDocument(document, mapped).document;
        EXPECT_TRUE(Releasedb(
            {.document = mapped, .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "wider"}));
        return ReadPartRec("BR-100-C").value_or(PartRec()).Material;
    };
    EXPECT_EQ(materialOnceReleased("01"), "Steel");
    WritePartRec({.PartNo = "BR-100-C", .DESC = "Deck", .Material = "Oak"});
    EXPECT_EQ(materialOnceReleased("02"), "Oak") << "what was entered since is lost";

    person.answers = {Yes, Yes};
    for (const char* sheet : {"01", "02"}) ASSERT_TRUE(subDeleteChangeDoc("BR-100-C", sheet));
    EXPECT_EQ(materialOnceReleased("01"), "Steel") << "that change was given up";

    (void)materialOnceReleased("02");
    for (const char* sheet : {"01", "02"}) {
        EXPECT_TRUE(fnDoesPartExist("BR-100-B")) << "sheet 02 is still in force";
        DocRecord next = findDocument("BR-100-C", sheet, "MAIN").value();
        person.messages.clear();
        ASSERT_TRUE(IssueDoc(next, IssuedFrom::Workflow));
        EXPECT_TRUE(person.messages.isEmpty()) << person.messages.first().text.toStdString();
    }
    EXPECT_FALSE(fnDoesPartExist("BR-100-B"));
}

TEST_F(Issuing, OnlyASupervisorSetsARevisionByHand) {
    person.answers = {No, No};
    person.texts = {"P1\u200B", "BR\u2013100\u2013P1", "7"};  // out of a letter
    const auto release = PrepareRevision(stored("BR-100-B"));
    ASSERT_TRUE(release);
    EXPECT_EQ(person.inputs.at(1).value, "BR-100-P1");
    EXPECT_EQ(release->number, "BR-100-P1");
    EXPECT_EQ(release->revision, 7);

    DocRecord dashed = stored("BR-100-B");
    dashed.DWGNO = "QU\u2013100\u2013B";
    ASSERT_TRUE(fnSaveDoc(dashed, SaveMode::New));
    person.answers = {No, No};
    person.texts = {"D", "QU\u2013100\u2013D", "7"};  // as proposed
    const auto ofDashed = PrepareRevision(stored(dashed.DWGNO));
    ASSERT_TRUE(ofDashed);
    EXPECT_EQ(ofDashed->number, "QU\u2013100\u2013D") << "it would be no revision of that drawing";

    logOn("ENGINEER");
    person.answers = {No, No};
    EXPECT_FALSE(PrepareRevision(stored("BR-100-B")));
    EXPECT_EQ(person.inputs.size(), 6);
}

TEST_F(Issuing, AFolderGoesOnWhateverLettersItsNumbersHave) {
    const DocKey folder{"Süd-1-A", "01", "MAIN"}, next{"Süd-1-B", "01", "MAIN"},
        member{"Maß-2", "01", "MAIN"};
    ASSERT_TRUE(Createfold(folder.DWGNO, "01", "BRIDGE", "MAIN") && Addtofold(folder, member));
    ASSERT_TRUE(DupeFolder(folder, next, "BRIDGE"));
    EXPECT_TRUE(fnIsFolder(next.DWGNO, "01", "MAIN"));
    EXPECT_EQ(ReturnFolderSubEntries(next).size(), 1);
    EXPECT_EQ(ReturnParentFolders(member), (QList<DocKey>{next, folder}));
}

TEST(NumberedNames, CountTheRevisionInTheirLastLetters) {
    EXPECT_EQ(nextNumberedName("D0001234AA", 2), "D0001234BA");
    EXPECT_EQ(nextNumberedName("D0001234Y1", 26), "D0001234Z1");
    EXPECT_EQ(nextNumberedName("D0001234AA", 30), "D0001234EA");
}

TEST_F(Issuing, RecyclingLeavesTheTrusteesToAnotherDocumentOfItsNumber) {
    DocRecord scan = stored("OLD-1", "SCAN");
    scan.DWGNO = "BR-300-A";
    scan.FILEDESC += "X";
    ASSERT_TRUE(fnSaveDoc(scan, SaveMode::New));
    SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", TrusteeRights::all());
    AddPublishRequest({"BR-300-A", "01", "MAIN"}, {}, "26/1", false);
    AddPublishRequest({"BR-300-A", "01", "SCAN"}, {}, "26/1", true);
    for (const char* source : {"MAIN", "SCAN"}) subSetPublishTag({"BR-300-A", "01", source}, true);
    EXPECT_TRUE(BackupDocFiles("BR-300-A", "01", "first draft", GetBackupNumber(),
                               stored("BR-300-A").FILEDESC, ".TXT"));
    ASSERT_TRUE(SendToRecycle(stored("BR-300-A")));
    EXPECT_EQ(docTrustees("BR-300-A", "01").size(), 1);
    EXPECT_EQ(backupsOf("BR-300-A", "01").size(), 1);
    EXPECT_EQ(arePublishable({{"BR-300-A", "01", "MAIN"}, {"BR-300-A", "01", "SCAN"}}),
              (QList<bool>{false, true}))
        << "the next drawing of that number isn't publishable";
    ASSERT_TRUE(SendToRecycle(stored("BR-300-A", "SCAN")));
    EXPECT_TRUE(docTrustees("BR-300-A", "01").isEmpty()) << "the next of that number is anybody's";
    EXPECT_TRUE(backupsOf("BR-300-A", "01").isEmpty()) << "nor can this one be restored over it";
    EXPECT_EQ(files::list(glb_strCentralPath.trimmed() + "\\Recycle", "* BACKUP.TXT").size(), 1);
    EXPECT_EQ(countOf("PublishRequest", "MAIN", "BR-300-A"), 1) << "nor is it published, only withdrawn";
}

TEST_F(Issuing, DeletingAChangePutsNothingInForceThatWasNot) {
    changed("BR-200-A", &DocRecord::ISSUE, "60%-COMPLETE");
    person.answers = {Yes};
    ASSERT_TRUE(subDeleteChangeDoc("BR-200-B", "01"));
    EXPECT_EQ(stored("BR-200-A").ISSUE, "60%-COMPLETE");
}

TEST_F(Issuing, DeletingAChangePutsItsPredecessorBackOnlyWhenItHasGone) {
    person.answers = {Yes, Yes};
    {
        const Broken broken("TREEGROUP", "MAIN", "Dwgno");
        EXPECT_FALSE(subDeleteChangeDoc("BR-200-B", "01"));
    }
    EXPECT_EQ(stored("BR-200-A").ISSUE, "ISSUED_");
    EXPECT_FALSE(subDeleteChangeDoc("BR-100-B", "01"));
    ASSERT_TRUE(subDeleteChangeDoc("BR-200-B", "01"));
    EXPECT_EQ(stored("BR-200-A").ISSUE, "ISSUED");
    EXPECT_FALSE(CheckDocExists("BR-200-B", "01"));
}

}  // namespace
