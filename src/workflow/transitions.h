#pragma once

#include <optional>

#include "workflow/records.h"

/// How a note moves on, and who may move it. Nothing here reads or stores anything. Entries are counted from
/// 0.
namespace workflow {

/// The entry that is to be signed now: the first unsigned one of the note's state or, where no entry bears
/// that name, the first unsigned one. Nothing for a note that is complete or rejected.
[[nodiscard]] std::optional<int> currentEntry(const WorkflowNote& note);

/// In one's own right, or as a supervisor in the absence of the waiting party.
enum class Acting { Own, Override };

/// Until then, colleagues can work on what an issue note names.
[[nodiscard]] bool awaitsFirstSignature(const WorkflowNote& note);

// What the person logged on may do.
[[nodiscard]] bool mayAct(const WorkflowNote& note, int entry, Acting acting = Acting::Own);
[[nodiscard]] bool mayResubmit(const WorkflowDocRecord& doc);
[[nodiscard]] bool mayMarkComplete(const WorkflowDocRecord& doc);
[[nodiscard]] bool mayDelete(const WorkflowDocRecord& doc);
[[nodiscard]] bool mayChangeAttachments(const WorkflowDocRecord& doc);
/// The reason for it, while it has none.
[[nodiscard]] bool mayGiveReason(const WorkflowNote& note);
/// Whom of a group it waits for.
[[nodiscard]] bool mayChangeWaiting(const WorkflowDocRecord& doc);

/// What a transition asks for beside its own records.
enum class Effect {
    MarkInWorkflow,  ///< the status of the attached documents
    MarkRejected,
    NotifySubmitter,
    Publish,
    IssueDocuments,
    ReportApproved,  ///< to the submission server
    ReportRejected
};

struct Transition {
    WorkflowNote note;
    std::optional<WorkflowNote> raised;  ///< the change note, or the successor of a rejected note
    QList<Effect> effects;

    [[nodiscard]] bool has(Effect effect) const { return effects.contains(effect); }
};

struct Signature {
    QString user, comment;
    Acting acting = Acting::Own;
    QDateTime when;
};

/// The most characters that are kept of a comment.
[[nodiscard]] int commentWidth(Acting acting);
/// The same for the reason of a rejection, whose comment may have to name who gave it.
[[nodiscard]] int reasonWidth(const WorkflowEntryRecord& entry, Acting acting);

/// The state of a path that an entry was made from; an ordinary one when the path has lost it since.
[[nodiscard]] WorkflowStateRecord stateOf(const WorkflowNote& note, int entry,
                                          const QList<WorkflowStateRecord>& path);
/// Whether signing this entry raises a change note, which needs a number.
[[nodiscard]] bool raisesChangeNote(const WorkflowNote& note, int entry);

[[nodiscard]] Transition signedOff(WorkflowNote note, int entry, const Signature& signature,
                                   const WorkflowStateRecord& state, const QString& changeNoteId);
[[nodiscard]] Transition rejected(WorkflowNote note, int entry, const Signature& signature);
[[nodiscard]] Transition resubmitted(WorkflowNote note, const QString& successorId, const QString& comment,
                                     const QDateTime& when);
/// The note with the reason that it lacked. Until somebody has signed, that puts it into "Creator Sign Off".
[[nodiscard]] Transition withReason(WorkflowNote note, const QString& reason);

}  // namespace workflow
