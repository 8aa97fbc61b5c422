#pragma once

#include <QMap>
#include <optional>

#include "register/doc_record.h"

/// All working copies of one file type have the same path. An editor that still shows an earlier one saves it
/// over the present one, so the workstation remembers, across restarts, each editor whose end it hasn't seen.
/// Failures go to the caller.

struct LeftInEditor {
    QString document;      ///< "A-100 Sht. 01"
    bool crashed = false;  ///< the editor has ended over it, and may offer to recover it
};
/// Before the document's editor is started, and when that has crashed.
void noteEditor(const DocRecord& document, bool crashed = false);
/// No editor has a working copy of this document's file type any more.
void forgetEditor(const DocRecord& document);
/// The document of this one's file type that an editor may still have open.
[[nodiscard]] std::optional<LeftInEditor> leftInEditor(const DocRecord& document);
/// All of them, by their file types in capitals: ".TXT" and "A-100 Sht. 01".
[[nodiscard]] QMap<QString, QString> leftInEditors();
