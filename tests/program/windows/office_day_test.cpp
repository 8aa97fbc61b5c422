// One day in the office: a drawing's whole life through the program's own windows, on files and on a server.

#include <QDialog>
#include <QListWidget>
#include <QPainter>
#include <QPdfWriter>
#include <QPlainTextEdit>
#include <QRadioButton>

#include "config/windows/property_grid.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/detail_panel.h"
#include "docfiles/session/edit_session.h"
#include "monitor/windows/frm_main.h"
#include "platform/windows/drawing/canvas.h"
#include "program/windows/office_site.h"
#include "program/windows/program_user.h"
#include "transmittals/windows/frm_trans.h"
#include "viewer/windows/document_view.h"
#include "viewer/windows/vm2k_view.h"

namespace {

const DocKey first{"BR-1001-A", "01", "MAIN"}, second{"BR-1001-B", "01", "MAIN"},
    archived{"BR-1001-A", "01", "ARCH"}, survey{"SV-1-A", "01", "MAIN"};
const QString reference = "26/0200";

template <class Control = QLineEdit>
Control& control(QWidget& window, const QString& name = {}) {
    return ProgramUser::control<Control>(window, name);
}

Folfound& desktop() {
    return Form::of<Folfound>();
}

DocRecord stored(const DocKey& key) {
    const auto document = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    ProgramUser::require(document.has_value(), key.DWGNO + " is not in " + key.DBSOURCE);
    return *document;
}

QByteArray fileOf(const DocKey& key) {
    return files::read(stored(key).DWGFILE);
}

void clickRow(Grid& grid, int row, int column = 0) {
    grid.setCurrentRow(row);
    Q_EMIT grid.cellClicked(row, column);
}

void select(const DocKey& key) {
    DeskGrid& grid = desktop().desk().grid();
    ProgramUser::require(!grid.rowsOf(key).isEmpty(), key.DWGNO + " is not on the desk");
    clickRow(grid, grid.rowsOf(key).first(), DeskColumns::Configured);
}

/// Brings up a tab of the detail panel.
Grid& detail(DetailPanel::Tab tab) {
    desktop().detail().tabs().setCurrent(tab);
    return control<Grid>(desktop(), "DetailGrid" + QString::number(tab));
}

QString column(const Grid& grid, int index) {
    QStringList texts;
    for (int row = grid.firstRow(); row <= grid.lastRow(); ++row) texts += grid.text(row, index).trimmed();
    return texts.join(',');
}

/// What the desk shows of the selected document.
QString shownStatus() {
    const DeskGrid& grid = desktop().desk().grid();
    return grid.text(grid.currentRow(), DeskColumns::Configured + 4);
}

void enter(PropertyGrid& grid, const QStringList& entries) {
    for (const QString& entry : entries)
        ProgramUser::require(grid.enter(entry.section('=', 0, 0), entry.section('=', 1)),
                             "Refused: " + entry);
}

void writeEmptyPdf(const QString& path) {
    QPdfWriter file(files::native(path));
    const QPainter page(&file);
}

/// The large viewer, once it has drawn that.
Vm2kView& viewerShowing(const QString& file) {
    Vm2kView& viewer = Vm2kView::numbered(false);
    const auto shows = [&] {
        return viewer.view().currentFile() == file && viewer.view().canvas().page() >= 0;
    };
    ProgramUser::require(waits::until(shows) == waits::End::Done, "The viewer does not show " + file);
    return viewer;
}

class OfficeDay : public testing::TestWithParam<const char*> {
protected:
    void importDelivery();
    void createDrawing();
    void editAndCheckIn(const DocKey& drawing, const QByteArray& content, const QByteArray& partsList);
    void submitForApproval();
    void approveAtLogOn();
    void sendToClient();
    void requestChange();
    void release();
    void compareRevisions();
    void copyOutAndBack();
    void showThroughMonitor();
    void inspectPump();
    void expectRegistersInOrder();

    void find(const DocKey& key) {
        user.types(key.DWGNO);
        user.sees("found Approx..1 item");
        user.choose("Searchbynum");
        select(key);
    }
    void answer(const QString& text) {
        user.in("frmQuestion", [text](QWidget& window) {
            control<QPlainTextEdit>(window).setPlainText(text);
            control<QPushButton>(window, "btnOK").click();
        });
    }
    void signAndLeave(QWidget& workflow) {
        answer("Seen");
        user.press(workflow, "tbrWorkflowMain", "SIGNOFF");
        user.press(workflow, "tbrWorkflowMain", "EXIT");
    }
    /// The workflow window comes up by itself when something waits for whoever logs on.
    void signAtLogOn() {
        user.sees("Are you sure you wish to Approve");
        user.in("frmWorkFlow2", [this](QWidget& window) {
            Q_EMIT control<Grid>(window, "grdSearchResults").cellDoubleClicked(1, 0);
            signAndLeave(window);
        });
    }
    void inCentre(CentrePage::Id page, const ProgramUser::Act& act) {
        user.in("FrmTrans", [=, this](QWidget& centre) {
            control<TabStrip>(centre, "szToolBar").setCurrent(page);
            act(centre);
            user.press(centre, "TlbrTrans", "EXIT");
        });
        user.choose("mnucreatetrans");
    }

    const bool onServer = QLatin1String(GetParam()) == u"Server";
    OfficeSite site{onServer};
    ProgramUser user;
    const QByteArray firstContent = OfficeSite::drawingWith({"CIRCLE|10 70|20 25|40 10"});
    const QByteArray secondContent = OfficeSite::drawingWith({"CIRCLE|10 70|20 25|40 15"});
};

TEST_P(OfficeDay, ADrawingIsMadeIssuedSentChangedAndFoundAgain) {
    user.logsOn("ENGINEER", [this] {
        EXPECT_EQ(singleDatabase(), onServer);
        importDelivery();
        createDrawing();
        editAndCheckIn(first, firstContent, "1,BOLT,8");
        EXPECT_EQ(listOf(first), "1 BOLT 8");
        submitForApproval();
    });

    approveAtLogOn();
    user.logsOn("MANAGER", [this] {
        EXPECT_EQ(stored(first).ISSUE + " by " + stored(first).ISSUEBY, "ISSUED by MANAGER");
        find(first);
        sendToClient();
        requestChange();
    });

    signAtLogOn();
    user.logsOn("ENGINEER", [this] {
        release();
        editAndCheckIn(second, secondContent, "1,BOLT,12\r\n2,RAIL,2");
        submitForApproval();
    });

    approveAtLogOn();
    user.logsOn("MANAGER", [this] {
        EXPECT_EQ(stored(second).ISSUE + ' ' + stored(archived).ISSUE, "ISSUED ARCHIVED");
        EXPECT_EQ(listOf(archived) + " -> " + listOf(second), "1 BOLT 8 -> 1 BOLT 12, 2 RAIL 2");
        find(second);
        EXPECT_EQ(column(detail(DetailPanel::Distribution), 1), "CLIENT") << "is due the new revision";
        EXPECT_EQ(column(detail(DetailPanel::History), 5), "First Issue,A LARGER SUMP");
        compareRevisions();
        copyOutAndBack();
        showThroughMonitor();
        inspectPump();
        EXPECT_EQ(fileOf(archived), firstContent);
        EXPECT_EQ(fileOf(second), secondContent);
    });

    expectRegistersInOrder();
}

ON_FILES_AND_SERVER(OfficeDay);

void OfficeDay::importDelivery() {
    files::createFolder("C:\\In");
    const QString delivered = "C:\\In\\Survey.PDF";
    writeEmptyPdf(delivered);
    const QByteArray content = files::read(delivered);
    files::writeLines("C:\\In\\Survey.V_I", {"Title File", "DWGNO", "SV-1-A", "SHEETNO", "01", "REVD", "A",
                                             "TITLE", "Survey", "DRGTYPE", "Note"});
    inCentre(CentrePage::Inbound, [&](QWidget& centre) {
        user.press(centre, "TlbrTrans", "NEW");
        enter(control<PropertyGrid>(centre, "gridXmitInDetails0"), {"FROM=Surveyors"});
        user.in("vmCmdlg", [&](QWidget& chooser) {
            control(chooser, "fileNameEdit").setText(files::native(delivered));
            static_cast<QDialog&>(chooser).accept();
        });
        user.press(centre, "TlbrTrans", "SELECT");
        user.sees("set all Inbound Documents");
        enter(control<PropertyGrid>(centre, "gridXmitInDetails1"), {"PROJECT=BRIDGE"});
        clickRow(control<Grid>(centre, "gridInXmitDocList"), 1, 4);
        enter(control<PropertyGrid>(centre, "gridInDocDetails"), {"VMUSER10=" + reference});
        user.press(centre, "TlbrTrans", "IMPORT");
    });
    select(survey);
    EXPECT_EQ(fileOf(survey), content);
}

void OfficeDay::createDrawing() {
    user.in("frmNumbering", [](QWidget& window) { control<QPushButton>(window, "btnOk").click(); });
    user.in("frmNewDoc", [this](QWidget& window) {
        enter(control<PropertyGrid>(window), {"TITLE=Sump", "DRGTYPE=Plan", "DSIZE=Frame"});
        user.press(window, "Toolbar1", "REGISTER");
    });
    user.choose("createdoc");
    EXPECT_EQ(fileOf(first), OfficeSite::drawingWith());
}

void OfficeDay::editAndCheckIn(const DocKey& drawing, const QByteArray& content,
                               const QByteArray& partsList) {
    select(drawing);
    OfficeSite::cadSaves(content, partsList);
    answer("Drawing it");
    user.in("Follevel", [=, this](QWidget& window) {
        EXPECT_EQ(stored(drawing).USE, "BY ENGINEER");
        auto& levels = control<QListWidget>(window);
        levels.setCurrentRow(levels.count() - 1);
        user.press(window, "Toolbar1", "CHECKIN");
    });
    user.choose("editdrawpull");
    EXPECT_EQ(fileOf(drawing), content);
}

void OfficeDay::submitForApproval() {
    user.sees("You will need to start the process");
    user.sees("Are you sure you wish to Approve");
    user.in("frmWorkFlow2", [this](QWidget& window) { signAndLeave(window); });
    user.choose("issuepull");
    EXPECT_EQ(shownStatus(), "IN-WORKFLOW");
}

void OfficeDay::approveAtLogOn() {
    signAtLogOn();
    user.sees("Documents Issued as part of Workflow Approval (1) of ( 1)");
}

void OfficeDay::sendToClient() {
    const Grid& distribution = detail(DetailPanel::Distribution);
    inCentre(CentrePage::Outbound, [this](QWidget& centre) {
        user.press(centre, "tlbrAttach", "ADDSINGLE");
        control(centre, "txtMailTo").setText("CLIENT");
        user.sees("Transmittal/Email Saved");
        user.in("FrmAutoDist", [this](QWidget& window) {
            user.press(window, "AutoTools", "SENDMESSAGES");
            user.sees("Transmittal/Email Saved");
            user.press(window, "AutoTools", "EXIT");
        });
        user.press(centre, "TlbrTrans", "MAILSEND");
    });
    EXPECT_EQ(column(distribution, 1), "CLIENT");
    const QList<MailServer::Received> mail = site.smtp.received();
    ASSERT_EQ(mail.size(), 1);
    EXPECT_EQ(mail[0].from + " to " + mail[0].to, "manager@site to client@elsewhere");
    EXPECT_TRUE(mail[0].files.contains(firstContent)) << qPrintable(mail[0].names.join(' '));
}

void OfficeDay::requestChange() {
    user.sees("Does your request relate to");
    answer("A larger sump");
    user.sees("Are you sure you wish to Approve");
    user.in("frmWorkFlow2", [this](QWidget& window) { signAndLeave(window); });
    user.choose("mnuChangeRequest");
}

void OfficeDay::release() {
    find(first);
    user.sees("raise the issue level");
    user.in("Folrevnt", [this](QWidget& window) {
        user.press(window, "Toolbar2", "CHANGENOTES");
        EXPECT_EQ(control<QPlainTextEdit>(window, "Revnote").toPlainText(), "A larger sump");
        user.sees("New version created");
        user.press(window, "Toolbar2", "ACCEPT");
        user.press(window, "Toolbar2", "ABORT");
    });
    user.choose("Releasepull");
    EXPECT_EQ(stored(first).ISSUE + ' ' + stored(second).ISSUE, "ISSUED_ RELEASED_FOR_CHANGE");
    EXPECT_EQ(fileOf(second), firstContent);
    EXPECT_EQ(listOf(second), listOf(first));
}

void OfficeDay::compareRevisions() {
    user.choose("mnuSearchPrevious");
    user.choose("mnuDesktopSelectAll");
    user.choose("mnuDesktopCompare");
    Vm2kView& viewer = viewerShowing(DrawingView::comparison);
    const QStringList compared = viewer.view().files();
    EXPECT_EQ(QSet(compared.begin(), compared.end()),
              QSet({stored(archived).DWGFILE, stored(second).DWGFILE}));
    viewer.menus()["mnuoptclose"].click();
}

void OfficeDay::copyOutAndBack() {
    select(second);
    user.in("FrmTrans", [this](QWidget& centre) {
        control<QPushButton>(centre, "btnCopy").click();
        user.press(centre, "TlbrTrans", "EXIT");
    });
    user.choose("mnuDocCopyToRemoteWorking");
    EXPECT_EQ(stored(second).ONLINE, "REMOTE");
    EXPECT_EQ(files::read(site.laptop.read(second.DWGNO).value().DWGFILE), secondContent);

    inCentre(CentrePage::RemoteWorking, [](QWidget& centre) {
        control<QPushButton>(centre, "btnDirection").click();
        auto& sessions = control<ChoiceBox>(centre, "lstSession");
        sessions.setCurrentIndex(0);
        Q_EMIT sessions.chosen(sessions.text());
        control<QPushButton>(centre, "btnCopy").click();
    });
    EXPECT_EQ(stored(second).ONLINE, "ONLINE");
    EXPECT_FALSE(site.laptop.read(second.DWGNO));
}

/// Other programs ask for documents by the reference of an application, which drawings from CAD don't answer
/// to.
void OfficeDay::showThroughMonitor() {
    FrmMain& monitor = Form::of<FrmMain>();
    control(monitor, "txtBCRef").setText(reference);
    user.sees("Succesfully Set FLXML");
    user.sees("Displayed '" + reference + "'");
    control<QPushButton>(monitor, "cmdDisplayBCRef").click();
    monitor.menus()["mnuFileClose"].click();
    ProgramUser::require(CurrentDocument::is(survey), "The desktop has not selected the survey");
    viewerShowing(stored(survey).DWGFILE).menus()["mnuoptclose"].click();
}

void OfficeDay::inspectPump() {
    select(second);
    Grid& items = detail(DetailPanel::Items);
    const QString tools = "DetailToolBar" + QString::number(DetailPanel::Items);
    user.types("1");
    user.press(desktop(), tools, "ITEMADD");
    clickRow(items, 1);
    user.press(desktop(), tools, "ITEMINSP");

    Form* window = Form::find("Vmitem");
    ASSERT_TRUE(window);
    clickRow(control<Grid>(*window, "InspGrid"), 1);
    control(*window, "idate").setText("09-03-2026");
    control<QRadioButton>(*window, "Passcheck0").click();
    QTest::keyClicks(&control<QPlainTextEdit>(*window, "icomment"), "Runs well");
    user.sees("Item Inspection Complete");
    user.press(*window, "Toolbar1", "SAVE");
    const EquipmentRecord pump = itemsOnDrawing(second).value(0);
    EXPECT_EQ(pump.ITEM, "1");
    EXPECT_EQ(pump.schedule(1).LAST, QDate(2026, 3, 9));
    EXPECT_EQ(pump.schedule(1).NEXT, QDate(2026, 9, 7));
}

void OfficeDay::expectRegistersInOrder() {
    OpenDatabases();
    QSet<QString> registered;
    for (const char* source : {"MAIN", "SCAN", "ARCH"}) {
        const BorrowedTable table("NEWMAIN", source);
        for (auto row = table->read("SELECT * FROM " + table.quoted()); row.next();) {
            SCOPED_TRACE(row.text(u"DWGNO").toStdString() + " in " + source);
            const QString base = row.text(u"FILEDESC").trimmed();
            EXPECT_TRUE(files::exists(base + row.text(u"EXT").trimmed()));
            EXPECT_EQ(row.text(u"USE").trimmed().toUpper(), "NO");
            registered.insert(files::native(base));
        }
    }
    // Side files, such as a parts list, share the name of their document.
    QDirIterator found(files::native(site.data.set.centralPath + "\\Projects"), QDir::Files | QDir::Hidden,
                       QDirIterator::Subdirectories);
    EXPECT_TRUE(found.hasNext());
    while (found.hasNext()) {
        const QFileInfo file(found.next());
        EXPECT_TRUE(registered.contains(file.path() + '/' + file.completeBaseName()))
            << qPrintable(file.filePath() + " has no row");
    }
    EXPECT_FALSE(ReadSessionRecord());
    // Some failures reach only the log.
    for (const QString& line : files::readLines(site.data.set.centralPath + "\\ErrorLog.txt"))
        EXPECT_TRUE(line.endsWith("'Not an error'")) << qPrintable(line);
}

}  // namespace
