#pragma once

#include <optional>

#include "config/state.h"

/// The definition of a field, found without regard to letter case.
[[nodiscard]] std::optional<FieldDef> GetFieldDefByName(const QString& name);
/// What people here call a field; its name when nobody has said so.
[[nodiscard]] QString GetFieldLabel(const QString& name);
