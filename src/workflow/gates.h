#pragma once

#include "lifecycle/gates.h"

namespace workflow {

/// What the life cycle asks of workflows. Who can show a window adds that.
class Gates : public WorkflowGates {
public:
    [[nodiscard]] std::optional<Hold> holdOnIssue(const DocRecord& document) override;
    [[nodiscard]] QList<Note> notesOf(const DocRecord& document) override;
    [[nodiscard]] QString objectionToNewPath(const DocRecord& document, const DocRecord& wanted) override;
};

}  // namespace workflow
