#include "register/exchange_file.h"

#include <gtest/gtest.h>

#include "foundation/state.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

TEST(ExchangeFile, CarriesANewDocumentToTheNumberingProgramAndBack) {
    const TestDrives drives;
    ScriptedPerson person;
    glb_strLocalPath = "C:\\ ";
    glb_strUserName = "ENGINEER ";
    clocks::hold(QDateTime({2024, 6, 20}, {9, 0}));

    DocRecord document;
    document.DWGNO = "BR-1 & <2>";
    document.DWGFILE = "C:\\Scans\\Plan.tif";
    document.DATE = QDateTime({2023, 1, 2}, {3, 4, 5});
    document.REV = 3;
    document.ARCHIVE = true;
    document.TIMETAKEN = 0.25;
    document.ISSUE = "SCANNED";
    document.ONLINE = "OFFLINE";
    WriteTalloxXml(document);
    const DocRecord back = ReadTalloxXml();
    EXPECT_EQ(back.DWGNO, document.DWGNO);
    EXPECT_EQ(back.DWGFILE, document.DWGFILE);
    EXPECT_EQ(back.DATE, document.DATE);
    EXPECT_EQ(back.REV, 3);
    EXPECT_EQ(back.TIMETAKEN, 0.25);
    EXPECT_TRUE(back.ARCHIVE);
    EXPECT_EQ(back.ISSUE + back.ISSUEBY + back.ONLINE + back.SHEETNO, "SCANNEDONLINE01");

    EXPECT_TRUE(DeleteTalloxXml());
    const DocRecord empty = ReadTalloxXml();
    EXPECT_EQ(empty.DRAWNBY + empty.SHEETNO + empty.ISSUE + empty.ISSUEBY, "ENGINEER01REGISTEREDNot Issued");
    EXPECT_EQ(empty.DATE, clocks::now());
    EXPECT_EQ(empty.ISSDATE, values::unsetDate());
    EXPECT_TRUE(person.messages.isEmpty());

    files::write("C:\\TALLOX2K.XML", "<half");
    EXPECT_EQ(ReadTalloxXml().REV, 1);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("ReadTalloxXml:"));
    clocks::hold({});
}

TEST(DocumentFields, AreFilledFromUsualValues) {
    DocRecord document, defaults;
    document.TITLE = "Plan";
    document.PROJECT = "BRIDGE";
    defaults.PROJECT = "SCHOOL";
    defaults.VMUSER10 = "Civil";
    FillEmptyDocFields(document, defaults);
    EXPECT_EQ(document.TITLE + document.PROJECT + document.VMUSER10, "PlanBRIDGECivil");
    defaults.TITLE = "Site plan";
    FillEmptyDocFields(document, defaults);
    EXPECT_EQ(document.TITLE, "Site plan") << "the title alone is replaced";
}
