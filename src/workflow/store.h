#pragma once

#include <optional>

#include "config/condition.h"
#include "workflow/records.h"

/// The workflow tables. They are those of the main database, whatever register a document is in. Failures go
/// to the caller.

[[nodiscard]] std::optional<WorkflowDefinition> ReadWorkFlowDef(const QString& name);
/// In the order of their positions.
[[nodiscard]] QList<WorkflowStateRecord> vmReadWorkFlowPath(const QString& path);

[[nodiscard]] std::optional<WorkflowDocRecord> vmReadWorkFlowDoc(const QString& id);
[[nodiscard]] QList<WorkflowDocRecord> readWorkFlowDocs(const Condition& condition, const QString& order);
[[nodiscard]] QList<WorkflowEntryRecord> vmReadWorkFlowEntries(const QString& id);
[[nodiscard]] std::optional<WorkflowNote> readNote(const QString& id);

/// These add the row or write the one that is there. A note that others may be working on is changed through
/// actions.h.
void vmSaveWorkFlowDoc(const WorkflowDocRecord& doc);
void vmSaveWorkFlowEntry(const WorkflowEntryRecord& entry);
void saveNote(const WorkflowNote& note);
void DeleteWorkFlowDoc(const QString& id);

/// The next number for a note of this type, behind the prefix and a hyphen if there is one. Numbers that a
/// note has already are passed over: the three counters may share a prefix.
[[nodiscard]] QString nextNoteNumber(const QString& type, const QString& prefix = {});
