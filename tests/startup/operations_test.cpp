#include "startup/operations.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "register/remote.h"
#include "register/trustees.h"
#include "startup/user_profile.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

using O = Operation;

/// Every operation, up to the last of the enumeration.
const QList<O> everything = [] {
    QList<O> all;
    for (int one = 0; one <= int(O::AskToPublish); ++one) all.append(O(one));
    return all;
}();

/// Somebody who may do everything by himself. Documents have trustees where a test gives them some.
class Operations : public testing::Test {
protected:
    Operations() {
        glb_strUserName = "Smith";
        glb_ServerSettings.DocumentSecurity = true;
        setRights(true);
    }
    ~Operations() override {
        setRights(false);
        glb_blnSecIssuedDocOnly = false;
    }
    static void setRights(bool granted) {
        for (bool* right : {&glb_blnSecViewDoc, &glb_blnSecEditDoc, &glb_blnSecRelease, &glb_blnSecIssue,
                            &glb_blnSecDel, &glb_blnSecSuper, &glb_blnSecEditPartL, &glb_blnSecApprove})
            *right = granted;
    }
    static DocRecord document(const char* status, const char* source = "MAIN") {
        DocRecord record = *findDocument("BR-100-B", "01", "MAIN");
        record.ISSUE = status;
        record.DBSOURCE = source;
        return record;
    }
    /// The document that each is tried on is in the state for it.
    static DocRecord suiting(O operation) {
        if (operation == O::BringToMain) return document("SCANNED", "SCAN");
        if (operation == O::DeleteChange) return document("RELEASED_FOR_CHANGE");
        if (operation == O::Approve || operation == O::Release) return document("ISSUED");
        return document("REGISTERED");
    }

    TestDataSet data;
};

TEST_F(Operations, NeedTheTrusteesOfTheDocument) {
    for (const O operation : everything)
        EXPECT_EQ(objectionTo(operation, suiting(operation)), "") << int(operation);
    SetDocTrustee("Smith", "P", "BR-100-B", "01", {true, true});
    for (const O operation : everything)
        EXPECT_EQ(objectionTo(operation, suiting(operation)).isEmpty(),
                  operation == O::View || operation == O::CopyOut || operation == O::Sign)
            << int(operation);
    EXPECT_EQ(objectionTo(O::Release, suiting(O::Release)),
              "You do not have the rights to change BR-100-B Sht. 01")
        << "he may release others";
    SetDocTrustee("Smith", "P", "BR-100-B", "01", {true, true, true});
    for (const O operation : everything)
        EXPECT_EQ(objectionTo(operation, suiting(operation)).isEmpty(),
                  operation != O::Issue && operation != O::AlterTrustees && operation != O::AskToPublish)
            << int(operation);
}

TEST_F(Operations, NeedThePersonsOwnRights) {
    setRights(false);
    for (const O operation : everything) {
        // What comes from outside is tested where it arrives: there it may be registered as a new document.
        // Whose signature a note waits for, and who may fill it, is the workflow's to say.
        if (operation == O::Supersede || operation == O::RenewReport || operation == O::Sign ||
            operation == O::AttachToIssueNote)
            continue;
        EXPECT_NE(objectionTo(operation, suiting(operation)), "") << int(operation);
    }
    EXPECT_NE(objectionTo(O::Supersede, document("ISSUED")), "");
    glb_blnSecRelease = true;
    EXPECT_EQ(objectionTo(O::Supersede, document("ISSUED")), "");
}

TEST_F(Operations, AskTheWebSiteFromTheOfficeAlone) {
    DocRecord copy = document("ISSUED");
    copy.ONLINE = "REMOTE";
    copy.LOCATION = remoteLocation + "LAPTOP-311226-0715";
    EXPECT_TRUE(objectionTo(O::AskToPublish, copy).contains("Only there it can be published"));
    EXPECT_TRUE(objectionTo(O::AskToRegister, copy).contains("Only there it can be registered"));
    copy.LOCATION = "ONLINE";  // it has stayed on the laptop after its return
    copy.LOCATIONNOTE = broughtBack + "LAPTOP-311226-0715";
    EXPECT_TRUE(objectionTo(O::AskToPublish, copy).contains("Only there it can be published"));
    copy.LOCATION = "LAPTOP";  // the office's own one, meanwhile
    copy.LOCATIONNOTE = "Copied FROM>Office TO>LAPTOP SID>LAPTOP-311226-0715";
    EXPECT_EQ(objectionTo(O::AskToPublish, copy), "");
}

TEST_F(Operations, DependOnStatusRegisterAndMarks) {
    const struct {
        const char *status, *source;
        void (*mark)(DocRecord&);
        QList<O> allowed;
    } cases[] = {
        {"ISSUED", "MAIN", nullptr, {O::Release, O::Approve, O::Supersede, O::Archive, O::Recycle}},
        {"ISSUED_", "MAIN", nullptr, {O::Archive}},
        {"40%-COMPLETE", "MAIN", nullptr, {O::Edit, O::Issue, O::CollectFile, O::Supersede, O::Archive}},
        {"IN-WORKFLOW", "MAIN", nullptr, {O::Issue, O::Archive}},
        {"RELEASED_FOR_CHANGE",
         "MAIN",
         nullptr,
         {O::Edit, O::Issue, O::DeleteChange, O::CollectFile, O::Supersede, O::Archive}},
        {"ARCHIVED", "ARCH", nullptr, {O::Supersede, O::Recycle}},
        {"ISSUED", "SCAN", nullptr, {O::Supersede, O::Recycle}},
        {"REGISTERED", "MAIN", [](DocRecord& one) { one.USE = "BY JONES"; }, {}},
        {"ISSUED", "MAIN", [](DocRecord& one) { one.USE = "BY JONES"; }, {}},
        {"REGISTERED",
         "MAIN",
         [](DocRecord& one) { one.CHECKED = "JONES"; },
         {O::Edit, O::Issue, O::Supersede, O::Archive, O::Recycle, O::TakeOffline}},
        // Nobody's mark keeps nobody from issuing it; opening it waits for a proper one.
        {"REGISTERED",
         "MAIN",
         [](DocRecord& one) { one.USE.clear(); },
         {O::Issue, O::CollectFile, O::Supersede, O::Archive, O::Recycle, O::TakeOffline}},
        {"RELEASED_FOR_CHANGE",
         "MAIN",
         [](DocRecord& one) { one.ONLINE = one.LOCATION = "REMOTE"; },
         {O::Edit, O::Issue, O::Archive}},
        {"REGISTERED",
         "MAIN",
         [](DocRecord& one) { one.ONLINE = one.LOCATION = "REMOTE"; },
         {O::Edit, O::Issue, O::Archive}},
        {"REGISTERED",
         "MAIN",
         [](DocRecord& one) { one.ONLINE = "OFFLINE"; },
         {O::Archive, O::Recycle, O::TakeOffline}},
        {"REGISTERED",
         "MAIN",
         [](DocRecord& one) { one.DWGFILE = "C:\\GONE.PDF"; },
         {O::Edit, O::CollectFile, O::Supersede, O::Archive, O::Recycle, O::TakeOffline}},
        {"REGISTERED",
         "MAIN",
         [](DocRecord& one) { files::write(one.DWGFILE = "C:\\EMPTY.PDF", {}); },
         {O::Edit, O::CollectFile, O::Supersede, O::Archive, O::Recycle, O::TakeOffline}},
        {"REGISTERED",
         "MAIN",
         [](DocRecord& one) { one.ACTIVEWFID = "ISN1"; },
         {O::Edit, O::Issue, O::TakeOffline}},
    };
    const QList<O> asked{O::Edit,        O::Issue,     O::Release, O::Approve, O::DeleteChange,
                         O::CollectFile, O::Supersede, O::Archive, O::Recycle, O::TakeOffline};
    for (const auto& one : cases) {
        DocRecord record = document(one.status, one.source);
        if (one.mark) one.mark(record);
        for (const O operation : asked) {
            // Moving files has no opinion on the status.
            if (!one.mark && operation == O::TakeOffline) continue;
            EXPECT_EQ(objectionTo(operation, record).isEmpty(), one.allowed.contains(operation))
                << one.status << ' ' << int(operation) << ' ' << qPrintable(objectionTo(operation, record));
        }
    }
}

TEST_F(Operations, KeepARevisionInForceAndItsChangeTogether) {
    // The second one was never issued here when a draft of its next revision came in.
    const std::pair<const char*, const char*> statuses[] = {
        {"ISSUED_", "RELEASED_FOR_CHANGE"}, {"REGISTERED", "READY_FOR_REISSUE"}, {"ISSUED_", "IN-WORKFLOW"}};
    for (const auto& [old, next] : statuses) {
        const BorrowedTable documents("NEWMAIN");
        for (const auto& [number, status] : {std::pair{"BR-200-A", old}, {"BR-200-B", next}})
            documents->execute("UPDATE [NEWMAIN] SET [ISSUE] = ? WHERE [DWGNO] = ?", {status, number});
        const auto replaced = findDocument("BR-200-A", "01", "MAIN"),
                   change = findDocument("BR-200-B", "01", "MAIN");
        ASSERT_TRUE(replaced && change);
        for (const O operation : {O::Archive, O::ArchiveInBatch, O::Recycle}) {
            SCOPED_TRACE(next);
            if (operation != O::Recycle || replaced->ISSUE == u"REGISTERED") {
                EXPECT_TRUE(objectionTo(operation, *replaced).contains("Issue BR-200-B Sht. 01 first"));
            }
            EXPECT_NE(objectionTo(operation, *change), "");
        }
        EXPECT_TRUE(objectionTo(O::Archive, *change).contains("is a change to BR-200-A Sht. 01"));
    }
}

TEST_F(Operations, LookAgainOnceAQuestionIsAnswered) {
    ScriptedPerson person;
    const BorrowedTable documents("NEWMAIN");
    const auto revisedFrom = [&](const char* number) {
        documents->execute(
            "UPDATE [NEWMAIN] SET [ISSUE] = 'RELEASED_FOR_CHANGE', [TMPOS] = ? WHERE [DWGNO] = 'BR-200-B'",
            {number});
        return true;
    };
    revisedFrom("");
    documents->execute("UPDATE [NEWMAIN] SET [ISSUE] = 'REGISTERED' WHERE [DWGNO] = 'BR-200-A'");
    const DocRecord read = findDocument("BR-200-A", "01", "MAIN").value();
    EXPECT_TRUE(permitted(O::Archive, read, [] { return true; }));
    // A colleague has begun its next revision by then.
    EXPECT_FALSE(permitted(O::Archive, read, [&] { return revisedFrom("BR-200-A"); }));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages.first().text.contains("Issue BR-200-B Sht. 01 first"));
    // Or has checked in what nobody has looked at.
    revisedFrom("");
    const auto checkIn = [&] {
        files::write(read.DWGFILE, "a day's work");
        return true;
    };
    EXPECT_FALSE(permitted(O::Archive, read, checkIn));
    EXPECT_TRUE(person.messages.last().text.startsWith("Somebody has stored BR-200-A Sht. 01 meanwhile"));
}

TEST_F(Operations, WhoSeesIssuedDocumentsOnlySeesNoOthers) {
    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(objectionTo(O::View, document("ISSUED")), "");
    EXPECT_NE(objectionTo(O::View, document("REGISTERED")), "");
    EXPECT_NE(objectionTo(O::CopyOut, document("REGISTERED")), "");
}

TEST_F(Operations, RecyclingDependsOnTheStatusAndThePerson) {
    const struct {
        const char *status, *drawnBy;
        bool del, super, bothRights;  // what is allowed with only one of the rights, and with both
    } cases[] = {{"ISSUED", "SMITH", false, false, true},      {"registered", "Jones", true, false, true},
                 {"60%-COMPLETE", "SMITH", true, false, true}, {"60%-COMPLETE", "Jones", false, false, false},
                 {"ARCHIVED", "SMITH", false, true, true},     {"", "SMITH", false, true, true},
                 {"IN-WORKFLOW", "SMITH", false, false, false}};
    for (const auto& [status, drawnBy, del, super, both] : cases) {
        DocRecord record = document(status);
        record.DRAWNBY = drawnBy;
        const auto allowed = [&](bool secDel, bool secSuper) {
            glb_blnSecDel = secDel;
            glb_blnSecSuper = secSuper;
            const bool offered = isOffered(O::Recycle, Rights::ofUser(), record);
            EXPECT_EQ(objectionTo(O::Recycle, record).isEmpty(), offered) << status;
            return offered;
        };
        EXPECT_EQ(allowed(true, false), del) << status << drawnBy;
        EXPECT_EQ(allowed(false, true), super) << status << drawnBy;
        EXPECT_EQ(allowed(true, true), both) << status << drawnBy;
        EXPECT_FALSE(allowed(false, false)) << status << drawnBy;
    }
}

}  // namespace
