#include "register/revisions.h"

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/save.h"
#include "support/data_set.h"
#include "support/failing_calls.h"
#include "support/printing.h"
#include "support/scripted_person.h"

TEST(Revisions, GoOnAsTheirRegisterSays) {
    const TestDataSet data;
    ScriptedPerson person;
    {
        const BorrowedTable entries("REGISTERENTRIES");
        entries->execute(
            "INSERT INTO [REGISTERENTRIES] ([NAME],[FieldNo],[Value],[Length]) VALUES "
            "('COUNTED',99,'numeric',2),"
            "('COUNTED',1,'Alpha',0),('LETTERS',99,'Alpha',0),('LISTED',99,'Bespoke',0)");
    }
    files::createFolder(data.set.centralPath + "\\REGS");
    files::writeLines(data.set.centralPath + "\\REGS\\LISTED.RSF", {"A", "B ", "", " D", "F"});
    files::writeLines(data.set.centralPath + "\\REGS\\ENDLESS.RSF", {"A", "C", QString(70'000, '\n')});

    const struct {
        const char *drawingRegister, *legend, *approved, *next;
    } cases[] = {
        {"COUNTED", "01", "", "02"},
        {"COUNTED", "99", "", "100"},
        {"COUNTED", "", "", "01"},
        {"LETTERS", "BA", "", "C"},
        {"LETTERS", "Z", "", "["},
        {"LETTERS", "b", "", "c"},
        {"LETTERS", "\U0001F600", "", "\U0001F601"},
        {"LETTERS", "", "", ""},
        {"LISTED", "d", "", "F"},
        {"LISTED", "F", "", "G"},
        {"ENDLESS", "A", "", "B"},
        {"OTHER", "3", "", "4"},
        {"OTHER", "00", "", "01"},
        {"OTHER", "03", "", "04"},
        {"OTHER", "09", "", "10"},
        {"OTHER", "9", "", "10"},
        {"OTHER", "C", "", "D"},
        {"OTHER", "P09", "", "P10"},
        {"COUNTED", "01", "x[C]", "C"},
        {"COUNTED", "01", "[]", ""},
        {"COUNTED", "01", "Not Approved", "02"},
        {"COUNTED", "01", "D]", "D"},
        {"COUNTED", "01", "] [E", ""},
    };
    for (const auto& [drawingRegister, legend, approved, next] : cases) {
        DocRecord document;
        document.DRAWINGREGISTER = drawingRegister;
        document.REVDESCRIPTION = legend;
        document.APPROVED = approved;
        document.REV = 4;
        const auto [found, number] = GetNextRevision(document);
        EXPECT_EQ(found, next) << drawingRegister << ' ' << legend << ' ' << approved;
        EXPECT_EQ(number, 5);
    }
    EXPECT_TRUE(person.messages.isEmpty());

    DocRecord lost;
    lost.REVDESCRIPTION = "B";
    EXPECT_EQ(GetNextRevision(lost).legend, "C");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("Vellumark can't trace the register"));
}

TEST(Revisions, AreNotGuessedWhenAShareFailsForAMoment) {
    const TestDataSet data;
    const QString folder = data.set.centralPath + "\\REGS";
    files::createFolder(folder);
    files::writeLines(folder + "\\STAGES.RSF", {"P1", "P2", "A"});
    for (int call = 1; call == 1 || !failing::struck().isEmpty(); ++call) {
        failing::begin(QFile::encodeName(files::native(folder)),
                       {.calls = failing::Calls::Looking, .call = call});
        EXPECT_EQ(GetRegisterNextRev("STAGES", "P2"), "A") << call;
        failing::end();
    }
}

TEST(Revisions, HaveOneOrder) {
    const TestDataSet data;
    files::createFolder(data.set.centralPath + "\\REGS");
    files::writeLines(data.set.centralPath + "\\REGS\\SITE.RSF",
                      {"P1", "P2", "P10", "..Approved Section..", "C1"});
    files::writeLines(data.set.centralPath + "\\REGS\\OURS.RSF", {"0", "\u0410", "\u0411"});
    const auto less = std::partial_ordering::less, unordered = std::partial_ordering::unordered;
    const struct {
        const char *drawingRegister, *earlier, *later;
        std::partial_ordering order = std::partial_ordering::less;
    } cases[] = {
        {"SITE", "p2", "C1"},
        {"SITE", "P2", "P10"},
        {"SITE", "P9", "P11"},
        {"", "9", "11"},
        {"", "09", "10"},
        {"", "P9", "P10"},
        {"", "Z", "AA"},
        {"", "B", "c"},
        {"", "", "A"},
        {"", "A", "1", unordered},
        {"", "C1", "P2", unordered},
        {"", "A", "P3", unordered},  // which follows that in many offices
        {"", "A2", "B1"},
        {"", "0A", "0B"},
        {"", "9B", "10"},
        {"", "0", "0B", unordered},
        {"", "A~2", "B"},
        {"", "A", "a", std::partial_ordering::equivalent},
        {"", "\u0412", "C"},  // typed as B on a Cyrillic keyboard
        {"", "\u0412", "\u0413"},
        {"OURS", "0", "\u0410"},
    };
    for (const auto& [drawingRegister, earlier, later, order] : cases) {
        const RevisionOrder among(drawingRegister);
        EXPECT_EQ(among.legends(earlier, later), order) << earlier << ' ' << later;
        EXPECT_EQ(among.legends(later, earlier), 0 <=> order) << later << ' ' << earlier;
    }
    // Rows of ours also count their revisions: this one went from letters to numbers.
    const DocRecord letter{.REV = 3, .REVDESCRIPTION = "C"}, number{.REV = 4, .REVDESCRIPTION = "1"};
    EXPECT_EQ(RevisionOrder("").revisions(letter, number), less);
    EXPECT_EQ(GetRegisterNextRev("SITE", "P10"), "P11");
}

TEST(Revisions, BelongTogetherWhetherTheFirstNameToldItsLegendOrNot) {
    const TestDataSet data;
    const auto add = [](const char* number, const char* legend, const char* status) {
        DocRecord document{.DWGNO = number, .ISSUE = status, .REVDESCRIPTION = legend, .SHEETNO = "01"};
        document.DBSOURCE = "MAIN";
        EXPECT_TRUE(fnSaveDoc(document, SaveMode::New));
        return document;
    };
    add("SK-12/1", "1", "ISSUED");
    add("SK-120", "0", "ISSUED");
    const auto replaced = replacedByIssue(add("SK-12-2", "2", "REGISTERED"));
    EXPECT_EQ(replaced.value_or(DocRecord()).DWGNO, "SK-12/1");
}
