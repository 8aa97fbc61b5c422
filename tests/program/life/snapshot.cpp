#include "program/life/snapshot.h"

#include <QDir>
#include <QDirIterator>

#include "foundation/connections.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace life {

namespace {

QFileInfoList allBelow(const QString& folder) {
    QFileInfoList found;
    constexpr auto kinds = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (QDirIterator all(folder, kinds, QDirIterator::Subdirectories); all.hasNext();) {
        all.next();
        if (!all.fileInfo().isSymLink()) found += all.fileInfo();
    }
    return found;
}

std::unique_ptr<database::Connection> toServer() {
    auto connection = connectionTo(LogicalDb::Main).another();
    connection->open();
    return connection;
}

QList<QVariantList> rowsOf(database::Connection& connection, const QString& table) {
    QList<QVariantList> rows;
    auto row = connection.read("SELECT * FROM " + database::Connection::quoted(table));
    while (row.next()) {
        QVariantList values;
        for (int column = 0; column < row.columns(); ++column) values += row.value(column);
        rows += values;
    }
    return rows;
}

}  // namespace

ServerTables tablesOnServer() {
    ServerTables tables;
    const auto server = toServer();
    for (const QString& table : server->catalogue().tables()) tables[table] = rowsOf(*server, table);
    return tables;
}

void restoreOnServer(const ServerTables& tables) {
    const auto server = toServer();
    database::Transaction whole(*server);
    for (const auto& [table, rows] : tables.asKeyValueRange()) {
        if (rowsOf(*server, table) == rows) continue;
        const QString name = database::Connection::quoted(table);
        server->execute("DELETE FROM " + name);
        for (const QVariantList& row : rows)
            server->execute(
                "INSERT INTO " + name + " VALUES (" + QStringList(row.size(), "?").join(',') + ')', row);
    }
    whole.commit();
}

QString drivesFolder() {
    return QFileInfo(files::driveFolder('C')).path();
}

Snapshot::Snapshot() {
    for (const QFileInfo& one : allBelow(drivesFolder())) {
        QFile file(one.filePath());
        if (one.isDir())
            m_folders += one.filePath();
        else if (file.open(QFile::ReadOnly))
            m_files[one.filePath()] = {file.readAll(), one.lastModified(), one.permissions()};
    }
    if (singleDatabase()) m_tables = tablesOnServer();
}

void Snapshot::restore() const {
    for (const QFileInfo& one : allBelow(drivesFolder())) {
        const QString path = one.filePath();
        if (one.isDir() && !m_folders.contains(path)) QDir(path).removeRecursively();
        if (one.isFile() && !m_files.contains(path)) QFile::remove(path);
    }
    for (const QString& folder : m_folders) QDir().mkpath(folder);
    for (const auto& [path, kept] : m_files.asKeyValueRange()) restore(path, kept);
    if (singleDatabase()) restoreOnServer(m_tables);
}

/// Databases that are open stay the same files.
void Snapshot::restore(const QString& path, const Kept& kept) const {
    QFile file(path);
    if (QFileInfo(path).lastModified() == kept.modified && file.open(QFile::ReadOnly)) {
        if (file.readAll() == kept.content) return;
        file.close();
    }
    file.setPermissions(kept.permissions | QFile::WriteOwner);
    if (!file.open(QFile::WriteOnly | QFile::Truncate | QFile::Unbuffered) ||
        file.write(kept.content) != kept.content.size())
        throw Failure("The office can't be restored: " + path);
    file.setFileTime(kept.modified, QFile::FileModificationTime);
    file.setPermissions(kept.permissions);
}

}  // namespace life
