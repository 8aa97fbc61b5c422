#include "foundation/paths.h"

#include <QRegularExpression>

namespace {

/// Rows and people write either slash, and both part folders when a file is looked for.
qsizetype lastSlash(const QString& path) {
    return std::max(path.lastIndexOf('\\'), path.lastIndexOf('/'));
}

}  // namespace

PathParts SplitPath(const QString& path) {
    const qsizetype file = lastSlash(path) + 1;
    return {path.left(file), path.mid(file)};
}

PathParts SplitPathUpper(const QString& path) {
    QString capitals = path;
    for (QChar& sign : capitals)
        if (sign.toUpper().toCaseFolded() == sign.toCaseFolded()) sign = sign.toUpper();
    auto [folder, file] = SplitPath(capitals);
    if (!folder.isEmpty()) folder.chop(1);
    return {folder, file};
}

QString GetFileNameOfPath(const QString& path) {
    return SplitPath(path).file;
}

QString fnGetFileExt(const QString& path) {
    const qsizetype dot = path.lastIndexOf('.');
    return dot > lastSlash(path) ? path.mid(dot) : QString();
}

QString RemoveExtension(const QString& path) {
    return path.chopped(fnGetFileExt(path).size());
}

QString fnNameWithoutExt(const QString& path) {
    const qsizetype extension = fnGetFileExt(path).size();
    return extension == 0 ? QString() : path.chopped(extension);
}

FilePathParts SplitFilePath(const QString& path) {
    const auto [folder, file] = SplitPathUpper(path);
    return {folder, file, RemoveExtension(file), fnGetFileExt(path)};
}

RootedPath SplitPathRoot(const QString& path) {
    qsizetype end = path.indexOf(":\\") + 2;
    if (end < 2) {
        end = 0;
        if (path.startsWith("\\\\")) {
            if (const qsizetype server = path.indexOf('\\', 2); server > 0)
                end = path.indexOf('\\', server + 1) + 1;
        } else {
            end = path.indexOf("\\\\") + 1;
        }
    }
    return {path.left(end), path.mid(end)};
}

bool isWholePath(const QString& path) {
    static const QRegularExpression whole("^([A-Za-z]:|[\\\\/])");
    return path.contains(whole);
}

QString fnAddBackslash(const QString& path) {
    return path.isEmpty() || path.endsWith('\\') ? path : path + '\\';
}
