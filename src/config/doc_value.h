#pragma once

#include <functional>

#include "register/doc_fields.h"

/// The fields of a document as people read them. Fields are named as FIELDS, desk layouts and templates name
/// them, in any letter case: NAMES is who drew it, REVD the revision legend, SHORTDWGNO the number without
/// its revision.

/// What reads one field as text; nothing for a name that no document has. Lists ask once and use it for every
/// row.
using DocText = std::function<QString(const DocRecord&)>;
[[nodiscard]] DocText docText(const QString& field);
/// The member of the record behind a field; nothing for a name that no document has and for what is worked
/// out.
[[nodiscard]] const DocField* memberOfField(const QString& field);

/// The text of one field, a date always as dd-mm-yyyy: 01-01-1900 is none. Nothing for a document without a
/// number; who wants the field's label then asks for it. An unknown name is told.
[[nodiscard]] QString GetDocValue(const QString& field, const DocRecord& document);
/// How the field is called here; its name when it has no definition.
[[nodiscard]] QString GetFieldLabel(const QString& field);

/// A text without control characters and what else nobody sees in it, such as the signs that turn the order
/// of letters round: one number would look like another, and a sentence that holds it like nonsense. What
/// some languages need in their words stays. Line breaks and tabs do, too. All blanks, hyphens and line
/// breaks become plain ones, and a letter and its accent one sign, as keyboards write them: some computers
/// keep them apart.
[[nodiscard]] QString withoutHidden(QString text);
/// The same for what has one line: several that were pasted, or cells of a spreadsheet, are parted by a
/// blank.
[[nodiscard]] QString inOneLine(const QString& text);

/// Reads a field from a text as people type it or files hold it, or takes it from another document. An
/// unknown name and a text that makes no sense are told and change nothing.
/// False when the field can't hold the value, which the person has been told.
bool SetDocValue(DocRecord& document, const QString& field, const QString& value);
/// The same, but not told: a Failure.
void putDocValue(DocRecord& document, const QString& field, const QString& value);
void SetDocValue(DocRecord& document, const QString& field, const DocRecord& source);
