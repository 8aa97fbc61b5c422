// The desktop program as a CAD application or a case system starts it: with a switch, for one job.

#include "docfiles/local_files.h"
#include "docfiles/session/edit_session.h"
#include "program/windows/desktop_program.h"
#include "program/windows/office_site.h"

namespace {

class StartSwitches : public testing::Test {
protected:
    StartSwitches() {
        auto& main = site.data.databases.connection("CRVDB");
        main.execute("UPDATE [SERVERSETTINGS] SET [Developmentrevisions] = 0");
        main.execute("INSERT INTO [DSIZETBL] ([Dsize],[Filename],[Enabled]) VALUES ('A3','A3.DFT',-1)");
        files::write(site.data.set.centralPath + "\\BORDERS\\A3.DFT", "border");
        changeMinutes("[PARTNO] = 'BOLT'");
    }

    static void edit(DesktopProgram& program) {
        program.logOn("MANAGER");
        program.find("BR-300-A");
        program.desk.choose("Document", "Edit/Open");
    }
    /// A start that first checks in what the application has had open.
    static std::unique_ptr<DesktopProgram> afterCheckIn(const QString& startSwitch) {
        auto program = std::make_unique<DesktopProgram>(QStringList{startSwitch});
        program->logOn("MANAGER");
        program->checkIn.click("Check In");
        return program;
    }
    static QString sheetInSession() { return ReadSessionRecord().value_or(EditSession()).document.SHEETNO; }
    static DocRecord draft() { return findDocument("BR-300-A", "90", "MAIN").value_or(DocRecord()); }

    OfficeSite site{false};
};

}  // namespace

TEST_F(StartSwitches, AnApplicationGoesFromAModelToItsDraftAndBack) {
    DesktopProgram open({"/OPEN"});
    edit(open);
    open.ends();
    ASSERT_EQ(sheetInSession(), "01");
    files::write(workingBase() + ".TXT", "modelled");

    auto program = afterCheckIn("/OPENDRAFT");
    program->window("Vellumark - Select Draft Base doc").click("OK");
    program->ends();
    ASSERT_EQ(sheetInSession(), "90");
    EXPECT_EQ(files::read(minutes().DWGFILE), "modelled");
    EXPECT_EQ(files::read(workingBase() + ".DFT"), "border");
    EXPECT_EQ(files::readLines(site.data.set.localPath + "\\FOLIANT.LNK"), QStringList(minutes().DWGFILE));
    files::write(workingBase() + ".DFT", "dimensioned");

    afterCheckIn("/OPENPART")->ends();
    ASSERT_EQ(sheetInSession(), "01");
    EXPECT_EQ(files::read(draft().DWGFILE), "dimensioned");

    program = afterCheckIn("/NEW");
    program->window("Vellumark Document Registers").click("Cancel");
    program->ends();
    EXPECT_FALSE(ReadSessionRecord());
    EXPECT_EQ(minutes().USE + ' ' + draft().USE, "NO NO");
}

TEST_F(StartSwitches, AStartBesideAnEditSessionLeavesItAlone) {
    editTextsWith(R"(printf 'in the editor' > "$1")");
    site.data.databases.connection("CRVDB").execute("UPDATE [PROJECTBL] SET [ENABLED] = -1");
    changeMinutes("[PROJECT] = 'SCHOOL'");
    DesktopProgram running;
    edit(running);
    running.checkIn.waitUntilFree();
    {
        DesktopProgram beside({"/CLIPNEW"});
        const auto numbering = beside.window("Vellumark Document Registers");
        numbering.click("Will be SC-1001-A Sht. 01");  // in the project in which he is working
        numbering.click("Cancel");
        beside.ends();
    }

    const std::pair<const char*, const char*> starts[] = {{"/MERGE", "referenced/Merged"},
                                                          {"/CLIPMERGE", "return a document"},
                                                          {"[SELECT_BC_ID=]", "wish to leave"}};
    for (const auto& [commandLine, question] : starts) {
        SCOPED_TRACE(commandLine);
        DesktopProgram beside({commandLine});
        // A switch takes over the user of the running copy.
        if (*commandLine != '/') beside.logOn("MANAGER");
        beside.leave(question);
        ASSERT_EQ(sheetInSession(), "01");
        EXPECT_EQ(files::read(workingBase() + ".TXT"), "in the editor");
        EXPECT_EQ(minutes().USE, "BY MANAGER");
    }

    running.checkIn.click("Check In");
    running.leave();
    EXPECT_EQ(files::read(minutes().DWGFILE), "in the editor");
}
