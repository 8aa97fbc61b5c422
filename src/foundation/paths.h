#pragma once

#include <QString>

/// The parts of a path, as text. Without a slash of either kind the whole path is the file's name; a dot in a
/// folder's name begins no extension.

struct PathParts {
    QString folder, file;
};
/// The folder keeps its slash.
[[nodiscard]] PathParts SplitPath(const QString& path);
/// Both in capitals, the folder without its backslash. "ß" and "ı" stay: theirs are those of other letters.
[[nodiscard]] PathParts SplitPathUpper(const QString& path);
[[nodiscard]] QString GetFileNameOfPath(const QString& path);

/// The extension with its dot, in its own case; empty when there is none.
[[nodiscard]] QString fnGetFileExt(const QString& path);
[[nodiscard]] inline QString GetExtension(const QString& path) {
    return fnGetFileExt(path);
}
[[nodiscard]] QString RemoveExtension(const QString& path);
/// As RemoveExtension, but a path without an extension gives an empty text.
[[nodiscard]] QString fnNameWithoutExt(const QString& path);

/// Folder (without its backslash) and names in capitals, the extension in its own case.
struct FilePathParts {
    QString folder, file, name, extension;
};
[[nodiscard]] FilePathParts SplitFilePath(const QString& path);

/// The drive or the share with its backslash, and what follows.
struct RootedPath {
    QString root, rest;
};
[[nodiscard]] RootedPath SplitPathRoot(const QString& path);

/// Whether it begins at a drive, a share or a root. Any other would lead into whatever folder this program
/// was started in.
[[nodiscard]] bool isWholePath(const QString& path);

[[nodiscard]] QString fnAddBackslash(const QString& path);
