#pragma once

#include "newdataset/data_set.h"

/// Rows name files by their whole paths. So a data set that was copied or moved goes on leading to the folder
/// that it came from, until its rows are corrected.

/// False also when the whole database isn't there yet, or was just begun.
[[nodiscard]] bool hasTable(Databases& databases, const DataSet& set, const QString& alias,
                            const QString& name);

/// Whether both lead to one folder, by whatever letter, link or share.
[[nodiscard]] bool isSameFolder(const QString& one, const QString& other);

struct Places {
    /// Central folders that rows lead to although this data set has the same folders itself.
    QStringList former;
    /// Folders of documents and projects that lie somewhere else altogether, or behind links of a copy.
    QStringList elsewhere;
    bool hasOwn = false;  ///< whether anything is entered below the data set's own central folder
};
/// A Failure when this is one folder under two letters, or a copy that isn't whole.
[[nodiscard]] Places placesOf(Databases& databases, const DataSet& set);

/// Lets all rows that lead below the central folder of a former place lead to this data set's own.
void correctPlaces(Databases& databases, const DataSet& set, const QStringList& former);
/// The same for some columns of a table, in the rows where one column has a value.
struct OnlyWhere {
    QString column, value;  ///< no column: all rows
};
void replaceFolder(database::Connection& connection, const QString& table, const QStringList& columns,
                   const QString& from, const QString& to, const OnlyWhere& rows = {});
