#pragma once

#include "config/property_sheet.h"
#include "register/doc_record.h"

/// Editing a document's properties outside an edit session.

/// Why a field can't be edited, for the status line; empty when it can.
[[nodiscard]] QString lockOnField(const DocRecord& document, const QString& key);

/// The site's fields with the locks and the status levels that the document's status allows.
[[nodiscard]] PropertySheet editableProperties(const DocRecord& document);

/// A scanned document's number ends in its legend and follows it, with a counter when that number is taken.
void followLegend(DocRecord& edited, const DocRecord& read);

/// Writes the fields that were edited; with another project, the files move to its folder. On False the
/// person has been told why and nothing has changed; on True the edited record is the stored one.
[[nodiscard]] bool subSaveDocProperties(const DocRecord& read, DocRecord& edited);

/// The second half of that: stores a record that names another project, and moves the files. Rights and the
/// in-use mark are the caller's to test.
[[nodiscard]] bool storeInProject(const DocRecord& read, DocRecord& edited);
/// What the person should know once a document is in another project: its next revision, which is under way,
/// would come in force in the old one, and is open to whoever works there. Empty when there is none.
[[nodiscard]] QString noteOnChangeLeftBehind(const DocRecord& moved);
