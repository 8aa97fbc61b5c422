#include "platform/files/lock.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThread>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {
QString lockName(const QString& path) {
    const QFileInfo file(files::native(path));
    return file.path() + "/.~" + file.fileName().toLower() + ".lock";
}

[[noreturn]] void fail(const QString& path, const QLockFile& lock) {
    const QFileInfo there(lock.fileName());
    if (const QFileInfo folder(there.path()); !there.exists() && folder.isDir()) {
        // A share may refuse what the folder seems to allow.
        if (folder.isWritable() && lock.error() != QLockFile::PermissionError)
            throw Failure("Disk full: " + path, failures::diskFull);
        throw Failure("Permission denied: nothing can be written in " + files::system(folder.filePath()),
                      failures::permissionDenied);
    }
    disk::fail(there.exists() ? lock.fileName() : files::native(path));
}
}  // namespace

files::Lock::Lock(const QString& path, Open) : m_file(std::make_shared<QLockFile>(lockName(path))) {}

files::Lock::Lock(const QString& path, const QString& whenKept) : Lock(path, Open()) {
    // Its own waiting sleeps longer each time, and may miss every moment in which the file is free.
    for (const QDeadlineTimer end(10'000); !end.hasExpired(); QThread::msleep(5)) {
        if (disk::tryLock(m_file)) return;
        if (m_file->error() != QLockFile::LockFailedError) break;
    }
    if (m_file->error() != QLockFile::LockFailedError) fail(path, *m_file);
    throw Failure(whenKept.isEmpty() ? "Another program is changing " + path : whenKept,
                  failures::permissionDenied);
}

std::unique_ptr<files::Lock> files::Lock::ifFree(const QString& path) {
    std::unique_ptr<Lock> lock(new Lock(path, Open()));
    if (disk::tryLock(lock->m_file)) return lock;
    if (lock->m_file->error() != QLockFile::LockFailedError) fail(path, *lock->m_file);
    return nullptr;
}
