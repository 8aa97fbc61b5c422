#pragma once

#include <QDateTime>
#include <QFile>
#include <QMap>
#include <QSet>
#include <QVariantList>

namespace life {

/// The rows of each table of an office on a server, as a dump keeps them.
using ServerTables = QMap<QString, QList<QVariantList>>;
[[nodiscard]] ServerTables tablesOnServer();
void restoreOnServer(const ServerTables& tables);

/// All files on the drives, and the tables of an office on a server, to go back to them.
class Snapshot {
public:
    Snapshot();
    void restore() const;

private:
    struct Kept {
        QByteArray content;
        QDateTime modified;
        QFile::Permissions permissions;
    };
    void restore(const QString& path, const Kept& kept) const;

    QMap<QString, Kept> m_files;
    ServerTables m_tables;
    QSet<QString> m_folders;
};

/// The folder in which the drives lie.
[[nodiscard]] QString drivesFolder();

}  // namespace life
