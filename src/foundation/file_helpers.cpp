#include "foundation/file_helpers.h"

#include "foundation/paths.h"
#include "foundation/state.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"

bool fnFileExists(const QString& path, QString* message) {
    QString reason;
    bool exists = false;
    try {
        exists = files::size(path) >= 0;
    } catch (const Failure& failure) {
        switch (failure.number()) {
            case failures::fileNotFound:
            case failures::pathNotFound:
                break;
            case failures::invalidArgument:
            case failures::permissionDenied:
                reason = "Unable to access file:" + path;
                break;
            default:
                reason = failure.description();
        }
    }
    if (message) *message = reason;
    return exists;
}

bool fnDeleteFile(const QString& path) {
    try {
        if (!files::exists(path) || files::readOnly(path)) return false;
        files::remove(path);
        return !files::exists(path);
    } catch (const Failure&) {
        return false;
    }
}

bool CreateFolderPath(const QString& path) {
    const QString folder = SplitPath(path.trimmed()).folder;
    try {
        if (!folder.isEmpty()) files::createFolder(folder);
        return true;
    } catch (const Failure& failure) {
        ask::message("Unable create path " + folder + "\r\n" + failure.description() +
                     "You may not have the rights");
        return false;
    }
}

bool attemptOnFiles(const FileWork& work, const std::function<void()>& step) {
    for (;;) try {
            step();
            return true;
        } catch (const Failure& failure) {
            if (failure.number() != failures::permissionDenied) {
                ask::message(work.routine + failure.description(), ask::Icon::Critical, work.title);
                return false;
            }
            const QString text = "The file is in use\r\nClose application then select Retry !\r\n" +
                                 work.lost + "\r\n" + failure.description();
            if (ask::message({text, ask::Icon::Critical, ask::Buttons::RetryCancel, work.inUseTitle}) !=
                ask::Answer::Retry)
                return false;
        }
}

bool subFileCopy(const QString& source, const QString& target, bool createFolder, bool overwrite) {
    if (!fnFileExists(source)) return false;
    const QString folder = SplitPath(target).folder;
    if (!folder.isEmpty() && !files::folderExists(folder) && !(createFolder && CreateFolderPath(target)))
        return false;
    if (!overwrite && fnFileExists(target)) return true;
    return attemptOnFiles({.routine = "subFileCopy:",
                           .title = "Vellumark File Error",
                           .lost = "If you select Cancel ALL Changes will be deleted",
                           .inUseTitle = "Unable to copy file"},
                          [&] { files::copy(source, target); });
}

QList<MapEntry> LoadMapFile(const QString& path) {
    QList<MapEntry> entries;
    if (!fnFileExists(path)) return entries;
    constexpr qsizetype most = 1000;  // people write these lists
    for (const QString& line : files::readLines(path).mid(0, most)) {
        auto reader = files::ValueReader::ofText(line);
        const auto next = [&reader] { return reader.atEnd() ? QString() : reader.next(); };
        const MapEntry entry{next().trimmed(), next().trimmed(), next()};
        if (!entry.MapKey.isEmpty()) entries += entry;
    }
    return entries;
}

QString FindMapValue(const QString& key, const QList<MapEntry>& entries) {
    for (const MapEntry& entry : entries)
        if (entry.MapKey == key) return entry.MapValue;
    return {};
}
