// One day in the office: a drawing's whole life through the two programs, started and used as people do, on
// files and on a server. The test itself only reads the registers and the files, as a further program would.

#include <QPainter>
#include <QPdfWriter>

#include "docfiles/session/edit_session.h"
#include "program/windows/desktop_program.h"
#include "program/windows/office_site.h"

namespace {

using Window = RunningProgram::Window;

const DocKey first{"BR-1001-A", "01", "MAIN"}, second{"BR-1001-B", "01", "MAIN"},
    archived{"BR-1001-A", "01", "ARCH"}, survey{"SV-1-A", "01", "MAIN"}, notes{"BR-300-A", "01", "MAIN"};
const QString reference = "26/0200";

DocRecord stored(const DocKey& key) {
    const auto document = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    if (!document) throw Failure(key.DWGNO + " is not in " + key.DBSOURCE);
    return *document;
}

QByteArray fileOf(const DocKey& key) {
    return files::read(stored(key).DWGFILE);
}

void writeEmptyPdf(const QString& path) {
    QPdfWriter file(files::native(path));
    const QPainter page(&file);
}

const QByteArray ownLanguage = qgetenv("LC_ALL");

/// What is typed on a Turkish computer and read on a German one is the same.
QStringList inLanguageOf(const QString& name) {
    qputenv("LC_ALL", name == u"ENGINEER" ? "tr_TR.UTF-8" : "de_DE.UTF-8");
    return {};
}

/// Somebody at the desktop program, from the log-on to its end.
class Colleague : public DesktopProgram {
public:
    explicit Colleague(const QString& name, const QString& dataSet = {})
        : DesktopProgram(inLanguageOf(name)) {
        qputenv("LC_ALL", ownLanguage);
        if (!dataSet.isEmpty()) login.pick("Data Set", dataSet);
        logOn(name);
    }

    void importDelivery();
    void edit(const DocKey& document);
    void checkInAs(const QString& level);
    void submitForApproval(const DocKey& drawing);
    void signWhatWaits();
    void sendToClient();
    void requestChange();
    void release();
    void compareRevisions();
    void copyOut();
    void bringBack();
    void showThroughMonitor();
    void inspectPump();

    void needs(const QString& before, const QString& now) {
        desk.tab("B.O.M");
        desk.click("Parts List / B.O.M / Schedule", before);
        desk.type(now);
        desk.press("Return");
        desk.waitUntilFree();
    }

    /// A column of a tab of the detail panel.
    QString detail(const QString& tab, const QString& list, const QString& heading) {
        desk.tab(tab);
        return desk.column(list, heading).join(',');
    }

private:
    void openCentre(const QString& page) {
        desk.choose("Utility", "Communications Center");
        centre.tab(page);
    }
    const Window viewer = window("Vellumark - Vadaz Evev");
};

class OfficeDay : public testing::TestWithParam<const char*> {
protected:
    void engineerDraws();
    void managerIssuesAndAsksForAChange();
    void engineerRevises();
    void managerReissuesAndPacks();
    void managerWorksOnSite();
    void managerReturns();
    void expectRegistersInOrder();

    const bool onServer = QLatin1String(GetParam()) == u"Server";
    OfficeSite site{onServer};
    const QByteArray firstContent = OfficeSite::drawingWith({"CIRCLE|10 70|20 25|40 10"});
    const QByteArray secondContent = OfficeSite::drawingWith({"CIRCLE|10 70|20 25|40 15"});
    const QByteArray siteNotes = "The sump is dry";
};

TEST_P(OfficeDay, ADrawingIsMadeIssuedSentChangedAndFoundAgain) {
    // What the programs store is looked for there, and nowhere else.
    ASSERT_EQ(singleDatabase(), onServer);
    engineerDraws();
    managerIssuesAndAsksForAChange();
    engineerRevises();
    managerReissuesAndPacks();
    managerWorksOnSite();
    managerReturns();
    expectRegistersInOrder();
}

ON_FILES_AND_SERVER(OfficeDay);

void OfficeDay::engineerDraws() {
    Colleague engineer("ENGINEER");
    engineer.importDelivery();
    engineer.create("Sump", "Plan", "Frame");
    engineer.desk.waitUntilFree();
    EXPECT_EQ(fileOf(first), OfficeSite::drawingWith());

    OfficeSite::cadSaves(firstContent, "1,BOLT,8");
    engineer.edit(first);
    EXPECT_EQ(stored(first).USE, "BY ENGINEER");
    engineer.checkInAs("100%-COMPLETE");
    EXPECT_EQ(stored(first).ISSUE, "100%-COMPLETE");
    EXPECT_EQ(fileOf(first), firstContent);
    EXPECT_EQ(listOf(first), "1 BOLT 8");

    engineer.submitForApproval(first);
    engineer.leave();
}

void OfficeDay::managerIssuesAndAsksForAChange() {
    Colleague manager("MANAGER");
    manager.approve();
    EXPECT_EQ(stored(first).ISSUE + " by " + stored(first).ISSUEBY, "ISSUED by MANAGER");

    manager.find(first.DWGNO);
    manager.sendToClient();
    const QList<MailServer::Received> mail = site.smtp.received();
    EXPECT_EQ(mail.size(), 1);
    EXPECT_EQ(mail.value(0).from + " to " + mail.value(0).to, "manager@site to client@elsewhere");
    EXPECT_TRUE(mail.value(0).files.contains(firstContent)) << qPrintable(mail.value(0).names.join(' '));

    manager.requestChange();
    manager.leave();
}

void OfficeDay::engineerRevises() {
    Colleague engineer("ENGINEER");
    engineer.signWhatWaits();
    engineer.find(first.DWGNO);
    engineer.release();
    EXPECT_EQ(stored(first).ISSUE + ' ' + stored(second).ISSUE, "ISSUED_ RELEASED_FOR_CHANGE");
    EXPECT_EQ(fileOf(second), firstContent);
    EXPECT_EQ(listOf(second), listOf(first));

    OfficeSite::cadSaves(secondContent, "1,BOLT,12\r\n2,RAIL,2");
    engineer.edit(second);
    engineer.checkInAs("READY_FOR_REISSUE");
    EXPECT_EQ(fileOf(second), secondContent);
    engineer.needs("12", "1,250");

    engineer.submitForApproval(second);
    engineer.leave();
}

void OfficeDay::managerReissuesAndPacks() {
    Colleague manager("MANAGER");
    manager.approve();
    EXPECT_EQ(stored(second).ISSUE + ' ' + stored(archived).ISSUE, "ISSUED ARCHIVED");
    EXPECT_EQ(listOf(archived) + " -> " + listOf(second), "1 BOLT 8 -> 1 BOLT 1250, 2 RAIL 2");

    manager.find(second.DWGNO);
    EXPECT_EQ(manager.detail("Dist.", "Distribution", "To"), "CLIENT") << "is due the new revision";
    EXPECT_EQ(manager.detail("History", "History", "Reason"), "First Issue,A LARGER SUMP");
    EXPECT_EQ(manager.detail("B.O.M", "Parts List / B.O.M / Schedule", "Qty"), "1250,2");
    manager.compareRevisions();

    manager.copyOut();
    EXPECT_EQ(stored(second).ONLINE + ' ' + stored(notes).ONLINE, "REMOTE REMOTE");
    EXPECT_EQ(files::read(site.laptop.read(second.DWGNO).value().DWGFILE), secondContent);
    manager.leave();
}

void OfficeDay::managerWorksOnSite() {
    Colleague manager("MANAGER", "Laptop");
    manager.find(notes.DWGNO);
    OfficeSite::editorSaves(siteNotes);
    manager.edit(notes);
    manager.checkInAs("100%-COMPLETE");
    manager.leave();
    EXPECT_EQ(files::read(site.laptop.read(notes.DWGNO).value().DWGFILE), siteNotes);
    EXPECT_NE(fileOf(notes), siteNotes);
}

void OfficeDay::managerReturns() {
    Colleague manager("MANAGER", site.data.set.name);
    manager.bringBack();
    EXPECT_EQ(stored(second).ONLINE + ' ' + stored(notes).ONLINE, "ONLINE ONLINE");
    EXPECT_EQ(fileOf(notes), siteNotes);
    EXPECT_FALSE(site.laptop.read(second.DWGNO) || site.laptop.read(notes.DWGNO));

    manager.showThroughMonitor();
    manager.inspectPump();
    manager.leave();
    EXPECT_EQ(fileOf(archived), firstContent);
    EXPECT_EQ(fileOf(second), secondContent);
}

void Colleague::importDelivery() {
    files::createFolder("C:\\In");
    const QString delivered = "C:\\In\\Survey.PDF";
    writeEmptyPdf(delivered);
    const QByteArray content = files::read(delivered);
    files::writeLines("C:\\In\\Survey.V_I", {"Title File", "DWGNO", "SV-1-A", "SHEETNO", "01", "REVD", "A",
                                             "TITLE", "Survey", "DRGTYPE", "Note"});
    openCentre("Inbound Transmittals");
    centre.click("New");
    typeInto(centre, "Inbound Transmittal Details", "From", "Surveyors");
    centre.click("Select files to import");
    const Window chooser = window("Select files to import");
    chooser.type(files::native(delivered));
    chooser.press("Return");
    pickIn(centre, "Inbound Transmittal Defaults", "Project", "BRIDGE");
    sees("set all Inbound Documents", "Yes");
    centre.click("Inbound Document List", survey.DWGNO);
    typeInto(centre, "Selected Document Details", "Reference", reference);
    centre.click("Start Import Process");
    leaveCentre();
    select(survey.DWGNO);
    EXPECT_EQ(fileOf(survey), content);
}

void Colleague::edit(const DocKey& document) {
    select(document.DWGNO);
    desk.choose("Document", "Edit/Open");
    giveReason("Drawing it");
    checkIn.waitUntilFree();
}

void Colleague::checkInAs(const QString& level) {
    checkIn.click("Issue Levels", level);
    close(checkIn, "Check In");
}

void Colleague::submitForApproval(const DocKey& drawing) {
    startSignOff();
    const qsizetype row = desk.column("Documents", "Number").indexOf(drawing.DWGNO);
    EXPECT_EQ(desk.column("Documents", "Status").value(row), "IN-WORKFLOW");
}

void Colleague::signWhatWaits() {
    openWhatWaits();
    signOff();
    leaveWorkflow();
}

void Colleague::sendToClient() {
    EXPECT_EQ(detail("Dist.", "Distribution", "To"), "");
    send("CLIENT");
    EXPECT_EQ(desk.column("Distribution", "To").join(','), "CLIENT");
}

void Colleague::requestChange() {
    desk.choose("Workflow", "Change Request");
    sees("Does your request relate to", "Yes");
    giveReason("A larger sump");
    signOff();
    leaveWorkflow();
}

void Colleague::release() {
    desk.choose("Issue Control", "Release Document For Change");
    sees("raise the issue level", "Yes");
    const Window revision = window("Vellumark- Create New Revision");
    revision.click("Change Notes");
    EXPECT_EQ(revision.text("Enter Reason For Revision"), "A larger sump");
    revision.click("Accept");
    sees("New version created");
    close(revision, "Close");
}

void Colleague::compareRevisions() {
    desk.choose("Search", "Previous Versions");
    desk.choose("Desktop", "Select All");
    desk.choose("Desktop", "Compare");
    viewer.waitFor("Drawing", "Comparison, page 1 of 1");
    for (const QString caption : {"BR-1001_01_A", "BR-1001_01_B"}) {
        viewer.tab(caption);
        viewer.waitFor("Drawing", caption + ", page 1");
    }
    viewer.choose("Options", "Close");
}

void Colleague::copyOut() {
    search("BR-", 6);
    desk.choose("Desktop", "Select None");
    select(notes.DWGNO);
    desk.press("Space");
    select(second.DWGNO);
    desk.choose("Document", "Copy to Remote Working");
    centre.click("Add currently selected Desktop Documents");
    centre.click("Start Transfer");
    leaveCentre();
}

void Colleague::bringBack() {
    openCentre("Remote Working");
    centre.click("Direction");
    centre.click("SessionName");
    centre.press("Down");
    centre.press("Return");
    centre.click("Start Transfer");
    leaveCentre();
}

/// Other programs ask for documents by the reference of an application, which drawings from CAD don't answer
/// to.
void Colleague::showThroughMonitor() {
    RunningProgram monitor("flinkmonitor");
    const Window request = monitor.window("DERorered 1.0 - Uses Ferrylink V1.0 Build 1001");
    request.type(reference);
    request.press("Return");
    monitor.sees("Succesfully Set FLXML");
    monitor.sees("Displayed '" + reference + "'");
    request.choose("Files", "Close");
    monitor.ends();

    viewer.waitFor("Drawing", GetFileNameOfPath(stored(survey).FILEDESC));
    viewer.choose("Options", "Close");
    desk.tab("Details");
    EXPECT_EQ(desk.column("Information", "").value(0), survey.DWGNO) << "is the selected document";
}

void Colleague::inspectPump() {
    find(second.DWGNO);
    desk.tab("Items");
    desk.click("Add a new item to this drawing");
    answer("item number to add", "1");
    desk.click("Dwg Item Information", "Sump pump");
    desk.click("Carry out inspection of selected item");

    const Window item = window("Properties");
    item.fill("Date", "09-03-2026");
    item.click("Pass");
    item.fill("Comments", "Runs well");
    item.click("Save Setting");
    sees("Item Inspection Complete");
    desk.waitUntilFree();
    const EquipmentRecord pump = itemsOnDrawing(second).value(0);
    EXPECT_EQ(pump.ITEM, "1");
    EXPECT_EQ(pump.schedule(1).LAST, QDate(2026, 3, 9));
    EXPECT_EQ(pump.schedule(1).NEXT, QDate(2026, 9, 7));
}

void OfficeDay::expectRegistersInOrder() {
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
