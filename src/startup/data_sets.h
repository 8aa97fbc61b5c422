#pragma once

#include <memory>

#include "foundation/connections.h"

/// The data sets that this workstation knows: the rows of DATASET2K in the desktop database.

struct DataSetRecord {
    QString DATABASE;  ///< ADO-ACCESS or ADO-SQL
    QString PROVIDER, DATAPATH, CENTRALPATH, TEMP, REMDRIVE, PRODUCTTYPE;
    QString wildcard, numWildcard;
    QString DATEFORMAT;
    QString error;  ///< why nothing was read
};

/// Reads a data set, or the workstation's local one, unless that is in use already. A failure is reported;
/// what is missing takes its default.
[[nodiscard]] DataSetRecord LoadDataset(const QString& name);
[[nodiscard]] DataSetRecord LoadLocalDataset();

/// The name of the first data set with these folders and this kind; without a product type any will do.
[[nodiscard]] QString FindDataSet(const QString& central, const QString& data, const QString& kind,
                                  const QString& productType = {});
/// All names in order, less the one to leave out. A workstation without the table gets it.
[[nodiscard]] QStringList LoadDataSetList(const QString& leaveOut = {});
void AddDataSetTable();

/// Makes the workstation use a data set from the next opening of the databases on.
void UseDataSet(const DataSetRecord& dataSet);

/// Which data set the workstation uses, as its files say it: to go back to when another can't be opened.
struct DataSetChoice {
    QStringList workstation, provider;
    bool operator==(const DataSetChoice&) const = default;
};
[[nodiscard]] DataSetChoice presentChoice();
void goBackTo(const DataSetChoice& choice);

/// A connection of its own to a database of another data set; nothing when it can't be opened.
[[nodiscard]] std::unique_ptr<database::Connection> OpenConnection(const DataSetRecord& dataSet,
                                                                   LogicalDb which);
/// The table's name on such a connection, which is opened again when it was closed.
[[nodiscard]] QString OpenRWDBTable(const QString& table, const QString& alias,
                                    database::Connection& connection);
