#pragma once

#include <QList>
#include <QStringList>

#include "platform/database/catalogue.h"

/// The tables that setup/schema describes. The first of those files says how they are written.
namespace schema {

struct Table {
    QString name;
    QList<database::Column> columns;
    QList<QStringList> indexes;
};

/// The tables of one file, by its name without extension.
[[nodiscard]] QList<Table> tables(const QString& file);
/// Reads such a text; a Failure names the line that it can't read.
[[nodiscard]] QList<Table> parse(const QString& text);

}  // namespace schema
