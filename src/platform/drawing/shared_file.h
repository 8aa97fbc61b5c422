#pragma once

#include <QFile>
#include <QFileInfo>

#include "platform/files/ordinary.h"
#include "platform/values/failure.h"

namespace drawing {

/// The same as openToRead() in the program itself. A colleague could have put a link to somebody's own file
/// in its place since its kind was found out, or a pipe, which is waited for. The file forgets its name.
inline void openShared(QFile& file, QFile::OpenMode how = {}) {
    const QString name = file.fileName();
    if (ordinary::open(file, QFile::ReadOnly | how)) return;
    const QString reason = qt_error_string();
    const QFileInfo there(name);
    throw Failure(
        "The file can't be read: " + (there.exists() && !there.isFile() ? "It is no ordinary file" : reason),
        there.exists() ? failures::permissionDenied : failures::fileNotFound);
}

}  // namespace drawing
