#include "program/life/snapshot.h"

#include <QDir>
#include <QDirIterator>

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

}  // namespace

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
}

void Snapshot::restore() const {
    for (const QFileInfo& one : allBelow(drivesFolder())) {
        const QString path = one.filePath();
        if (one.isDir() && !m_folders.contains(path)) QDir(path).removeRecursively();
        if (one.isFile() && !m_files.contains(path)) QFile::remove(path);
    }
    for (const QString& folder : m_folders) QDir().mkpath(folder);
    for (const auto& [path, kept] : m_files.asKeyValueRange()) restore(path, kept);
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
