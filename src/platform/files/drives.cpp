#include "platform/files/drives.h"

#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>

#include "platform/files/files.h"

#ifdef Q_OS_WIN
#include <windows.h>
#endif

files::Drive files::drive(QChar letter) {
#ifdef Q_OS_WIN
    switch (GetDriveTypeW(reinterpret_cast<const wchar_t*>((QString(letter) + ":\\").utf16()))) {
        case DRIVE_UNKNOWN:
        case DRIVE_NO_ROOT_DIR:
            return Drive::None;
        case DRIVE_CDROM:
            return Drive::Disc;
        case DRIVE_REMOVABLE:
            return Drive::Removable;
        default:
            return Drive::Fixed;
    }
#else
    const QFileInfo folder(driveFolder(letter));
    if (!folder.isDir()) return Drive::None;
    const QStorageInfo storage(folder.canonicalFilePath());
    const QString device = QFileInfo(storage.device()).fileName();
    if (device.startsWith("sr") || storage.fileSystemType() == "iso9660" || storage.fileSystemType() == "udf")
        return Drive::Disc;
    // A partition's disk says whether it can be taken out.
    const QString entry = QFileInfo("/sys/class/block/" + device).canonicalFilePath();
    for (const QString& place : {entry, QFileInfo(entry).path()}) {
        QFile removable(place + "/removable");
        if (!entry.isEmpty() && removable.open(QFile::ReadOnly))
            return removable.readAll().trimmed() == "1" ? Drive::Removable : Drive::Fixed;
    }
    return Drive::Fixed;
#endif
}

QString files::driveLabel(QChar letter) {
    return QStorageInfo(driveFolder(letter)).name();
}
