#include "lifecycle/session/recovery.h"

#include "docfiles/applications.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/local_files.h"
#include "docfiles/numbers.h"
#include "docfiles/orphans.h"
#include "docfiles/packages.h"
#include "docfiles/services.h"
#include "docfiles/session/open_editors.h"
#include "docfiles/session/session_data_set.h"
#include "docfiles/state.h"
#include "foundation/connections.h"
#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/session/view_in_place.h"
#include "lifecycle/session/working_files.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "register/desk_list.h"
#include "register/messages.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/interrupted_session.h"
#include "startup/state.h"

namespace {

bool workingSetIsEmpty() {
    return files::set(workingBase()).isEmpty();
}

void endSession(const std::optional<EditSession>& session) {
    const auto document = session ? releaseMark(*session) : std::nullopt;
    forgetSession();
    if (document) RefreshDesktopRow(*document);
}

/// The working set, and what an application left that died while saving, such as FOLIANT.TXT.tmp.
QStringList allThatIsLeft() {
    QStringList paths;
    for (const QString& name : files::list(glb_strLocalPath.trimmed(), "FOLIANT.*")) paths += localFile(name);
    return paths;
}

/// Gives working files another base name, all or none.
bool transferTo(const QString& base, const QStringList& paths, bool move = true) {
    Transfer transfer{.move = move};
    for (const QString& file : paths) transfer.steps.append({file, base + file.mid(workingBase().size())});
    return transferFiles(transfer);
}

/// Where the files lie now; empty when they have stayed. An earlier rescue of the same name stays too.
QString moveToOrphans(const QString& name, const QStringList& paths = allThatIsLeft()) {
    return moveToOrphans(name, workingBase(), paths);
}

bool isOthers(const EditSession& session) {
    return !session.user.isEmpty() && !values::same(session.user, fnSafeTrim(glb_strUserName));
}

/// Whoever finds somebody else's work may set it aside, but its owner must be able to find it again.
void tellOwner(const EditSession& session, const QString& base) {
    if (!session.edits || !isOthers(session)) return;
    const QString finder = fnSafeTrim(glb_strUserName);
    VmMail notice{.TO = session.user,
                  .From = finder.isEmpty() ? "System" : finder,
                  .urgency = "Normal Priority",
                  .TimeSent = clocks::now(),
                  .Subject = "Your work was set aside",
                  .Message = "Your editing of " + session.document.DWGNO + " Sht. " +
                             session.document.SHEETNO + " was cut off and has not been checked in.\r\n" +
                             "Its files have been kept on the computer " + fnComputerName() + " as\r\n" +
                             base + ".*"};
    // On another data set he has another mailbox.
    if (otherDataSetOfSession() || !quietly([&] { notice.ID = GetNumber("MAILREF"); }) || !SendVmMail(notice))
        ask::message("Please tell " + session.user + " where this work lies:\r\n" + base + ".*",
                     ask::Icon::Exclamation);
}

QString timeStamp() {
    return values::format(clocks::now(), u"hhnnss-ddmmyyyy");
}

/// Without a session record, nobody has been handed the files of a check-out that did not get ready.
void tidyUnrecordedSession() {
    const auto state = readSessionState();
    if (state && (!state->ready || workingSetIsEmpty())) discardSession(*state);
}

/// The merge and clipboard starts run beside a session, or beside a check-out that is under way.
bool runsBeside() {
    return glb_strSwitch.startsWith("/CLIP") || glb_strSwitch == "/MERGE" || glb_strSwitch == "/REF";
}

/// False when the session is still there afterwards.
bool takeUp(const EditSession& session) {
    const auto document =
        findDocument(session.document.DWGNO, session.document.SHEETNO, session.document.DBSOURCE);
    auto* const windows = provided<SessionWindows>();
    if (!session.edits) {
        discardSession(session);
    } else if (document && windows && askToRecover(session.user, *document)) {
        glb_SessionDoc = *document;
        windows->checkIn(false);
    } else {
        BackupOrphanFiles(false);
    }
    return !ReadSessionRecord();
}

/// An edit that was begun on another data set, and waits to be recovered there.
struct WaitingEdit {
    EditSession session;
    QString description;
};

/// A view session of another data set holds no work and no mark, and is discarded.
std::optional<WaitingEdit> editOfOtherDataSet() {
    const auto dataSet = otherDataSetOfSession();
    if (!dataSet) return {};
    const auto recorded = ReadSessionRecord();
    const EditSession session = recorded ? *recorded : readSessionState().value();
    if (!session.edits) {
        discardSession(session);
        return {};
    }
    return WaitingEdit{session, "The editing of " + session.document.DWGNO + " Sht. " +
                                    session.document.SHEETNO + " on the data set " + *dataSet +
                                    " was not finished.\r\nLog on to that data set to recover it."};
}

/// False when it stays in the working set.
bool setAside(const WaitingEdit& edit) {
    if (!ask::confirmed(edit.description + "\r\n\r\nNo other document can be opened until then. "
                                           "Move its files to the Orphans folder instead ?",
                        ask::Icon::Question, ask::productName, 2))
        return false;
    if (!workingSetIsEmpty())
        return rescueSession(edit.session, "The document stays marked as in use on its data set.");
    forgetSession();
    return true;
}

}  // namespace

std::optional<EditSession> ReadRecoverInfo() {
    if (!runsBeside()) {
        endInterruptedViews();
        endInterruptedMark();
    }
    if (runsBeside() && otherDataSetOfSession()) return {};
    if (const auto edit = editOfOtherDataSet()) {
        ask::message(edit->description, ask::Icon::Information, "Vellumark - Working Document Security");
        return {};
    }
    const auto session = ReadSessionRecord();
    if (session) {
        const auto& [number, sheet, source] = session->document;
        glb_RecoverDoc = ReadRdb(number, sheet, source).value_or(DocRecord());
        return session;
    }
    if (runsBeside() && readSessionState()) return {};
    tidyUnrecordedSession();
    if (files::exists(localFile("FOLIANT.DAT")) && BackupOrphanFiles()) {
        CloseAllConnections();
        throw EndProgram();
    }
    return {};
}

bool BackupOrphanFiles(bool askForRestart) {
    const auto recorded = ReadSessionRecord();
    const auto session = recorded ? recorded : readSessionState();
    if (workingSetIsEmpty()) {
        endSession(session);
        return false;
    }
    const QString local = glb_strLocalPath.trimmed();
    ask::message(
        "Vellumark has found evidence of an orphaned FOLIANT file\r\n"
        "which maybe work you have been working on. It is advisable\r\nto move all FOLIANT.* files form " +
            local +
            "\r\ninto a backup location to be safe. Report this problem to\r\n"
            "your system administrator as it may point to network problems",
        ask::Icon::Critical, "Vellumark - Important Message");
    const QString proposed = "Backup" + timeStamp();
    const QString prompt =
        "To backup this work now enter a name to back it up under\r\nIt will be stored in " + local +
        "\\ORPHANS\\";
    const QString name = ask::input({prompt, "Backup Orphan", proposed}).value_or(QString()).trimmed();
    const QString base = moveToOrphans(name.isEmpty() ? proposed : name);
    if (base.isEmpty()) return false;
    ask::message("Orphan backed up to " + base + (askForRestart ? " Now restart Vellumark" : ""),
                 ask::Icon::Critical);
    if (session) tellOwner(*session, base);
    endSession(session);
    return true;
}

bool rescueSession(const EditSession& session, const QString& reason) {
    const QString base =
        moveToOrphans(session.document.DWGNO + '_' + session.document.SHEETNO + '_' + timeStamp());
    if (base.isEmpty()) return false;
    Displaymes({});
    ask::message(reason + "\r\n" +
                     (isOthers(session) ? "The work of " + session.user : QString("Your work")) +
                     " has not been checked in. It has been kept as\r\n" + base + ".*",
                 ask::Icon::Exclamation);
    tellOwner(session, base);
    endSession(session);
    return true;
}

bool SaveToBackDir(const DocKey& document, bool keepWorkingSet) {
    const QString folder = localFile("BACKDIR");
    files::createFolder(folder);
    qint64 last = 1;
    for (const QString& name : files::list(folder))
        last = std::max(last, name.section('.', 0, 0).toLongLong());
    const QString base = folder + '\\' + QString::number(last + 1);
    files::writeLines(base + ".BDF", {document.DWGNO, document.SHEETNO, document.DBSOURCE});
    if (!transferTo(base, allThatIsLeft(), !keepWorkingSet)) return false;
    if (keepWorkingSet) return true;
    ask::message(
        "Central path unavailable(possibly on server)\r\n"
        "Temporarily located locally, inform you network supervisor\r\n\r\n" +
            document.DWGNO + " Sht. " + document.SHEETNO + " was not checked in: its files are kept as\r\n" +
            base + ".*",
        ask::Icon::Critical, "Vellumark Central Server Error");
    return true;
}

bool keepInOrphans(const QString& name, const QStringList& paths, const QString& reason) {
    const QString base = moveToOrphans(name + '_' + timeStamp(), paths);
    if (base.isEmpty()) return false;
    Displaymes({});
    ask::message(reason + "\r\nIt has been kept as\r\n" + base + ".*", ask::Icon::Exclamation);
    return true;
}

namespace {

/// A working file that an application has saved after its document was checked in.
bool keepLateSave(const QString& document, const QString& file, const QString& addition = {}) {
    return keepInOrphans(QString(document).replace(" Sht. ", "_"), {file},
                         document + " was saved in its application after it had been checked in." + addition);
}

/// Whether an application has saved this working file. Of a session that another program recorded, only the
/// second is known in which it began.
bool hasBeenSaved(const QString& file, const EditSession& session, const FileStamps& now) {
    const QString type = fnGetFileExt(file).toUpper();
    return session.working.isEmpty() ? files::modified(file) >= session.started.addSecs(1)
                                     : now[type] != session.working.value(type);
}

/// The same where no session is in the working set.
void setLateSavesAside() {
    const QMap<QString, QString> editors = leftInEditors();
    for (const QString& file : files::set(workingBase()))
        if (const QString document = editors.value(fnGetFileExt(file).toUpper()); !document.isEmpty())
            (void)keepLateSave(document, file);
}

/// Whether an editor has saved its document here. Many look at a .PDF, leave it open, and then plot a drawing
/// to the same name: what a reader adds stands behind what was there, and a plot begins otherwise.
bool isSaveOf(const QString& document, const QString& file) {
    if (!values::same(fnGetFileExt(file), u".PDF")) return true;
    const QString mark = " Sht. ", number = document.section(mark, 0, -2), sheet = document.section(mark, -1);
    const auto other = findDocument(number, sheet, FindDocRegister(number, sheet));
    return !other || !files::exists(other->DWGFILE) ||
           files::read(file).startsWith(files::read(other->DWGFILE));
}

}  // namespace

bool setLateSavesAside(const EditSession& session) {
    const QString own = session.document.DWGNO + " Sht. " + session.document.SHEETNO;
    const FileStamps now = stampsOf(workingBase());
    const QMap<QString, QString> editors = leftInEditors();
    bool all = true;
    for (const QString& file : files::set(workingBase())) {
        const QString type = fnGetFileExt(file).toUpper(), document = editors.value(type);
        if (document.isEmpty() || values::same(document, own)) continue;
        if (hasBeenSaved(file, session, now) && isSaveOf(document, file))
            all &= keepLateSave(document, file, " That is not part of " + own + '.');
    }
    return all;
}

namespace {

/// An application lets people work on a document that is only shown to them, for hours if need be, and may
/// propose to save it in another type.
bool setWorkOnViewAside(const EditSession& session) {
    if (session.edits || !session.ready) return true;
    const auto isWork = [&](const QString& type) {
        static const QStringList leftByOpening = {".LNK", ".BRP", ".NWC"};
        const bool hasProgram = !GetAppNameForExt(type).isEmpty();
        if (leftByOpening.contains(type)) return hasProgram && session.working.contains(type);
        return hasProgram || !isSessionOnly(type);
    };
    const FileStamps now = stampsOf(workingBase());
    QStringList saved;
    for (const QString& file : files::set(workingBase()))
        if (hasBeenSaved(file, session, now) && isWork(fnGetFileExt(file).toUpper())) saved += file;
    const auto& [number, sheet, source] = session.document;
    // An application that is still open has a lock file there.
    return std::ranges::all_of(saved, isEditorsBackup) ||
           keepInOrphans(
               number + '_' + sheet, saved,
               number + " Sht. " + sheet +
                   " was only to be looked at. What has been saved in its application is not checked in.");
}

}  // namespace

void discardSession(const EditSession& session) {
    // What can't be moved or deleted now is rescued before the next check-out.
    if (setLateSavesAside(session) && setWorkOnViewAside(session)) (void)DeleteFileSet("FOLIANT");
    endSession(session);
}

bool vacateWorkingSet() {
    if (const auto edit = editOfOtherDataSet(); edit && !setAside(*edit)) return false;
    if (const auto pending = ReadSessionRecord(); pending && !takeUp(*pending)) return false;
    tidyUnrecordedSession();
    setLateSavesAside();
    if (!workingSetIsEmpty()) BackupOrphanFiles(false);
    return workingSetIsEmpty();
}
