#include "platform/files/files.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>
#include <mutex>

#include "platform/files/away.h"
#include "platform/files/disk.h"
#include "platform/files/incoming.h"
#include "platform/files/ordinary.h"
#include "platform/files/own_places.h"
#include "platform/files/own_settings.h"
#include "platform/files/places.h"
#include "platform/values/failure.h"

namespace {

/// As a path of the machine. Files are also copied by other threads.
struct Expected {
    std::mutex lock;
    QString folder;

    static Expected& get() {
        static Expected& expected = *new Expected;
        return expected;
    }
    [[nodiscard]] bool isAway(const QString& path) {
        const std::lock_guard held(lock);
        return !folder.isEmpty() && (path + '/').startsWith(folder + '/') && !QFileInfo(folder).isDir();
    }
};

QFileInfo existing(const QString& path) {
    QFileInfo file(files::native(path));
    if (file.isFile()) return file;
    file.refresh();  // a share is often back at the next look
    if (!file.isFile()) disk::fail(file.filePath());
    return file;
}

/// A pattern as people write it: * and ? alone have a meaning.
QRegularExpression expression(const QString& pattern) {
    QString text = QRegularExpression::escape(pattern);
    text.replace(QLatin1String("\\*"), QLatin1String(".*")).replace(QLatin1String("\\?"), QLatin1String("."));
    if (text.endsWith(QLatin1String("\\..*"))) text = text.chopped(4) + "(\\..*)?";
    return QRegularExpression(
        QRegularExpression::anchoredPattern(text),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
}

QStringList entries(const QString& folder, const QString& pattern, QDir::Filters kind) {
    const QRegularExpression fits = expression(disk::composed(pattern));
    QStringList result;
    for (QDirIterator found(files::native(folder), kind | QDir::NoDotAndDotDot); found.hasNext();) {
        const QString name = disk::composedPath(found.next()).section('/', -1);
        if (name.contains('\\')) continue;  // in a path it would lead somewhere else
        if (!disk::isTemporary(name) && fits.match(name).hasMatch()) result += name;
    }
    std::sort(result.begin(), result.end(), [](const QString& one, const QString& other) {
        const int order = one.compare(other, Qt::CaseInsensitive);
        return order != 0 ? order < 0 : one < other;
    });
    return result;
}

bool makeFolder(const QString& path) {
    const QString parent = QFileInfo(path).path();
    // A drive that isn't there is its own parent.
    if (parent != path && !QFileInfo(parent).isDir() && !makeFolder(parent)) return false;
    if (!QDir().mkdir(path)) return QFileInfo(path).isDir();
    disk::shareWithFolder(path);
    return true;
}

void replace(const QString& path, const QByteArray& content, Incoming::For whom) {
    if (files::exists(path) && files::readOnly(path))
        throw Failure("Permission denied: " + path, failures::permissionDenied);
    Incoming file(files::native(path), whom);
    file.write(content);
    file.swapIn();
    disk::flushFolder(QFileInfo(files::native(path)).path());
    file.keep();
}

}  // namespace

bool files::exists(const QString& path) {
    const QString place = native(path);
    try {
        return disk::showsFile(place);
    } catch (const Failure&) {
        if (QFileInfo(place).isFile()) return true;  // a share is often back at the next look
        throw;
    }
}

bool files::folderExists(const QString& path) {
    return !path.isEmpty() && QFileInfo(native(path)).isDir();
}

qint64 files::size(const QString& path) {
    return existing(path).size();
}

QDateTime files::modified(const QString& path) {
    return existing(path).lastModified();
}

bool files::readOnly(const QString& path) {
    return !existing(path).permission(QFile::WriteOwner);
}

void files::setReadOnly(const QString& path, bool readOnly) {
    const QString place = existing(path).filePath();
    // One and the same file is looked at and changed: on a share, somebody else may put a link to a private
    // one in its place meanwhile.
    QFile file(place);
    if (!ordinary::open(file, QFile::ReadOnly)) disk::fail(place);
    own_settings::refuse(file);
    auto permissions = file.permissions();
    if (readOnly)
        permissions &= ~(QFile::WriteOwner | QFile::WriteUser | QFile::WriteGroup | QFile::WriteOther);
    else
        permissions |= QFile::WriteOwner | QFile::WriteUser;
    if (!file.setPermissions(permissions)) disk::fail(place);
}

void files::expectFolder(const QString& folder) {
    const QString path = native(folder);
    const std::lock_guard held(Expected::get().lock);
    Expected::get().folder = QFileInfo(path).isDir() ? path : QString();
}

bool files::liesInExpectedFolder(const QString& place) {
    const std::lock_guard held(Expected::get().lock);
    const QString& folder = Expected::get().folder;
    return !folder.isEmpty() && own_places::liesIn(folder, place);
}

void files::createFolder(const QString& folder) {
    const QString path = native(folder);
    if (QFileInfo(path).isDir()) return;
#ifndef Q_OS_WIN
    const places::Place place = places::find(folder);
    const QString root = place.fixed == 0
                             ? place.root
                             : native("\\\\" + QStringList(place.names.first(place.fixed)).join('\\'));
    if (!root.isEmpty() && !QFileInfo(root).isDir())
        throw Failure("Path not found: " + folder, failures::pathNotFound);
#endif
    if (Expected::get().isAway(path)) throw Failure("Path not found: " + folder, failures::pathNotFound);
    if (const QString against = own_places::objectionToDetour(path); !against.isEmpty())
        throw Failure(against, failures::invalidArgument);
    if (path.isEmpty() || !makeFolder(path))
        throw Failure("Permission denied: " + folder, failures::permissionDenied);
}

QStringList files::list(const QString& folder, const QString& pattern) {
    return entries(folder, pattern, QDir::Files);
}

QStringList files::folders(const QString& folder) {
    return entries(folder, QStringLiteral("*"), QDir::Dirs);
}

QByteArray files::read(const QString& path, qint64 longest) {
    QFile file(native(path));
    if (!ordinary::open(file, QFile::ReadOnly)) disk::fail(file);
    const qint64 size = file.size();
    if (size > longest) throw Failure("The file is too long to be read: " + path, failures::invalidArgument);
    const QByteArray content = file.read(size);
    if (file.error() != QFile::NoError) disk::fail(file);
    return content;
}

void files::write(const QString& path, const QByteArray& content) {
    replace(path, content, Incoming::For::Folder);
}

void files::writePrivate(const QString& path, const QByteArray& content) {
    replace(path, content, Incoming::For::User);
}

void files::append(const QString& path, const QByteArray& content) {
    QFile file(native(path));
    if (!ordinary::open(file, QFile::Append | QFile::Unbuffered)) disk::fail(file);
    if (file.write(content) != content.size()) disk::fail(file);
}
