#include "platform/files/own_places.h"

#include <QDir>
#include <QRegularExpression>
#include <QStorageInfo>
#include <algorithm>

#ifndef Q_OS_WIN
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

/// Some servers show what a disk held last night, or what was deleted there, in a folder at its top, such as
/// .snapshot, .zfs, #snapshot or @Recycle. The home may lie some folders below that.
bool isFormerState(const QString& place, const QString& home) {
    const QStringList names = place.split('/'), way = home.split('/');
    const auto [other, own] = std::ranges::mismatch(names, way);
    static const QRegularExpression kept(R"(^(\.|[#@~](recently-)?(snapshot|recycle)))",
                                         QRegularExpression::CaseInsensitiveOption);
    return other != names.end() && own != way.end() && other->contains(kept);
}

/// At his home, on his drive C, where his mail arrives, where there are his ticket for other computers and
/// what he alone is logged on to, and where servers show what his home held before.
bool isPersons(const QString& place) {
    const QString home = QDir::homePath();
    if (isFormerState(place, own_places::folderWithoutLinks(home))) return true;
    const QString folders[] = {home,        files::driveFolder('C'), "/tmp",
                               "/var/mail", "/var/spool/mail",       qEnvironmentVariable("XDG_RUNTIME_DIR")};
    return std::ranges::any_of(folders, [&](const QString& folder) {
        return !folder.isEmpty() && own_places::liesIn(folder, place);
    });
}

#ifndef Q_OS_WIN
dev_t diskOf(const QString& path) {
    struct stat found {};
    return ::stat(QFile::encodeName(path).constData(), &found) == 0 ? found.st_dev : dev_t();
}

/// A folder of one disk may be mounted elsewhere on it.
quint64 mountOf([[maybe_unused]] const QString& path) {
#ifdef STATX_MNT_ID
    struct statx found {};
    if (::statx(AT_FDCWD, QFile::encodeName(path).constData(), 0, STATX_MNT_ID, &found) == 0)
        return found.stx_mnt_id;
#endif
    return 0;
}
#endif

/// Whether a drive is merely a letter for a part of the person's home. A share that is mounted there is
/// another disk.
bool isPartOfHome([[maybe_unused]] const QString& drive) {
#ifdef Q_OS_WIN
    return false;
#else
    const QString folder = own_places::folderWithoutLinks(drive);
    return own_places::liesIn(QDir::homePath(), folder) && diskOf(folder) == diskOf(QDir::homePath()) &&
           mountOf(folder) == mountOf(QDir::homePath());
#endif
}

/// Also on one that isn't there now. A letter that leads to the person's home is none.
bool isOnOtherDrive(const QString& place) {
    const auto isShared = [&](const QString& drive) {
        return own_places::liesIn(drive, place) &&
               !own_places::liesIn(drive, QDir::home().canonicalPath() + '/') &&
               !own_places::liesIn(drive, own_places::folderWithoutLinks(files::driveFolder('C')) + '/');
    };
    // Most letters are free, and this is asked about each file that is opened.
    const QString drives = own_places::folderWithoutLinks(QFileInfo(files::driveFolder('C')).path()) + '/';
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        const QFileInfo drive(files::driveFolder(QLatin1Char(letter)));
        const bool isFree = !drive.exists() && !drive.isSymLink();
        if (isFree ? place.startsWith(drives + letter + '/')
                   : letter != 'C' && isShared(drive.filePath()) && !isPartOfHome(drive.filePath()))
            return true;
    }
    return isShared(files::native("\\\\"));
}

bool isOwn(const QString& at) {
    const QString place = own_places::asKnownHere(at);
    return isPersons(place) && !isOnOtherDrive(place);
}

/// A link tells by its owner who has made it, if it lies on a disk of this computer: many shares show all
/// that they hold as the person's own, or as root's.
bool isOfPersonOrAdministrator([[maybe_unused]] const QFileInfo& link) {
#ifdef Q_OS_WIN
    return true;  // there, only administrators make them
#else
    struct stat found {};
    if (::lstat(QFile::encodeName(link.filePath()).constData(), &found) != 0) return false;
    if (found.st_uid != 0 && found.st_uid != ::getuid()) return false;
    const QString ownDisks[] = {"/", QDir::homePath(), files::driveFolder('C')};
    if (std::ranges::any_of(ownDisks, [&](const QString& one) { return diskOf(one) == found.st_dev; }))
        return true;
    // What a program of the person's own shows as a disk belongs to him, whoever has made it.
    return !disk::isOnNetwork(link.filePath()) &&
           !QStorageInfo(link.path()).fileSystemType().startsWith("fuse");
#endif
}

/// Whether somebody else can put one thing in a folder in the place of another. Who copies a folder has the
/// links in it copied, too, as his own, and a colleague could turn one in where it wasn't.
bool canOthersExchangeIn([[maybe_unused]] const QString& folder) {
#ifdef Q_OS_WIN
    return false;
#else
    struct stat found {};
    if (::stat(QFile::encodeName(folder).constData(), &found) != 0) return true;
    const bool isOthers = found.st_uid != 0 && found.st_uid != ::getuid();
    return isOthers || ((found.st_mode & (S_IWGRP | S_IWOTH)) != 0 && (found.st_mode & S_ISVTX) == 0);
#endif
}

/// A path from where its drive, or the home, really lies. Whoever can turn the links to these needs no other.
QString fromItsRoot(const QString& path) {
    const QString drives = QFileInfo(files::driveFolder('C')).path() + '/';
    const QString root =
        path.startsWith(drives) ? drives + path.mid(drives.size()).section('/', 0, 0) : QDir::homePath();
    return path.startsWith(root + '/') ? own_places::folderWithoutLinks(root) + path.mid(root.size()) : path;
}

/// Goes along a path, link by link.
bool staysInGoodHands(const QString& path) {
    QStringList left = fromItsRoot(QFileInfo(path).absoluteFilePath()).split('/', Qt::SkipEmptyParts);
    QString at;
    bool canOthersExchange = false;
    for (int links = 0; !left.isEmpty();) {
        canOthersExchange |= canOthersExchangeIn(at + '/');
        const QFileInfo next(at + '/' + left.takeFirst());
        if (!next.isSymLink()) {
            at = next.filePath();
            continue;
        }
        // Nobody makes those that lead to what a program has opened. A folder is led elsewhere on purpose, by
        // who has the room for projects.
        const bool isGood =
            at.startsWith("/proc/") ||
            (isOfPersonOrAdministrator(next) && (isOwn(at + '/') || (next.isDir() && !canOthersExchange)));
        if (++links > 40 || !isGood) return false;
        left = next.symLinkTarget().split('/', Qt::SkipEmptyParts) + left;
        at.clear();
        canOthersExchange = false;
    }
    return isOwn(at);
}

[[noreturn]] void refuse(const QString& path) {
    throw Failure("A link leads to a file of this computer alone: " + files::system(path),
                  failures::invalidArgument);
}

}  // namespace

QString own_places::folderWithoutLinks(const QString& folder) {
    const QFileInfo one(folder.isEmpty() ? "." : folder);
    const QString place = one.canonicalFilePath();
    return place.isEmpty() && !one.isRoot() ? folderWithoutLinks(one.path()) + '/' + one.fileName()
                                            : asKnownHere(place);
}

QString own_places::asKnownHere(const QString& place) {
#ifndef Q_OS_WIN
    const QString home = QDir::home().canonicalPath();
    if (place.startsWith(home + '/')) return place;
    const QString own[] = {home, QFileInfo(files::driveFolder('C')).canonicalFilePath(),
                           QFileInfo(home).path()};
    struct stat known[std::size(own)]{}, found{};
    for (size_t i = 0; i < std::size(own); ++i) ::stat(QFile::encodeName(own[i]).constData(), &known[i]);
    for (QString folder = place.endsWith('/') ? place.chopped(1) : place; folder.size() > 1;
         folder = QFileInfo(folder).path()) {
        if (::stat(QFile::encodeName(folder).constData(), &found) != 0) continue;  // it isn't there yet
        const auto same = std::ranges::find_if(known, [&](const struct stat& one) {
            return one.st_dev == found.st_dev && one.st_ino == found.st_ino;
        });
        if (same != std::end(known)) {
            const QString& name = own[same - std::begin(known)];
            return (name == u"/" ? QString() : name) + place.mid(folder.size());
        }
        if (std::ranges::none_of(known, [&](const struct stat& one) { return one.st_dev == found.st_dev; }))
            break;
    }
#endif
    return place;
}

bool own_places::liesIn(const QString& folder, const QString& place) {
    return place.startsWith(folderWithoutLinks(folder) + '/');
}

bool own_places::isOnOwnDisk(const QString& at) {
    const QString place = asKnownHere(at);
    return isPersons(place) || !isOnOtherDrive(place);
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
    return isOwn(folderWithoutLinks(end.absolutePath()) + '/' + end.fileName());
}

void own_places::refuseDetour(const QString& path, const QString& place) {
    if (!place.isEmpty() && place != path && isOwn(place) && !staysInGoodHands(path)) refuse(path);
}

void own_places::refuseDetour(const QString& path, int opened, const QString& place) {
    if (!disk::isOnShownDisk(opened)) refuse(path);
    refuseDetour(path, place);
}

void own_places::refuseDetour(const QString& path, const QFileDevice& opened, const QString& name) {
    refuseDetour(path, opened.handle(), disk::placeOf(opened, name));
}
