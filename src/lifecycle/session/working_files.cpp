#include "lifecycle/session/working_files.h"

#include "docfiles/applications.h"
#include "docfiles/arrival.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "lifecycle/gates.h"
#include "lifecycle/session/recovery.h"
#include "platform/files/content.h"
#include "platform/files/file_set.h"
#include "platform/values/values.h"
#include "register/document_files.h"
#include "register/document_state.h"

namespace {

QString extensionOf(const DocRecord& document) {
    return fnSafeTrim(document.EXT).toUpper();
}

/// Colleagues draw markups beside the document while it is checked out, and delete them.
bool isStale(const EditSession& session, const QString& extension, const FileStamp& working,
             const FileStamp& stored) {
    if (working == session.working.value(extension)) return true;
    const bool writtenBefore = working.modified < session.started.toMSecsSinceEpoch();
    return writtenBefore && stored != session.stored.value(extension) && stored.modified > working.modified;
}

/// Whether the .PDF at the document's place, which isn't plotted anew by this session, still shows the
/// drawing of before. Meanwhile colleagues may have written into it, or restored its folder; but some people
/// plot to that place.
bool isOfBefore(const EditSession& session, const QString& plot, const FileStamp& stored) {
    return stored == session.stored.value(".PDF") || isCopyOf(plot, workingBase() + ".PDF") ||
           hasRemarks(plot);
}

/// The program that plots it may have ended meanwhile. One with a password is whole, and somebody's work.
bool keepBrokenPlot(const DocRecord& document, const QString& plot) {
    return keepInOrphans(
        fnSafeTrim(document.DWGNO) + '_' + fnSafeTrim(document.SHEETNO), {plot},
        "The new plot of " + sheetName(document) + " is left out. " + whyNotArrived(plot) + '.');
}

/// The .PDF that a new plot replaces goes to Recycle if people have written into it.
QString keepRemarks(const DocRecord& document, const QString& plot) {
    return hasRemarks(plot) && !isCopyOf(plot, workingBase() + ".PDF")
               ? "Somebody has written into the earlier .PDF of " + sheetName(document) + ". It is at " +
                     keepInRecycle(plot, document)
               : QString();
}

}  // namespace

bool isSessionOnly(const QString& extension) {
    static const QStringList types{".DAT", ".MDB", ".ITL", ".DPL", ".DHF", ".XQV", ".V_I"};
    return types.contains(extension);
}

QString returnTarget(const EditSession& session, const DocRecord& document) {
    const QString registered = fnSafeTrim(document.FILEDESC), recorded = session.fileDesc;
    if (recorded.isEmpty() || values::same(recorded, registered)) return registered;
    if (isNamedByAnother(document, recorded)) return registered;
    const QString before = recorded.toUpper(), now = registered.toUpper();
    const QString question =
        "A serious problem exists\r\nThe file created at the time of Editing thinks the file is \r\n" +
        before + "\r\nBut the Vellumark thinks it is editing " + now + "\r\nSelect YES To check - " + before +
        " Back In Select NO to check - " + now + " Back In";
    return ask::confirmed(question, ask::Icon::Critical, "Vellumark - Alert", 2) ? recorded : registered;
}

bool takeInPlot(const EditSession& session, const DocRecord& document) {
    const QString type = ".PDF";
    if (extensionOf(document) == type) return false;
    QStringList plots;
    for (const QString& name : files::list(glb_strLocalPath.trimmed(), "FOLIANT-*" + type))
        if (files::modified(localFile(name)) >= session.started) plots += localFile(name);
    if (plots.size() != 1) return false;
    QString target = workingBase() + type;
    for (const QString& file : files::set(workingBase()))
        if (values::same(fnGetFileExt(file), type)) target = file;
    // Senders' clocks may be ahead of ours: what hasn't been touched is the earlier plot, whatever its time.
    const bool isNew =
        files::exists(target) && stampsOfFiles({target}).value(type) != session.working.value(type);
    if (isNew && files::modified(target) >= files::modified(plots[0])) return false;
    quietly([&] { files::move(plots[0], target); });
    return !files::exists(plots[0]);
}

bool storedFileChanged(const EditSession& session, const DocRecord& document, const QString& target) {
    const QString extension = extensionOf(document);
    const FileStamps now = stampsOf(target);
    if (session.stored.isEmpty()) return false;
    // Nobody would find the work at a place that the document has left, or beside a file of another type.
    if (!now.contains(extension)) return !values::same(target, fnSafeTrim(document.FILEDESC));
    if (!session.stored.contains(extension)) return !files::exists(workingBase() + extension);
    // A check-in that was cut off may have stored the working copy already.
    if (now[extension] == session.stored[extension] ||
        now[extension] == stampsOf(workingBase()).value(extension))
        return false;
    // Who moves or restores a folder gives its files other times.
    return now[extension].size != session.stored[extension].size ||
           files::quickMarkOf(target + extension) != session.content;
}

bool isAsTaken(const EditSession& session, const DocRecord& document) {
    if (session.content.isEmpty()) return true;
    const QString extension = extensionOf(document), base = fnSafeTrim(document.FILEDESC);
    const FileStamps now = stampsOf(base);
    return now.contains(extension) && (now[extension] == session.working.value(extension) ||
                                       files::quickMarkOf(base + extension) == session.content);
}

WorkingCopy workingCopy(const EditSession& session, const DocRecord& document, const QString& target) {
    const QString extension = extensionOf(document), copy = workingBase() + extension;
    // A check-in that was cut off at its very end has deleted the copy itself.
    if (!files::exists(copy)) return session.finished ? WorkingCopy::Intact : WorkingCopy::Missing;
    return isSavedInPart(copy, target + extension) ? WorkingCopy::InPart : WorkingCopy::Intact;
}

QStringList unfinishedSaves(const EditSession& session, const DocRecord& document, WorkingCopy copy) {
    const QStringList members = files::set(workingBase());
    QDateTime since = session.started;
    // What hasn't been saved since it was opened has its sender's time, which may be ahead of ours.
    const QString type = extensionOf(document), own = workingBase() + type;
    if (copy == WorkingCopy::Intact && files::exists(own) &&
        stampsOfFiles({own}).value(type) != session.working.value(type))
        since = std::max(since, files::modified(own));
    QStringList paths;
    for (const QString& name : files::list(glb_strLocalPath.trimmed(), "FOLIANT.*"))
        if (const QString file = localFile(name); !members.contains(file, Qt::CaseInsensitive) &&
                                                  files::size(file) > 0 && files::modified(file) > since)
            paths += file;
    return paths;
}

QStringList savedUnderOtherNames(const EditSession& session, const DocRecord& document) {
    const QString extension = extensionOf(document);
    if (GetAppNameForExt(extension).isEmpty()) return {};  // this program's own files lie there, too
    QStringList paths;
    for (const QString& name : files::list(glb_strLocalPath.trimmed(), "*" + extension))
        if (const QString file = localFile(name);
            !values::same(RemoveExtension(file), workingBase()) && files::modified(file) >= session.started)
            paths += file;
    return paths;
}

ListFile partsListLeft(const EditSession& session, const QString& target) {
    if (session.working.isEmpty()) return ListFile::New;
    const QString type = ".PLO";
    const FileStamp before = session.working.value(type), now = stampsOf(workingBase()).value(type);
    if (now == before) return ListFile::Untouched;
    // A check-in that was cut off may have stored the new one already.
    const bool isNew = now.size != before.size ||
                       stampsOf(target).value(type) != session.stored.value(type) ||
                       files::quickMarkOf(target + type) != files::quickMarkOf(workingBase() + type);
    return isNew ? ListFile::New : ListFile::WrittenAgain;
}

std::optional<QString> ReturnWorkingFile(EditSession& session, const DocRecord& document,
                                         const QString& target) {
    if (target.isEmpty()) {
        reportMissingFileName(workingBase(), target);
        return {};
    }
    Displaymes("Checking In.....\r\n" + session.document.DWGNO + "Sht " + session.document.SHEETNO, "COPY");
    const QString own = extensionOf(document);
    const FileStamps working = stampsOf(workingBase()), stored = stampsOf(target);
    const QString plot = ".PDF";
    Transfer transfer{.mustBeFree = true};
    for (const QString& file : files::set(workingBase())) {
        const QString extension = fnGetFileExt(file).toUpper();
        if (extension.endsWith('~')) continue;  // the editor's own backup, from before the last save
        if (extension != own && (isSessionOnly(extension) ||
                                 isStale(session, extension, working[extension], stored.value(extension))))
            continue;
        const bool isBroken = extension == plot && extension != own && isMissingPlot(file);
        if (!isBroken || !keepBrokenPlot(document, file))
            transfer.steps.append({file, target + fnGetFileExt(file)});
    }
    QStringList returned;
    for (const files::Step& step : std::as_const(transfer.steps)) returned += step.to;
    const bool isPlotted = returned.contains(target + plot, Qt::CaseInsensitive),
               isChanged = working[own] != session.working.value(own);
    const QString told =
        isPlotted && own != plot && stored.contains(plot) ? keepRemarks(document, target + plot) : QString();
    // Who plots the drawing as it is gets what may look like the earlier plot.
    if (isPlotted || (isChanged && isOfBefore(session, target + plot, stored.value(plot))))
        outdatePlot(target + own, returned);
    if (isChanged)
        if (const QString note = takeBackPublishing(document); !note.isEmpty())
            ask::message(note, ask::Icon::Exclamation);
    transferOrThrow(transfer);
    if (session.stored.contains(own)) {
        session.stored[own] = stampsOf(target).value(own);
        quietly([&] { writeSessionState(session); });
    }
    return told;
}

void clearWorkingSet(const FileStamps& returned) {
    const FileStamps now = stampsOf(workingBase());
    for (const QString& file : files::set(workingBase()))
        if (const QString extension = fnGetFileExt(file).toUpper();
            now[extension] == returned.value(extension)) {
            quietly([&] { files::setReadOnly(file, false); });
            fnDeleteFile(file);
        }
    fnDeleteFile(localFile("FOLMERGE.DAT"));
}
