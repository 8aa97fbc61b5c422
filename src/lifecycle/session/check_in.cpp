#include "lifecycle/session/check_in.h"

#include "config/pick_lists.h"
#include "config/state.h"
#include "docfiles/applications.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/office_places.h"
#include "docfiles/session/session_data_set.h"
#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "lifecycle/session/check_out.h"
#include "lifecycle/session/recovery.h"
#include "lifecycle/session/working_files.h"
#include "parts/cad_lists.h"
#include "platform/ask/afterwards.h"
#include "platform/files/file_set.h"
#include "platform/programs/associations.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/activity.h"
#include "register/change.h"
#include "register/desk_list.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/references.h"
#include "startup/access_rights.h"
#include "startup/operations.h"

namespace {

void requireDataSet() {
    if (const auto dataSet = otherDataSetOfSession())
        throw Failure("This work belongs to the data set " + *dataSet +
                      ". Log on to it to finish the session.");
}

std::optional<DocRecord> documentOf(const EditSession& session) {
    requireDataSet();
    return findDocument(session.document.DWGNO, session.document.SHEETNO, session.document.DBSOURCE);
}

QString nameOf(const EditSession& session) {
    return "Document " + session.document.DWGNO + " Sht. " + session.document.SHEETNO;
}

bool isOthers(const EditSession& session, const DocRecord& document) {
    return !isFreeToOpen(document) && !session.holds(document);
}

/// After an office was restored from a backup, numbers that were younger than that are given out again.
bool isAnother(const EditSession& session, const DocRecord& document) {
    return !session.holds(document) && document.DATE > session.started &&
           !values::same(EditSession::of(document, session.edits).title, session.title);
}

/// Why the session's work can't go to the document; empty when it can.
QString obstacle(const EditSession& session, const std::optional<DocRecord>& document) {
    if (!document) return nameOf(session) + " is no longer in its register.";
    if (isAnother(session, *document))
        return nameOf(session) + " is another one by now: " + fnSafeTrim(document->TITLE) + '.';
    if (isOthers(session, *document))
        return nameOf(session) + " is now in use " + fnSafeTrim(document->USE) + '.';
    if (hasFixedStatus(*document))
        return nameOf(session) + " has become " + fnSafeTrim(document->ISSUE) + " meanwhile.";
    if (isOffline(*document)) return nameOf(session) + " is now offline.";
    return {};
}

/// A mark that somebody has taken off is put back, so that nobody begins to edit while the files travel.
void reclaim(EditSession& session, DocRecord& document) {
    if (!session.holds(document)) {
        session.marked = true;
        writeSessionState(session);
    }
    DocRecord wanted = document;
    wanted.USE = session.mark();
    const ChangeResult result =
        changeDocument(document, wanted, {"USE", "ISSUE", "FILEDESC", "EXT", "ONLINE"});
    if (!result) throw Failure(result.error);
    document = result.document;
}

QString withLineEnds(QString notes) {
    return notes.trimmed().replace("\r\n", "\n").replace("\n", "\r\n");
}

/// What a colleague has written since the person began his notes stays, in front of them.
QString notesTogether(const CheckIn& entered, const DocRecord& now) {
    const QString theirs = withLineEnds(now.NOTES);
    if (entered.notesAtFirst.value_or(now.NOTES) == now.NOTES || theirs.isEmpty() || theirs == u"UNKNOWN")
        return entered.notes;
    const QString before = withLineEnds(*entered.notesAtFirst);
    const QString own =
        entered.notes.startsWith(before) ? entered.notes.mid(before.size()).trimmed() : entered.notes;
    return own.isEmpty() ? theirs : theirs + "\r\n" + own;
}

/// Frees the document, and stores with that what the person has entered and the time taken. Its files must
/// still belong where they have just been stored, if any were.
DocRecord storeRow(const EditSession& session, const CheckIn& entered, double timeTaken,
                   const DocRecord* storedFiles = nullptr) {
    Displaymes("Updating Information");
    requireDataSet();
    const BorrowedTable documents("NEWMAIN", session.document.DBSOURCE);
    database::Transaction whole(*documents);
    const auto decide = [&](const DocRecord& now) {
        if (storedFiles && !values::same(now.DWGFILE, storedFiles->DWGFILE))
            throw Failure(nameOf(session) + " has been moved by somebody else meanwhile");
        if (const QString reason = obstacle(session, now); !reason.isEmpty()) throw Failure(reason);
        DocRecord wanted = now;
        wanted.USE = "NO";
        wanted.TIMETAKEN += timeTaken;
        if (entered.notes != "-") wanted.NOTES = notesTogether(entered, now);
        if (!entered.status.isEmpty()) wanted.ISSUE = entered.status;
        if (!entered.developmentNote.trimmed().isEmpty() && glb_ServerSettings.Developmentrevisions)
            addDevelopmentRevision(wanted, entered.developmentNote);
        return wanted;
    };
    const ChangeResult result = changeDocument(session.document, decide, {"USE", "ISSUE", "FILEDESC", "EXT"});
    if (result.outcome == ChangeResult::Gone) throw Failure(obstacle(session, {}));
    if (!result) throw Failure(result.error);
    whole.commit();
    return result.document;
}

/// All that is stored of work that is given up.
CheckIn notesOf(CheckIn entered) {
    entered.status.clear();
    return entered;
}

/// A copy that the application has lost is never stored, nor given up, without the person's word.
bool confirmLoss(const EditSession& session, WorkingCopy copy) {
    if (copy == WorkingCopy::Intact) return true;
    const QString question =
        copy == WorkingCopy::InPart
            ? "The working copy of " + nameOf(session) +
                  " isn't whole any more. Its application may have failed while saving.\r\n\r\n"
                  "Check it in all the same ?"
            : "The working copy of " + nameOf(session) +
                  " is missing. Its application may have failed while saving.\r\n\r\n"
                  "Leave the document as it was before, and move what is left to the Orphans folder ?";
    Displaymes({});
    return ask::confirmed(question, ask::Icon::Exclamation, "Vellumark - Working Document Security", 2);
}

/// Some machines tell FOLIANT.pdf, which an application has exported, from the FOLIANT.PDF that was opened.
/// False, with a message, when an older one that holds work can't be put aside.
bool settleTwins(const EditSession& session) {
    removeEarlierTwins(workingBase(), session.working);
    QStringList changed;
    for (const QString& file : files::spareTwins(files::set(workingBase()))) {
        const QString type = fnGetFileExt(file).toUpper();
        if (stampsOfFiles({file}).value(type) != session.working.value(type)) {
            changed.append(file);
        } else {
            files::setReadOnly(file, false);
            files::remove(file);
        }
    }
    return changed.isEmpty() ||
           keepInOrphans(session.document.DWGNO + '_' + session.document.SHEETNO, changed,
                         "The application of " + nameOf(session) +
                             " has saved two files whose names differ in capitals only. The newer one is "
                             "checked in.");
}

/// The work is safe by now: what fails here is told, and stops nothing.
void tidyUp(EditSession& session, const DocRecord& stored, WorkingCopy copy, const FileStamps& returned) {
    attempt("CheckInDoc:", [&] {
        session.finished = true;
        writeSessionState(session);
        if (const QStringList saves = unfinishedSaves(session, stored, copy); !saves.isEmpty())
            keepInOrphans(session.document.DWGNO + '_' + session.document.SHEETNO, saves,
                          "The application of " + nameOf(session) +
                              " has left a file that it may not have finished saving.");
        clearWorkingSet(returned);
        forgetSession();
    });
}

/// How work that lies beside a document still gets into it.
QString wayInto(const DocRecord& document) {
    return isOffered(Operation::CollectFile, Rights::ofUser(), document)
               ? "choose Collect in the document's properties, and then this file."
               : "open the document again, and save it as FOLIANT" + fnSafeTrim(document.EXT).toUpper() + '.';
}

/// Some applications save in a newer format of theirs, and some people under a name of their own, beside the
/// document that was opened.
void tellSavedBeside(const EditSession& session, const DocRecord& stored, const FileStamps& returned) {
    const QString own = fnSafeTrim(stored.EXT).toUpper(), base = fnSafeTrim(stored.FILEDESC);
    if (returned.value(own) != session.working.value(own)) return;
    // Who opens a drawing only to plot it anew has an earlier .PDF~ there.
    const auto wasThere = [&](const QString& type) {
        return session.working.contains(type) || session.working.contains(type + '~');
    };
    const auto isDocuments = [](const QString& type) {
        return !GetAppNameForExt(type).isEmpty() || programs::associated(type);
    };
    QStringList beside;
    for (const QString& type : returned.keys())
        if (!wasThere(type) && isDocuments(type) && files::exists(base + type))
            beside.append(GetFileNameOfPath(base) + type);
    beside += savedUnderOtherNames(session, stored);
    if (!beside.isEmpty())
        ask::message(nameOf(session) +
                         " itself is as it was before. Its application has saved beside it:\r\n" +
                         beside.join("\r\n") + "\r\n\r\nIf that is your work, " + wayInto(stored),
                     ask::Icon::Information);
}

/// What was typed about work that can't go to its document is rescued together with that.
void keepWithWork(const CheckIn& entered) {
    QStringList typed;
    if (entered.notes != "-") typed += entered.notes;
    if (!entered.developmentNote.isEmpty()) typed += entered.developmentNote;
    if (!typed.isEmpty()) files::write(workingBase() + ".NOTES.TXT", typed.join("\r\n").toUtf8());
}

CheckedIn checkIn(EditSession& session, const CheckIn& entered) {
    const auto rescue = [&](const QString& reason) {
        return rescueSession(session, reason) ? CheckedIn::Done : CheckedIn::Failed;
    };
    const auto rescueAll = [&](const QString& reason) {
        keepWithWork(entered);
        return rescue(reason);
    };
    auto document = documentOf(session);
    if (document && !checkMayEnd(session, *document)) return CheckedIn::Failed;
    const bool hasPlot = document && takeInPlot(session, *document);
    if (!setLateSavesAside(session) || !settleTwins(session)) return CheckedIn::Failed;
    if (const QString reason = obstacle(session, document); !reason.isEmpty()) return rescueAll(reason);
    if (!entered.status.isEmpty() &&
        !subLoadIssueLevels(*document).contains(entered.status, Qt::CaseInsensitive))
        throw Failure(nameOf(session) + " can't be checked in as " + entered.status);

    if (!values::same(fnSafeTrim(document->EXT), u".BRP")) TidyBoundaryRep(workingBase());
    const QString target = returnTarget(session, *document);
    // Its row may lead elsewhere by now.
    if (const QString reason = objectionToPlace(target); !reason.isEmpty()) return rescueAll(reason);
    const WorkingCopy copy = workingCopy(session, *document, target);
    if (!confirmLoss(session, copy)) return CheckedIn::Declined;
    if (copy == WorkingCopy::Missing) {
        (void)storeRow(session, notesOf(entered), 0);
        return rescue(nameOf(session) + " stays as it was before.");
    }
    reclaim(session, *document);
    if (storedFileChanged(session, *document, target))
        return rescueAll("The file of " + nameOf(session) + " has been changed by somebody else meanwhile.");

    const FileStamps returned = stampsOf(workingBase());
    const ListFile list = partsListLeft(session, target);
    const auto drawnBefore = entered.withPartsList ? drawnParts(*document) : std::nullopt;
    std::optional<QString> told;
    DocRecord stored;
    // The person may read a message tomorrow, and a colleague may have the document by then.
    const auto store = [&] {
        told = ReturnWorkingFile(session, *document, target);
        if (!told) return false;
        const double duration = session.duration();
        // With its lock cleared just now, the document may have been moved before the files arrived.
        stored = storeRow(session, entered, duration, &*document);
        tidyUp(session, stored, copy, returned);
        (void)AddLogEntry(session.document.DWGNO, session.document.SHEETNO, fnSafeTrim(stored.PARTNO),
                          "Checked In", "TIMING", duration);
        // A colleague may have let the row lead to a list of the person's own meanwhile.
        if (values::same(fnSafeTrim(stored.FILEDESC), fnSafeTrim(target))) (void)ImportRfaReferences(stored);
        return true;
    };
    if (!ask::tellAfterwards(store)) return CheckedIn::Failed;

    Displaymes({});
    // New parts have windows of their own, which must say at once what is missing.
    if (entered.withPartsList)
        (void)takeOverPartsList(stored, list, drawnBefore);
    else if (list == ListFile::New)
        tellOfPartsListLeft(stored);
    attempt("CheckInDoc:", [&] { RefreshDesktopRow(stored); });
    if (!told->isEmpty()) ask::message(*told, ask::Icon::Information);
    FileStamps saved = returned;
    if (hasPlot) saved.remove(".PDF");  // nobody takes that for the drawing itself
    attempt("CheckInDoc:", [&] { tellSavedBeside(session, stored, saved); });
    if (const QString base = fnSafeTrim(stored.FILEDESC); !values::same(target, base))
        ask::message(nameOf(session) + " itself, which lies at\r\n" + base +
                         "\r\nis as it was before. As you chose, your work has been stored at\r\n" + target,
                     ask::Icon::Exclamation);
    return CheckedIn::Done;
}

/// Whoever is asked to close the application first may do that tomorrow, when a colleague has worked on the
/// document: with each try all is looked at again.
CheckedIn checkInOnceFree(EditSession& session, const CheckIn& entered) {
    CheckedIn result = CheckedIn::Failed;
    const FileWork work{.routine = "CheckInDoc:",
                        .title = ask::productName,
                        .lost = "If you select Cancel, your work waits to be checked in"};
    (void)attemptOnFiles(work, [&] { result = checkIn(session, entered); });
    return result;
}

bool abandon(const EditSession& session, const CheckIn& entered) {
    const auto document = documentOf(session);
    if (document && !checkMayEnd(session, *document)) return false;
    const bool isHis = obstacle(session, document).isEmpty(),
               isAsBefore = !isHis || isAsTaken(session, *document);
    if (isHis) (void)storeRow(session, notesOf(entered), 0);
    (void)AddLogEntry(session.document.DWGNO, session.document.SHEETNO, session.partNo, "Abandon Changes",
                      "ABORT", session.duration());
    fnDeleteFile(localFile("FOLMERGE.DAT"));
    const FileStamps now = stampsOf(workingBase());
    const bool othersWork = session.edits && !now.isEmpty() && now != session.working &&
                            !values::same(fnSafeTrim(glb_strUserName), session.user);
    if (othersWork) return rescueSession(session, "Only " + session.user + " can give this work up.");
    if (!isAsBefore)
        return rescueSession(session, "The file of " + nameOf(session) +
                                          " is no longer as it was when you opened it. Look at it.");
    // The document is free already: what fails now is told, and stops nothing.
    attempt("CheckInDoc:", [&] { discardSession(session); });
    return true;
}

template <typename Result>
Result reported(Result result, const std::function<Result()>& end) {
    attempt(
        "CheckInDoc:", [&] { result = end(); }, ask::Icon::Critical);
    Displaymes({});
    return result;
}

}  // namespace

CheckedIn CheckInDoc(EditSession session, const CheckIn& wanted) {
    return reported<CheckedIn>(CheckedIn::Failed, [&] {
        if (session.edits) return checkInOnceFree(session, wanted);
        fnDeleteFile(localFile("FOLMERGE.DAT"));
        discardSession(session);
        return CheckedIn::Done;
    });
}

bool abandonSession(const EditSession& session, const CheckIn& wanted) {
    return reported<bool>(false, [&] { return abandon(session, wanted); });
}

bool recycleSession(const EditSession& session) {
    return reported<bool>(false, [&] {
        const auto document = documentOf(session);
        if (const QString reason = obstacle(session, document); !reason.isEmpty()) throw Failure(reason);
        if (!mayRecycle(*document)) throw Failure(nameOf(session) + " may not be recycled");
        if (!checkMayEnd(session, *document)) return false;
        // Whoever looks for the document there looks for what was drawn last.
        if (const QString work = workingBase() + fnSafeTrim(document->EXT);
            files::exists(work) && !isCopyOf(work, document->DWGFILE))
            (void)keepInRecycle(work, *document);
        if (!SendToRecycle(*document)) return false;
        itemsLeave(*document);
        discardSession(session);
        return true;
    });
}

bool checkMayEnd(const EditSession& session, const DocRecord& document) {
    // The session's record lies on the workstation, where it can be changed. The document's own mark can't.
    const bool isHis = values::same(fnSafeTrim(glb_strUserName), session.user) && session.holds(document);
    if (isHis || objectionTo(Operation::Change, document).isEmpty()) return true;
    ask::message("You do not have the rights to edit this document", ask::Icon::Information);
    return false;
}

bool mayRecycle(const DocRecord& document) {
    // It is in use by the session that would end so.
    return statusOf(document) == Status::Registered &&
           std::ranges::all_of(objectionsTo(Operation::Recycle, document),
                               [](const Objection& one) { return one.kind == Objection::InUse; });
}

QStringList subLoadIssueLevels(const DocRecord& document) {
    return isUnderChange(document) ? QStringList{"RELEASED_FOR_CHANGE", "READY_FOR_REISSUE"}
                                   : LoadIssueList(IssueLevels::NonIssue);
}
