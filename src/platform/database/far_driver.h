#pragma once

#include "platform/database/driver.h"

namespace database {

/// What a driver does beside the rest when each question takes a trip to a server.
class FarDriver {
public:
    virtual ~FarDriver() = default;

    /// What tables() and columns() gave before. It tells that something is there, but never that it isn't:
    /// somebody may have added it meanwhile.
    [[nodiscard]] virtual QStringList seenTables() const = 0;
    [[nodiscard]] virtual QList<Column> seenColumns(const QString& table) const = 0;
    /// The key of the row that this connection inserted last, as an expression for the next statement.
    [[nodiscard]] virtual QString lastKey() const = 0;
};

}  // namespace database
