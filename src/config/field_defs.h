#pragma once

#include <optional>

#include "config/state.h"

/// The definition of a field, found without regard to letter case.
[[nodiscard]] std::optional<FieldDef> GetFieldDefByName(const QString& name);
