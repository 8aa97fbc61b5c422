#pragma once

#include "register/doc_record.h"

/// Asks if other revisions would go to somebody beside those in force. A release, or a look at the previous
/// versions, puts them on the desktop together, and they are soon ticked together. Whoever sends, copies or
/// prints for others asks this.
[[nodiscard]] bool mayGoBesideInForce(const QList<DocRecord>& documents);
