#pragma once

#include <map>
#include <memory>

#include "foundation/connections.h"
#include "newdataset/rows.h"

/// A data set: where its folders lie and how its databases are reached.
struct DataSet {
    QString name, localPath, centralPath, dataPath, temp;
    QString server;  ///< the connection string of the server kind; empty: the databases are files

    [[nodiscard]] bool onServer() const { return !server.isEmpty(); }
    /// The usual places below one folder.
    [[nodiscard]] static DataSet in(const QString& folder, const QString& name);
};

/// The databases of a data set, by the aliases that the programs use, and "DESKTOP" for the user's own.
class Databases {
public:
    explicit Databases(const DataSet& set);

    /// Makes every database with its tables and what they start with, or goes on where that was interrupted.
    /// An office's are refused. The user's own may be there already: it serves all data sets of the
    /// workstation.
    void create();
    /// Adds what a later version has more: databases, tables with what they start with, columns and indexes.
    /// What is there stays as it is, known or not.
    void complete();
    /// The tables, columns and indexes of one database alone, as far as they are missing. Gives the names of
    /// the tables that it has made, which are empty.
    QStringList createTables(const QString& alias);
    /// Of the databases that the schema gives tables.
    [[nodiscard]] static QStringList aliases();

    [[nodiscard]] database::Connection& connection(const QString& alias);
    /// A table's name in brackets, as that database has it.
    [[nodiscard]] QString table(const QString& alias, const QString& name) const;
    [[nodiscard]] QList<database::Column> columns(const QString& alias, const QString& table);
    void insert(const QString& alias, const QString& name, const QStringList& columns,
                const database::Values& values);
    /// Adds rows as they are written: a column named ON lists the Booleans that are True in a row, a date
    /// is so many days from today, a password is plain, <LOCAL> and <CENTRAL> are the data set's folders.
    void insert(const QString& alias, const rows::Table& rows);

private:
    [[nodiscard]] QString tableName(const QString& alias, const QString& name) const;
    /// Whether anybody or anything has been entered: a data set without has never been made whole.
    [[nodiscard]] bool holdWork();
    void createMissingFile(const QString& alias) const;
    [[nodiscard]] QVariant typed(const database::Column& column, QString value) const;

    DataSet m_set;
    std::map<LogicalDb, std::unique_ptr<database::Connection>> m_open;
};

/// Makes the folders that the programs expect.
void createFolders(const DataSet& set);
/// Adds the usual types of file that a workstation doesn't know: those of an earlier version lack some.
void addMissingTypes(Databases& databases);
/// Lets each application without a program be the one that this machine opens such files with.
void findApplications(Databases& databases);
/// The user who may do everything.
void addManager(Databases& databases, const QString& password);
/// The last step of making or completing a data set, and whether it has all of the present schema.
void markVersion(Databases& databases);
[[nodiscard]] bool isCurrent(Databases& databases);
/// Adds the data set to those that the log-on offers.
void offerDataSet(Databases& databases, const DataSet& set);
/// Lets this workstation start with it.
void chooseDataSet(const DataSet& set);
