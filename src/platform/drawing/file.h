#pragma once

#include <QFile>

#include "platform/values/failure.h"

namespace drawing {

/// Opens a file to be read. A Failure says why that can't be done.
inline void openToRead(QFile& file, QFile::OpenMode how = {}) {
    if (!file.open(QFile::ReadOnly | how))
        throw Failure("The file can't be read: " + file.errorString(),
                      file.exists() ? failures::permissionDenied : failures::fileNotFound);
}

}  // namespace drawing
