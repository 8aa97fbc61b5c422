#pragma once

#include "platform/database/driver.h"

namespace database::file {

struct Search {
    QString statement;
    Values values;
};

/// A search with LIKE looks at every row, because the engine can't know how our LIKE finds texts. Where a
/// pattern begins with plain text, this adds the range that such texts lie in: then an index leads to them.
/// The statement comes back as it was where there is nothing to add.
[[nodiscard]] Search withRanges(const QString& statement, const Values& values, const QString& wildcard);

}  // namespace database::file
