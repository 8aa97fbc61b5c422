#pragma once

#include "register/doc_key_list.h"
#include "register/doc_record.h"
#include "workflow/attachments.h"
#include "workflow/transitions.h"

/// What people do to a note. Each action is given the note as it was shown, checks that the person may do it,
/// and is stored in one transaction together with the status of the attached documents, provided that nobody
/// has changed the note meanwhile. When it wasn't stored the person has been told, and there is no
/// transition. The effects that remain are carried out by follow_up.h.
namespace workflow {

using Stored = std::optional<Transition>;

/// Until the first signature colleagues can work on the documents. Nobody gives it to what he hasn't seen.
[[nodiscard]] Stored SignOff(const WorkflowNote& shown, int entry, const QString& comment,
                             Acting acting = Acting::Own, const SeenFiles& seen = {});
[[nodiscard]] Stored Reject(const WorkflowNote& shown, int entry, const QString& reason,
                            Acting acting = Acting::Own);
[[nodiscard]] Stored Resubmit(const WorkflowNote& shown, const QString& comment);

[[nodiscard]] Stored giveReason(const WorkflowNote& shown, const QString& reason);
/// Closes a rejected note without a successor.
[[nodiscard]] Stored markComplete(const WorkflowNote& shown);
[[nodiscard]] Stored subSaveAttachList(const WorkflowNote& shown, const DocKeyList& attached);

/// The group that the note waits for, then its members; none when it doesn't wait for a group that has any.
[[nodiscard]] QStringList waitingChoices(const WorkflowDocRecord& doc);
[[nodiscard]] Stored changeWaiting(const WorkflowNote& shown, const QString& party);

/// The documents that only this note held in the workflow can be worked on again.
[[nodiscard]] bool deleteNote(const WorkflowNote& shown);

}  // namespace workflow
