#pragma once

#include <QList>
#include <QStringList>

/// Rows that a data set starts with, kept as tables of text in setup/start and setup/sample. The name of a
/// table stands alone on its line, then come its columns and its rows, their values set apart by "|".
namespace rows {

struct Table {
    QString name;
    QStringList columns;
    QList<QStringList> rows;
};

[[nodiscard]] QList<Table> parse(const QString& text);
/// The tables of one file: a path such as "start/main".
[[nodiscard]] QList<Table> read(const QString& file);

}  // namespace rows
