#include "transmittals/remote/returning_files.h"

#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/office_places.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "parts/side_files.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "startup/operations.h"
#include "transmittals/remote/run.h"
#include "viewer/file_settings.h"
#include "viewer/markups.h"

namespace remote {

namespace {

/// Whether the office has issued or archived what was still being worked on when it went out.
bool isSettled(const DocRecord& copy, const DocRecord& host) {
    return isIssued(host) || (isInRegister(host, u"ARCH") && !isInRegister(copy, u"ARCH"));
}

/// Why the user may put no other file in the place of a document's, whatever its state.
QString objectionToChanges(const DocRecord& host) {
    for (const Objection& against : objectionsTo(Operation::ReplaceFile, host))
        if (against.kind == Objection::Person) return against.text;
    return {};
}

}  // namespace

ReturningFiles::Work ReturningFiles::compare(const DocRecord& copy, const DocRecord& host) {
    Work work;
    const QString onlyLooks = objectionToChanges(host);
    for (const QString& file : filesOf(copy)) {
        const QString extension = file.mid(copy.FILEDESC.size()), own = fnSafeTrim(host.FILEDESC) + extension;
        const bool isNew = !files::exists(own);
        if (isViewerSettings(file)) {  // they tell that somebody has looked, not that he has changed anything
            const bool isLater = isNewerCopy(file, own) && (isNew || isViewerSettings(own));
            if (isLater && onlyLooks.isEmpty()) work.comes.append(file);
            continue;
        }
        if (isNew && wasErased(copy, host, file)) continue;
        const WentOut::Changes changed =
            isNew ? WentOut::Changes{.away = true} : m_wentOut.changes(keyOnDeparture(copy, host), file, own);
        if (!changed.away || (!isNew && isCopyOf(file, own))) continue;
        const bool isMarkup = m_redlineExts.contains(extension.mid(1), Qt::CaseInsensitive);
        if (!onlyLooks.isEmpty() && !isOwnMarkup(extension)) {
            work.heldBack = onlyLooks + ", so its newer file stays at " + file;
        } else if (values::same(file, copy.DWGFILE) && !values::same(own, fnSafeTrim(host.DWGFILE)) &&
                   files::exists(host.DWGFILE)) {
            work.clashes = true;  // the host's is of another type now
        } else if (isNew) {
            work.comes.append(file);
        } else if (values::same(file, copy.DWGFILE) && files::size(file) == 0) {
            // As a laptop that went off may leave it.
            work.heldBack = sheetName(host) + " is empty there, and stays here as it is: " + file;
        } else if (changed.here && !isNewerCopy(file, own)) {
            work.rivals.append(file);
        } else if (isSettled(copy, host) && !isMarkup) {
            work.clashes = true;
        } else if (isReadOnly(host) && !isMarkup) {
            work.heldBack =
                sheetName(host) + " is " + fnSafeTrim(host.ISSUE) + ", so its newer file stays at " + file;
        } else if (isNewerCopy(own, file)) {
            work.heldBack = sheetName(host) +
                            " was changed, but its file has an earlier date than the "
                            "host's. Save it again, or fetch it from " +
                            file;
        } else {
            work.comes.append(file);
            if (changed.here) work.rivals.append(own);
        }
    }
    for (const QString& file : madeFromOtherState(work.comes, copy.DWGFILE, host.DWGFILE)) {
        if (!work.clashes) work.rivals.append(file);
        work.comes.removeAll(file);
    }
    if (!work.heldBack.isEmpty())  // then the copy stays with all its files
        work.rivals.removeIf([&](const QString& file) { return file.startsWith(copy.FILEDESC); });
    // A colleague's row may lead to the person's own files.
    if (!(work.comes + work.rivals).isEmpty()) requireOfficePlace(fnSafeTrim(host.FILEDESC));
    return work;
}

/// Whether the office has erased a file since, such as somebody's markups, or replaced the drawing by another
/// type of file. A document that has lost its own file gets it back.
bool ReturningFiles::wasErased(const DocRecord& copy, const DocRecord& host, const QString& file) {
    return (!values::same(file, copy.DWGFILE) || files::exists(host.DWGFILE)) &&
           (m_wentOut.isAsSent(keyOnDeparture(copy, host), file) || m_stayed.isAsReturned(copy, file));
}

void ReturningFiles::eraseMarkups(const DocRecord& copy, const DocRecord& host) const {
    for (const QString& file : filesOf(host)) {
        const QString extension = fnGetFileExt(file);
        if (!isOwnMarkup(extension) || files::exists(copy.FILEDESC + extension) ||
            !m_wentOut.isAsSent(keyOnDeparture(copy, host), file))
            continue;
        requireOfficePlace(file);
        (void)keepInRecycle(file, host);
        files::remove(file);
    }
}

DocKey ReturningFiles::keyOnDeparture(const DocRecord& copy, const DocRecord& host) const {
    for (DocKey key : {GetDocKey(copy), GetDocKey(host)}) {
        if (m_wentOut.has(key)) return key;
        if (registerKey(key.DBSOURCE) == u"ARCH") key.DBSOURCE = "MAIN";
        if (m_wentOut.has(key)) return key;
    }
    return GetDocKey(copy);
}

}  // namespace remote
