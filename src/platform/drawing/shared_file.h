#pragma once

#include "platform/drawing/file.h"
#include "platform/files/own_places.h"

namespace drawing {

/// The same as openToRead() in the program itself. A colleague could have put a link to somebody's own file
/// in its place since its kind was found out.
inline void openShared(QFile& file, QFile::OpenMode how = {}) {
    openToRead(file, how);
    own_places::refuseDetour(file.fileName(), file);
}

}  // namespace drawing
