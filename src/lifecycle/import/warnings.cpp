#include "lifecycle/import/warnings.h"

#include <algorithm>

#include "docfiles/application_papers.h"
#include "docfiles/arrival.h"
#include "docfiles/file_copies.h"
#include "docfiles/incoming_files.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/names/vocabulary.h"
#include "docfiles/outdated_files.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/predecessor.h"
#include "lifecycle/create/untold_revisions.h"
#include "lifecycle/import/as_sent.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/activity.h"
#include "register/distribution.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/history.h"
#include "register/read.h"
#include "register/receipts.h"
#include "register/revisions.h"
#include "startup/access_rights.h"

namespace {

using vocabulary::About;

const QString storedOn = QStringLiteral("The one within Vellumark was stored on ");

/// Empty when there is none. Some portals give all that they pack one date, so its size tells it from
/// another.
QString noteOnStoredFile(const DocRecord& document) {
    const QDateTime stored = storedAt(document);
    if (!stored.isValid()) return {};
    return "\r\n" + storedOn + values::format(stored, u"dd/mm/yyyy") + " at " +
           values::format(stored, u"hh:nn:ss") +
           QString(" and has %1 bytes").arg(files::size(document.DWGFILE));
}

void tellItsFolder(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    if (!cameFromOthers(existing, incoming)) return;
    const auto [ours, theirs] = foldersOf(existing, incoming);
    status.status += "\r\nThe one within Vellumark came from the folder \"" + ours + "\", and yours from \"" +
                     theirs + "\".";
}

void tellItsFile(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    const QString ours = RemoveExtension(oursOnArrival(existing));
    if (ours.isEmpty()) return;
    if (!values::same(ours, RemoveExtension(nameOnArrival(incoming.SEEDFILE))))
        status.status += "\r\nThe one within Vellumark came as: " + ours;
    tellItsFolder(status, existing, incoming);
}

/// Two firms may both have a "Drawing list" or an A-101.
void tellWhoDrewIt(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    const QString ours = fnSafeTrim(existing.DRAWNBY), theirs = fnSafeTrim(incoming.DRAWNBY);
    if (!ours.isEmpty() && !theirs.isEmpty() && !values::same(ours, theirs))
        status.status += "\r\nThe one within Vellumark was drawn by: " + ours;
}

}  // namespace

void tellFirst(ImportStatus& status, const QString& notice, const QString& safest) {
    if (!status.notice.isEmpty()) return;
    offerFirst(status, safest);
    status.notice = notice;
}

void warn(ImportStatus& status, const QString& notice, const QString& safest, const QString& details) {
    tellFirst(status, notice, safest);
    status.status += "\r\n" + details;
}

void offerFirst(ImportStatus& status, const QString& solution) {
    const qsizetype at = status.solutions.indexOf(solution);
    if (at > 0 && status.notice.isEmpty()) status.solutions.move(at, 0);
}

void tellWhatReplacingLeaves(ImportStatus& status, const DocRecord& named, const DocRecord& incoming) {
    if (!isIssued(incoming) || !status.solutions.contains(solutions::replace)) return;
    // Colleagues open and close documents all day. That makes no other conflict of this one.
    DocRecord closed = named;
    closed.USE = "NO";
    const Replacing how = replacingBy(incoming, closed);
    if (!how.whyDraft.isEmpty())
        status.status +=
            "\r\nIts sender has issued it. Replace gives the one within Vellumark the new file, and leaves "
            "it a draft: " +
            how.whyDraft + '.';
    else if (how.inForce)
        status.status += "\r\nIts sender has issued it. Replace brings it in force, and archives " +
                         sheetName(*how.inForce) + '.';
    else if (how.takesStatus)
        status.status += "\r\nThe new file's status is " + fnSafeTrim(incoming.ISSUE) +
                         ", and Replace issues the one within Vellumark with it. Give the file another "
                         "status to keep a draft.";
}

QString whyWithRemarks(const QString& file, const DocRecord& ours) {
    if (mayBeOursReturned(file, ours)) return "Your office has sent it out.";
    for (const About about : {About::Remarks, About::Checked}) {
        if (about == About::Checked && !isIssued(ours)) continue;  // it may be what the draft has become
        const QString mark = vocabulary::wordIn(GetFileNameOfPath(file), about);
        if (!mark.isEmpty() && vocabulary::wordIn(GetFileNameOfPath(ours.SEEDFILE), about).isEmpty())
            return "Its name says \"" + mark + "\".";
    }
    return isWrittenInto(file) && !isWrittenInto(fnSafeTrim(ours.DWGFILE)) ? "Somebody has written into it."
                                                                           : QString();
}

void tellThatItWasSent(ImportStatus& status, const DocRecord& ours, const QString& file) {
    if (!status.solutions.contains(solutions::nextSheet) || !isInRegister(ours, u"MAIN") ||
        isCopyOf(file, fnSafeTrim(ours.DWGFILE)))
        return;
    const QString why = whyWithRemarks(file, ours);
    if (why.isEmpty()) return;
    tellFirst(status, "May be a copy with remarks", solutions::nextSheet);
    status.status += "\r\n" + why + " If this is somebody's copy with remarks, \"" + solutions::nextSheet +
                     "\" keeps both, and this one as a draft. Say in its title that it has remarks.";
}

void tellWhatItCameAs(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    if (!mayKnowOf(existing)) return;
    tellItsFile(status, existing, incoming);
    tellWhoDrewIt(status, existing, incoming);
}

void tellThatItIsWrapped(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    const QString note = noteOnWrapping(incoming.SEEDFILE);
    if (note.isEmpty() || values::same(GetExtension(incoming.SEEDFILE), fnSafeTrim(existing.EXT))) return;
    warn(status, "Mail or archive", solutions::nextSheet, note + '.');
}

QString whyNotInForce(const DocRecord& incoming) {
    if (!isIssued(incoming)) return {};
    const QString mark = vocabulary::wordIn(GetFileNameOfPath(incoming.SEEDFILE), About::Draft);
    if (mark.isEmpty() && !wasPutAway(incoming)) return {};
    return (mark.isEmpty() ? "It lies in the folder \"" + folderOnArrival(incoming)
                           : "Its name says \"" + mark) +
           "\". Give it another status, unless it is to come in force";
}

void tellThatItMayBeADraft(ImportStatus& status, const DocRecord& incoming) {
    if (const QString why = whyNotInForce(incoming); !why.isEmpty())
        warn(status, mayNotBeInForce, solutions::cancel, why + '.');
}

namespace {

/// Empty where a revision has come from outside, or nobody has changed it since.
QString whoReleased(const DocRecord& ours) {
    const QList<HistoryItem> steps = historyOf(GetDocKey(ours));
    const auto step = std::ranges::find_if(steps, [&](const HistoryItem& one) {
        return values::same(one.Revto, fnSafeTrim(ours.REVDESCRIPTION));
    });
    if (step == steps.end() || step->reason.isEmpty() || step->reason.startsWith(receivedWith) ||
        step->reason == Predecessor().reason)
        return {};
    // Some release a drawing so that its author can send the next one.
    const auto before = previousVersionOf(ours);
    return before && isCopyOf(fnSafeTrim(before->DWGFILE), fnSafeTrim(ours.DWGFILE)) ? QString()
                                                                                     : step->Revby;
}

/// Its sender didn't know of ours when he made his revision D.
void tellWhoMadeTheSame(ImportStatus& status, const DocRecord& ours, const DocRecord& incoming) {
    if (!status.notice.isEmpty() || !status.solutions.contains(solutions::nextRevision) ||
        !values::same(fnSafeTrim(ours.REVDESCRIPTION), fnSafeTrim(incoming.REVDESCRIPTION)) ||
        !mayKnowOf(ours))
        return;
    if (const QString by = whoReleased(ours); !by.isEmpty())
        warn(status, "Worked on here", solutions::cancel,
             by + " has made " + sheetName(ours) +
                 " here. If yours takes its place, that work is no longer in force.");
}

/// What an applicant has sent stays on record, also where he amends it once more.
void tellThatItWasSubmitted(ImportStatus& status, const DocRecord& ours) {
    if (submissionIdOf(ours).isEmpty() || status.solutions.contains(solutions::nextRevision)) return;
    bool hasCome = false;  // and isn't a letter of ours
    quietly([&] { hasCome = rowsAreThere({receiptsOf(GetDocKey(ours))}).first(); });
    if (!hasCome) return;
    warn(
        status, "Submitted before", solutions::cancel,
        sheetName(ours) + " goes to Recycle if yours takes its place. To keep it on record, issue it first.");
}

}  // namespace

void tellWhoIsAtWork(ImportStatus& status, const DocRecord& ours, const DocRecord& incoming) {
    if (isIssued(ours)) return tellWhoMadeTheSame(status, ours, incoming);
    const bool mayGoToRecycle =
        status.solutions.contains(solutions::replace) || status.solutions.contains(solutions::latestAtStated);
    if (!mayGoToRecycle || !mayKnowOf(ours)) return;
    const QString by = whoReleased(ours);
    QString work = by + " has released " + sheetName(ours) + " for change";
    if (by.isEmpty()) {
        QString who;
        quietly([&] { who = whoWorkedOn(fnSafeTrim(ours.DWGNO), fnSafeTrim(ours.SHEETNO), storedAt(ours)); });
        if (who.isEmpty()) return tellThatItWasSubmitted(status, ours);
        work = who + " has worked on " + sheetName(ours);
    }
    warn(status, "Worked on here", solutions::cancel,
         work + ". That work goes to Recycle if yours takes its place.");
}

void tellWhatDiffers(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    if (!mayKnowOf(existing)) return;
    // The client isn't compared: a received file is described by what we have under its number.
    const QString title = existing.TITLE.simplified();
    if (!title.isEmpty() && !values::same(title, incoming.TITLE.simplified()))
        status.status += "\r\nThe one within Vellumark has the title: " + title;
    else
        tellItsFile(status, existing, incoming);
    tellWhoDrewIt(status, existing, incoming);
}

void tellOtherProject(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    const QString ours = fnSafeTrim(existing.PROJECT), theirs = fnSafeTrim(incoming.PROJECT);
    if (ours.isEmpty() || values::same(ours, theirs) || !mayKnowOf(existing) ||
        fnGetProjectPath(theirs).value_or(QString()).isEmpty())
        return;
    warn(status, ofAnotherProject, solutions::cancel,
         sheetName(existing) + " belongs to the project " + ours + ", not to " + theirs +
             ". Another drawing needs another number.");
}

void tellWhatIsReplaced(ImportStatus& status, const DocRecord& target, const DocRecord& incoming) {
    const QString file = incoming.SEEDFILE;
    if (areEarlierComments(file, target))
        warn(status, "Earlier comments", solutions::cancel,
             "Those within Vellumark are later. Yours stay in their folder until you choose a solution.");
    if (!status.solutions.contains(solutions::replace)) return;
    status.status += noteOnStoredFile(target);
    const QString ours = fnSafeTrim(target.EXT).toUpper(), theirs = GetExtension(file).toUpper();
    if (!ours.isEmpty() && !theirs.isEmpty() && ours != theirs)
        status.status +=
            "\r\nThe one within Vellumark is a " + ours + " file. Replace makes it a " + theirs +
            (staysBeside(target, incoming) ? ", and keeps the " + ours + " beside it." : QString('.'));
}

void tellThatDraftIsThere(ImportStatus& status, const DocRecord& draft, const DocRecord& incoming) {
    // It may have come again to be issued, as further on, or with markups.
    const bool hasOtherLevel = statusOf(incoming) == Status::InWork && !isUnderChange(draft) &&
                               !values::same(fnSafeTrim(incoming.ISSUE), fnSafeTrim(draft.ISSUE));
    const auto isThere = [&](const QString& file) {
        return !isWorthTelling(file) || isCopyOf(file, fnSafeTrim(draft.FILEDESC) + GetExtension(file));
    };
    if (isIssued(incoming) || hasOtherLevel || !status.solutions.contains(solutions::replace) ||
        !isCopyOf(incoming.SEEDFILE, fnSafeTrim(draft.FILEDESC) + GetExtension(incoming.SEEDFILE)) ||
        !std::ranges::all_of(files::set(RemoveExtension(incoming.SEEDFILE)).mid(0, mostBeside), isThere))
        return;
    warn(status, "Has come already", solutions::cancel,
         "There is nothing to import: " + sheetName(draft) + " has this very file.");
}

void tellWhatHasCome(ImportStatus& status, const DocRecord& existing, const QString& file) {
    const QString extension = GetExtension(file);
    if (status.solutions.contains(solutions::replace) || !isInRegister(existing, u"MAIN") ||
        extension.isEmpty())
        return;
    if (!hasBeside(existing, file)) {
        // Some send the .PDF today, and the .DWG next week.
        if (status.solutions.contains(solutions::nextSheet) &&
            !values::same(extension, fnSafeTrim(existing.EXT)) &&
            !files::exists(fnSafeTrim(existing.FILEDESC) + extension))
            status.status += "\r\nThe one within Vellumark is a " + fnSafeTrim(existing.EXT).toUpper() +
                             " file. Yours may be the same revision as " + legibleName(extension).toUpper() +
                             '.';
        return;
    }
    QStringList news;  // such as what its sender has drawn on it
    for (const QString& beside : files::set(RemoveExtension(file)).mid(0, mostBeside))
        if (isWorthTelling(beside) && !hasBeside(existing, beside)) news += nameToShow(beside);
    if (news.isEmpty()) offerFirst(status, solutions::cancel);
    status.notice = news.isEmpty() ? "Has come already" : "Comes with markups";
    for (const QString& one : {solutions::nextRevision, solutions::nextSheet})
        if (status.solutions.removeAll(one) > 0) status.withheld.append(one);
    status.status += news.isEmpty()
                         ? "\r\nThere is nothing to import: " + sheetName(existing) + " has this very file."
                         : "\r\n" + sheetName(existing) +
                               " has this very file. New is what lies beside it:\r\n" + news.join("\r\n");
}

void tellWhatGoesBeside(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    const bool isOtherType = isOtherTypeOf(existing, incoming);
    if (!status.solutions.contains(solutions::markUps) ||
        !(isOtherType || (isInRegister(existing, u"MAIN") && mayBeOtherTypeOf(existing, incoming))))
        return;
    status.status += QString("\r\n") + (isOtherType ? "" : "If yours shows that drawing, ") + '"' +
                     solutions::markUps + "\" puts yours beside it.";
    if (!tellsNoRevision(incoming)) offerFirst(status, solutions::markUps);
}

bool hasToldFile(const DocRecord& document, const QString& conflict) {
    return !conflict.contains(storedOn) || conflict.contains(noteOnStoredFile(document));
}
