#include "register/made_from.h"

#include <gtest/gtest.h>

#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"
#include "support/printing.h"

namespace {

/// With something in every member.
DocRecord full() {
    DocRecord record;
    for (const DocField& field : docFields())
        if (std::holds_alternative<QString DocRecord::*>(field.member))
            field.set(record, "of " + field.name.toString());
        else if (!std::holds_alternative<QDateTime DocRecord::*>(field.member))
            field.set(record, 1);
    record.ISSUE = "ISSUED";
    record.ISSDATE = values::date(u"24-12-2026");
    record.APPROVED = "Approved by SMITH";
    return record;
}

}  // namespace

TEST(MadeFrom, ANewRevisionOrSheetIsNobodysWorkYet) {
    glb_strUserName = "SMITH";
    const DocRecord old = full();
    for (const MadeAs how : {MadeAs::Revision, MadeAs::Sheet}) {
        const DocRecord made = madeFrom(old, how);
        EXPECT_EQ(made.TITLE, old.TITLE);
        EXPECT_EQ(made.VMUSER10, old.VMUSER10);
        // Issued, approved, signed, lent and filed was the old one.
        EXPECT_EQ(
            (QStringList{made.USE, made.ISSUE, made.ISSUEBY, made.APPROVED, made.ACTIVEWFID, made.TMPOS,
                         made.ONLINE, made.LOCATION, made.LOCATIONNOTE, made.DRGNO, made.FILEDESC}),
            (QStringList{"NO", "REGISTERED", "NOT ISSUED", "", "", "", "ONLINE", "ONLINE", "n/a", "", ""}));
        EXPECT_TRUE(values::isUnset(made.ISSDATE));
    }
    const DocRecord sheet = madeFrom(old, MadeAs::Sheet);
    EXPECT_EQ((QStringList{sheet.DRAWNBY, sheet.CHECKED, QString::number(sheet.REV)}),
              (QStringList{"SMITH", "", "1"}));
    EXPECT_EQ(sheet.DATE.date(), clocks::now().date());
    EXPECT_EQ(madeFrom(old, MadeAs::Revision).DRAWNBY, old.DRAWNBY);
    DocRecord applying = old;
    applying.APPROVED = "Applying for approval [C]";
    EXPECT_EQ(madeFrom(applying, MadeAs::Revision).APPROVED, applying.APPROVED);
    EXPECT_EQ(madeFrom(applying, MadeAs::Sheet).APPROVED, "");

    DocRecord away = old;
    away.LOCATION = "REMOTE<LAPTOP-241226-1200";
    EXPECT_EQ(madeFrom(away, MadeAs::Revision).LOCATION, away.LOCATION);
}

TEST(MadeFrom, AReceivedDocumentBeginsAnewHere) {
    const std::pair<const char*, const char*> statuses[] = {{"ISSUED", "ISSUED"},
                                                            {"ISSUED_", "ISSUED"},
                                                            {"60%-COMPLETE", "60%-COMPLETE"},
                                                            {"", ""},
                                                            {"IN-WORKFLOW", "REGISTERED"},
                                                            {"REJECTED", "REGISTERED"},
                                                            {"RELEASED_FOR_CHANGE", "REGISTERED"},
                                                            {"READY_FOR_REISSUE", "REGISTERED"},
                                                            {"ARCHIVED", "REGISTERED"}};
    for (const auto& [elsewhere, here] : statuses) {
        DocRecord theirs = full();
        theirs.ISSUE = elsewhere;
        const DocRecord ours = madeFrom(theirs, MadeAs::Received);
        EXPECT_EQ(ours.ISSUE, here);
        EXPECT_EQ(ours.ISSUEBY, theirs.ISSUEBY);
        EXPECT_EQ((QStringList{ours.TMPOS, ours.ACTIVEWFID, ours.FILEDESC, ours.DBSOURCE}),
                  (QStringList{"", "", "", "MAIN"}));
    }
}
