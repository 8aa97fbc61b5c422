#pragma once

#include <functional>

#include "foundation/db_access.h"

/// Part of a question to several tables.
struct TableQuestion {
    QString table, alias;
    QString columns;  ///< as many for each table, and of the same types
    QString condition;
    database::Values values;
};

/// Reads from several tables, with one statement for those that lie in the same database: on a server they
/// all do. The visitor is told which question a row answers; the rows come in no order.
void readTogether(const QList<TableQuestion>& questions,
                  const std::function<void(qsizetype question, const database::Reader& row)>& visit);

/// Whether there are such rows in each table. The columns don't count.
[[nodiscard]] QList<bool> rowsAreThere(QList<TableQuestion> questions);
