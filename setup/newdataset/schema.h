#pragma once

#include <QList>
#include <QStringList>

#include "platform/database/catalogue.h"

/// The tables that setup/schema describes. register.schema says how they are written.
namespace schema {

struct Table {
    QString name;
    QList<database::Column> columns;
    QList<QStringList> indexes;
    QStringList databases;  ///< the aliases of those that have it
};

/// The tables of all files.
[[nodiscard]] QList<Table> tables();
/// Differs as soon as a table or a column does.
[[nodiscard]] QString version();
/// Reads such a text; a Failure names the line that it can't read.
[[nodiscard]] QList<Table> parse(const QString& text);

}  // namespace schema
