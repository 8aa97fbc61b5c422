#pragma once

#include <QStringList>
#include <functional>

#include "register/doc_record.h"

/// The drawing of a modelled part is a draft file, kept as sheet 90 of the part's document.

/// Gives one of the sizes of base documents; empty when none was chosen.
using ChooseDraftBase = std::function<QString(const QStringList& sizes)>;

/// Registers the draft sheet from a base document, unless it is there already, and files it in the
/// document's folder. True when the sheet exists afterwards; the record is then the sheet's. A document whose
/// part is not in the catalogue gets none. Reports its own failure.
[[nodiscard]] bool CreateDraftSheet(DocRecord& document, const ChooseDraftBase& choose);
