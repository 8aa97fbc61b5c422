#include "lifecycle/away/returning_files.h"

#include "docfiles/arrival.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/office_places.h"
#include "docfiles/outdated_files.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "lifecycle/create/arriving_files.h"
#include "parts/side_files.h"
#include "platform/files/files.h"
#include "register/document_files.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/operations.h"
#include "viewer/file_settings.h"
#include "viewer/markups.h"

namespace {

/// Whether the office has issued or archived what was still being worked on when it went out.
bool isSettled(const DocRecord& copy, const DocRecord& host) {
    return isIssued(host) || (isInRegister(host, u"ARCH") && !isInRegister(copy, u"ARCH"));
}

/// Why the user may put no other file in the place of a document's, whatever its state. Where there is none,
/// he only moves it.
QString objectionToChanges(const DocRecord& host, bool isHere) {
    return objectionTo(isHere ? Operation::ReplaceFile : Operation::MoveFiles, host, Objection::Person);
}

}  // namespace

QString noteOnStaying(const DocRecord& host, const QString& what, const QString& file) {
    return sheetName(host) + " is " + fnSafeTrim(host.ISSUE) + ", so " + what + " stays at " + file;
}

ReturningFiles::ReturningFiles(const WentOut& wentOut, IsAsReturned isAsReturned)
    : m_wentOut(wentOut), m_isAsReturned(std::move(isAsReturned)), m_redlineExts(LoadRedlineExts()) {}

ReturningFiles::Work ReturningFiles::compare(const DocRecord& copy, const DocRecord& host) const {
    Work work;
    const bool isHere = files::exists(host.DWGFILE);
    const QString onlyLooks = objectionToChanges(host, isHere);
    for (const QString& file : filesOf(copy)) {
        const QString extension = file.mid(copy.FILEDESC.size()), own = fnSafeTrim(host.FILEDESC) + extension;
        const bool isNew = !files::exists(own), isDrawing = values::same(file, copy.DWGFILE);
        if (isViewerSettings(file)) {  // they tell that somebody has looked, not that he has changed anything
            const bool isLater = isNewerCopy(file, own) && (isNew || isViewerSettings(own));
            if (isLater && onlyLooks.isEmpty()) work.comes.append(file);
            continue;
        }
        const WentOut::Changes changed = changesOf(file, own, copy, host);
        if (!changed.away) continue;
        // People would be shown it in the drawing's place. One that has lain here before is no worse now.
        if (!isDrawing && isMissingPlot(file) && !m_wentOut.isAsSent(keyOnDeparture(copy, host), file)) {
            work.told += "The .PDF of " + sheetName(host) + " stays at " + file + ". " + whyNotArrived(file);
            continue;
        }
        if (!onlyLooks.isEmpty() && !isOwnMarkup(extension)) {
            work.waits = true;
            work.heldBack += onlyLooks + ", so its newer file stays at " + file;
        } else if (isDrawing && !values::same(own, fnSafeTrim(host.DWGFILE)) && isHere) {
            work.clashes += file;  // the host's is of another type now
        } else if (isNew) {
            compareNew(file, copy, host, work);
        } else if (isDrawing && isSavedInPart(file, own)) {
            // As a laptop that went off may leave it, or a stick that was pulled out too early.
            work.waits = true;
            work.heldBack += sheetName(host) + " isn't whole there, and stays here as it is: " + file;
        } else if (changed.here && !isNewerCopy(file, own)) {
            work.rivals.append(file);
        } else if (isSettled(copy, host) && !isMarkup(file)) {
            work.clashes += file;
        } else if (hasFixedStatus(host) && !isMarkup(file)) {
            work.heldBack += noteOnStaying(host, "its newer file", file);
        } else if (isNewerCopy(own, file)) {
            work.waits |= isDrawing || isMarkup(file);  // it may be another stick
            work.heldBack +=
                sheetName(host) +
                " was changed there, but its file has an earlier date than the one here. Save it "
                "again, or fetch it from " +
                file;
        } else {
            work.comes.append(file);
            if (changed.here) work.rivals.append(own);
        }
    }
    leaveWhatShowsOthers(copy, host, work);
    // A colleague's row may lead to the person's own files.
    if (!(work.comes + work.rivals).isEmpty()) requireOfficePlace(fnSafeTrim(host.FILEDESC));
    return work;
}

/// A file that has been erased here counts as unchanged there: it isn't to come back.
WentOut::Changes ReturningFiles::changesOf(const QString& file, const QString& own, const DocRecord& copy,
                                           const DocRecord& host) const {
    if (!files::exists(own)) return {.away = !wasErased(copy, host, file)};
    const WentOut::Changes changed = m_wentOut.changes(keyOnDeparture(copy, host), file, own);
    return changed.away && isCopyOf(file, own) ? WentOut::Changes() : changed;
}

/// Plots and parts lists that were made from another state of the drawing stay. Of the rest, the person may
/// have to tell a colleague.
void ReturningFiles::leaveWhatShowsOthers(const DocRecord& copy, const DocRecord& host, Work& work) const {
    const bool isHere = files::exists(host.DWGFILE);
    for (const QString& file : madeFromOtherState(work.comes, copy.DWGFILE, host.DWGFILE)) {
        if (work.clashes.isEmpty()) work.rivals.append(file);
        work.comes.removeAll(file);
    }
    const auto comesAny = [&](auto fits) { return isHere && std::ranges::any_of(work.comes, fits); };
    if (comesAny([&](const QString& file) { return isMarkup(file); })) work.told += noteOnLateMarkups(host);
    if (comesAny(isPartsListFile)) work.told += noteOnNewParts(GetDocKey(host));
    work.told.removeAll(QString());
}

/// People print a drawing that was issued, or is being signed, and write on that: everybody would see the
/// print as the drawing. Markups on it go on.
void ReturningFiles::compareNew(const QString& file, const DocRecord& copy, const DocRecord& host,
                                Work& work) const {
    const bool isFixed = hasFixedStatus(host) && !isMarkup(file);
    if (isFixed && files::exists(host.DWGFILE)) {
        if (isWorthTelling(file)) work.beside += noteOnStaying(host, "what is new beside it", file);
        return;
    }
    const DocKey key = keyOnDeparture(copy, host);
    if (isFixed && values::same(file, copy.DWGFILE) && m_wentOut.has(key) && !m_wentOut.isAsSent(key, file))
        work.told += sheetName(host) + " is " + fnSafeTrim(host.ISSUE) +
                     ", but has been changed since it was taken along, and is nowhere else. Look at it "
                     "before anybody uses it";
    work.comes.append(file);
}

bool ReturningFiles::isMarkup(const QString& file) const {
    return m_redlineExts.contains(fnGetFileExt(file).mid(1), Qt::CaseInsensitive) ||
           drawing::isMarkupFile(file);  // of somebody who has left
}

/// Whether the office has erased a file since, such as somebody's markups, or replaced the drawing by another
/// type of file. A document that has lost its own file gets all of them back.
bool ReturningFiles::wasErased(const DocRecord& copy, const DocRecord& host, const QString& file) const {
    return files::exists(host.DWGFILE) &&
           (m_wentOut.isAsSent(keyOnDeparture(copy, host), file) || m_isAsReturned(copy, file));
}

QStringList ReturningFiles::eraseMarkups(const DocRecord& copy, const DocRecord& host) const {
    QStringList told;
    for (const QString& file : filesOf(host)) {
        const QString extension = fnGetFileExt(file);
        if (!isOwnMarkup(extension) || files::exists(copy.FILEDESC + extension) ||
            !files::exists(copy.DWGFILE) ||  // the stick may have been pulled out just now
            !m_wentOut.isAsSent(keyOnDeparture(copy, host), file))
            continue;
        requireOfficePlace(file);
        told += "Your markups on " + sheetName(host) +
                " have been erased there, and so here, too. They are at " + keepInRecycle(file, host);
        files::remove(file);
    }
    return told;
}

DocKey ReturningFiles::keyOnDeparture(const DocRecord& copy, const DocRecord& host) const {
    for (DocKey key : {GetDocKey(copy), GetDocKey(host)}) {
        if (m_wentOut.has(key)) return key;
        if (registerKey(key.DBSOURCE) == u"ARCH") key.DBSOURCE = "MAIN";
        if (m_wentOut.has(key)) return key;
    }
    return GetDocKey(copy);
}
