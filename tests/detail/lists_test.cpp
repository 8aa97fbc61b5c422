#include <gtest/gtest.h>

#include <QScopedValueRollback>

#include "config/state.h"
#include "detail/activity_list.h"
#include "detail/distribution_list.h"
#include "detail/file_check.h"
#include "detail/folder_list.h"
#include "detail/history_list.h"
#include "detail/services.h"
#include "detail/text_chunks.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "foundation/status_line.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/activity.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/trustees.h"
#include "startup/state.h"
#include "submissions/providers.h"
#include "submissions/publish_tables.h"
#include "support/both_kinds.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

using ask::Answer;
using Rows = QList<QStringList>;

const DocKey deck{"BR-100-B", "01", "MAIN"}, parapet{"BR-200-B", "01", "MAIN"},
    notes{"BR-300-A", "01", "MAIN"}, hall{"SC-100-A", "01", "MAIN"}, oldDeck{"BR-100-A", "01", "ARCH"};

DocRecord recordOf(const DocKey& key) {
    return findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
}

class DetailLists : public OnBothKinds {
protected:
    ~DetailLists() override { clocks::hold({}); }
    ScriptedPerson person;
};
ON_FILES_AND_SERVER(DetailLists);

TEST_P(DetailLists, HistoryIsTakenOverFromAnOldFileOnce) {
    DocRecord document = recordOf(deck);
    const QString folder = SplitPath(document.FILEDESC).folder;
    document.FILEDESC = folder + "D1234A1";
    EXPECT_EQ(LoadIssueHistory(document), Rows());

    // Found under the name without its D; the last entry is cut short.
    files::writeLines(folder + "1234.HST", QStringList(100'000, "1"));
    EXPECT_EQ(LoadIssueHistory(document), Rows()) << "a stranger's file of any length";
    files::writeLines(folder + "1234.HST", {"2", "3", "5/3/1999", "EVA", "Holes; a|b", "10", "11", "spring",
                                            "RON", "", "11", "12"});
    const Rows expected = {{"2", "3", "EVA", "05-03-1999", "", "Holes; a|b"},
                           {"10", "11", "RON", "spring", "", ""}};
    EXPECT_EQ(LoadIssueHistory(document), expected);
    files::writeLines(folder + "D1234.HST", {"7", "8", "", "", ""});
    EXPECT_EQ(LoadIssueHistory(document), expected);

    for (const char* revision : {"0", "10", "007", "2"})
        ASSERT_TRUE(AddDevHistoryItem(deck, {revision, "01/02/2020", "9:05:00", "EVA", "Edited"}));
    Rows developed;
    for (const char* revision : {"0", "2", "07", "10"})
        developed.append({revision, "EVA", "01-02-2020", "09:05:00", "Edited"});
    EXPECT_EQ(LoadDevHistory(deck), developed);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_P(DetailLists, ActivityIsListedByPeriod) {
    const QDateTime now(QDate(2020, 6, 15), QTime(14, 0));
    for (const int age : {0, 40, 1, 2, 7, 31, 100}) {
        clocks::hold(now.addDays(-age));
        glb_strUserName = age == 40 ? "READER" : "MANAGER";
        EXPECT_TRUE(
            AddLogEntry(deck.DWGNO, "01", "P-100", QString::number(age), age == 1 ? "TIMING" : "VIEW", 1.5));
    }
    EXPECT_TRUE(AddLogEntry(deck.DWGNO, "02", "", "other sheet", "VIEW"));
    clocks::hold(now);
    const std::pair<QString, QString> periods[] = {{"Today", "1 0"},
                                                   {"In the last 2 days", "2 1 0"},
                                                   {"In the last week", "7 2 1 0"},
                                                   {"In the last month", "31 7 2 1 0"},
                                                   {"In the last 3 months", "40 31 7 2 1 0"},
                                                   {"Ever", "100 40 31 7 2 1 0"},
                                                   {"My Activity", "40"}};
    for (const auto& [period, ages] : periods) {
        QStringList found;
        for (const QStringList& row : LoadActivityTab(deck, "READER", period)) found.append(row[6]);
        EXPECT_EQ(found.join(' '), ages) << period.toStdString();
    }
    const Rows today = LoadActivityTab(deck, "", "Today");
    EXPECT_EQ(today[0].mid(1), (QStringList{"BR-100-B", "01", "P-100", "MANAGER", "14/06/2020 14:00:00", "1",
                                            "TIMING", "36:00:00"}));
    EXPECT_EQ(today[1].last(), "n/a");
}

TEST_P(DetailLists, ADistributionChangeTouchesOnlyItsEntry) {
    ASSERT_TRUE(AddDistributionItem(deck, {"Ron", "01/02/2020", "first", true, true, "T1"}));
    ASSERT_TRUE(AddDistributionItem(deck, {"Ron", "01/03/2020", "second"}));
    const DocRecord document = recordOf(deck);
    const BorrowedTable groups("GROUPTABLE");
    groups->execute("INSERT INTO " + groups.quoted() + " ([GroupName],[GroupMember]) VALUES ('SITE','Eva')");
    ASSERT_TRUE(addRecipients(document, {"RON", "Site", "", "eva", "Ada Lee <ada@x.example>\u200B"}));
    // While it was selected, a colleague has replaced it, or given its number to another one.
    DocRecord replaced = document, another = document;
    replaced.DWGNO = "BR-100-0";
    another.TITLE = "A mistake";
    another.DATE = document.DATE.addDays(-1);
    for (const DocRecord& selected : {replaced, another})
        EXPECT_THROW((void)addRecipients(selected, {"Una"}), Failure);
    EXPECT_TRUE(LoadDistributionList(GetDocKey(replaced)).isEmpty());
    const auto shown = [] {
        QStringList entries;
        for (const DistributionItem& entry : LoadDistributionList(deck))
            entries.append(entry.Name + (entry.Returned ? " returned" : "") +
                           (entry.Actioned ? " sent" : "") + ':' + entry.Comment);
        return entries;
    };
    ASSERT_EQ(shown(), (QStringList{"ada@x.example:", "Eva:", "Ron returned sent:first", "Ron:second"}));
    const QList<DistributionItem> entries = LoadDistributionList(deck);

    editDistributionEntry(deck, entries[2].ID, DistributionCell::Comment);  // cancelled
    person.answers = {Answer::No, Answer::Yes};
    person.texts = {"by hand"};
    editDistributionEntry(deck, entries[2].ID, DistributionCell::Returned);
    editDistributionEntry(deck, entries[1].ID, DistributionCell::Actioned);
    editDistributionEntry(deck, entries[0].ID, DistributionCell::Comment);
    EXPECT_EQ(person.messages[0].text, "Has Ron Returned\r\n last revision Of BR-100-B");
    EXPECT_EQ(shown(), (QStringList{"ada@x.example:by hand", "Eva sent:", "Ron sent:first", "Ron:second"}));
    {
        struct : ScriptedPerson {
            std::optional<QString> input(const ask::Input&) override {
                BorrowedTable("DISTRIBUTION")
                    ->execute("UPDATE [DISTRIBUTION] SET [COMMENT] = 'A colleague''s' WHERE [ID] = ?", {id});
                return "his own";
            }
            qint32 id = 0;
        } slow;
        slow.id = entries[0].ID;
        slow.answers = {Answer::No};
        editDistributionEntry(deck, slow.id, DistributionCell::Comment);
        EXPECT_EQ(shown().value(0), "ada@x.example:A colleague's");
    }
    ask::answeredBy(&person);

    struct Sender : DistributionSender, StatusLine {
        void sendDistribution(const DocRecord&, const QStringList& recipients) override {
            sent.append(recipients);
        }
        void show(const QString& message) override { told = message; }
        void progress(int, const QString&) override {}
        Rows sent;
        QString told;
    } sender;
    const Provided<DistributionSender> centre(sender);
    const Provided<StatusLine> line(sender);
    SendDistributionEntries(recordOf(deck));
    EXPECT_EQ(sender.told, "");
    SendDistributionEntries(recordOf(parapet));
    EXPECT_EQ(sender.told, "Nobody on the list waits for this document");
    EXPECT_EQ(sender.sent, (Rows{{"ada@x.example", "Ron"}}));

    RemoveDistributionEntry(deck, entries[2].ID);
    EXPECT_EQ(person.messages.last().text, "This entry has been actioned so it can't be removed");
    person.answers = {Answer::No, Answer::Yes};
    RemoveDistributionEntry(deck, entries[0].ID);
    RemoveDistributionEntry(deck, entries[3].ID);
    EXPECT_EQ(shown(), (QStringList{"ada@x.example:A colleague's", "Eva sent:", "Ron sent:first"}));
    EXPECT_THROW(editDistributionEntry(deck, entries[3].ID, DistributionCell::Returned), Failure);

    ASSERT_TRUE(AddDistributionItem(deck, {"Zoe\r\n\r\nYour session has ended.\r\nPassword:", "01/02/2020"}));
    editDistributionEntry(deck, LoadDistributionList(deck).last().ID, DistributionCell::Comment);
    EXPECT_FALSE(person.inputs.last().text.contains('\n')) << "it is no question of the program's own";
}

TEST_P(DetailLists, FoldersListWhatMayBeSeenAndLoseOnlyTheChosenEntry) {
    glb_blnSecEditDoc = true;
    for (const DocKey& folder : {deck, parapet, hall})
        ASSERT_TRUE(Createfold(folder.DWGNO, "01", recordOf(folder).PROJECT, "MAIN"));
    const DocKey archivedMeanwhile{oldDeck.DWGNO, oldDeck.SHEETNO, "MAIN"},
        deletedMeanwhile{"BR-999", "01", "MAIN"};
    ASSERT_TRUE(addToFolder(deck, {hall, deletedMeanwhile, parapet, deck, archivedMeanwhile, parapet}));
    EXPECT_EQ(person.messages.value(0).text, "Document BR-999 Sht 01 is no longer there");
    ASSERT_TRUE(addToFolder(hall, {parapet}));
    EXPECT_FALSE(addToFolder(archivedMeanwhile, {parapet}));
    EXPECT_EQ(person.messages.last().text,
              "Folder " + oldDeck.DWGNO + " Sht " + oldDeck.SHEETNO + " is no longer there");
    const auto shown = [](const QString& project) {
        QStringList rows;
        for (const FolderRow& row : Loadfolders(project, "MAIN"))
            rows.append((row.isEntry ? "-" : "") + row.document.DWGNO);
        return rows.join(' ');
    };
    EXPECT_EQ(shown("BRIDGE"), "BR-100-B -BR-100-A -BR-200-B -SC-100-A BR-200-B");
    const QList<FolderRow> rows = Loadfolders("BRIDGE", "MAIN");
    EXPECT_EQ(rows[1].title, "Deck, plan");
    ASSERT_TRUE(Createfold(oldDeck.DWGNO, "01", "OLD", "ARCH"));
    EXPECT_EQ(Loadfolders("OLD", "ARCH").value(0).title, "Deck, plan")
        << "of a folder that is archived itself";

    removeFolderRow(rows[1]);  // lies in the archive, its folder doesn't
    removeFolderRow(rows[2]);  // is a folder itself, and is filed in another
    EXPECT_EQ(shown(allProjects), "BR-100-B -SC-100-A BR-200-B SC-100-A -BR-200-B");

    glb_ServerSettings.ProjectSecurity = true;
    SetProjectTrustee("ENGINEER", "P", "SCHOOL", TrusteeRights::all());
    glb_strUserName = "READER";
    EXPECT_EQ(shown(allProjects), "BR-100-B BR-200-B");
    person.answers = {Answer::No, Answer::Yes};
    removeFolderRow(rows[0]);
    EXPECT_EQ(shown(allProjects), "BR-100-B BR-200-B");
    removeFolderRow(rows[0]);
    EXPECT_EQ(shown(allProjects), "BR-200-B");
}

TEST_P(DetailLists, WhoMovesApplicationsPapersIsToldWhoseTheyStillAreAndWhatMayBePublic) {
    glb_blnSecEditDoc = true;
    const QScopedValueRollback<QString> field(glb_strSubIDField, "VMUSER4");
    ASSERT_TRUE(Createfold(deck.DWGNO, "01", "BRIDGE", "MAIN"));
    const BorrowedTable documents("NEWMAIN");
    for (const auto& [document, id] : {std::pair(deck, "SUB1"), std::pair(parapet, "SUB2")})
        documents->execute("UPDATE [NEWMAIN] SET [VMUSER4] = ? WHERE [DWGNO] = ?", {id, document.DWGNO});
    ASSERT_TRUE(addToFolder(deck, {notes}));
    EXPECT_TRUE(person.messages.isEmpty()) << "it says nothing";
    ASSERT_TRUE(addToFolder(deck, {parapet}));
    EXPECT_TRUE(person.messages.value(0).text.contains("VMUSER4 SUB2"));

    const QScopedValueRollback<bool> submissions(glb_blnTesser, true);
    const QScopedValueRollback<QString> reference(glb_strBcIDField, "VMUSER10");
    ForLifeCycle provider;
    const Provided<Publishing> publishing(provider);
    for (const DocKey& document : {notes, parapet}) subSetPublishTag(document, true);
    documents->execute("UPDATE [NEWMAIN] SET [VMUSER10] = '26/0141' WHERE [DWGNO] = ?", {deck.DWGNO});
    removeFolderRow({deck, parapet, true});
    EXPECT_EQ(person.messages.size(), 1) << "it was published with its own application";
    // It goes on in another application, and isn't taken off the first one's page from there.
    ASSERT_TRUE(Createfold(parapet.DWGNO, "01", "BRIDGE", "MAIN"));
    ASSERT_TRUE(addToFolder(parapet, {notes}));
    documents->execute("UPDATE [NEWMAIN] SET [VMUSER10] = '26/0152' WHERE [DWGNO] = ?", {parapet.DWGNO});
    removeFolderRow({deck, notes, true});
    EXPECT_TRUE(
        person.messages.last().text.startsWith("BR-300-A Sht. 01 may be on the web site under 26/0141"));
    removeFolderRow({parapet, parapet});
    EXPECT_TRUE(person.messages.last().text.contains("may be on the web site under 26/0152"));
    EXPECT_FALSE(ReturnFolderSubEntries(parapet).isEmpty()) << "he takes them off first";
}

TEST_P(DetailLists, AFolderIsChangedByThoseWhoMayEditItsDocument) {
    glb_strUserName = "READER";
    glb_ServerSettings.DocumentSecurity = true;
    const struct {
        bool own, trustee;
        int entries;
    } cases[] = {{false, true, 1}, {true, false, 1}, {true, true, 2}};
    for (const auto& [own, trustee, entries] : cases) {
        (void)Createfold(deck.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_TRUE(Addtofold(deck, parapet));
        SetDocTrustee("READER", "P", deck.DWGNO, "01", {true, true, trustee});
        glb_blnSecEditDoc = own;
        EXPECT_EQ(addToFolder(deck, {notes}), entries == 2);
        EXPECT_EQ(ReturnFolderSubEntries(deck).size(), entries);
        removeFolderRow({deck, parapet, true});
        EXPECT_EQ(ReturnFolderSubEntries(deck).contains(parapet), entries == 1);
        person.answers = {Answer::Yes};
        removeFolderRow({deck, deck});
        EXPECT_EQ(fnIsFolder(deck.DWGNO, "01", "MAIN"), entries == 1);
    }
}

TEST(FileCheck, ListsTheDocumentsOwnFiles) {
    const TestDataSet data;
    const DocRecord document = recordOf(notes);
    files::write(document.DWGFILE, QByteArray(1234, 'x'));
    files::write(document.FILEDESC + ".xcm", QByteArray(70, 'x'));
    files::write(document.FILEDESC + ".2.PDF", "another document");
    EXPECT_EQ(checkFiles(document).rows, (Rows{{".TXT", "Main File", "1.2Kb;"}, {".xcm", "", ".1Kb;"}}));
    EXPECT_EQ(checkFiles(document).path, "Supervisor rights required");

    files::remove(document.DWGFILE);
    glb_blnSecSuper = true;
    EXPECT_EQ(checkFiles(document).rows, (Rows{{".xcm", "", ".1Kb;"}}));
    EXPECT_EQ(checkFiles(document).path, document.FILEDESC);
}

TEST(TextChunks, HaveAtMostFiveLines) {
    const std::pair<QString, QStringList> cases[] = {
        {"", {}},
        {"A\n\nB", {"A\n\nB"}},
        {"A\r\nB\r\nC\r\nD\r\nE\r\nF\r\nG\r\n\r\n", {"A\r\nB\r\nC\r\nD\r\nE", "F\r\nG"}},
        {"\n\n\n\n\n\nA", {"", "A"}}};
    for (const auto& [text, chunks] : cases) EXPECT_EQ(SplitTextBy5Lines(text), chunks);
}

}  // namespace
