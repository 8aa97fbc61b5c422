#pragma once

#include <functional>

#include "workflow/transitions.h"

/// The effects of a transition that come after it has been stored. Each reports its own failure, and the
/// others are carried out all the same.
namespace workflow {

using Progress = std::function<void(const QString& message)>;

/// Shows the attached documents that lie on the desk as they are now.
void refreshDesk(const WorkflowDocRecord& doc);
/// Shows the new status of attached documents on the desk and tells the submitter. Queues publish requests,
/// unless the documents are issued first.
void announce(const Transition& stored);
/// Issues the attached documents of an approved note, has them published if its last state wants that, and
/// reports its result to the submission server.
void conclude(const Transition& stored, const Progress& progress = {});

}  // namespace workflow
