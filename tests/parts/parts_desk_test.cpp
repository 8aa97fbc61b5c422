#include "parts/parts_desk.h"

#include <gtest/gtest.h>

#include "desktop/state.h"
#include "foundation/user.h"
#include "parts/parts_fixture.h"
#include "parts/where_used.h"
#include "register/references.h"
#include "register/trustees.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

namespace {

class PartsDesk : public testing::Test {
protected:
    PartsDesk() { addParts({"P-100", "P-200", "Q-1"}); }

    static QStringList load() {
        QStringList rows;
        LoadPartDesktop([&](const QList<PartDeskRow>& some) {
            for (const PartDeskRow& row : some) rows.append(row.part.PartNo + ' ' + row.document.DWGNO);
        });
        return rows;
    }
    static int kept() { return desktopDb().value("SELECT COUNT(*) FROM [PARTSEARCH]").toInt(); }
    static void hideDeckFromReader() {
        SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", TrusteeRights::all());
        glb_ServerSettings.DocumentSecurity = true;
        glb_strUserName = "READER";
    }

    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

TEST_F(PartsDesk, SearchesAddAndALoadDropsOnlyWhatIsGone) {
    desktopDb().execute("DROP TABLE [PARTSEARCH]");
    EXPECT_EQ(load(), QStringList());
    EXPECT_FALSE(PartQuerySearch({{"Group", "Ste", "SELECT", "GROUP"}}));
    EXPECT_TRUE(PartQuerySearch({{"No", "p-", "TEXT", "PARTNO"}, {"Group", "Steel", "SELECT", "GROUP"}}));
    EXPECT_TRUE(PartQuerySearch({{"No", "200", "TEXT", "PARTNO"}}));
    AddToPartSearch("GONE");
    EXPECT_EQ(load(), QStringList({"P-100 BR-100-B", "P-200 "}));
    EXPECT_EQ(kept(), 2);
    hideDeckFromReader();
    EXPECT_EQ(load(), QStringList({"P-100 ", "P-200 "}));
    EXPECT_TRUE(person.messages.isEmpty());

    data.databases.connection("PARTSDB").execute("DROP TABLE [PARTS]");
    EXPECT_EQ(load(), QStringList());
    EXPECT_EQ(kept(), 2);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].title, "Unable to carry out request");
}

TEST_F(PartsDesk, AsksAboutALongListAndHeedsTheIssuedOnlyRule) {
    using enum ask::Answer;
    ASSERT_TRUE(PartQuerySearch({}));
    glb_UserDeskSettings.Truncate = 2;
    for (const auto& [answer, rows] : {std::pair{Yes, 2}, {No, 3}, {Cancel, 0}}) {
        person.answers = {answer};
        EXPECT_EQ(load().size(), rows);
        EXPECT_FALSE(glb_blnBusy);
    }
    EXPECT_EQ(person.messages.last().text,
              "There are  3 parts about to load to your\r\n desktop. Truncate to 2 ?");
    glb_UserDeskSettings.Truncate = 3;
    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(load(), QStringList("P-100 BR-100-B"));
}

TEST_F(PartsDesk, WhereUsedAndReferencedListWhatTheUserMaySee) {
    const DocKey deck{"BR-100-B", "01", "MAIN"}, notes{"BR-300-A", "01", "MAIN"};
    for (const DocKey& user : {deck, notes}) {
        addRows(user, {{"Q-1", "1", 1}});
        AddReference(user, {"BR-200-B", "01", "MAIN"});
    }
    QList<QStringList> rows = {{"BR-100-B", "01", "P-100"}, {"BR-300-A", "01", ""}};
    EXPECT_EQ(whereUsed("Q-1"), rows);
    EXPECT_EQ(whereReferenced("BR-200-B", "01"), rows);
    hideDeckFromReader();
    rows.removeFirst();
    EXPECT_EQ(whereUsed("Q-1"), rows);
    EXPECT_EQ(whereReferenced("BR-200-B", "01"), rows);
}
