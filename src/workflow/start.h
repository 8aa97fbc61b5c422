#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"
#include "workflow/records.h"

/// Starting notes. A path without states is told; other failures go to the caller, and nothing is stored
/// then.

struct StartedNote {
    bool hasWorkflow = false;
    QString DocId;  ///< empty when none was started
};
/// Starts the document's workflow: an issue note, or a change request for a document that is issued.
[[nodiscard]] StartedNote subCreateWorkFlowDoc(const DocRecord& document, const QString& comment = {},
                                               const QString& prefix = {});

/// Raises a change request on the site's own path, about a document or about none. Gives its number; empty
/// when it wasn't raised.
[[nodiscard]] QString raiseChangeRequest(const std::optional<DocKey>& document, const QString& description);

struct ActiveWorkflow {
    bool found = false;  ///< the document has a note or a workflow
    /// Nothing, though found, when the workflow can't be started.
    std::optional<WorkflowDocRecord> note;

    [[nodiscard]] bool approved() const {
        return note && note->Complete && !note->Rejected && note->Waiting.isEmpty();
    }
};
/// The document's note of a type that counts: the first that is still open, else the newest complete one.
/// When there is none, or that one was rejected, the document's workflow is started.
[[nodiscard]] ActiveWorkflow ReturnActiveWorkFlow(const DocRecord& document, const QString& type);
