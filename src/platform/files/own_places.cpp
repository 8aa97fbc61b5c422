#include "platform/files/own_places.h"

#include <QDir>
#include <QHash>

#ifndef Q_OS_WIN
#include <sys/stat.h>
#include <unistd.h>
#endif

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

QString withoutLinks(const QString& folder) {
    const QFileInfo one(folder.isEmpty() ? "." : folder);
    const QString place = one.canonicalFilePath();
    return place.isEmpty() && !one.isRoot() ? withoutLinks(one.path()) + '/' + one.fileName() : place;
}

#ifndef Q_OS_WIN

struct stat statusOf(const QString& path) {
    struct stat found {};
    ::stat(QFile::encodeName(path).constData(), &found);
    return found;
}

/// What a folder is to its disk. One folder may have two names: homes are often mounted twice, as on the
/// computer that shows them to others.
using Identity = std::pair<dev_t, ino_t>;

Identity identityOf(const QString& folder) {
    const struct stat found = statusOf(folder);
    return {found.st_dev, found.st_ino};
}

QStringList withFoldersAbove(const QString& folder) {
    QStringList all{folder};
    while (all.last().size() > 1) all += QFileInfo(all.last()).path();
    return all;
}

QStringList drivesOfOffices() {
    QStringList drives;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (letter != 'C') drives += files::driveFolder(QLatin1Char(letter));
    const QDir servers(files::native("\\\\"));
    for (const QString& server : servers.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QDir shares(servers.filePath(server));
        for (const QString& share : shares.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
            drives += shares.filePath(share);
    }
    return drives;
}

enum class Ground { Persons, Offices, Others };

/// The innermost one that has a folder says whose it is.
QHash<Identity, Ground> grounds() {
    QHash<Identity, Ground> known;
    for (const QString& drive : drivesOfOffices()) known[identityOf(drive)] = Ground::Offices;
    const QString own[] = {withoutLinks(QDir::homePath()), withoutLinks(files::driveFolder('C'))};
    // One that has the homes as well may also have copies of them, such as last night's.
    for (const QString& one : own)
        for (const QString& above : withFoldersAbove(one)) known.remove(identityOf(above));
    for (const QString& one : own) known[identityOf(one)] = Ground::Persons;
    known.remove({});  // what isn't there
    return known;
}

Ground groundOf(const QString& folder) {
    const QHash<Identity, Ground> known = grounds();
    const QString drives = withoutLinks(QFileInfo(files::driveFolder('C')).path()) + '/';
    for (const QString& one : withFoldersAbove(folder)) {
        const Identity identity = identityOf(one);
        if (const auto ground = known.find(identity); ground != known.end()) return *ground;
        const bool isDriveThatIsAway = identity == Identity() && one.size() == drives.size() + 1;
        if (isDriveThatIsAway && one.startsWith(drives)) return Ground::Offices;
    }
    return Ground::Others;
}

/// Whether only the person, or who administers this computer, can have put a link into a folder. Many shares
/// show all that they hold as the person's own, or as root's.
bool isOfPersonOrAdministrator(const QFileInfo& link) {
    const auto isOf = [](const struct stat& one) { return one.st_uid == 0 || one.st_uid == ::getuid(); };
    struct stat itself {};
    const struct stat folder = statusOf(link.path());
    return ::lstat(QFile::encodeName(link.filePath()).constData(), &itself) == 0 && isOf(itself) &&
           isOf(folder) && (folder.st_mode & (S_IWGRP | S_IWOTH)) == 0 && !disk::isOnNetwork(link.filePath());
}

/// A path from where its drive, or the home, really lies. Whoever can turn the links to these needs no other.
QString fromItsRoot(const QString& path) {
    const QString drives = QFileInfo(files::driveFolder('C')).path() + '/';
    const QString root =
        path.startsWith(drives) ? drives + path.mid(drives.size()).section('/', 0, 0) : QDir::homePath();
    return path.startsWith(root + '/') ? withoutLinks(root) + path.mid(root.size()) : path;
}

/// Goes along a path, link by link.
bool isLedByPersonAlone(const QString& path) {
    QStringList left = fromItsRoot(QFileInfo(path).absoluteFilePath()).split('/', Qt::SkipEmptyParts);
    QString at;
    for (int links = 0; !left.isEmpty();) {
        const QFileInfo next(at + '/' + left.takeFirst());
        if (!next.isSymLink()) {
            at = next.filePath();
            continue;
        }
        const Ground ground = groundOf(at + '/');
        const bool isGood =
            ground == Ground::Persons || (ground == Ground::Others && isOfPersonOrAdministrator(next));
        if (++links > 40 || !isGood) return false;
        left = next.symLinkTarget().split('/', Qt::SkipEmptyParts) + left;
        at.clear();
    }
    return own_places::isOwn(at);  // else it was led elsewhere since it was opened
}

#endif

}  // namespace

QString own_places::folderWithoutLinks(const QString& folder) {
    const QString place = withoutLinks(folder);
#ifndef Q_OS_WIN
    for (const QString& own : {QDir::homePath(), files::driveFolder('C')})
        for (const QString& one : withFoldersAbove(place))
            if (identityOf(one) == identityOf(own)) return withoutLinks(own) + place.mid(one.size());
#endif
    return place;
}

bool own_places::liesIn(const QString& folder, const QString& place) {
    return place.startsWith(withoutLinks(folder) + '/');
}

bool own_places::isOwn(const QString& place) {
#ifdef Q_OS_WIN
    return !files::isShared(place);
#else
    return groundOf(place) != Ground::Offices;
#endif
}

bool own_places::isOfPrograms([[maybe_unused]] const QString& folder) {
#ifdef Q_OS_WIN
    return false;
#else
    return liesIn("/proc", folderWithoutLinks(folder) + '/');
#endif
}

bool own_places::isOnlyHere(const QString& path) {
    QFileInfo end(path);
    for (int links = 0; links < 40 && end.isSymLink(); ++links) end.setFile(end.symLinkTarget());
    const QString place = withoutLinks(end.absolutePath()) + '/';
#ifndef Q_OS_WIN
    const bool isOnStick = place.startsWith("/media/") || place.startsWith("/run/media/");
    if (isOnStick && groundOf(place) == Ground::Others) return false;
#endif
    return isOwn(place);
}

QString own_places::objectionToDetour([[maybe_unused]] const QString& path, const QString& place) {
#ifndef Q_OS_WIN
    if (!place.isEmpty() && place != path && isOwn(place) && !isLedByPersonAlone(path))
        return "A link leads to this computer alone: " + files::system(path) + "\r\nIt ends in " +
               files::system(QFileInfo(place).path()) +
               "\r\nIf the office has documents there, that folder needs a drive letter, as S has.";
#endif
    return {};
}

void own_places::refuseDetour(const QString& path, const QString& place) {
    if (const QString against = objectionToDetour(path, place); !against.isEmpty())
        throw Failure(against, failures::invalidArgument);
}

void own_places::refuseDetour(const QString& path, int opened, const QString& place) {
    if (!disk::isOnShownDisk(opened))
        throw Failure("A link leads into another program: " + files::system(path), failures::invalidArgument);
    refuseDetour(path, place);
}

void own_places::refuseDetour(const QString& path, const QFileDevice& opened, const QString& name) {
    refuseDetour(path, opened.handle(), disk::placeOf(opened, name));
}
