#include "parts/draft_sheet.h"

#include <gtest/gtest.h>

#include "desktop/desk_documents.h"
#include "parts/parts_fixture.h"
#include "platform/files/files.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trustees.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

namespace {

class DraftSheet : public testing::Test {
protected:
    DraftSheet() {
        LoadUserProfile("MANAGER");
        glb_IntCurrentDesktop = 0;
        addParts({"P-100"});
        data.databases.insert("CRVDB", "DSIZETBL", {"Dsize", "Filename"}, {"Draft A3", "A3.DFT"});
        data.databases.insert("CRVDB", "DSIZETBL", {"Dsize", "Filename"}, {"Draft A1", "LOST.DFT"});
        files::write(data.set.centralPath + "\\BORDERS\\A3.DFT", "border");
    }

    bool create(DocRecord& record, const QString& size) {
        return CreateDraftSheet(record, [&](const QStringList& sizes) {
            offered += sizes;
            return size;
        });
    }

    TestDataSet data;
    ScriptedPerson person;
    const DocRecord model = *findDocument("BR-100-B", "01", "MAIN");
    QStringList offered;
};

}  // namespace

TEST_F(DraftSheet, IsRegisteredOnceFromTheChosenBase) {
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {true, true});
    DocRecord draft = model, again = model;
    ASSERT_TRUE(create(draft, "Draft A3"));
    ASSERT_TRUE(create(again, "Draft A3"));
    EXPECT_EQ(offered, QStringList({"Draft A1", "Draft A3"}));
    EXPECT_EQ(again.FILEDESC, draft.FILEDESC);
    EXPECT_EQ(files::read(again.FILEDESC + again.EXT), "border");
    EXPECT_TRUE(again.DRGNO.endsWith("A1"));
    const QList<DocKey> sheet = {{"BR-100-B", "90", "MAIN"}};
    EXPECT_EQ(ReturnFolderSubEntries(GetDocKey(model)), sheet);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), sheet);
    EXPECT_EQ(docTrustees("BR-100-B", "90").size(), 2) << "the model's and its maker";
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(DraftSheet, IsAtItsModelsLevelAndPartOfItsChange) {
    const auto draftOf = [&](const QString& number, const QString& status) {
        DocRecord draft = findDocument(number, "01", "MAIN").value();
        draft.PARTNO = "P-100";
        draft.ISSUE = status;
        draft.APPROVED = draft.ACTIVEWFID = "ISN1";
        EXPECT_TRUE(create(draft, "Draft A3"));
        EXPECT_EQ(draft.ACTIVEWFID, "");
        return draft.ISSUE + ' ' + draft.TMPOS;
    };
    EXPECT_EQ(draftOf("SC-100-A", "40%-COMPLETE"), "40%-COMPLETE ");
    EXPECT_EQ(draftOf("BR-300-A", "IN-WORKFLOW"), "REGISTERED ");
    EXPECT_EQ(draftOf("BR-200-A", "ISSUED_"), "REGISTERED ");
    EXPECT_EQ(draftOf("BR-200-B", "RELEASED_FOR_CHANGE"), "RELEASED_FOR_CHANGE BR-200-A");
}

TEST_F(DraftSheet, IsCreatedOnlyWithTheRightToCreateButOpenedWithout) {
    const auto createAs = [&](const QString& user) {
        LoadUserProfile(user);
        DocRecord draft = model;
        return create(draft, "Draft A3");
    };
    EXPECT_FALSE(createAs("READER"));
    EXPECT_EQ(person.messages.value(0).text, "You do not have the rights to create new documents");
    EXPECT_TRUE(createAs("ENGINEER"));
    EXPECT_TRUE(createAs("READER"));
}

TEST_F(DraftSheet, LeavesNoTraceWhenItFails) {
    DocRecord noPart = model;
    noPart.PARTNO = "OTHER";
    // The register will refuse the draft's row, which has the model's number and title.
    data.databases.connection("CRVDB").execute("CREATE UNIQUE INDEX [ONCE] ON [NEWMAIN] ([DWGNO],[TITLE])");
    const QString folder = *fnGetProjectPath("BRIDGE");
    const QStringList filesBefore = files::list(folder);
    const struct {
        DocRecord record;
        QString size;
        int told;
    } cases[] = {{noPart, "Draft A3", 0}, {model, {}, 1}, {model, "Draft A1", 1}, {model, "Draft A3", 1}};
    for (auto [record, size, told] : cases) {
        person.messages.clear();
        EXPECT_FALSE(create(record, size));
        EXPECT_EQ(person.messages.size(), told);
        EXPECT_FALSE(CheckDocExists("BR-100-B", "90"));
        EXPECT_FALSE(fnIsFolder("BR-100-B", "01", "MAIN"));
        EXPECT_TRUE(GetDeskDocs(DeskDocs::All).isEmpty());
        EXPECT_EQ(files::list(folder), filesBefore);
    }
}
