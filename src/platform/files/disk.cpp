#include "platform/files/disk.h"

#include <QDateTime>
#include <QDeadlineTimer>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QLocale>
#include <QRandomGenerator>
#include <QSet>
#include <QStorageInfo>
#include <cerrno>
#include <filesystem>
#include <future>
#include <numeric>
#include <system_error>
#include <thread>

#ifdef Q_OS_WIN
#include <io.h>
#include <windows.h>
#else
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

#include "platform/files/files.h"
#include "platform/files/folder_of.h"
#include "platform/files/swap_journal.h"
#include "platform/trips/trips.h"
#include "platform/values/failure.h"

namespace {

const QString temporaryMark = QStringLiteral(".~");

std::filesystem::path machine(const QString& path) {
#ifdef Q_OS_WIN
    return path.toStdWString();
#else
    return QFile::encodeName(path).toStdString();
#endif
}

[[noreturn]] void fail(const std::error_code& error, const QString& path) {
    if (disk::isFull(error.value())) throw Failure("Disk full: " + files::system(path), failures::diskFull);
    if (error == std::errc::io_error)
        throw Failure("Device I/O error: " + files::system(path), failures::device);
    disk::fail(path);
}

/// Whether the person may not enter a folder. In any other, a share may refuse looks at a single file for a
/// while, as when a virus scanner has it, and that must not pass for missing.
bool isClosed(const QString& folder) {
    std::error_code error;
    std::ignore = std::filesystem::status(machine(folder + "/."), error);
    return error == std::errc::permission_denied;
}

enum class Closed { Fails, IsEmpty };

std::filesystem::file_type typeOf(const QString& path, Closed closed = Closed::Fails) {
    std::error_code error;
    const auto type = std::filesystem::status(machine(path), error).type();
    if (type != std::filesystem::file_type::none) return type;
    // Nothing can lie there, whatever a row says.
    if (error == std::errc::filename_too_long || error == std::errc::too_many_symbolic_link_levels)
        return std::filesystem::file_type::not_found;
    if (closed == Closed::IsEmpty && error == std::errc::permission_denied) {
        const auto now = std::filesystem::status(machine(path), error).type();
        if (now != std::filesystem::file_type::none) return now;
        if (isClosed(QFileInfo(path).path())) return std::filesystem::file_type::not_found;
    }
    fail(error, path);
}

/// Removes what programs that were killed have left behind, once a run for each folder. A day is longer than
/// any copy takes. Only the share's own clock counts: with a wrong one here, colleagues' copies would vanish
/// while they are written. Whoever may write there can have left any number: somebody waits for the file that
/// is to be stored now, and the next run goes on. Listing a large folder far away may take that second alone.
void sweep(const QString& folder) {
    thread_local QSet<QString> swept;
    if (swept.contains(folder)) return;
    swept.insert(folder);
    const QDeadlineTimer end(1000);
    constexpr auto hidden = QDir::Files | QDir::Hidden;
    for (QDirIterator notes(folder, {temporaryMark + "*.swap"}, hidden); notes.hasNext();) {
        SwapJournal::finish(notes.next(), 0);
        if (end.hasExpired()) return;  // what the others would swap in must stay
    }
    const QDateTime yesterday = QFileInfo(folder).lastModified().addDays(-1);
    for (QDirIterator left(folder, {temporaryMark + "*.part"}, hidden); left.hasNext();) {
        if (const QFileInfo file = left.nextFileInfo(); file.metadataChangeTime() < yesterday)
            QFile::remove(file.filePath());
        if (end.hasExpired()) return;
    }
}

#ifndef Q_OS_WIN
std::error_code errorOf(int result) {
    return result == 0 ? std::error_code() : std::error_code(errno, std::system_category());
}
#endif

enum class Name { Also, Instead };

/// Gives a file another name in its folder.
std::error_code inFolder(const QString& from, const QString& to, Name name) {
#ifdef Q_OS_WIN
    std::error_code error;
    name == Name::Instead ? std::filesystem::rename(machine(from), machine(to), error)
                          : std::filesystem::create_hard_link(machine(from), machine(to), error);
    return error;
#else
    const FolderOf folder(from);
    const auto before = machine(QFileInfo(from).fileName()), after = machine(QFileInfo(to).fileName());
    if (folder.handle() < 0) return errorOf(-1);
    folder.refuseDetour(from);
    return errorOf(name == Name::Instead
                       ? ::renameat(folder.handle(), before.c_str(), folder.handle(), after.c_str())
                       : ::linkat(folder.handle(), before.c_str(), folder.handle(), after.c_str(), 0));
#endif
}

}  // namespace

bool disk::isFull(int reason) {
#ifdef EDQUOT
    if (reason == EDQUOT) return true;
#endif
    return reason == ENOSPC;
}

void disk::fail(const QString& path) {
    const QFileInfo file(path);
    const QString named = files::system(path);
    if (file.exists() && !file.isFile())
        throw Failure("This is no ordinary file: " + named, failures::permissionDenied);
    if (!file.dir().exists()) throw Failure("Path not found: " + named, failures::pathNotFound);
    if (!file.exists() && !file.isSymLink() && QFileInfo(file.path()).isWritable())
        throw Failure("File not found: " + named, failures::fileNotFound);
    throw Failure("Permission denied: " + named, failures::permissionDenied);
}

void disk::fail(const QFileDevice& file) {
    // A write that the disk took only a part of leaves no error with the file.
    const bool full =
        (file.isWritable() && isFull(errno)) || file.error() == QFileDevice::ResourceError ||
        (file.isWritable() && QStorageInfo(QFileInfo(file.fileName()).path()).bytesAvailable() == 0);
    const QString named = files::system(file.fileName());
    if (full) throw Failure("Disk full: " + named, failures::diskFull);
    if (file.isOpen()) throw Failure("Device I/O error: " + named, failures::device);
    fail(file.fileName());
}

bool disk::tryLock(const std::shared_ptr<QLockFile>& lock, int milliseconds,
                   std::chrono::milliseconds longest) {
    constexpr qint64 most = 4096;  // it is read as a whole
    // One that was left behind is locked itself before it is taken away. A link may lead to what has no end,
    // whatever size it says.
    for (QString path = lock->fileName();; path += ".rmlock") {
        QFileInfo there(path);
        there.stat();  // all at one look: others come and go meanwhile
        if (there.isSymLink()) return false;
        if (!there.exists()) break;
        if (!there.isFile() || there.size() > most) return false;
    }
    // In a thread of its own, which waits for a pipe as long as that lies there.
    std::packaged_task<bool()> taking([mine = lock, milliseconds]() mutable {
        const bool isTaken = mine->tryLock(milliseconds);
        mine.reset();  // so that it is free as soon as its owner has gone, also if that was before
        return isTaken;
    });
    auto taken = taking.get_future();
    std::thread(std::move(taking)).detach();
    if (taken.wait_for(longest) != std::future_status::ready || !taken.get()) return false;
    // If it is left behind, only who may write to it can take it away.
    shareWithFolder(lock->fileName());
    return true;
}

void disk::flush(QFileDevice& file) {
#ifdef Q_OS_WIN
    const bool flushed = file.flush() && _commit(file.handle()) == 0;
#else
    const bool flushed = file.flush() && ::fsync(file.handle()) == 0;
#endif
    if (!flushed) fail(file);
}

void disk::beginFlush([[maybe_unused]] QFileDevice& file) {
#ifdef Q_OS_LINUX
    ::sync_file_range(file.handle(), 0, 0, SYNC_FILE_RANGE_WRITE);  // a failure shows at flush()
#endif
}

void disk::flushFolder([[maybe_unused]] const QString& folder) {
#ifndef Q_OS_WIN
    // Some network file systems can't do this and are as safe as they get without it.
    const int handle = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0) return;
    const bool broken = ::fsync(handle) != 0 && errno == EIO;
    ::close(handle);
    if (broken) throw Failure("Device I/O error: " + files::system(folder), failures::device);
#endif
}

void disk::expectRoom(const QString& folder, const QList<quint64>& sizes, const QString& source) {
    const QStorageInfo storage(folder);
    if (!storage.isValid() || storage.bytesTotal() <= 0) return;  // some shares don't say
    // Others go on working on this disk meanwhile.
    constexpr quint64 spare = 100 << 20, block = 4096;
    const auto free = quint64(storage.bytesAvailable());
    quint64 needed = spare;
    for (const quint64 size : sizes) {
        if (size > free || needed + size + block > free)
            throw Failure("Disk full: there is no room for what " + source + " holds", failures::diskFull);
        needed += size + block;
    }
}

void disk::expectRoomToUnpack(const QString& folder, const QList<quint64>& sizes, const QString& archive) {
    expectRoom(folder, sizes, archive);
    // Models become ten times as small when they are packed, and scans without compression a hundred times.
    constexpr quint64 harmless = 1 << 30, mostTimes = 300;
    const quint64 all = std::accumulate(sizes.begin(), sizes.end(), quint64(0)),
                  packed = quint64(QFileInfo(files::native(archive)).size());
    if (all <= harmless || all / mostTimes <= packed) return;
    const auto inWords = [](quint64 size) {
        return QLocale::c().formattedDataSize(qint64(size), 0, QLocale::DataSizeTraditionalFormat);
    };
    throw Failure(QString("%1 was not unpacked. Its %2 would become %3, as in files that are made to fill "
                          "disks.\r\nIf you know its sender, ask him for the drawings themselves")
                      .arg(archive, inWords(packed), inWords(all)));
}

void disk::rename(const QString& from, const QString& to) {
    if (const std::error_code error = inFolder(from, to, Name::Instead))
        ::fail(error, QFileInfo::exists(from) ? to : from);
}

bool disk::link(const QString& from, const QString& to) {
    return !inFolder(from, to, Name::Also);
}

bool disk::renameIfFree(const QString& from, const QString& to) {
    if (!link(from, to))
        return !QFileInfo::exists(to) && !inFolder(from, to, Name::Instead);  // some disks know no links
    QFile::remove(from);
    return true;
}

bool disk::isFile(const QString& path) {
    return typeOf(path) == std::filesystem::file_type::regular;
}

bool disk::isFolder(const QString& path) {
    return typeOf(path) == std::filesystem::file_type::directory;
}

bool disk::showsFile(const QString& path) {
    return typeOf(path, Closed::IsEmpty) == std::filesystem::file_type::regular;
}

bool disk::isOnNetwork(const QString& path) {
    static const QStringList types = {
        "nfs",       "nfs4",     "cifs",   "smb",        "smb2", "smb3",  "smbfs", "fuse.sshfs",
        "9p",        "afpfs",    "webdav", "fuse.davfs", "afs",  "ncpfs", "ceph",  "fuse.gvfsd-fuse",
        "glusterfs", "virtiofs", "vboxsf", "vmhgfs"};
    const QStorageInfo storage(QFileInfo(path).absolutePath());
    const QByteArray device = storage.device().replace('\\', '/');
    return (device.startsWith("//") && !device.startsWith("//?/")) ||
           types.contains(QString::fromLatin1(storage.fileSystemType()).toLower());
}

void disk::remove(const QString& path) {
#ifdef Q_OS_WIN
    std::error_code error;
    if (!std::filesystem::remove(machine(path), error)) ::fail(error, path);
#else
    const FolderOf folder(path);
    folder.refuseDetour(path);
    const auto name = machine(QFileInfo(path).fileName());
    if (const std::error_code error = errorOf(::unlinkat(folder.handle(), name.c_str(), 0)))
        ::fail(error, path);
#endif
}

QStringList disk::namesIn(const QString& folder, bool& whole) {
    trips::made(trips::Kind::Folder, folder);
    whole = true;
#ifdef Q_OS_WIN
    return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                                  QDir::Unsorted);
#else
    QStringList names;
    DIR* const entries = ::opendir(QFile::encodeName(folder).constData());
    if (!entries) {
        whole = errno == ENOENT;
        return names;
    }
    errno = 0;
    while (const dirent* entry = ::readdir(entries)) {
        // In a path, a name with a backslash would lead somewhere else.
        if (const std::string_view name = entry->d_name;
            name != "." && name != ".." && name.find('\\') == std::string_view::npos)
            names += QString::fromUtf8(name.data(), qsizetype(name.size()));
        errno = 0;
    }
    whole = errno == 0;
    ::closedir(entries);
    return names;
#endif
}

QString disk::composed(const QString& name) {
#ifdef Q_OS_WIN
    return name;  // there, a path leads to a file of that very name alone
#else
    return name.normalized(QString::NormalizationForm_C);
#endif
}

QString disk::composedPath(const QString& path) {
    const QString result = composed(path);
    return result == path || QFileInfo::exists(result) ? path : result;
}

QByteArray disk::identity(const QString& path) {
#ifdef Q_OS_WIN
    const HANDLE file = CreateFileW(reinterpret_cast<const wchar_t*>(path.utf16()), FILE_READ_ATTRIBUTES,
                                    FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                                    OPEN_EXISTING, 0, nullptr);
    BY_HANDLE_FILE_INFORMATION found{};
    const bool known = file != INVALID_HANDLE_VALUE && GetFileInformationByHandle(file, &found);
    if (file != INVALID_HANDLE_VALUE) CloseHandle(file);
    if (!known) return {};
    const quint64 parts[] = {
        found.dwVolumeSerialNumber, quint64(found.nFileIndexHigh) << 32 | found.nFileIndexLow,
        quint64(found.nFileSizeHigh) << 32 | found.nFileSizeLow,
        quint64(found.ftLastWriteTime.dwHighDateTime) << 32 | found.ftLastWriteTime.dwLowDateTime};
#else
    struct stat found {};
    if (::stat(QFile::encodeName(path).constData(), &found) != 0) return {};
    const quint64 parts[] = {quint64(found.st_dev), quint64(found.st_ino), quint64(found.st_size),
                             quint64(found.st_mtim.tv_sec), quint64(found.st_mtim.tv_nsec)};
#endif
    return QByteArray(reinterpret_cast<const char*>(parts), sizeof parts);
}

QString disk::placeOf(int handle) {
    return QFile::symLinkTarget(QString("/proc/self/fd/%1").arg(handle));
}

bool disk::isOnShownDisk([[maybe_unused]] int handle) {
#ifdef STATX_MNT_ID
    struct statx found {
    }, root{};
    const auto tells = [](int at, const char* name, struct statx& one) {
        return ::statx(at, name, AT_EMPTY_PATH, STATX_MNT_ID, &one) == 0 && (one.stx_mask & STATX_MNT_ID);
    };
    if (!tells(handle, "", found) || !tells(AT_FDCWD, "/", root) || found.stx_mnt_id == root.stx_mnt_id)
        return true;
    QFile disks("/proc/self/mountinfo");
    if (!disks.open(QFile::ReadOnly)) return true;
    return ('\n' + disks.readAll()).contains('\n' + QByteArray::number(quint64(found.stx_mnt_id)) + ' ');
#else
    return true;
#endif
}

QString disk::placeOf(const QFileDevice& opened, const QString& name) {
    const QString place = placeOf(opened.handle());
    return place.isEmpty() || name.isEmpty() ? place
                                             : QFileInfo(place).path() + '/' + QFileInfo(name).fileName();
}

QString disk::temporaryName(const QString& beside) {
    const QFileInfo place(beside);
    sweep(place.path());
    return place.path() + '/' + temporaryMark + place.fileName().left(60) + '.' +
           QString::number(QRandomGenerator::system()->generate64(), 36) + ".part";
}

bool disk::isTemporary(const QString& name) {
    return name.startsWith(temporaryMark);
}
