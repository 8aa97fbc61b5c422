#include "register/change.h"

#include <gtest/gtest-spi.h>

#include "foundation/report.h"
#include "platform/wait/wait.h"
#include "register/history.h"
#include "register/read.h"
#include "register/save.h"
#include "support/both_kinds.h"
#include "support/failing_calls.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class ChangeDocument : public OnBothKinds {
protected:
    static DocRecord stored() { return findDocument("BR-100-B", "01", "MAIN").value(); }
    static DocRecord with(DocRecord document, QString DocRecord::*member, const QString& value) {
        document.*member = value;
        return document;
    }
    const DocRecord read = stored();
    ScriptedPerson person;
};
ON_FILES_AND_SERVER(ChangeDocument);

}  // namespace

TEST_P(ChangeDocument, TwoPeopleWhoChangeDifferentFieldsBothKeepTheirChange) {
    ASSERT_TRUE(changeDocument(read, with(read, &DocRecord::TITLE, "Deck")));
    DocRecord second = with(read, &DocRecord::APPROVED, "CHECKER");
    second.NOTES = "Checked";
    second.ISSDATE = QDate(2004, 3, 1).startOfDay();
    second.TIMETAKEN = 0.1;
    second.REV = 7;
    second.ARCHIVE = true;
    const ChangeResult result = changeDocument(read, second);
    ASSERT_TRUE(result) << result.error.toStdString();
    EXPECT_EQ(stored(), with(second, &DocRecord::TITLE, "Deck"));
    EXPECT_EQ(result.document, stored());
    // Every type of value can be the condition of the next change.
    EXPECT_TRUE(changeDocument(result.document, read));
    EXPECT_EQ(stored(), read);
    // Somebody has had it open meanwhile, and frees it in another way than it was registered.
    const DocRecord free = with(read, &DocRecord::USE, "No");
    ASSERT_TRUE(changeDocument(read, with(read, &DocRecord::USE, "NO")));
    EXPECT_TRUE(changeDocument(free, with(free, &DocRecord::TITLE, "Deck"), {"USE"}));
}

TEST(ChangeDocuments, WhoseTextsAnotherProgramHasStoredInLettersOfItsOwn) {
    const TestDataSet data;
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [TITLE] = CAST(X'436166E9' AS TEXT)");
    const DocRecord read = findDocument("BR-100-B", "01", "MAIN").value();
    DocRecord wanted = read;
    wanted.TITLE = "Café";
    const ChangeResult result = changeDocument(read, wanted);
    EXPECT_TRUE(result) << result.error.toStdString();
    EXPECT_EQ(findDocument("BR-100-B", "01", "MAIN")->TITLE, "Café");
    EXPECT_EQ(changeDocument(read, wanted).outcome, ChangeResult::ChangedMeanwhile);
}

TEST_P(ChangeDocument, SaysWhyItWasNotDone) {
    ASSERT_TRUE(changeDocument(read, with(read, &DocRecord::USE, "ANN")));
    const ChangeResult second = changeDocument(read, with(read, &DocRecord::USE, "BOB"));
    EXPECT_EQ(second.outcome, ChangeResult::ChangedMeanwhile);
    EXPECT_EQ(second.document.USE, "ANN");
    const DocRecord retitled = with(read, &DocRecord::TITLE, "Deck");
    EXPECT_EQ(changeDocument(read, retitled, {"USE"}).outcome, ChangeResult::ChangedMeanwhile);
    EXPECT_EQ(changeDocument(read, with(read, &DocRecord::DWGNO, "BR-200-B")).outcome, ChangeResult::Failed);
    EXPECT_EQ(changeDocument(with(read, &DocRecord::DBSOURCE, "LOG"), retitled).outcome,
              ChangeResult::Failed);
    DocRecord elsewhere = with(retitled, &DocRecord::DBSOURCE, "MIAN");
    EXPECT_FALSE(fnSaveDoc(elsewhere, SaveMode::Old));
    EXPECT_EQ(stored(), with(read, &DocRecord::USE, "ANN"));

    ASSERT_TRUE(changeDocument(read, with(read, &DocRecord::DWGNO, "BR-101-B")));
    EXPECT_EQ(changeDocument(read, retitled).outcome, ChangeResult::Gone);
    DocRecord next = with(read, &DocRecord::TITLE, "Stairs");
    next.DATE = read.DATE.addDays(1);
    ASSERT_TRUE(fnSaveDoc(next, SaveMode::New));
    EXPECT_EQ(changeDocument(read, with(read, &DocRecord::NOTES, "Wider")).outcome, ChangeResult::Gone);
    EXPECT_EQ(stored().NOTES, next.NOTES);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_P(ChangeDocument, IsDoneWhenItIsStoredWhicheverQuestionTheServerRefuses) {
    DocRecord wanted = read;
    bool isRefused = true;
    for (int call = 1; isRefused; ++call) {
        const DocRecord before = stored();
        wanted.DATE = wanted.DATE.addDays(1);
        failing::begin({}, {.calls = failing::Calls::Asking, .call = call, .reason = 1});
        const ChangeResult result = changeDocument(before, wanted);
        failing::end();
        isRefused = !failing::struck().isEmpty();
        EXPECT_EQ(bool(result), stored().DATE == wanted.DATE) << call << ' ' << result.error.toStdString();
    }
}

TEST_P(ChangeDocument, NeverReplacesWhatSomebodyHasWrittenSinceTheLastLook) {
    const ChangeResult result = changeDocument(GetDocKey(read), [&](const DocRecord& now) {
        EXPECT_TRUE(changeDocument(now, with(now, &DocRecord::USE, "ANN")));
        return with(now, &DocRecord::USE, "BOB");
    });
    EXPECT_EQ(result.outcome, ChangeResult::ChangedMeanwhile);
    EXPECT_EQ(stored().USE, "ANN");
}

TEST_P(ChangeDocument, AFailureInsideATransactionIsToldAfterTheRollback) {
    const BorrowedTable history("HISTORY");
    history->execute("DROP TABLE " + history.quoted());
    EXPECT_FALSE(attempt("Issue:", [&] {
        database::Transaction whole(*history);
        ASSERT_TRUE(changeDocument(read, with(read, &DocRecord::TITLE, "Deck")));
        if (AddHistoryItem(GetDocKey(read), {"A", "B"})) whole.commit();
    }));
    EXPECT_EQ(stored(), read);
    EXPECT_EQ(person.messages.size(), 1);
    EXPECT_FALSE(HistArch("BR-100-B", "01"));

    const database::Transaction open(*history);
    EXPECT_NONFATAL_FAILURE(waits::yield(), "Inside a transaction");
    EXPECT_NONFATAL_FAILURE(ask::message("Saved"), "Inside a transaction");
}
