#pragma once

#include <optional>

#include "register/doc_record.h"
#include "workflow/records.h"

/// Which documents an issue note signs. Anybody can attach his document to a colleague's note, so being
/// attached to one that all have signed is not enough. Failures go to the caller.
namespace workflow {

/// The path on which the document is signed before its issue; nothing for one without a workflow, which any
/// issue note signs.
[[nodiscard]] std::optional<QString> issuePathOf(const DocRecord& document);
[[nodiscard]] bool runsOn(const WorkflowDocRecord& note, const std::optional<QString>& path);
/// Why an issue note can't sign the document; empty when it can.
[[nodiscard]] QString objectionToPath(const WorkflowDocRecord& note, const DocRecord& document);

/// Why the document isn't approved although all have signed the note; empty when it is.
[[nodiscard]] QString objectionToResult(const WorkflowDocRecord& note, const DocRecord& document);

/// The issue note that has put the document into the workflow: the one that was signed for the first time
/// last. What others were signed for is not what the document is now. Empty when there is none.
[[nodiscard]] QString holderOf(const DocRecord& document);
/// Why a note can't begin to sign the document: another one does, or has approved it. A document is signed on
/// one note only, or nobody could tell which of them it waits for. Empty when nothing is against it.
[[nodiscard]] QString objectionToSecondNote(const WorkflowDocRecord& note, const DocRecord& document);
/// Why the document can't become what is wanted: its notes are signed on its present path, and the other one
/// may want fewer signatures. Empty when it can.
[[nodiscard]] QString objectionToNewPath(const DocRecord& document, const DocRecord& wanted);

/// The notes about a document, less the issue notes that say nothing about it: those on another path, those
/// that were signed for an earlier document of its number, and while one signs it, all others. The first
/// signature puts a document into the workflow, where it stays until it is issued.
[[nodiscard]] QList<WorkflowDocRecord> notesThatCount(const DocRecord& document);

/// What is issued or archived stays as it is, whatever becomes of an issue note that it is attached to.
[[nodiscard]] bool isBeyondIssue(const DocRecord& document);

}  // namespace workflow
