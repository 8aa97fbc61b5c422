#include "workflow/transitions.h"

#include <algorithm>

#include "foundation/text.h"
#include "foundation/user.h"
#include "register/messages.h"
#include "startup/user_groups.h"

namespace workflow {

namespace {

constexpr int columnWidth = 255;
const QString signedInAbsence = QStringLiteral("Manager Override:"),
              rejectedInAbsence = QStringLiteral("Manager Override :");

/// The entry goes on naming the group or person who is to sign, since it is theirs to sign the next time too.
/// So the comment says who has rejected it for them.
QString rejecterOf(const WorkflowEntryRecord& entry, const QString& user) {
    return values::same(entry.SignBy, user) ? QString() : user + ": ";
}

QString commentOf(const Signature& signature, const QString& inAbsence) {
    return (signature.acting == Acting::Override ? inAbsence + signature.comment : signature.comment)
        .left(columnWidth);
}

WorkflowNote copyAs(WorkflowNote note, const QString& id) {
    note.doc.DocId = id;
    for (WorkflowEntryRecord& entry : note.entries) entry.DocId = id;
    return note;
}

bool isUser(const QString& name) {
    return !name.isEmpty() && values::same(name, fnSafeTrim(glb_strUserName));
}

/// A colleague's note can be seen to by those who may edit documents, and by whom it waits for.
bool maySeeTo(const WorkflowDocRecord& doc) {
    return glb_blnSecEditDoc || isUser(doc.SubMit) || isUser(doc.Waiting) ||
           (!doc.Waiting.isEmpty() && IsUserInGroup(doc.Waiting));
}

}  // namespace

std::optional<int> currentEntry(const WorkflowNote& note) {
    const WorkflowDocRecord& doc = note.doc;
    if (doc.Complete || doc.Rejected) return {};
    std::optional<int> firstOpen;
    for (int index = 0; index < note.entries.size(); ++index) {
        if (!note.entries[index].isOpen()) continue;
        if (doc.isIn(note.entries[index].StateName)) return index;
        if (!firstOpen) firstOpen = index;
    }
    return doc.isIn(completeState) || doc.isIn(rejectedState) ? std::nullopt : firstOpen;
}

bool mayAct(const WorkflowNote& note, int entry, Acting acting) {
    if (currentEntry(note) != entry) return false;
    if (acting == Acting::Override) return glb_blnSecSuper;
    const WorkflowEntryRecord& one = note.entries[entry];
    return values::same(one.SignByType, u"GROUP") ? IsUserInGroup(one.SignBy) : isUser(one.SignBy);
}

bool awaitsFirstSignature(const WorkflowNote& note) {
    return !note.doc.Complete && std::ranges::none_of(note.entries, &WorkflowEntryRecord::isSigned);
}

bool mayResubmit(const WorkflowDocRecord& doc) {
    return doc.Rejected && !doc.Complete && maySeeTo(doc);
}

bool mayMarkComplete(const WorkflowDocRecord& doc) {
    return mayResubmit(doc) && doc.isIn(rejectedState);
}

bool mayDelete(const WorkflowDocRecord& doc) {
    return !doc.Complete && !doc.Rejected && isUser(doc.SubMit);
}

bool mayChangeAttachments(const WorkflowDocRecord& doc) {
    return !doc.Complete && doc.isIn(creatorState) && maySeeTo(doc);
}

bool mayGiveReason(const WorkflowNote& note) {
    const auto entry = currentEntry(note);
    return entry && note.doc.ComApply.isEmpty() && (maySeeTo(note.doc) || mayAct(note, *entry));
}

bool mayChangeWaiting(const WorkflowDocRecord& doc) {
    return !doc.Complete && !doc.Waiting.isEmpty() && maySeeTo(doc);
}

WorkflowStateRecord stateOf(const WorkflowNote& note, int entry, const QList<WorkflowStateRecord>& path) {
    const WorkflowEntryRecord& one = note.entries[entry];
    // The path may have got or lost a state before it. Two may have one name.
    WorkflowStateRecord found, renamed;
    for (const WorkflowStateRecord& state : path) {
        const auto isOf = [&](const WorkflowEntryRecord& some) {
            return values::same(some.StateName, state.StateName);
        };
        const bool isInItsPlace = state.StatePos == one.Position;
        if (isOf(one) && (found.Name.isEmpty() || isInItsPlace)) found = state;
        if (isInItsPlace && std::ranges::none_of(note.entries, isOf)) renamed = state;
    }
    return found.Name.isEmpty() ? renamed : found;
}

bool raisesChangeNote(const WorkflowNote& note, int entry) {
    return note.doc.is(changeRequest) && entry == note.entries.size() - 1;
}

int commentWidth(Acting acting) {
    return columnWidth - (acting == Acting::Override ? int(rejectedInAbsence.size()) : 0);
}

int reasonWidth(const WorkflowEntryRecord& entry, Acting acting) {
    return commentWidth(acting) - int(rejecterOf(entry, fnSafeTrim(glb_strUserName)).size());
}

Transition signedOff(WorkflowNote note, int entry, const Signature& signature,
                     const WorkflowStateRecord& state, const QString& changeNoteId) {
    WorkflowEntryRecord& one = note.entries[entry];
    one.Signed = signedYes;
    one.SignBy = signature.user;
    one.SignDate = signature.when;
    one.Comment = commentOf(signature, signedInAbsence);

    WorkflowDocRecord& doc = note.doc;
    doc.LastAction = signature.when;
    doc.Complete = entry == note.entries.size() - 1;
    doc.Waiting = doc.Complete ? QString() : note.entries[entry + 1].SignBy;
    doc.WorkflowState = doc.Complete ? completeState : note.entries[entry + 1].StateName;

    Transition result;
    if (entry == 0 && doc.is(issueNote)) result.effects.append(Effect::MarkInWorkflow);
    if (doc.SubMit != remoteSubmitter) result.effects.append(Effect::NotifySubmitter);
    if (values::same(state.Notify, u"[PUBLISH]")) result.effects.append(Effect::Publish);
    if (raisesChangeNote(note, entry)) {
        doc.LinkDoc = changeNoteId;
        result.raised = copyAs(note, changeNoteId);
        result.raised->doc.Type = changeNote;
    } else if (doc.Complete && !doc.Document.isEmpty()) {
        result.effects.append(Effect::IssueDocuments);
        if (doc.TesserEnabled) result.effects.append(Effect::ReportApproved);
    }
    result.note = note;
    return result;
}

Transition rejected(WorkflowNote note, int entry, const Signature& signature) {
    WorkflowEntryRecord& one = note.entries[entry];
    one.Signed = signedRejected;
    one.SignDate = signature.when;
    Signature named = signature;
    named.comment.prepend(rejecterOf(one, signature.user));
    one.Comment = commentOf(named, rejectedInAbsence);

    WorkflowDocRecord& doc = note.doc;
    doc.Rejected = true;
    doc.WorkflowState = rejectedState;
    doc.ComReject = signature.comment;
    doc.Waiting = note.entries.first().SignBy;
    doc.LastAction = signature.when;

    Transition result{note};
    if (doc.is(issueNote)) result.effects.append(Effect::MarkRejected);
    if (doc.TesserEnabled) result.effects.append(Effect::ReportRejected);
    return result;
}

Transition resubmitted(WorkflowNote note, const QString& successorId, const QString& comment,
                       const QDateTime& when) {
    WorkflowNote successor = copyAs(note, successorId);
    WorkflowDocRecord& fresh = successor.doc;
    fresh.Rejected = fresh.Complete = false;
    fresh.ComApply = comment;
    fresh.ComReject.clear();
    fresh.LinkDoc = note.doc.DocId;
    fresh.Waiting = note.entries.value(0).SignBy;
    fresh.WorkflowState = creatorState;
    fresh.DateSubMit = fresh.LastAction = when;
    for (WorkflowEntryRecord& entry : successor.entries) {
        entry.Signed = pending;
        entry.SignDate = values::unsetDate();
        entry.Comment.clear();
    }

    WorkflowDocRecord& closed = note.doc;
    closed.ComReject += " : Re-Applied for.";
    closed.Waiting.clear();
    closed.Complete = true;
    closed.WorkflowState = completeState;
    closed.LinkDoc = successorId;
    return {note, successor};
}

Transition withReason(WorkflowNote note, const QString& reason) {
    note.doc.ComApply = reason;
    if (std::all_of(note.entries.cbegin(), note.entries.cend(), [](const auto& one) { return one.isOpen(); }))
        note.doc.WorkflowState = creatorState;
    return {note};
}

}  // namespace workflow
