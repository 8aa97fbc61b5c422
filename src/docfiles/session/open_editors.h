#pragma once

#include <QMap>
#include <optional>

#include "register/doc_record.h"

/// All working copies of one file type have the same path. An editor that still shows an earlier one saves it
/// over the present one, so the workstation remembers, across restarts, each editor whose end it hasn't seen.
/// Failures go to the caller.

/// Before the document's editor is started.
void noteEditor(const DocRecord& document);
/// No editor has a working copy of this document's file type any more.
void forgetEditor(const DocRecord& document);
/// The document of this one's file type that an editor may still have open: "A-100 Sht. 01".
[[nodiscard]] std::optional<QString> leftInEditor(const DocRecord& document);
/// All of them, by their file types in capitals: ".TXT" and "A-100 Sht. 01".
[[nodiscard]] QMap<QString, QString> leftInEditors();
