#include "docfiles/windows/folstat.h"

#include <QApplication>
#include <QClipboard>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QScreen>

#include "docfiles/backups.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "foundation/logs.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "platform/windows/twips.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/state.h"

namespace {

const QString restoreEntry = QStringLiteral("mnurestorelist");

int storedHeight() {
    const QString path = localFile("BANNER.CFG");
    if (!files::exists(path)) return 300;
    const double height = values::number(files::readLines(path).value(0));
    return height > 0 ? int(std::min(height, 3000.0)) : 330;
}

bool proceeds(const QString& text, const QString& title = ask::productName) {
    return ask::message({.text = text, .buttons = ask::Buttons::OkCancel, .title = title}) == ask::Answer::Ok;
}

/// A single & would be taken for the mark of a key.
QString caption(QString text) {
    return text.trimmed().replace("&", "&&");
}

QString inProgramFolder(const QString& file) {
    return glb_strProgPath.trimmed() + '\\' + file;
}

void runCompanion(const QString& title, const QString& file, const QStringList& arguments) {
    if (programs::find(inProgramFolder(file)).isEmpty()) {
        ask::message(title + " (" + file + ") is not installed on this workstation", ask::Icon::Exclamation);
        return;
    }
    glb_strWaitTitle = title;
    RunProgramAndWait({inProgramFolder(file), arguments});
}

/// Where the site has no program of its own for it, a second copy of this one does it beside the session.
void putFileNameOnClipboard(const QString& startSwitch) {
    const QString ofSite = "VOZEVAR", own = QFileInfo(QApplication::applicationFilePath()).fileName();
    // On a desktop without a clipboard manager, what a program has copied goes when that program ends.
    QClipboard* const clipboard = QApplication::clipboard();
    QString copied;
    const QObject watching;
    QObject::connect(clipboard, &QClipboard::dataChanged, &watching, [&] {
        if (const QString text = clipboard->text(); !text.isEmpty()) copied = text;
    });
    runCompanion("Vellumark Clipboard", programs::find(inProgramFolder(ofSite)).isEmpty() ? own : ofSite,
                 {startSwitch});
    if (!copied.isEmpty() && clipboard->text().isEmpty()) clipboard->setText(QString(copied));
}

}  // namespace

Folstat::Folstat() : Form("Folstat") {
    setWindowTitle("Vellumark - Session");
    setBorder(Border::None);
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto* strip = new QWidget;
    strip->setObjectName("panelStatus");
    auto* row = new QHBoxLayout(strip);
    row->setContentsMargins(4, 0, 4, 0);
    row->setSpacing(4);
    auto* icon = new QLabel;
    icon->setObjectName("image1");
    icon->setPixmap(windowIcon().pixmap(16));
    row->addWidget(icon);
    const auto panel = [&](const char* name, const QString& tag, const QString& hint, int stretch) {
        auto* label = new QLabel;
        label->setObjectName(name);
        label->setAccessibleDescription(tag);
        label->setToolTip(tag + hint);
        label->setTextFormat(Qt::PlainText);
        label->setIndent(6);
        label->setFrameShape(QFrame::StyledPanel);
        label->installEventFilter(this);
        if (stretch > 0) label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        row->addWidget(label, stretch);
        return label;
    };
    const QString copies = " - click to copy";
    m_mode = panel("Label4", "Mode", " - right-click for backups and options", 0);
    m_number = panel("stDwgNo", "DwgNo", copies + ", right-click for details", 4);
    m_sheet = panel("stSheetNo", "Sht.", {}, 1);
    m_partNo = panel("stPartno", "PartNo.", copies, 3);
    m_title = panel("stTitle", "Desc.", copies, 10);
    m_time = panel("editTime", "(hh:mm:ss)", {}, 2);
    setCentralWidget(strip);
    addMenus();
    connect(&m_timer, &QTimer::timeout, this, [this] { quietly([this] { tick(); }); });
}

void Folstat::addMenus() {
    menus().add({.key = "pdhclipboard",
                 .caption = "Clipboard",
                 .items = {MenuItem::heading("Vellumark Options"),
                           MenuItem::line,
                           {"mnuclipmerge", "Filename to Clipboard"},
                           {"mnunewclip", "New File To ClipBoard"},
                           {"mnupartclip", "Part Number to Clipboard"},
                           MenuItem::line,
                           {"mnubackup", "Backup Server Version"},
                           {"mnubackcurrent", "Backup Current Drawing"},
                           {"mnurestore", "Restore Drawing", "", {{restoreEntry + "0", " "}}},
                           {"mnudocdetails", "Edit Document Details"},
                           {"mnufit", "Fit to width"}},
                 .visible = false});
    menus().add({.key = "pdhdrawing",
                 .caption = "Drawing Details",
                 .items = {MenuItem::heading("Drawing Details"),
                           MenuItem::line,
                           {"dwgno", "Dwgno"},
                           {"project", "Project"},
                           {"revision", "Rev"},
                           {"issue", "Status"},
                           {"drawnby", "Drawnby"}},
                 .visible = false});
    menuBar()->hide();
    connect(&menus(), &Menus::clicked, this, &Folstat::chosen);
}

void Folstat::load() {
    m_session.started = clocks::now();
    int height = 300;
    try {
        height = storedHeight();
        m_session = ReadSessionRecord().value_or(m_session);
        showSession();
        tick();
    } catch (const Failure& failure) {
        ask::message("Error loading Banner form " + failure.description(), ask::Icon::Information);
        WriteErrorLog("Folstat.FormLoad", failure, "Error Loading status banner");
    }
    const QRect whole = twips::fromPixels(screen()->availableGeometry());
    setPlace({whole.topLeft(), QSize(whole.width() - 900, height)});
    setTopmost(true);
    m_timer.start(3000);
}

void Folstat::unloaded() {
    m_timer.stop();
    quietly([this] {
        files::writeLines(localFile("BANNER.CFG"),
                          {QString::number(place().height()), QString::number(place().width())});
    });
}

void Folstat::tick() {
    if (const auto announced = newSessionSignalled() ? ReadSessionRecord() : std::nullopt) {
        m_session = *announced;
        showSession();
        signalNewSession(false);
    }
    m_time->setText(m_session.durationText());
}

void Folstat::showSession() {
    centralWidget()->setStyleSheet(m_session.edits
                                       ? "#panelStatus, QLabel { background: #C0C0C0; color: black }"
                                       : "#panelStatus, QLabel { background: #FF0000; color: white }");
    m_mode->setText(m_session.edits ? "Vellumark(Edit)" : "Vellumark(View)");
    m_number->setText(m_session.document.DWGNO);
    m_sheet->setText(m_session.document.SHEETNO);
    m_partNo->setText(m_session.partNo);
    m_title->setText(m_session.title);
}

bool Folstat::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::MouseButtonPress || !qobject_cast<QLabel*>(watched))
        return Form::eventFilter(watched, event);
    auto* const panel = static_cast<QLabel*>(watched);
    const QPoint below = panel->mapToGlobal(QPoint(0, panel->height()));
    const Qt::MouseButton button = static_cast<QMouseEvent*>(event)->button();
    if (button == Qt::RightButton && panel == m_mode) {
        prepareOptions();
        menus().popUp("pdhclipboard", below);
    } else if (button == Qt::RightButton && panel == m_number) {
        prepareDetails();
        menus().popUp("pdhdrawing", below);
    } else if (button == Qt::LeftButton && (panel == m_number || panel == m_partNo || panel == m_title)) {
        QApplication::clipboard()->setText(panel->text().trimmed());
    }
    return true;
}

DocRecord Folstat::document() const {
    const auto& [number, sheet, source] = m_session.document;
    return ReadRdb(number, sheet, source).value_or(DocRecord());
}

void Folstat::prepareOptions() {
    const bool issued = isIssued(document());
    menus()["mnubackup"].setEnabled(!issued);
    menus()["mnubackcurrent"].setEnabled(!issued);
    QList<Backup> backups;
    if (!issued)
        attempt({}, [&] { backups = backupsOf(m_session.document.DWGNO, m_session.document.SHEETNO); });
    menus().clear("mnurestore");
    for (qsizetype at = 0; at < backups.size(); ++at)
        menus().add("mnurestore", {restoreEntry + QString::number(at), caption(backups[at].note)}).tag =
            backups[at].number;
    menus()["mnurestore"].setEnabled(!backups.isEmpty());
}

void Folstat::prepareDetails() {
    const DocRecord now = document();
    menus()["dwgno"].setCaption("Dwgno : " + caption(m_session.document.DWGNO));
    menus()["project"].setCaption("Project : " + caption(now.PROJECT));
    menus()["drawnby"].setCaption("Drawnby : " + caption(glb_strUserName));
    menus()["revision"].setCaption("Rev :" + caption(now.REVDESCRIPTION));
    menus()["issue"].setCaption("Status :" + caption(now.ISSUE));
}

void Folstat::chosen(const QString& key) {
    if (key == "mnuclipmerge") putFileNameOnClipboard("/CLIPMERGE");
    if (key == "mnunewclip") putFileNameOnClipboard("/CLIPNEW");
    if (key == "mnupartclip") runCompanion("Vellumark Parts", "ZIZIDIZ", {"/CLIP"});
    if (key == "mnudocdetails") runCompanion("Vellumark Document Details", "MENDRIX.EXE", {});
    if (key == "mnubackup" || key == "mnubackcurrent") backUp(key == "mnubackcurrent");
    if (key.startsWith(restoreEntry)) restore(menus()[key].tag);
    if (key == "mnufit") setPlace({place().topLeft(), QSize(glb_ScreenLayout.Width - 860, place().height())});
}

void Folstat::backUp(bool workingSet) {
    const QString description =
        ask::input({"Please Enter Description For Backup", "Vellumark Backup"}).value_or(QString()).trimmed();
    if (description.isEmpty()) return void(proceeds("You must have a description. Backup NOT done"));
    if (workingSet &&
        !proceeds("If the current file is open, select file close\r\nAnd then OK, Then Reopen FOLIANT.*",
                  "Vellumark Backup"))
        return;
    const DocRecord now = document();
    if (const QString number = GetBackupNumber(); !number.isEmpty())
        BackupDocFiles(m_session.document.DWGNO, m_session.document.SHEETNO, description, number,
                       workingSet ? workingBase() : fnSafeTrim(now.FILEDESC), fnSafeTrim(now.EXT));
}

void Folstat::restore(const QString& backupNumber) {
    if (!proceeds(
            "To restore:- close the current file, and then select OK, here.\r\nThen Open FOLIANT.* again"))
        return;
    // Who has chosen the wrong backup goes back to his work.
    const QString extension = fnSafeTrim(document().EXT);
    const bool isKept =
        backUpUnasked(m_session.document.DWGNO, m_session.document.SHEETNO,
                      "Before a restore on " + values::format(clocks::now(), u"dd-mm-yyyy hh:nn"),
                      workingBase(), extension) ||
        !files::exists(workingBase() + extension);
    if (isKept && restoreBackup(backupNumber, extension))
        ask::message("Backup File Restored: Now open FOLIANT.*");
}
