#pragma once

#include <map>
#include <memory>

#include "newdataset/rows.h"
#include "platform/database/connection.h"

/// A data set: where its folders lie and how its databases are reached. The members are those of a DATASET2K
/// row and of the workstation file.
struct DataSet {
    QString name, localPath, centralPath, dataPath, temp;
    QString removableDrive = QStringLiteral("D:");
    QString provider;  ///< the connection string of the server kind, which it makes this one
    QString user, password;

    [[nodiscard]] bool onServer() const { return !provider.isEmpty(); }
    /// The usual places below one folder.
    [[nodiscard]] static DataSet in(const QString& folder, const QString& name);
};

/// The databases of a data set, by the aliases that the programs use, and "DESKTOP" for the user's own.
class Databases {
public:
    explicit Databases(const DataSet& set);

    /// Makes every database with its tables, all of them empty.
    void create();

    [[nodiscard]] database::Connection& connection(const QString& alias);
    /// A table's name in brackets, as that database has it.
    [[nodiscard]] QString table(const QString& alias, const QString& name) const;
    void insert(const QString& alias, const QString& name, const QStringList& columns,
                const database::Values& values);
    /// Adds rows as they are written: a column named ON lists the Booleans that are True in a row, a date
    /// is so many days from today, a password is plain, <LOCAL> and <CENTRAL> are the data set's folders.
    void insert(const QString& alias, const rows::Table& rows);

private:
    [[nodiscard]] QVariant typed(const database::Column& column, QString value) const;

    DataSet m_set;
    std::map<QString, std::unique_ptr<database::Connection>> m_open;
};

/// Makes the folders that the programs expect.
void createFolders(const DataSet& set);
/// Lets this workstation work with the data set: FOLPATW.CFG on the drive and Provider.Cfg.
void chooseDataSet(const DataSet& set, const QString& drive);
/// Adds the data set to those that the log-on offers.
void offerDataSet(Databases& databases, const DataSet& set);
/// What every data set starts with: field definitions, issue levels, counters, applications.
void fillStart(Databases& databases);
/// The user who may do everything.
void addManager(Databases& databases, const QString& password);
