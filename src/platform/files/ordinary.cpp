#include "platform/files/ordinary.h"

#ifdef Q_OS_WIN

// Pipes and devices have names of their own there, which no folder holds.
bool ordinary::open(QFile& file, QFile::OpenMode mode) {
    return file.open(mode);
}

#else

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/files/disk.h"
#include "platform/files/own_places.h"
#include "platform/files/own_settings.h"

namespace {

int flagsOf(QFile::OpenMode mode) {
    // Logs are appended to, and a link in a log's place would lead to whatever can be spoilt by its lines.
    if (mode & QFile::Append) return O_WRONLY | O_CREAT | O_APPEND | O_NOFOLLOW;
    return mode & QFile::WriteOnly ? O_WRONLY | O_CREAT : O_RDONLY;
}

int opened(const char* path, int flags, int permissions, bool folders) {
    int handle = ::open(path, flags | O_NONBLOCK | O_CLOEXEC, permissions);
    // Said of ordinary files alone: another machine has it in its memory, and is asked to give it back.
    if (handle < 0 && errno == EWOULDBLOCK) handle = ::open(path, flags | O_CLOEXEC, permissions);
    if (handle < 0) return handle;
    struct stat found {};
    if (::fstat(handle, &found) == 0 && (S_ISREG(found.st_mode) || (folders && S_ISDIR(found.st_mode)))) {
        ::fcntl(handle, F_SETFL, flags);
        return handle;
    }
    ::close(handle);
    errno = ENODEV;
    return -1;
}

}  // namespace

bool ordinary::open(QFile& file, QFile::OpenMode mode) {
    const bool writes = mode & (QFile::WriteOnly | QFile::Append);
    const QString path = file.fileName();  // it is forgotten once a handle is opened
    if (writes) own_settings::refuse(path);
    const int handle = opened(QFile::encodeName(path).constData(), flagsOf(mode), 0666, false);
    if (handle < 0 || !file.open(handle, mode, QFile::AutoCloseHandle)) return false;
    own_places::refuseDetour(path, file);
    if (!writes) return true;
    own_settings::refuse(file);
    if (file.size() == 0) disk::shareWithFolder(path);  // it is new
    return (mode & QFile::Append) || file.resize(0);
}

int ordinary::handle(const char* path, int flags, int permissions) {
    return opened(path, flags, permissions, true);
}

#endif

QByteArray ordinary::beginning(const QString& path, qint64 size) {
    QFile file(path);
    return open(file, QFile::ReadOnly) ? file.read(size) : QByteArray();
}
