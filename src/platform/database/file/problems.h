#pragma once

#include "platform/database/error.h"

struct sqlite3;

namespace database::file {

/// What the engine reported last, as callers tell it apart. A column is named as 'TABLE.COLUMN'.
[[nodiscard]] Error problem(sqlite3* database, const QString& statement);

}  // namespace database::file
