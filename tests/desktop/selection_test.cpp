#include "desktop/selection.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "desktop/current_document.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "register/state.h"
#include "register/trustees.h"
#include "startup/state.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class Selection : public testing::Test {
protected:
    Selection() {
        QObject::connect(&document, &CurrentDocument::changed, [this] { ++told; });
    }
    ~Selection() override {
        glb_strRemDrive.clear();
        glb_ServerSettings = {};
        glb_CurrentDoc = {};
    }
    void set(const QString& assignments) {
        data.databases.connection("MAIN").execute("UPDATE [NEWMAIN] SET " + assignments +
                                                  " WHERE [DWGNO] = 'BR-300-A'");
    }

    TestDataSet data;
    ScriptedPerson person;
    CurrentDocument document;
    const DocKey notes{"BR-300-A", "01", "MAIN"};
    int told = 0;
};

}  // namespace

TEST_F(Selection, SaysWhatStandsAgainstWorkingOnADocument) {
    const struct {
        const char* issue;
        const char* message;
    } cases[] = {
        {"REGISTERED", ""},
        {"ISSUED", "This document is Issued and read only !!"},
        {"ISSUED_", "A later version is available !!"},
        {"ARCHIVED", "This document is archived !!"},
        {"RELEASED_FOR_CHANGE", "This document is under modification !!"},
        {"READY_FOR_REISSUE", "This document is under modification !!"},
    };
    for (const auto& [issue, message] : cases) {
        set(QString("[ISSUE] = '%1'").arg(issue));
        ASSERT_TRUE(document.select(notes));
        EXPECT_EQ(document.marks().message, message) << issue;
    }
    EXPECT_TRUE(document.marks().online);
    EXPECT_FALSE(document.marks().redline);
    EXPECT_FALSE(document.marks().workflow);

    files::write(glb_CurrentDoc.FILEDESC + ".XCM", "a cloud");
    data.databases.connection("MAIN").execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Planning'");
    document.select(notes);
    EXPECT_TRUE(document.marks().redline);
    EXPECT_FALSE(document.marks().workflow) << "the site doesn't use workflows";
    glb_ServerSettings.WORKFLOW = true;
    document.select(notes);
    EXPECT_TRUE(document.marks().workflow);

    document.clear();
    EXPECT_FALSE(document.marks().redline || document.marks().workflow || document.marks().online);
}

TEST_F(Selection, ADocumentThatIsNotThereIsToldAndLeavesNoneSelected) {
    ASSERT_TRUE(document.select(notes));
    EXPECT_FALSE(document.select({"BR-999", "01", "MAIN"}));
    EXPECT_TRUE(fnNoDocSelected());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Document BR-999 Sht 01\r\nCouldn't be located");
    EXPECT_EQ(told, 2);

    // Its trustees may have been set since it was listed.
    glb_strUserName = "ENGINEER";
    glb_ServerSettings.DocumentSecurity = true;
    ASSERT_TRUE(document.select(notes));
    SetDocTrustee("MANAGER", "P", notes.DWGNO, notes.SHEETNO, TrusteeRights::all());
    EXPECT_FALSE(document.readAgain());
    EXPECT_FALSE(document.select(notes));
    EXPECT_TRUE(fnNoDocSelected());
    SetDocTrustee("MANAGER", "P", "BR-100-A", "01", TrusteeRights::all());
    EXPECT_FALSE(document.select({"BR-100-A", "01", "ARCH"}));
    EXPECT_TRUE(person.messages.last().text.endsWith("Couldn't be located")) << "he was in the archive";
}

TEST_F(Selection, AFileOnARemovableMediumIsAskedForAndShownAsFound) {
    const QString drives = QFile::decodeName(qgetenv("VELLUMARK_DRIVES"));
    QDir(drives).mkdir("E");
    glb_strRemDrive = "E";
    set("[ONLINE] = 'REMOVABLE', [LOCATION] = 'F:\\CDS\\NOTES', [LOCATIONNOTE] = 'CD 12'");

    // The file is at its usual place: nobody is asked.
    document.select(notes);
    EXPECT_TRUE(person.messages.isEmpty());
    const QString usual = glb_CurrentDoc.DWGFILE;
    files::remove(usual);

    told = 0;
    person.answers = {ask::Answer::Cancel};
    document.select(notes);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text,
              "The file you selected is stored on a removeable drive\r\nnoted as : CD 12      ( "
              "E:\\CDS\\NOTES.TXT )\r\nPlease insert the Removeable media now, or select cancel. OK to "
              "continue ?");
    EXPECT_EQ(person.messages[0].buttons, ask::Buttons::OkCancel);
    EXPECT_EQ(glb_CurrentDoc.DWGFILE, usual);
    EXPECT_FALSE(document.marks().online);
    EXPECT_EQ(told, 1);

    files::createFolder("E:\\CDS");
    files::write("E:\\CDS\\NOTES.TXT", "minutes");
    told = 0;
    document.select(notes);
    EXPECT_EQ(person.messages.size(), 1) << "it is there already";
    EXPECT_EQ(glb_CurrentDoc.DWGFILE, "E:\\CDS\\NOTES.TXT");
    EXPECT_TRUE(document.marks().online);
    EXPECT_EQ(told, 2) << "the document, then its file";

    // A document without a place has no file, least of all one named ".TXT".
    set("[LOCATION] = '', [FILEDESC] = ''");
    files::write("E:\\.TXT", "somebody else's");
    document.select(notes);
    EXPECT_EQ(person.messages.size(), 1);
    EXPECT_FALSE(document.marks().online);
}
