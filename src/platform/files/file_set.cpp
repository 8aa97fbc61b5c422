#include "platform/files/file_set.h"

#include <QDir>
#include <QMap>
#include <algorithm>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/folder_names.h"
#include "platform/files/swap_journal.h"
#include "platform/values/failure.h"

namespace {

/// Where the name begins in a path.
qsizetype nameOf(const QString& path) {
    return qMax(path.lastIndexOf('\\'), path.lastIndexOf('/')) + 1;
}

/// From each member to the same extension under the new base.
QList<files::Step> steps(const QString& base, const QString& newBase) {
    QList<files::Step> result;
    const QStringList members = files::setToTransfer(base);
    for (const QString& member : members) result += {member, newBase + member.mid(base.size())};
    return result;
}

}  // namespace

QStringList files::set(const QString& base, Look look) {
    const qsizetype at = nameOf(base);
    const QString folder = base.left(at), name = base.mid(at);
    QStringList result;
    if (name.isEmpty()) return result;
    const QString place = native(folder);
    if (!disk::isFolder(place)) return result;
    if (!QDir(place).isReadable()) throw Failure("Permission denied: " + folder, failures::permissionDenied);
    const QString journal = SwapJournal::pathFor(place + '/' + name + ".x");
    QStringList names;
    if (look == Look::AsKnown) names = folder_names::allBeginningWith(place, {});
    if (look == Look::Again || names.contains(journal.mid(nameOf(journal)))) {
        SwapJournal::finish(journal);
        folder_names::forget(place);
        names = folder_names::allBeginningWith(place, name);
    }
    const QString wanted = disk::composed(name);
    for (const QString& candidate : std::as_const(names)) {
        const QString composed = disk::composed(candidate);
        if (!composed.startsWith(wanted, Qt::CaseInsensitive)) continue;
        const qsizetype dot = composed.lastIndexOf('.');
        if ((dot <= 0 ? composed.size() : dot) != wanted.size() || disk::isTemporary(candidate) ||
            !disk::isFile(place + '/' + candidate))
            continue;
        // Callers take the extension from behind the base.
        const QString member =
            folder + (candidate.startsWith(name, Qt::CaseInsensitive) ? candidate
                                                                      : name + composed.mid(wanted.size()));
        if (!result.contains(member)) result += member;
    }
    result.sort(Qt::CaseInsensitive);
    return result;
}

QStringList files::setToTransfer(const QString& base, Look look) {
    const QString folder = base.left(nameOf(base));
    if (!QFileInfo(native(folder)).isDir())
        throw Failure("Path not found: " + folder, failures::pathNotFound);
    return set(base, look);
}

QStringList files::extensionsOf(const QString& base) {
    const qsizetype at = nameOf(base);
    const QString start = disk::composed(base.mid(at)) + u'.';
    QStringList result;
    if (at == 0 || at == base.size()) return result;
    for (const QString& name : folder_names::beginningWith(native(base.left(at)), start))
        if (const QString extension = disk::composed(name).mid(start.size()); !extension.contains(u'.'))
            result += extension;
    return result;
}

QStringList files::spareTwins(const QStringList& files, const QString& kept) {
    QMap<QString, QStringList> places;
    for (const QString& file : files) places[file.toCaseFolded()] += file;
    const auto weight = [&](const QString& file) { return std::pair(file == kept, modified(file)); };
    QStringList spare;
    for (QStringList& twins : places) {
        std::ranges::sort(twins, {}, weight);
        spare += twins.first(twins.size() - 1);
    }
    return spare;
}

void files::copySet(const QString& base, const QString& newBase) {
    copyAll(steps(base, newBase));
}

void files::moveSet(const QString& base, const QString& newBase) {
    moveAll(steps(base, newBase));
}

void files::removeSet(const QString& base) {
    const QStringList members = set(base);
    for (const QString& member : members) remove(member);
}
