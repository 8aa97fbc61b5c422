#include "desktop/current_document.h"

#include <QElapsedTimer>

#include "desktop/removable_file.h"
#include "docfiles/in_use_mark.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/database/error.h"
#include "platform/wait/busy.h"
#include "register/desk_list.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/access_rights.h"

namespace {

constexpr qint64 noticeable = 300;  // milliseconds

DocRecord noDocument() {
    DocRecord record;
    record.DWGNO = "....";
    record.SHEETNO = "..";
    record.TITLE = "Not Selected";
    record.REVDESCRIPTION = "0";
    record.ONLINE = "OFFLINE";
    return record;
}

struct LookedUp {
    std::optional<DocRecord> record{};
    QString problem{};
    bool gone = false;  ///< its register was read, and doesn't have it, or not for this person
};

LookedUp lookUp(const DocKey& document) {
    try {
        auto found = findDocument(document.DWGNO, document.SHEETNO, document.DBSOURCE);
        if (found) found = withoutLeftMark(*found);
        // Its row may have stood in the list since before its trustees were set.
        const bool isHidden = found && !mayKnowOf(*found);
        if (found && !isHidden) return {std::move(found)};
        return {.problem = "Document " + document.DWGNO + " Sht " + document.SHEETNO + "\r\n" +
                           (isHidden ? QStringLiteral("Couldn't be located") : whatBecameOf(document)),
                .gone = true};
    } catch (const Failure& failure) {
        return {.problem = "SelectDeskDoc:" + failure.description()};
    }
}

void tell(const LookedUp& missing) {
    if (!missing.problem.isEmpty()) ask::message(missing.problem, ask::Icon::Exclamation);
}

SelectionMarks marksNow(const DocRecord& document) {
    SelectionMarks marks;
    attempt("SelectDeskDoc:", [&] { marks = marksOf(document); });
    return marks;
}

}  // namespace

bool CurrentDocument::select(const DocKey& document, By by) {
    if (fnSafeTrim(document.DWGNO).isEmpty() || document.DWGNO == noDocument().DWGNO) {
        clear();
        return false;
    }
    // Over a short line it would only flicker.
    std::optional<waits::Busy> pointer;
    if (m_selecting > noticeable) pointer.emplace();
    QElapsedTimer began;
    began.start();
    const LookedUp found = lookUp(document);
    if (!found.record) {
        clear();
        tell(found);
        return false;
    }
    take(*found.record, marksNow(*found.record));
    m_selecting = began.elapsed();
    findFile();
    if (by == By::Person) Q_EMIT chosen();
    return true;
}

void CurrentDocument::clear() {
    take(noDocument(), {});
}

bool CurrentDocument::readAgain(File file) {
    const LookedUp found = lookUp(key());
    if (!found.record) {
        if (found.gone) clear();
        tell(found);
        return false;
    }
    DocRecord now = *found.record;
    // A file that was found on a removable medium stays found.
    if (now.FILEDESC == glb_CurrentDoc.FILEDESC && now.EXT == glb_CurrentDoc.EXT)
        now.DWGFILE = glb_CurrentDoc.DWGFILE;
    QString against = objectionToAnother(glb_CurrentDoc, now);
    if (against.isEmpty() && file == File::AsShown) against = objectionToStoredSince(now, m_stored);
    if (now != glb_CurrentDoc || !against.isEmpty()) take(now, marksNow(now));
    if (against.isEmpty()) return true;
    RefreshDesktopRow(now);
    ask::message(against, ask::Icon::Exclamation);
    return false;
}

void CurrentDocument::show(const DocRecord& document) {
    if (is(GetDocKey(document))) take(document, marksNow(document));
}

void CurrentDocument::lookAgain() {
    if (!isSelected()) return;
    const bool online = m_marks.online;  // its file may be on a removable medium
    m_marks = marksNow(glb_CurrentDoc);
    m_marks.online |= online;
    Q_EMIT marksChanged();
}

void CurrentDocument::take(const DocRecord& document, const SelectionMarks& marks) {
    glb_CurrentDoc = document;
    m_marks = marks;
    m_stored = markOfFile(document);
    Q_EMIT changed();
}

/// A document on a removable medium is shown before the person looks for the medium.
void CurrentDocument::findFile() {
    const QString place = fnSafeTrim(glb_CurrentDoc.ONLINE);
    if (m_marks.online || (place != "REMOVABLE" && place != "REMOVEABLE")) return;
    const std::optional<QString> file = FindRemovableFile(glb_CurrentDoc);
    if (!file) return;
    glb_CurrentDoc.DWGFILE = *file;
    m_stored = markOfFile(glb_CurrentDoc);
    m_marks.online = true;
    Q_EMIT changed();
}

bool CurrentDocument::isSelected() {
    return !key().DWGNO.isEmpty();
}

DocKey CurrentDocument::key() {
    return GetDocKey(glb_CurrentDoc);
}

bool CurrentDocument::is(const DocKey& document) {
    const DocKey current = key();
    return isSelected() && document.DWGNO == current.DWGNO && document.SHEETNO == current.SHEETNO &&
           isScan(document) == isScan(current);
}
