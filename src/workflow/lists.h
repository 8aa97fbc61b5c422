#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"
#include "workflow/records.h"

/// Finding notes. Failures go to the caller.

/// The notes that have exactly this document attached, in the order of their numbers. It keeps them in the
/// archive.
[[nodiscard]] QList<WorkflowDocRecord> GetDocWorkFlowDocs(const DocKey& key);
/// Of two notes, whether the first was submitted earlier.
[[nodiscard]] bool submittedBefore(const WorkflowDocRecord& one, const WorkflowDocRecord& other);

/// Whether a note waits for the user or for one of the groups of the person logged on.
[[nodiscard]] bool CheckWorkflowWaiting(const QString& user);

/// What the workflow window lists when it opens. The first four are about the current document.
enum class NoteList { None, ChangeRequests, ChangeNotes, IssueNotes, All, MySubmissions, WaitingForMe };
struct ListedNotes {
    QString title;
    QString type, waiting;  ///< the search criteria that say the same
    QList<WorkflowDocRecord> notes;
};
[[nodiscard]] ListedNotes subLoadWfDocList(const DocRecord& document, NoteList list);

/// A criterion that is empty sets no limit.
struct NoteCriteria {
    QString type, waiting, complete, submittedBy;
    QString submitDate, lastAction;  ///< words of LoadDateRangeChoices
    std::optional<DocKey> containing;
};
/// The most recently acted on first.
[[nodiscard]] QList<WorkflowDocRecord> subSearchWfDocs(const NoteCriteria& criteria);
/// The different values that the notes have in a column, in order.
[[nodiscard]] QStringList subLoadSearchCombo(const QString& column);
