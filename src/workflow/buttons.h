#pragma once

#include <QHash>

#include "workflow/records.h"

/// Which buttons of the workflow window are enabled, by their keys.
namespace workflow {

enum Tab { SignOffTab, DetailsTab, SearchTab };

/// The entry is the selected one, -1 for none.
[[nodiscard]] QHash<QString, bool> mainButtons(int tab, const WorkflowNote& note, int entry);
[[nodiscard]] QHash<QString, bool> attachmentButtons(const WorkflowDocRecord& doc, bool attachmentSelected);

}  // namespace workflow
