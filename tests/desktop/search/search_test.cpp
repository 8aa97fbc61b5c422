#include "desktop/search/search.h"

#include <gtest/gtest.h>

#include <QTimer>

#include "desktop/desk_documents.h"
#include "desktop/state.h"
#include "foundation/status_line.h"
#include "platform/files/lines.h"
#include "register/state.h"
#include "register/trustees.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/server_data_set.h"

namespace {

const DocKey deck{"BR-100-B", "01", "MAIN"}, sections{"BR-100-B", "02", "MAIN"},
    parapet{"BR-200-B", "01", "MAIN"}, notes{"BR-300-A", "01", "MAIN"}, hall{"SC-100-A", "01", "MAIN"},
    oldDeck{"BR-100-A", "01", "ARCH"}, scan{"OLD-1", "01", "SCAN"};

/// The registers of a data set of either kind, and an empty first tray.
class Searches : public testing::TestWithParam<database::Kind> {
protected:
    Searches() {
        glb_IntCurrentDesktop = 0;
        if (GetParam() == database::Kind::Server) server.emplace(data);
    }
    ~Searches() override {
        glb_UserDeskSettings = {};
        glb_blnSQLLog = glb_blnClosing = glbInterrupt = false;
    }

    static QList<DocKey> tray() { return GetDeskDocs(DeskDocs::All); }
    void put(const DocKey& document, const QString& title) {
        const BorrowedTable table("NEWMAIN", document.DBSOURCE);
        table->execute("INSERT INTO " + table.quoted() + " ([DWGNO],[SHEETNO],[TITLE]) VALUES (?,?,?)",
                       {document.DWGNO, document.SHEETNO, title});
    }
    /// Finds the deck, and takes minutes for the other documents.
    Condition endless() {
        for (int i = 0; i < 300; ++i) put({QString("X-%1").arg(i, 3, 10, QChar('0')), "01", "MAIN"}, "X");
        return {
            "[DWGNO] = 'BR-100-B' OR (SELECT COUNT(*) FROM [NEWMAIN] AS a, [NEWMAIN] AS b, [NEWMAIN] AS c, "
            "[NEWMAIN] AS d WHERE a.[REV] + b.[REV] + c.[REV] + d.[REV] = -1) > 0"};
    }

    TestDataSet data;
    std::optional<ServerDataSet> server;
    ScriptedPerson person;
};

}  // namespace

TEST_P(Searches, FindEachDocumentInTheFirstOfItsRegisters) {
    put({"OLD-1", "01", "ARCH"}, "Old bridge");
    put({"NEWMAIN-1", "01", "ARCH"}, "The newmain of O'Brien");
    const struct {
        const char* scope;
        Condition wanted;
        QList<DocKey> found;
    } cases[] = {
        {"", columnContains("TITLE", "PLAN"), {deck, hall}},
        {"ACTIVE", columnContains("TITLE", "plan") && columnIs("PROJECT", "BRIDGE"), {deck, scan}},
        {"MAINARCH", columnBeginsWith("DWGNO", "BR-100"), {oldDeck, deck, sections}},
        {"ALL", columnBeginsWith("DWGNO", "OLD"), {scan}},
        {"ARCHSCAN", columnContains("TITLE", "old"), {scan}},
        {"ARCH", columnContains("TITLE", "old"), {{"OLD-1", "01", "ARCH"}}},
        {"ALL", columnContains("TITLE", "NEWMAIN of O'"), {{"NEWMAIN-1", "01", "ARCH"}}},
    };
    for (const auto& each : cases) {
        person.answers = {ask::Answer::Yes};
        EXPECT_TRUE(SQLSearchByADO(each.scope, each.wanted));
        EXPECT_EQ(tray(), each.found) << each.scope;
    }
    EXPECT_EQ(person.messages.constLast().text,
              "Vellumark has found Approx..1 item(s)\r\nto put on your desktop ! Accept ?");
    EXPECT_EQ(person.messages.size(), 7);
}

TEST_P(Searches, ReplaceTheTrayOrAddToIt) {
    const auto search = [&](const Condition& wanted) {
        person.answers = {ask::Answer::Yes};
        EXPECT_TRUE(SQLSearchByADO("MAIN", wanted));
        return tray();
    };
    EXPECT_EQ(search(columnBeginsWith("DWGNO", "BR-100")), (QList{deck, sections}));
    SaveDeskDocMark(sections, true);
    EXPECT_EQ(search(columnIs("SHEETNO", "02") || columnIs("DWGNO", "BR-300-A")), (QList{sections, notes}));
    EXPECT_TRUE(GetDeskDocs(DeskDocs::Selected).isEmpty()) << "nobody has ticked what was found";
    SaveDeskDocMark(sections, true);

    glb_UserDeskSettings.ReplaceDesktop = false;
    EXPECT_EQ(search(columnBeginsWith("DWGNO", "BR-100")), (QList{deck, sections, notes}));
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList{sections});

    // The same number from another register is another document.
    glb_UserDeskSettings.ReplaceDesktop = true;
    put({"BR-100-B", "02", "ARCH"}, "Sections of old");
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(SQLSearchByADO("ARCH", columnIs("SHEETNO", "02")));
    EXPECT_EQ(tray(), (QList<DocKey>{{"BR-100-B", "02", "ARCH"}}));
    EXPECT_TRUE(GetDeskDocs(DeskDocs::Selected).isEmpty());
}

TEST_P(Searches, OfferToTakeOnlySomeOfMany) {
    glb_UserDeskSettings.Truncate = 2;
    const Condition bridge = columnIs("PROJECT", "BRIDGE");
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_TRUE(SQLSearchByADO("ALL", bridge));
    EXPECT_EQ(tray().size(), 7);
    EXPECT_TRUE(std::exchange(glb_blnWholeList, false));
    const ask::Message& question = person.messages.constFirst();
    EXPECT_EQ(question.text,
              "Your search would return at least 5 documents.\r\n(NB:may be many more)\r\nWould you like to "
              "truncate this to 2");
    EXPECT_EQ(question.title, "Search Results High");
    EXPECT_EQ(question.icon, ask::Icon::Information);
    EXPECT_EQ(question.buttons, ask::Buttons::YesNo);
    EXPECT_EQ(question.defaultButton, 2);

    // Those that he may not see don't count among the two.
    glb_strUserName = "READER";
    glb_ServerSettings.DocumentSecurity = true;
    for (const DocKey& hidden : {deck, sections})
        SetDocTrustee("ENGINEER", "P", hidden.DWGNO, hidden.SHEETNO, TrusteeRights::all());
    EXPECT_TRUE(SQLSearchByADO("ALL", bridge));
    EXPECT_EQ(tray().size(), 2);
    EXPECT_FALSE(tray().contains(deck) || tray().contains(sections));
    EXPECT_TRUE(person.messages.constLast().text.contains("at least 3 documents"));
    EXPECT_EQ(person.messages.size(), 2) << "who has answered isn't asked again";
}

TEST_P(Searches, LeaveTheTrayAsItWas) {
    person.answers = {ask::Answer::Yes, ask::Answer::No};
    EXPECT_TRUE(SQLSearchByADO("MAIN", columnIs("DWGNO", "BR-300-A")));
    const auto refused = [&](const QString& scope, const Condition& wanted) {
        EXPECT_FALSE(SQLSearchByADO(scope, wanted));
        EXPECT_EQ(tray(), QList{notes});
        return person.messages.constLast();
    };
    EXPECT_TRUE(refused("MAIN", columnIs("SHEETNO", "01")).text.contains("Approx..5 item(s)"));

    const QString nothing =
        "Vellumark was unable to find any items\r\nmatching your search criteria ! \r\nThey may already be "
        "on "
        "you desktop list";
    EXPECT_EQ(refused("MAIN", columnIs("DWGNO", "GONE")).text, nothing);
    glb_strUserName = "READER";
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", "BR-200-B", "01", TrusteeRights::all());
    EXPECT_EQ(refused("MAIN", columnIs("DWGNO", "BR-200-B")).text, nothing);
    glb_UserDeskSettings.Truncate = 0;
    EXPECT_EQ(refused("MAIN", columnIs("DWGNO", "BR-200-B")).text, nothing);
    EXPECT_EQ(person.messages.size(), 5) << "what he may not see is not offered to him either";

    for (const auto& [scope, wanted] : {std::pair<QString, Condition>{"EVERYWHERE", {}},
                                        {"MAIN", columnIs("COLOUR", "red")},
                                        {"ALL", {"[DWGNO] = = ?", {"1"}}}})
        EXPECT_TRUE(refused(scope, wanted).text.startsWith("The query you tried to perform is Invalid\r\n"));
    EXPECT_EQ(person.messages.size(), 8);
    if (GetParam() == database::Kind::File) {
        EXPECT_EQ(refused("MAIN", {"[DATE] > #31/02/2024#"}).text,
                  "The date format of your data set may be wrong\r\nPlease run Workstation Config");
    }
}

TEST_P(Searches, CanBeStopped) {
    struct Line : StatusLine {
        Provided<StatusLine> here{*this};
        void show(const QString& message) override { texts.append(message); }
        void progress(int, const QString& caption) override { bar = caption; }
        QStringList texts;
        QString bar;
    } line;
    const Condition wanted = endless();
    QString bar;
    const auto stop = [&] {
        QTimer::singleShot(100, [&] {
            bar = line.bar;
            glbInterrupt = true;  // as a click on the bar does
        });
    };
    person.answers = {ask::Answer::Yes};
    stop();
    // A server sends nothing before it has found all.
    const bool some = GetParam() == database::Kind::File;
    EXPECT_EQ(SQLSearchByADO("ALL", wanted), some);
    EXPECT_EQ(tray(), (some ? QList{deck, sections} : QList<DocKey>()));
    EXPECT_EQ(bar, " 0%");
    EXPECT_EQ(line.texts.constFirst(), "Searching for Matching entries");
    EXPECT_TRUE(line.bar.isEmpty() && line.texts.constLast().isEmpty());
    EXPECT_EQ(person.messages.size(), 1) << "the other registers are not searched";

    // Who leaves the program isn't asked anything.
    glb_blnClosing = true;
    stop();
    EXPECT_FALSE(SQLSearchByADO("ALL", wanted));
    EXPECT_EQ(person.messages.size(), 1);
}

TEST_P(Searches, AreLoggedWhereTheSiteWantsIt) {
    glb_blnSQLLog = true;
    person.answers = {ask::Answer::No};
    EXPECT_FALSE(SQLSearchByADO("MAINARCH", columnContains("TITLE", "deck")));
    const QStringList lines = files::readLines(data.set.centralPath + "\\SQL-Log.txt");
    ASSERT_EQ(lines.size(), 2);
    EXPECT_TRUE(lines[0].startsWith("SQLSearchByADO,MAIN,SELECT [DWGNO]"));
    EXPECT_TRUE(lines[1].startsWith("SQLSearchByADO,ARCH,SELECT [DWGNO]"));
    EXPECT_TRUE(lines[1].endsWith("WHERE [TITLE] LIKE ? ('%deck%')"));
}

INSTANTIATE_TEST_SUITE_P(All, Searches, testing::Values(database::Kind::File, database::Kind::Server),
                         [](const auto& kind) {
                             return kind.param == database::Kind::File ? "File" : "Server";
                         });
