#pragma once

#include <QFile>

/// Opens files and nothing else: a pipe or a device that somebody has put in a file's place could keep
/// whoever opens or reads it for ever. Paths are paths of the machine.
namespace ordinary {

/// To be read, to be appended to, or to be written anew, once. False when there is no such file, or it is
/// none.
[[nodiscard]] bool open(QFile& file, QFile::OpenMode mode);
/// The first bytes, which mostly tell what kind of file it is. None of one that can't be read.
[[nodiscard]] QByteArray beginning(const QString& path, qint64 size);

#ifndef Q_OS_WIN
/// In place of the system's own open(), for engines that open files themselves. They may open folders, too.
[[nodiscard]] int handle(const char* path, int flags, int permissions);
#endif

}  // namespace ordinary
