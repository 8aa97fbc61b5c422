#include "platform/files/private.h"

#include <QFile>

#include "platform/files/files.h"

bool files::makePrivate(const QString& path) {
    const QString file = native(path);
    const auto owners = QFile::permissions(file) & (QFile::ReadOwner | QFile::WriteOwner);
    return !QFile::exists(file) || QFile::setPermissions(file, owners);
}
