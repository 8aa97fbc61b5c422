#pragma once

#include "lifecycle/import/check.h"
#include "register/document_state.h"

/// What can be done about a file whose number is known here.
struct Conflict {
    QString problem;
    QStringList offered;
};
/// With the document of that very number; `later` when there is a later revision as well.
[[nodiscard]] Conflict withExisting(Status status, bool later);
/// With the latest revision of its drawing. `isNext` when the file is the one after that.
[[nodiscard]] Conflict withRelated(Status status, bool later, bool isNext);

/// A change that is being signed, or was rejected, is still one: it has to be completed before another
/// revision.
[[nodiscard]] Status stateForImport(const DocRecord& document);

/// Takes out the solutions that the person has no right to. `named` is the document that would get another
/// file, `latest` the revision that would give way. An earlier one than that takes nobody's place.
void withhold(ImportStatus& status, const DocRecord& named, const DocRecord& latest, bool earlier);
