#include "lifecycle/session/check_out.h"

#include "docfiles/backups.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/office_places.h"
#include "docfiles/session/open_editors.h"
#include "docfiles/title_file.h"
#include "foundation/attempt_rest.h"
#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/session/recovery.h"
#include "platform/clock/clock.h"
#include "platform/files/content.h"
#include "platform/files/file_set.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/activity.h"
#include "register/change.h"
#include "register/history.h"
#include "register/read.h"

namespace {

bool copyToWorkingSet(EditSession& session, const DocRecord& document, const QString& sourceBase) {
    requireOfficePlace(sourceBase);
    session.stored = stampsOf(sourceBase);
    if (!MoveFile(sourceBase, workingBase(), MoveMode::Copy)) return false;
    const QString own = workingBase() + fnSafeTrim(document.EXT);
    if (!files::exists(own)) throw Failure("The document's file could not be copied", failures::fileNotFound);
    for (const QString& twin : files::spareTwins(files::set(workingBase()), own)) files::remove(twin);
    CreateWorkingFiles(document);
    session.working = stampsOf(workingBase());
    if (session.edits) session.content = files::quickMarkOf(own);
    return true;
}

void storeDevelopmentNote(DocRecord& document, const QString& note) {
    const BorrowedTable documents("NEWMAIN", document.DBSOURCE);
    database::Transaction whole(*documents);
    DocRecord wanted = document;
    addDevelopmentRevision(wanted, note);
    if (const ChangeResult result = changeDocument(document, wanted); !result) throw Failure(result.error);
    whole.commit();
    document = wanted;
}

/// An application that has crashed offers its last document to whoever opens the next one.
QString adviceAfterCrash(const QString& earlier, const QString& own) {
    const QString crashed = "\r\n\r\nThe application has ended with an error. ";
    return earlier == own
               ? crashed + "What it offers to recover may be work on this document that was never saved."
               : crashed + "It may show " + earlier + " in place of " + own +
                     ": discard what it offers to recover.";
}

/// Only the person can tell whether an editor still shows the last working copy of this type.
bool clearOfEditors(const DocRecord& document, const CheckOut& how) {
    const auto earlier = leftInEditor(document);
    if (!earlier) return true;
    Displaymes({});
    const QString number = fnSafeTrim(document.DWGNO), extension = fnSafeTrim(document.EXT);
    const QString own = number + " Sht. " + fnSafeTrim(document.SHEETNO);
    const QString advice = earlier->crashed ? adviceAfterCrash(earlier->document, own) : QString();
    const QString question = earlier->document + " may still be open in its application, as FOLIANT" +
                             extension +
                             ".\r\nSaving it there would overwrite the document that you are opening now." +
                             advice + "\r\n\r\nHave you closed it ?";
    // What was saved on closing it is rescued.
    if (!ask::confirmed(question, ask::Icon::Question, "Vellumark - Working Document Security", 2) ||
        !vacateWorkingSet())
        return false;
    // A window may have been overlooked, and the wrong document be checked in.
    if (how.edits)
        backUpUnasked(number, fnSafeTrim(document.SHEETNO),
                      "As opened on " + values::format(clocks::now(), u"dd-mm-yyyy hh:nn"), how.sourceBase,
                      extension);
    forgetEditor(document);
    return true;
}

CheckedOut fill(EditSession& session, DocRecord& document, const CheckOut& how) {
    writeSessionState(session);
    if (session.marked) {
        Displaymes("Marking File as read only");
        DocRecord wanted = document;
        wanted.USE = session.mark();
        const ChangeResult claim =
            changeDocument(document, wanted, {"ISSUE", "FILEDESC", "EXT", "ONLINE", "CHECKED"});
        if (claim.outcome == ChangeResult::ChangedMeanwhile) {
            session.marked = false;  // not even when the same user has it elsewhere
            document = claim.document;
            return CheckedOut::ChangedMeanwhile;
        }
        if (!claim) throw Failure(claim.error);
        document.USE = wanted.USE;
    }
    DocRecord described = document;
    if (!how.developmentNote.isEmpty()) ++described.IREV;
    if (!copyToWorkingSet(session, described, how.sourceBase)) return CheckedOut::Failed;
    if (!how.developmentNote.isEmpty()) storeDevelopmentNote(document, how.developmentNote);

    Displaymes("Writing recover information");
    session.ready = true;
    session.started = clocks::now();
    WriteSessionRecord(session);
    if (how.filesOnly) return CheckedOut::Done;
    Displaymes("Writing to registry");
    quietly([] { signalNewSession(true); });
    Displaymes("Adding entry in log");
    (void)AddLogEntry(session.document.DWGNO, session.document.SHEETNO, session.partNo, how.logReason,
                      session.mode() + " Access");
    return CheckedOut::Done;
}

}  // namespace

CheckedOut checkOut(DocRecord& document, const CheckOut& how) {
    if (!clearOfEditors(document, how)) return CheckedOut::Failed;
    EditSession session = EditSession::of(document, how.edits);
    session.marked = how.edits && !how.filesOnly;
    const auto undo = [&] {
        Displaymes({});
        attemptRest("The document may still be marked as in use:\r\n", [&] { discardSession(session); });
    };
    try {
        const CheckedOut result = fill(session, document, how);
        if (result != CheckedOut::Done) undo();
        return result;
    } catch (const Failure&) {
        undo();
        throw;
    }
}

void addDevelopmentRevision(DocRecord& wanted, const QString& note) {
    wanted.IREV = values::toInt16(wanted.IREV + 1);
    const QDateTime now = clocks::now();
    const DevHistoryItem item{QString::number(wanted.IREV), values::format(now, u"dd-mm-yyyy"),
                              values::format(now, u"hh:nn:ss"), fnSafeTrim(glb_strUserName), note};
    if (!AddDevHistoryItem(GetDocKey(wanted), item))
        throw Failure("The development note could not be stored");
}
