#include "startup/access_rights.h"

#include <gtest/gtest.h>

#include <QScopedValueRollback>
#include <array>

#include "config/state.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "startup/result_security.h"
#include "startup/user_groups.h"
#include "support/both_kinds.h"
#include "support/printing.h"

inline void PrintTo(const TrusteeRights& rights, std::ostream* out) {
    *out << rights.Exist << rights.View << rights.Edit << rights.Issue << rights.Supervise;
}

namespace {

constexpr TrusteeRights all = TrusteeRights::all(), none{}, see{true, true}, edit{true, true, true};

/// ENGINEER is logged on and belongs to CHECKERS. BRIDGE and the sheets of BR-100-B have trustees.
class AccessRights : public testing::Test {
protected:
    AccessRights() {
        glb_strUserName = "ENGINEER";
        LoadCacheGroupMember("ENGINEER");
        glb_ServerSettings.ProjectSecurity = glb_ServerSettings.DocumentSecurity = true;
        SetProjectTrustee("checkers", "G", "BRIDGE", see);
        SetProjectTrustee("READER", "P", "BRIDGE", edit);
        SetProjectTrustee("Engineer", "P", "BRIDGE", all);
    }
    static void compareWithTheRules();

    TestDataSet data;
};

}  // namespace

/// Asks for each document alone and for all together.
void AccessRights::compareWithTheRules() {
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {true, false, true});
    SetDocTrustee("CHECKERS", "G", "BR-100-B", "01", {false, false, false, true});
    SetDocTrustee("READER", "P", "BR-100-B", "02", all);
    SetDocTrustee("DESIGN", "G", "BR-100-B", "02", all);

    const struct {
        ProjectSheet sheet;
        const char* user;
        TrusteeRights both, projects, documents;
    } cases[] = {
        {{"BR-100-B", "01", "BRIDGE"}, "ENGINEER", {true, false, true, true}, see, {true, false, true, true}},
        {{"br-100-b", "02", "bridge"}, "ENGINEER", none, see, none},
        {{"BR-200-B", "01", "BRIDGE"}, "ENGINEER", see, see, all},
        {{"SC-100-A", "01", "SCHOOL"}, "ENGINEER", all, all, all},
        {{"SC-100-A", "01", ""}, "ENGINEER", all, all, all},
        {{"BR-100-B", "02", "BRIDGE"}, "MANAGER", all, see, all},
    };
    QList<ProjectSheet> sheets;
    for (const auto& one : cases) sheets.append(one.sheet);

    for (const int switches : {0, 1, 2, 3}) {
        glb_ServerSettings.ProjectSecurity = switches & 1;
        glb_ServerSettings.DocumentSecurity = switches & 2;
        for (qsizetype i = 0; i < sheets.size(); ++i) {
            const auto& [sheet, user, both, projects, documents] = cases[i];
            const TrusteeRights expected = std::array{all, projects, documents, both}[size_t(switches)];
            SCOPED_TRACE(testing::Message() << "case " << i << ", switches " << switches);
            EXPECT_EQ(GetDocRights(sheet.DWGNO, sheet.SHEETNO, sheet.PROJECT, user), expected);
            EXPECT_EQ(GetDocRights(sheets, user)[i], expected);
        }
    }
}

TEST_F(AccessRights, AreThoseOfTheSheetBeforeThoseOfItsProject) {
    compareWithTheRules();
}

TEST_F(AccessRights, AreTheSameOnAServer) {
    const MovedToServer there(data);
    compareWithTheRules();
}

TEST_F(AccessRights, StrikeFoundDocumentsThatTheUserMayNotSee) {
    glb_blnSecEditDoc = true;
    SetDocTrustee("READER", "P", "BR-300-A", "01", all);
    const char* staged[][4] = {
        {"BR-100-B", "01", "MAIN", ""},    {"BR-100-B", "01", "ARCH", ""},
        {"SC-100-A", "01", "", ""},        {"BR-100-A", "01", "", "SCHOOL"},
        {"OLD-1", "01", "SCAN", "BRIDGE"}, {"BR-300-A", "01", "MAIN", ""},
        {"LOST-1", "01", "", "SCHOOL"},    {"", "", "", ""},
    };
    for (const auto& [number, sheet, source, project] : staged)
        desktopDb().execute(
            "INSERT INTO [TempDesktop] ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[ACCESS]) VALUES (?,?,?,?,-1)",
            {number, sheet, source, project});

    struct Shown : StatusLine {
        Provided<StatusLine> here{*this};
        void show(const QString& message) override { texts.append(message); }
        void progress(int done, const QString& caption) override {
            texts.append(QString::number(done) + caption);
        }
        QStringList texts;
    } shown;
    EXPECT_EQ(CheckResultSecurity("TempDesktop"), 5);
    const QString said = shown.texts.join('|');  // with what is done so far where it takes long
    EXPECT_TRUE(said.startsWith("Checking Security|0|") && said.endsWith("|0|")) << said.toStdString();

    QStringList rows;
    auto row = desktopDb().read("SELECT [DWGNO],[DBSOURCE],[PROJECT],[ACCESS] FROM [TempDesktop]");
    while (row.next()) rows.append(QStringList{row.text(0), row.text(1), row.text(2), row.text(3)}.join(' '));
    EXPECT_EQ(rows, (QStringList{"BR-100-B MAIN BRIDGE 0", "SC-100-A MAIN SCHOOL 1",
                                 "BR-100-A ARCH SCHOOL 10", "OLD-1 SCAN BRIDGE 8", "LOST-1  SCHOOL 0"}));
}

TEST_F(AccessRights, AreThoseOfTheArchivedRowsProjectWhereTheDocumentHasNone) {
    data.databases.connection("CRVDB").execute(
        "UPDATE [NEWMAIN] SET [PROJECT] = '' WHERE [DWGNO] = 'SC-100-A'");
    data.databases.connection("ARCHDB").execute("UPDATE [NEWMAIN] SET [DWGNO] = 'SC-100-A'");
    for (const auto& [user, knows] : {std::pair("READER", true), {"CLIENT", false}}) {
        glb_strUserName = user;
        LoadCacheGroupMember(user);
        EXPECT_EQ(mayKnowOf({{"SC-100-A", "01", "MAIN"}}), QList<bool>{knows}) << user;
    }
}

TEST_F(AccessRights, HideDraftsFromWhoSeesIssuedDocumentsOnlyAndNotWhatWasReplaced) {
    glb_strUserName = builtInManager;
    const QScopedValueRollback issuedOnly(glb_blnSecIssuedDocOnly, true);
    EXPECT_EQ(mayKnowOf({{"BR-100-B", "01", "MAIN"}, {"BR-300-A", "01", "MAIN"}, {"BR-100-A", "01", "MAIN"}}),
              QList<bool>({true, false, true}));
}

TEST_F(AccessRights, ShowOnTheDeskWithWhatHoldsADocumentUp) {
    glb_blnSecEditDoc = true;
    const struct {
        const char *number, *source, *use, *place;
        int code;
        const char* location = "";
    } cases[] = {
        {"SC-100-A", "MAIN", "NO", "ONLINE", 1},
        {"BR-100-B", "MAIN", "NO", "", 0},
        {"SC-100-A", "", "BY ENGINEER", "ONLINE", 2},
        {"SC-100-A", "MAIN", "BY READER", "ONLINE", 3},
        {"SC-100-A", "MAIN", "NO", "OFFLINE", 4},
        {"OLD-1", "SCAN", "BY READER", "OFFLINE", 8},
        {"BR-100-A", "ARCH", "NO", "ONLINE", 10},
        {"SC-100-A", "MAIN", "NO", "REMOTE", 4, "LAPTOP"},
        {"SC-100-A", "MAIN", "NO", "REMOTE", 1, "REMOTE<Site visit"},
        {"SC-100-A", "MAIN", "NO", "REMOTE", 1, "ONLINE"},
    };
    for (const auto& [number, source, use, place, code, location] : cases) {
        DocRecord document;
        document.LOCATION = location;
        document.DWGNO = number;
        document.SHEETNO = "01";
        document.DBSOURCE = source;
        document.USE = use;
        document.ONLINE = place;
        EXPECT_EQ(accessCodes({&document}).first(), code) << number << " " << use << " " << place;
    }
}
