// The whole program as a CAD application or a case system starts it: with a switch, for one job.

#include <QListWidget>

#include "desktop/windows/desk_panel.h"
#include "docfiles/file_moves.h"
#include "docfiles/session/edit_session.h"
#include "platform/programs/single_copy.h"
#include "platform/windows/form.h"
#include "program/windows/office_site.h"
#include "program/windows/program_user.h"
#include "startup/databases.h"
#include "startup/state.h"

namespace {

class StartSwitches : public testing::Test {
protected:
    StartSwitches() {
        OpenDatabases();
        auto& main = site.data.databases.connection("CRVDB");
        main.execute("UPDATE [SERVERSETTINGS] SET [Developmentrevisions] = 0");
        main.execute("INSERT INTO [DSIZETBL] ([Dsize],[Filename],[Enabled]) VALUES ('A3','A3.DFT',-1)");
        files::write(site.data.set.centralPath + "\\BORDERS\\A3.DFT", "border");
        changeMinutes("[PARTNO] = 'BOLT'");
    }
    ~StartSwitches() override {
        glb_strSwitch.clear();
        glb_blnCmdLineStart = false;
    }

    void start(const QString& commandLine) {
        user.starts("MANAGER", commandLine);
        OpenDatabases();
    }
    void openModel() {
        user.in("Folfound", [this](QWidget&) {
            user.types("BR-300-A");
            user.sees("found Approx..1 item");
            user.choose("Searchbynum");
            DeskGrid& grid = Form::of<Folfound>().desk().grid();
            const int row = grid.rowsOf(GetDocKey(minutes())).value(0);
            grid.setCurrentRow(row);
            Q_EMIT grid.cellClicked(row, DeskColumns::Configured);
            user.choose("editdrawpull");
        });
        start("/OPEN");
    }
    void checksIn() {
        user.in("Follevel", [this](QWidget& window) {
            user.control<QListWidget>(window).setCurrentRow(0);
            user.press(window, "Toolbar1", "CHECKIN");
        });
    }
    void leavesDesktop(const QString& question) {
        user.in("Folfound", [=, this](QWidget&) {
            user.sees(question);
            user.choose("Finpull");
        });
    }
    static QString sheetInSession() { return ReadSessionRecord().value_or(EditSession()).document.SHEETNO; }
    static DocRecord draft() { return findDocument("BR-300-A", "90", "MAIN").value_or(DocRecord()); }

    OfficeSite site{false};
    ProgramUser user;
};

}  // namespace

TEST_F(StartSwitches, AnApplicationGoesFromAModelToItsDraftAndBack) {
    openModel();
    ASSERT_EQ(sheetInSession(), "01");
    files::write(workingBase() + ".TXT", "modelled");

    checksIn();
    user.in("Foldraft", [this](QWidget& window) { user.control<QPushButton>(window, "btnOK").click(); });
    start("/OPENDRAFT");
    ASSERT_EQ(sheetInSession(), "90");
    EXPECT_EQ(files::read(minutes().DWGFILE), "modelled");
    EXPECT_EQ(files::read(workingBase() + ".DFT"), "border");
    EXPECT_EQ(files::readLines(site.data.set.localPath + "\\FOLIANT.LNK"), QStringList(minutes().DWGFILE));
    files::write(workingBase() + ".DFT", "dimensioned");

    checksIn();
    start("/OPENPART");
    ASSERT_EQ(sheetInSession(), "01");
    EXPECT_EQ(files::read(draft().DWGFILE), "dimensioned");

    checksIn();
    user.in("frmNumbering", [](QWidget& window) { window.close(); });
    start("/NEW");
    EXPECT_FALSE(ReadSessionRecord());
    EXPECT_EQ(minutes().USE + ' ' + draft().USE, "NO NO");
}

TEST_F(StartSwitches, AStartBesideAnEditSessionLeavesItAlone) {
    openModel();
    files::write(workingBase() + ".TXT", "in the editor");
    const programs::SingleCopy running(site.data.set.localPath, [] { return QString(); });
    const std::pair<const char*, const char*> starts[] = {{"/MERGE", "referenced/Merged"},
                                                          {"/CLIPMERGE", "return a document"},
                                                          {"[SELECT_BC_ID=]", "wish to leave"}};
    for (const auto& [commandLine, question] : starts) {
        SCOPED_TRACE(commandLine);
        leavesDesktop(question);
        start(commandLine);
        ASSERT_EQ(sheetInSession(), "01");
        EXPECT_EQ(files::read(workingBase() + ".TXT"), "in the editor");
        EXPECT_EQ(minutes().USE, "BY MANAGER");
    }
}
