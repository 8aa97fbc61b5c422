#pragma once

#include <QString>

#include "config/condition.h"

/// The accents of a received file's name. Portals, archives and other people write them in their own way:
/// "MİM-101" comes back as "mim-101", and "Süd" as "Sued".

/// In capitals. Codes such as AE keep their letters.
[[nodiscard]] QString withoutAccents(const QString& name);

/// Asks for documents whose numbers may be this one with other accents. It finds a few others, too.
[[nodiscard]] Condition hasOtherAccents(const QString& number);
