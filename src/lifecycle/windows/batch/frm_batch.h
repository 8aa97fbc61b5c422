#pragma once

#include <optional>

#include "lifecycle/batch/operations.h"

class QWidget;

/// Shows the batch window for the ticked documents of the desk, and returns when it is closed. With an
/// operation it opens on the Online/Offline tab. True when a document was changed.
bool ShowBatch(QWidget* owner, std::optional<Relocation> operation = {});
