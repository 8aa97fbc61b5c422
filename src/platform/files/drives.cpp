#include "platform/files/drives.h"

#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>
#include <future>
#include <thread>
#include <vector>

#include "platform/files/files.h"

#ifdef Q_OS_WIN
#include <windows.h>
#endif

namespace {

constexpr char silentDrives[] = "VELLUMARK_SILENT_DRIVES";  ///< their letters

}  // namespace

bool files::leaveOutSilentDrives([[maybe_unused]] std::chrono::milliseconds patience) {
#ifndef Q_OS_WIN  // there, each look at such a share fails after a while
    qunsetenv(silentDrives);
    std::vector<std::pair<char, std::future<bool>>> looks;
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        if (letter == 'C') continue;
        std::packaged_task<bool()> look([folder = driveFolder(QLatin1Char(letter))] {
            constexpr int quick = 1000;  // milliseconds; some give up after ten seconds, at each look
            QElapsedTimer since;
            since.start();
            // What it is may be remembered here, and its room is asked of the server.
            return (QFileInfo(folder).isDir() && QStorageInfo(folder).isReady()) || !since.hasExpired(quick);
        });
        looks.emplace_back(letter, look.get_future());
        std::thread(std::move(look)).detach();
    }
    const auto end = std::chrono::steady_clock::now() + patience;
    QByteArray silent;
    for (auto& [letter, answers] : looks)
        if (answers.wait_until(end) != std::future_status::ready || !answers.get()) silent += letter;
    return !silent.isEmpty() && qputenv(silentDrives, silent);
#else
    return false;
#endif
}

bool files::isSilent(QChar letter) {
    return qgetenv(silentDrives).contains(letter.toUpper().toLatin1());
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
