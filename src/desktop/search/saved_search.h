#pragma once

#include "config/condition.h"
#include "platform/database/catalogue.h"

struct SavedSearch {
    QString name, statement;
};
/// Those of the person logged on, in the order of their names.
[[nodiscard]] QList<SavedSearch> savedSearches();

struct SavedQuestion {
    Condition wanted;
    QString order{};  ///< the columns it is sorted by, such as "[DATE] DESC"
};
/// Reads what a saved search asks of a register with these columns:
///     WHERE [PROJECT] = 'Harbour Quay' AND [DATE] >= #01/09/2026# ORDER BY [DATE] DESC
/// It can compare columns with values and with one another (=, <>, <, <=, >, >=, LIKE, IN, BETWEEN, IS NULL),
/// joined by AND, OR, NOT and brackets. Dates are whole days unless they come with a time. Nothing else can
/// be said: whatever it is, it is a Failure, and never comes near the database.
[[nodiscard]] SavedQuestion readSavedSearch(const QString& statement, const QList<database::Column>& columns);
