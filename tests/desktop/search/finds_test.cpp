#include <gtest/gtest.h>

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/search/personal.h"
#include "desktop/search/quick_find.h"
#include "desktop/search/tree_searches.h"
#include "platform/clock/clock.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "support/data_set.h"
#include "support/databases.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/server_data_set.h"

namespace {

const DocKey notes{"BR-300-A", "01", "MAIN"};

/// A person who takes what is found; one document lies in his tray already.
class Finds : public testing::TestWithParam<database::Kind> {
protected:
    Finds() {
        glb_IntCurrentDesktop = 0;
        if (GetParam() == database::Kind::Server)
            server.emplace(data, QStringList{"MAILTBL", "WORKFLOWDOCS"});
        EXPECT_TRUE(AddToDeskTable({.DWGNO = notes.DWGNO, .SHEETNO = notes.SHEETNO, .DBSOURCE = "MAIN"},
                                   "DESKTABLE0"));
    }
    ~Finds() override { glb_blnSecIssuedDocOnly = false; }

    /// What lies in the tray after a search; nothing if the tray stayed as it was.
    template <typename Search>
    QString found(Search search) {
        const QList<DocKey> before = GetDeskDocs(DeskDocs::All);
        person.answers = {ask::Answer::Yes};
        if (!search()) {
            EXPECT_EQ(GetDeskDocs(DeskDocs::All), before);
            return {};
        }
        QStringList documents;
        for (const DocKey& one : GetDeskDocs(DeskDocs::All)) documents.append(one.DWGNO + ':' + one.SHEETNO);
        return documents.join(' ');
    }
    static void execute(const QString& statement, const database::Values& values = {}) {
        BorrowedTable("NEWMAIN", "MAIN")->execute(statement, values);
    }

    TestDataSet data;
    std::optional<ServerDataSet> server;
    ScriptedPerson person;
};

}  // namespace

TEST_P(Finds, ByNumberTakesItsBeginning) {
    execute("UPDATE [NEWMAIN] SET [DWGNO] = 'O''BRIEN_\u0131\u00DF' WHERE [DWGNO] = 'SC-100-A'");
    const auto find = [&](const QString& typed, const QString& scope) {
        person.texts = {typed};
        return found([&] { return QuickFindByNumber(scope); });
    };
    EXPECT_EQ(find(" br-2 ", "MAIN"), "BR-200-A:01 BR-200-B:01");
    EXPECT_EQ(find("*0-a", "MAIN"), "BR-200-A:01 BR-300-A:01");
    EXPECT_EQ(find("o'brien_\u0131\u00DF", "MAIN"), "O'BRIEN_\u0131\u00DF:01");
    execute("UPDATE [NEWMAIN] SET [DWGNO] = 'STRASSE 1' WHERE [PROJECT] = 'SCHOOL'");
    EXPECT_EQ(find("stra\u00DFe", "MAIN"), "STRASSE 1:01") << "as received names are read";
    if (QLocale::system().language() == QLocale::Turkish) {
        execute("UPDATE [NEWMAIN] SET [DWGNO] = 'Kiriş 1' WHERE [PROJECT] = 'SCHOOL'");
        EXPECT_EQ(find("KİRİŞ", "MAIN"), "Kiriş 1:01");
    }
    EXPECT_EQ(find("OLD", "ACTIVE"), "OLD-1:01");
    EXPECT_EQ(find(" ", "SCAN"), "OLD-1:01");
    EXPECT_EQ(person.inputs[0].text, "Please enter Document Number prefix");
    EXPECT_EQ(person.inputs[0].title, "Quick Find - Main Database");

    const auto asked = person.messages.size();
    EXPECT_EQ(find("", "MAIN"), "");
    EXPECT_EQ(found([] { return QuickFindByNumber("MAIN"); }), "") << "cancelled";
    EXPECT_EQ(person.messages.size(), asked);
}

TEST_P(Finds, ByPartNumberShowsNobodyWhatIsKeptFromHim) {
    const auto find = [&](const QString& typed) {
        person.texts = {typed};
        return found(QuickFindByPartNumber);
    };
    EXPECT_EQ(find("-10"), "BR-100-B:01");
    EXPECT_TRUE(person.messages.isEmpty());

    glb_ServerSettings.DocumentSecurity = true;
    glb_strUserName = "READER";
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", TrusteeRights::all());
    for (const char* typed : {"-10", "no such part"}) {
        EXPECT_EQ(find(typed), "");
        EXPECT_EQ(person.messages.constLast().text, "There are no drawings that match you criteria");
        EXPECT_EQ(person.messages.constLast().title, "No Matches");
    }
}

TEST_P(Finds, PreviousVersionsComeBesideWhatLiesInTheTray) {
    const auto archive = [&](const QString& number, const QString& legend) {
        const BorrowedTable table("NEWMAIN", "ARCH");
        table->execute("INSERT INTO " + table.quoted() +
                           " ([DWGNO],[SHEETNO],[REVDESCRIPTION],[ISSUE]) VALUES (?,'01',?,'ARCHIVED')",
                       {number, legend});
    };
    archive("BR-100/0", "0");    // it came without a revision
    archive("BR-100-10A", "A");  // of another drawing
    const DocRecord deck = *ReadRdb("BR-100-B", "01", "MAIN");
    const auto versions = [&](DocRecord of) { return found([&] { return FindPreviousVersions(of); }); };
    // It lay there before somebody archived it.
    EXPECT_TRUE(AddToDeskTable({.DWGNO = "BR-100-A", .SHEETNO = "01", .DBSOURCE = "MAIN"}, "DESKTABLE0"));
    EXPECT_EQ(versions(deck), "BR-100-A:01 BR-100/0:01 BR-300-A:01");
    EXPECT_EQ(GetDeskDocs(DeskDocs::All)[1].DBSOURCE, "ARCH") << "the next load would take it out";

    DocRecord other = deck;
    other.REVDESCRIPTION = "C";
    EXPECT_EQ(versions(other), "") << "the archive has no BR-100-B";
    other.REVDESCRIPTION = other.DWGNO;
    EXPECT_EQ(versions(other), "");

    ClearDeskTray(0);
    archive("PLAN 7.", "D");  // its number doesn't end in its revision
    other.DWGNO = "PLAN 7./E";
    other.REVDESCRIPTION = "E";
    EXPECT_EQ(versions(other), "PLAN 7.:01");

    ClearDeskTray(0);
    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(versions(deck), "");
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_P(Finds, OfTheTreeTakeWholeNamesAndWholeDays) {
    execute("UPDATE [NEWMAIN] SET [PROJECT] = 'St John''s' WHERE [DWGNO] LIKE 'BR-200%'");
    const auto project = [] { return SearchTreeNode("PROJECT", "St John's"); };
    EXPECT_EQ(found(project), "BR-200-A:01 BR-200-B:01");

    const QDate today(2026, 3, 10);
    const auto date = [&](const QString& number, const QDateTime& when) {
        execute("UPDATE [NEWMAIN] SET [DATE] = ? WHERE [DWGNO] = ?", {when, number});
    };
    execute("UPDATE [NEWMAIN] SET [DATE] = NULL");
    date("BR-200-A", today.addDays(-8).endOfDay());
    date("BR-200-B", today.addDays(-7).startOfDay());
    date("BR-300-A", today.addDays(1).endOfDay());
    date("SC-100-A", today.addDays(2).startOfDay());
    clocks::hold({today, QTime(15, 0)});
    EXPECT_EQ(found([] { return SearchByDocDate(7); }), "BR-200-B:01 BR-300-A:01");
    EXPECT_EQ(found([] { return SearchByDocDate(1); }), "BR-300-A:01");
    clocks::hold({});

    const auto savedSearch = [] { return SearchTreeNode("SAVEDSEARCHES", "WHERE [DWGNO] LIKE 'BR-200%'"); };
    EXPECT_EQ(found(savedSearch), "BR-200-A:01 BR-200-B:01");
    glb_UserDeskSettings.Truncate = 1;
    EXPECT_EQ(found([] { return SearchTreeNode("SAVEDSEARCHES", "ORDER BY [DWGNO] DESC"); }), "SC-100-A:01");
    glb_UserDeskSettings.Truncate = 25;
    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(found(savedSearch), "BR-200-A:01");
    EXPECT_EQ(found(project), "BR-200-A:01");

    EXPECT_EQ(found([] { return SearchTreeNode("SAVEDSEARCHES", "; DELETE FROM [NEWMAIN]"); }), "");
    EXPECT_TRUE(person.messages.constLast().text.startsWith("The query you tried to perform is Invalid\r\n"));
}

TEST_P(Finds, OfMessagesAndWorkflowsAreForThePersonHimself) {
    const QString columns = "INSERT INTO [MAILTBL] ([ID],[TO],[Attachment]) VALUES (?,?,?)";
    execute(columns, {"1", "MANAGER", "GONE-1; BR-200-A,01,MAIN"});
    execute(columns, {"2", "READER;manager", "BR-100-B,02,MAIN;BR-100-B,01,MAIN"});
    execute(columns, {"3", "MANAGER;READER", "OLD-1,01,SCAN"});
    execute(columns, {"4", "SITE MANAGER;READER", "BR-200-A,01,MAIN"});
    execute(columns, {"5", "MANAGER", {}});
    EXPECT_EQ(found(LoadMailInTray), "BR-100-B:01 BR-100-B:02 BR-200-A:01 OLD-1:01");

    const QString run = "INSERT INTO [WORKFLOWDOCS] ([DocId],[Waiting],[SubMit],[Document]) VALUES (?,?,?,?)";
    execute(run, {"CN1", "MANAGER ", "READER", "BR-100-B,01,MAIN"});
    execute(run, {"CN2", "READER", "MANAGER", "BR-200-B,01,MAIN"});
    EXPECT_EQ(found([] { return SearchWorkflowDocs("IN"); }), "BR-100-B:01");
    EXPECT_EQ(found([] { return SearchWorkflowDocs("OUT"); }), "BR-200-B:01");
}

INSTANTIATE_TEST_SUITE_P(All, Finds, everyKind, kindName);
