#pragma once

#include <QFile>
#include <QFileInfo>

#include "platform/values/failure.h"

namespace drawing {

/// Opens a file to be read. A Failure says why that can't be done.
inline void openToRead(QFile& file, QFile::OpenMode how = {}) {
    const QFileInfo there(file);
    const bool waits = there.exists() && !there.isFile();  // as a pipe does until somebody writes
    if (waits || !file.open(QFile::ReadOnly | how))
        throw Failure("The file can't be read: " + (waits ? "It is no ordinary file" : file.errorString()),
                      file.exists() ? failures::permissionDenied : failures::fileNotFound);
}

}  // namespace drawing
