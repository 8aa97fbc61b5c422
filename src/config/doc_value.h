#pragma once

#include <functional>

#include "register/doc_record.h"

/// The fields of a document as people read them. Fields are named as FIELDS, desk layouts and templates name
/// them, in any letter case: NAMES is who drew it, REVD the revision legend, SHORTDWGNO the number without
/// its revision.

/// What reads one field as text; nothing for a name that no document has. Lists ask once and use it for every
/// row.
using DocText = std::function<QString(const DocRecord&)>;
[[nodiscard]] DocText docText(const QString& field);

/// The same for a single document. One without a number gives the field's label; an unknown name is told.
[[nodiscard]] QString GetDocValue(const QString& field, const DocRecord& document);
/// How the field is called here; its name when it has no definition.
[[nodiscard]] QString GetFieldLabel(const QString& field);
