#pragma once

#include <QList>
#include <functional>

#include "platform/ask/ask.h"

/// Small steps on files that tell the person themselves when they fail.

/// Whether there is such a file, an empty one included. The message says why a file can't be reached; it is
/// empty for one that is simply missing.
[[nodiscard]] bool fnFileExists(const QString& path, QString* message = nullptr);

/// True when the file was there and is gone now. A read-only file stays.
bool fnDeleteFile(const QString& path);

/// Makes the missing folders of a path. What follows the last backslash is taken for a file's name.
bool CreateFolderPath(const QString& path);

/// Work on files that another program may hold: while it does, the person may close it and try again. Other
/// failures are reported under the routine's name. False unless all was done.
struct FileWork {
    QString routine, title;
    QString lost;  ///< what giving up costs
    QString inUseTitle = ask::productName;
};
bool attemptOnFiles(const FileWork& work, const std::function<void()>& step);

/// Copies a file and says whether the target is there now. While a program holds the file, the person may
/// close it and try again. Without createFolder a missing folder, and without overwrite an existing target,
/// stays.
bool subFileCopy(const QString& source, const QString& target, bool createFolder, bool overwrite);

/// One line of a list of three values.
struct MapEntry {
    QString MapKey, MapValue, MapExtra;
};
/// The lines that have a key; none when there is no such file.
[[nodiscard]] QList<MapEntry> LoadMapFile(const QString& path);
/// The value of a key in its exact case, empty when the list doesn't have it.
[[nodiscard]] QString FindMapValue(const QString& key, const QList<MapEntry>& entries);
