#include <QDir>
#include <QStandardPaths>

#include "platform/files/disk.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/folder_names.h"
#include "platform/files/own_places.h"
#include "platform/files/places.h"
#include "platform/trips/trips.h"
#include "platform/values/failure.h"

// A drive is a folder, or a link to one, named by its letter in the folder of drives; shares lie beside them
// as Shares/SERVER/SHARE. So a mounted disk becomes a drive by a link, and every program sees it at once.

namespace {

QString drives() {
    const QString named = qEnvironmentVariable("VELLUMARK_DRIVES");
    if (!named.isEmpty()) return QDir::cleanPath(named);
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Vellumark/Drives";
}

/// A folder that isn't there, in the place of drives and shares that don't answer.
QString silent() {
    return drives() + "/Silent";
}

bool isLetter(QChar c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

#ifndef Q_OS_WIN

QString withoutEndBlanks(QString name) {
    while (name.endsWith(' ') || name.endsWith('.')) name.chop(1);
    return name;
}

/// Goes down from a folder name by name; each is taken as it is written when it exists so, else as the
/// folder has it. Other systems pass over blanks and dots at the end of a name, so files never get them.
QString descend(QString path, const QStringList& names) {
    bool there = true;
    for (const QString& name : names) {
        if (!path.isEmpty() && !path.endsWith('/')) path += '/';
        if (there && !QFileInfo::exists(path + name)) {
            const QString wanted = withoutEndBlanks(name);
            const QString found = folder_names::find(path.isEmpty() ? QStringLiteral(".") : path, wanted);
            there = !found.isEmpty();
            path += there ? found : wanted;
        } else {
            path += there ? name : withoutEndBlanks(name);
        }
    }
    return path;
}

#endif

}  // namespace

places::Place places::find(const QString& path) {
    Place place;
    QString rest = QString(path).replace('/', '\\');
    qsizetype fixed = 0;
    if (rest.size() >= 2 && rest[1] == ':' && isLetter(rest[0])) {
        place.root = files::driveFolder(rest[0]);
        rest.remove(0, 2);
    } else if (rest.startsWith(QLatin1String("\\\\"))) {
        place.root = drives() + "/Shares";
        fixed = 2;
    } else if (rest.startsWith('\\')) {
        place.root = QStringLiteral("/");
    }
    // ".." stops at the root, as it does on every drive.
    for (const QString& name : rest.split('\\', Qt::SkipEmptyParts)) {
        if (name == QLatin1String(".")) continue;
        if (name != QLatin1String("..")) {
            place.names += name;
        } else if (place.names.size() > fixed && place.names.last() != QLatin1String("..")) {
            place.names.removeLast();
        } else if (place.root.isEmpty()) {
            place.names += name;
        }
    }
    place.fixed = qMin(fixed, place.names.size());
    if (place.fixed > 0 && (files::isSilent("Shares/" + place.names[0]) ||
                            files::isSilent("Shares/" + place.names.mid(0, 2).join('/'))))
        place.root = silent();
    return place;
}

QString files::native(const QString& path) {
    // No file has a longer path. In a row, somebody may have written one that takes all room on the stack.
    constexpr qsizetype longest = 4096;
    if (path.size() > longest || path.contains(QChar(0))) return {};
#ifdef Q_OS_WIN
    return path;
#else
    if (path.isEmpty()) return {};
    const places::Place place = places::find(path);
    if (place.names.isEmpty()) return place.root.isEmpty() ? QStringLiteral(".") : place.root;
    const QString exact = (place.root.isEmpty() || place.root.endsWith('/') ? place.root : place.root + '/') +
                          place.names.join('/');
    trips::made(trips::Kind::File, exact);
    return QFileInfo::exists(exact) ? exact : descend(place.root, place.names);
#endif
}

QString files::system(const QString& nativePath) {
#ifdef Q_OS_WIN
    return QDir::toNativeSeparators(nativePath);
#else
    if (nativePath.isEmpty()) return {};
    QString path = disk::composedPath(QDir::cleanPath(nativePath));
    // As a part of a path, a name with a backslash would lead somewhere else. Written so, it leads nowhere.
    if (path.contains('\\') && QFileInfo::exists(path)) path.replace('\\', '?');
    const auto below = [&](const QString& folder, const QString& name) -> QString {
        if (folder.isEmpty() || folder == QLatin1String("/")) return {};
        if (path == folder) return name + '\\';
        return path.startsWith(folder + '/') ? name + path.mid(folder.size()) : QString();
    };
    QString result, longest;
    const auto consider = [&](const QString& folder, const QString& name) {
        const QString found = below(folder, name);
        if (found.isEmpty() || folder.size() <= longest.size()) return;
        result = found;
        longest = folder;
    };
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        const QString folder = driveFolder(QLatin1Char(letter));
        const QString name = QString(QLatin1Char(letter)) + ':';
        consider(folder, name);
        consider(own_places::placeOfDrive(folder), name);
    }
    consider(drives() + "/Shares", QStringLiteral("\\"));
    return QString(longest.isEmpty() ? path : result).replace('/', '\\');
#endif
}

QString files::usualPath(const QString& path) {
    const QFileInfo file(native(path));
    const QString folder = file.dir().canonicalPath();
    return folder.isEmpty() ? path : system(folder + '/' + file.fileName());
}

bool files::isShared(const QString& path) {
    const QString place = usualPath(path);
    return place.startsWith(QLatin1String("\\\\")) ||
           (place.mid(1, 1) == u":" && !place.startsWith('C', Qt::CaseInsensitive));
}

QString files::driveFolder(QChar letter) {
#ifdef Q_OS_WIN
    return QString(letter.toUpper()) + ":\\";
#else
    if (isSilent(letter)) return silent() + '/' + letter.toUpper();
    const QString folder = drives() + '/' + letter.toUpper();
    // The drive of the machine itself is always there; the others are when somebody made them.
    if (letter.toUpper() == 'C' && !QFileInfo::exists(folder)) QDir().mkpath(folder);
    return folder;
#endif
}
