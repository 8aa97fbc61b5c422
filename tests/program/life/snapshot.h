#pragma once

#include <QDateTime>
#include <QFile>
#include <QMap>
#include <QSet>

namespace life {

/// All files on the drives, to go back to them.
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
    QSet<QString> m_folders;
};

/// The folder in which the drives lie.
[[nodiscard]] QString drivesFolder();

}  // namespace life
