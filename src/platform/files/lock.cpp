#include "platform/files/lock.h"

#include <QFileInfo>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {
QString lockName(const QString& path) {
    const QFileInfo file(files::native(path));
    return file.path() + "/.~" + file.fileName().toLower() + ".lock";
}
}  // namespace

files::Lock::Lock(const QString& path) : m_file(lockName(path)) {
    if (m_file.tryLock(10'000)) return;
    if (m_file.error() != QLockFile::LockFailedError) disk::fail(native(path));
    throw Failure("Another program is changing " + path, failures::permissionDenied);
}
