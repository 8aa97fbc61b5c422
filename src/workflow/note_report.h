#pragma once

#include "platform/report/document.h"
#include "workflow/records.h"

namespace workflow {

/// "Issue Note", "Change Request" or "Change Note"; empty for any other type.
[[nodiscard]] QString typeWord(const WorkflowDocRecord& doc);
[[nodiscard]] QString dateAndTime(const QDateTime& when);

/// The printed note, with the tables of its signatures and of its attached documents.
[[nodiscard]] report::Document noteReport(const WorkflowDocRecord& doc, const report::Table& states,
                                          const report::Table& attachments);

}  // namespace workflow
