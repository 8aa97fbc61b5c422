#pragma once

#include <QList>
#include <QStringList>

/// Rows that a data set starts with, kept as tables of text in setup/start and setup/sample. The name of a
/// table stands alone on its line, then come its columns and its rows, their values set apart by "|".
/// Tables lie in the main database, or in the one that a line such as "@ PARTSDB" above them names.
namespace rows {

struct Table {
    QString name;
    QStringList columns;
    QList<QStringList> rows;
    QString database = "CRVDB";
};

[[nodiscard]] QList<Table> parse(const QString& text);
/// The tables of one file: a path such as "start/main".
[[nodiscard]] QList<Table> read(const QString& file);
/// The tables of all files of a folder, in the order of the files' names.
[[nodiscard]] QList<Table> readAll(const QString& folder);

}  // namespace rows
