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
}  // namespace

files::Lock::Lock(const QString& path, Open) : m_file(lockName(path)) {}

files::Lock::Lock(const QString& path) : Lock(path, Open()) {
    // Its own waiting sleeps longer each time, and may miss every moment in which the file is free.
    for (const QDeadlineTimer end(10'000); !end.hasExpired(); QThread::msleep(5)) {
        if (m_file.tryLock(0)) return;
        if (m_file.error() != QLockFile::LockFailedError) break;
    }
    if (m_file.error() != QLockFile::LockFailedError) disk::fail(native(path));
    throw Failure("Another program is changing " + path, failures::permissionDenied);
}

std::unique_ptr<files::Lock> files::Lock::ifFree(const QString& path) {
    std::unique_ptr<Lock> lock(new Lock(path, Open()));
    if (lock->m_file.tryLock(0)) return lock;
    if (lock->m_file.error() != QLockFile::LockFailedError) disk::fail(native(path));
    return nullptr;
}
