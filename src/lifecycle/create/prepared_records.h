#pragma once

#include <optional>

#include "register/doc_record.h"

/// The records that the Create commands begin a new document with.

[[nodiscard]] DocRecord nextSheetOf(const DocRecord& selected);
/// A document under a number of its own whose file starts as a copy of the selected one's. Nothing, and the
/// user is told, when he may not view that file: the copy would show it to him.
[[nodiscard]] std::optional<DocRecord> basedOn(const DocRecord& selected);
/// The same with the selected document's title, revision and project, under a number that the user is asked
/// for. Nothing when none is given.
[[nodiscard]] std::optional<DocRecord> newConfigurationOf(const DocRecord& selected);
/// Nothing, and the user is told, without the CAD integration or a selected model.
[[nodiscard]] std::optional<DocRecord> draftOf(const DocRecord& selected);

/// Whether a document is selected. When none is, the user is asked to select one.
[[nodiscard]] bool isOrAskSelected(const DocRecord& selected);
