#include "platform/files/own_places.h"

#include <QDir>
#include <algorithm>
#include <functional>
#include <optional>

#ifndef Q_OS_WIN
#include <sys/stat.h>
#include <unistd.h>
#endif

#include "platform/files/disk.h"
#include "platform/files/drives.h"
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

/// The person's home, and his drive C. Whoever can turn the links to these needs no other.
QStringList ownFolders() {
    return {withoutLinks(QDir::homePath()), withoutLinks(files::driveFolder('C'))};
}

/// One of these that a place lies in, or is. It may have another name there: homes are often mounted twice,
/// as on the computer that shows them to others.
struct OwnFolder {
    QString there, usual;
};

/// Looks no further up than in a folder of this length.
std::optional<OwnFolder> ownFolderOf(const QString& place, qsizetype shortest = 2) {
    const QStringList own = ownFolders();
    const struct stat usual[] = {statusOf(own[0]), statusOf(own[1])};
    for (QString one = place; one.size() >= shortest; one = QFileInfo(one).path()) {
        const struct stat found = statusOf(one);
        for (int i = 0; i < own.size(); ++i)
            if (found.st_ino != 0 && found.st_ino == usual[i].st_ino && found.st_dev == usual[i].st_dev)
                return OwnFolder{one, own[i]};
    }
    return {};
}

bool isOnStick(const QString& place) {
    return place.startsWith("/media/") || place.startsWith("/run/media/");
}

/// Whether only the person, or who administers this computer, can have made a link, and nobody else can put
/// another one in its place or turn the way to it. Many shares show all that they hold as the person's own,
/// or as root's, and who has filled a memory stick has chosen whose it is.
bool isOfPersonOrAdministrator(const QFileInfo& link) {
    const auto isOf = [](const struct stat& one) { return one.st_uid == 0 || one.st_uid == ::getuid(); };
    struct stat itself {};
    if (::lstat(QFile::encodeName(link.filePath()).constData(), &itself) != 0 || !isOf(itself)) return false;
    const dev_t disk = statusOf(link.path()).st_dev;
    for (const QString& own : ownFolders())
        if ((link.path() + '/').startsWith(own + '/') && disk == statusOf(own).st_dev) return true;
    for (QString folder = link.path(); folder.size() > 1; folder = QFileInfo(folder).path()) {
        const struct stat found = statusOf(folder);
        const bool isOpen = (found.st_mode & (S_IWGRP | S_IWOTH)) != 0 && (found.st_mode & S_ISVTX) == 0;
        if (!isOf(found) || isOpen) return false;
    }
    return !isOnStick(link.filePath()) && !disk::isOnNetwork(link.filePath());
}

/// Goes along a path, link by link. Empty if one of them isn't good.
QString endOf(const QString& path, const std::function<bool(const QFileInfo&)>& isGood) {
    const QString home = QDir::homePath() + '/';
    QStringList left = (path.startsWith(home) ? withoutLinks(home) + '/' + path.mid(home.size()) : path)
                           .split('/', Qt::SkipEmptyParts);
    QString at;
    for (int links = 0; !left.isEmpty();) {
        const QFileInfo next(at + '/' + left.takeFirst());
        if (!next.isSymLink()) {
            at = next.filePath();
            continue;
        }
        if (++links > 40 || !isGood(next)) return {};
        left = next.symLinkTarget().split('/', Qt::SkipEmptyParts) + left;
        at.clear();
    }
    return at;
}

/// The folder of the drives.
QString drivesFolder() {
    return QFileInfo(files::driveFolder('C')).absolutePath() + '/';
}

/// All but C, also those that aren't there now.
QStringList drivesOfOffices() {
    const QString folder = withoutLinks(drivesFolder()) + '/',
                  servers = folder + QFileInfo(files::native("\\\\")).fileName();
    QStringList drives{servers};
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (letter != 'C' && !files::isSilent(QString(letter))) drives += folder + letter;
    constexpr auto links = QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot;
    for (const QFileInfo& server : QDir(servers).entryInfoList(links)) {
        const QString name = "Shares/" + server.fileName();
        if (files::isSilent(name)) continue;
        drives += server.filePath();
        // On a server's own disk anybody may have made those among its shares.
        if (!server.isSymLink() && statusOf(server.filePath()).st_dev == statusOf(folder).st_dev)
            for (const QFileInfo& share : QDir(server.filePath()).entryInfoList(links))
                if (!files::isSilent(name + '/' + share.fileName())) drives += share.filePath();
    }
    return drives;
}

bool isOnDriveOfOffice(const QString& place) {
    QStringList drives = drivesOfOffices();
    // Most places are where a link says. The other drives may lie on a server that doesn't answer.
    std::ranges::stable_partition(drives, [&](const QString& drive) {
        const QString target = QFileInfo(drive).symLinkTarget();
        return !target.isEmpty() && place.startsWith(target);
    });
    const auto liesIn = [&](const QString& root) {
        return !root.isEmpty() && (place + '/').startsWith(root + '/', Qt::CaseInsensitive) &&
               !ownFolderOf(place, root.size());
    };
    return std::ranges::any_of(drives, [&](const QString& drive) {
        return liesIn(drive) || liesIn(own_places::placeOfDrive(drive));
    });
}

/// Whether no link of somebody else's has led a path to a place that is on no drive of the office.
bool isLedByPersonAlone(const QString& path, const QString& place) {
    QString from = QFileInfo(path).absoluteFilePath();
    if (const QString drives = drivesFolder(); from.startsWith(drives)) {
        const QString name = from.mid(drives.size()).section('/', 0, 0),
                      root = own_places::placeOfDrive(drives + name);
        if (root.isEmpty() || isOnDriveOfOffice(root)) return false;
        from = root + from.mid(drives.size() + name.size());
    }
    const auto isGood = [](const QFileInfo& link) {
        return !isOnDriveOfOffice(link.path()) && isOfPersonOrAdministrator(link);
    };
    const auto folderOf = [](const QString& file) { return QFileInfo(file).path(); };
    // It may itself be a link, which gives way to another file.
    const QString ends[] = {folderOf(endOf(from, isGood)), endOf(folderOf(from), isGood)};
    return std::ranges::any_of(
        ends, [&](const QString& end) { return end.compare(folderOf(place), Qt::CaseInsensitive) == 0; });
}

#endif

QString objectionTo([[maybe_unused]] const QString& path, [[maybe_unused]] const QString& place) {
#ifndef Q_OS_WIN
    if (!place.isEmpty() && place != path && own_places::isOwn(place) && !isLedByPersonAlone(path, place))
        return "A link leads to this computer alone: " + files::system(path) + "\r\nIt ends in " +
               QFileInfo(place).path().replace('/', '\\') +
               "\r\nIf the office has documents there, lead a drive letter straight to that folder.";
#endif
    return {};
}

}  // namespace

QString own_places::folderWithoutLinks(const QString& folder) {
    const QString place = withoutLinks(folder);
#ifndef Q_OS_WIN
    if (const auto own = ownFolderOf(place)) return own->usual + place.mid(own->there.size());
#endif
    return place;
}

QString own_places::placeOfDrive(const QString& drive) {
#ifndef Q_OS_WIN
    const QFileInfo link(drive);
    if (link.isSymLink() && drive != files::driveFolder('C'))
        return endOf(link.symLinkTarget(), isOfPersonOrAdministrator);
#endif
    return withoutLinks(drive);
}

bool own_places::liesIn(const QString& folder, const QString& place) {
    return place.startsWith(withoutLinks(folder) + '/');
}

bool own_places::isOwn(const QString& place) {
#ifdef Q_OS_WIN
    return !files::isShared(place);
#else
    return !isOnDriveOfOffice(place);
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
    if (isOnStick(place) && !ownFolderOf(place)) return false;
#endif
    return isOwn(place);
}

QString own_places::objectionToDetour(const QString& folder) {
    return objectionTo(folder + '/', withoutLinks(folder) + '/');
}

void own_places::refuseDetour(const QString& path, const QString& place) {
    if (const QString against = objectionTo(path, place); !against.isEmpty())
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
