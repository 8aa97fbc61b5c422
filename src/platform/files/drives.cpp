#include "platform/files/drives.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>
#include <future>
#include <thread>
#include <vector>

#include "platform/files/disk.h"
#include "platform/files/files.h"

#ifdef Q_OS_WIN
#include <windows.h>
#endif

namespace {

constexpr char silentDrives[] = "VELLUMARK_SILENT_DRIVES";  ///< a line each

#ifndef Q_OS_WIN

QStringList silentOf(const QStringList& drives, const QDir& folder, std::chrono::milliseconds patience) {
    std::vector<std::future<bool>> looks;
    for (const QString& drive : drives) {
        std::packaged_task<bool()> look([place = folder.filePath(drive)] {
            constexpr int quick = 1000;  // milliseconds; some give up after ten seconds, at each look
            QElapsedTimer since;
            since.start();
            // What it is may be remembered here, and its room is asked of the server.
            return (QFileInfo(place).isDir() && QStorageInfo(place).isReady()) || !since.hasExpired(quick);
        });
        looks.push_back(look.get_future());
        std::thread(std::move(look)).detach();
    }
    const auto end = std::chrono::steady_clock::now() + patience;
    QStringList silent;
    for (size_t i = 0; i < looks.size(); ++i)
        if (looks[i].wait_until(end) != std::future_status::ready || !looks[i].get()) silent += drives[i];
    return silent;
}

#endif

}  // namespace

bool files::leaveOutSilentDrives([[maybe_unused]] std::chrono::milliseconds patience) {
#ifndef Q_OS_WIN  // there, each look at such a share fails after a while
    qunsetenv(silentDrives);
    const QDir folder = QFileInfo(driveFolder('C')).dir();
    QStringList letters, servers, shares;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (letter != 'C') letters += QString(QLatin1Char(letter));
    bool whole = true;
    for (const QString& server : disk::namesIn(folder.filePath("Shares"), whole))
        servers += "Shares/" + server;
    QStringList silent = silentOf(letters + servers, folder, patience);
    for (const QString& server : servers)
        // The server's own disk, with thousands of files perhaps, has answered as a whole.
        if (const QString place = folder.filePath(server);
            !silent.contains(server) && !disk::isOnNetwork(place + "/Share"))
            for (const QString& share : disk::namesIn(place, whole)) shares += server + '/' + share;
    silent += silentOf(shares, folder, patience);
    return !silent.isEmpty() && qputenv(silentDrives, silent.join('\n').toUtf8());
#else
    return false;
#endif
}

bool files::isSilent(const QString& drive) {
    const QByteArray silent = qgetenv(silentDrives);
    return !silent.isEmpty() && QString::fromUtf8(silent).split('\n').contains(drive, Qt::CaseInsensitive);
}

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
