#pragma once

#include "register/doc_record.h"

/// What is known of a document beside its own row.

/// Whether anybody has drawn markup on it: each person's lies beside the document, under an extension of its
/// own.
[[nodiscard]] bool fnDocHasRedline(const DocRecord& document);
/// The workflow that its changes go through: that of its project, else of its drawing register, its type or
/// its customer. Empty when there is none.
[[nodiscard]] QString fnGetDocWorkFlowName(const DocRecord& document);
