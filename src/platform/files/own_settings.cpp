#include "platform/files/own_settings.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>
#include <mutex>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/files/own_places.h"
#include "platform/values/failure.h"

namespace {

thread_local int writing = 0;

struct Places {
    QStringList paths;
    QString office;
    QString program;  ///< the folder in which it looks for its own parts; empty when other things lie there
};

/// Files are also copied by other threads, which may outlast what is destroyed at the program's end.
std::mutex changing;
Places& known = *new Places;

Places places() {
    const std::lock_guard held(changing);
    return known;
}

/// The links that lead to a file, and at last where it lies or would be made.
QStringList placesOf(const QString& path) {
    QStringList places;
    for (QFileInfo end(path); places.size() < 40; end.setFile(end.symLinkTarget())) {
        places += own_places::folderWithoutLinks(end.absolutePath()) + '/' + end.fileName();
        if (!end.isSymLink()) break;
    }
    return places;
}

/// A database takes over what it finds beside it under these names, and then holds that in place of its own.
QString withoutJournal(QString place) {
    static const QRegularExpression end("-(journal|wal|shm)$", QRegularExpression::CaseInsensitiveOption);
    return place.remove(end);
}

#ifndef Q_OS_WIN

/// Drives may lie among the hidden files, and usually do. A drive C that holds the home as well shows them.
bool liesOnHiddenDrive(const QString& place, const QString& home) {
    const QString own = own_places::folderWithoutLinks(files::driveFolder('C')) + '/';
    return !own_places::isOwn(place) || (place.startsWith(own) && own.indexOf("/.", home.size() - 1) >= 0);
}

/// Some systems give each program a home of its own in there, such as ~/snap/browser. The office may have
/// hidden folders, too.
bool isHiddenAtHome(const QString& place, bool isDocument) {
    const QString home = QDir::home().canonicalPath() + '/';
    const qsizetype hidden = place.startsWith(home) ? place.indexOf("/.", home.size() - 1) : -1;
    return hidden >= 0 && (!isDocument || hidden < home.size()) && !liesOnHiddenDrive(place, home);
}

/// What the session's other programs may have started stands there as well.
bool isServiceOfSession(const QString& place) {
    const QString folder = QFileInfo(qEnvironmentVariable("XDG_RUNTIME_DIR")).canonicalFilePath();
    return !folder.isEmpty() &&
           (place.startsWith(folder + "/dbus-1/") || place.startsWith(folder + "/systemd/"));
}

/// Only who runs the desktop as root can write there at all. His drives may lie there, too, as where he has
/// built the program in /usr/local/src.
bool isSystems(const QString& place) {
    const QStringView folders[] = {u"/etc/", u"/usr/", u"/var/spool/"};
    const QString drive = own_places::folderWithoutLinks(files::driveFolder('C')) + '/';
    return std::ranges::any_of(folders, [&](QStringView folder) {
        return place.startsWith(folder) && !(drive.startsWith(folder) && place.startsWith(drive));
    });
}

#else

bool isSystems(const QString&) {
    return false;
}
bool isHiddenAtHome(const QString&, bool) {
    return false;
}
bool isServiceOfSession(const QString&) {
    return false;
}

#endif

/// A program, a library, a script or a launcher on this computer's own disk goes on running what it holds.
bool isOwnProgram(const QString& place) {
    if (!own_places::isOwn(place)) return false;
    if (isSystems(place)) return true;
    if (place.endsWith(".desktop")) return true;  // people would click a new one like the others, too
    // On some disks every file may be run. A shell also runs a script that doesn't say what it is.
    static const QRegularExpression scripts(R"(/[^./]+$|\.sh$)", QRegularExpression::CaseInsensitiveOption),
        libraries(R"(\.so(\.[^/]*)?$)");
    const QByteArray start = ordinary::beginning(place, 4);
    if (start == "\177ELF" && place.contains(libraries)) return true;  // is loaded, not run
    return (start.startsWith("#!") || start.startsWith("MZ") || start == "\177ELF" ||
            place.contains(scripts)) &&
           QFileInfo(place).isExecutable();
}

bool isOwn(const QString& place) {
    // What is on its way to its place, or a note about that: a document of such a name would pass for one.
    if (disk::isTemporary(place.section('/', -1))) return true;
    const auto [paths, office, program] = places();
    if (paths.contains(withoutJournal(place), Qt::CaseInsensitive)) return true;
    if (!program.isEmpty() && place.startsWith(program)) return true;
    const bool isDocument = office.size() > 1 && place.startsWith(office);
    return isHiddenAtHome(place, isDocument) || isServiceOfSession(place) ||
           (!isDocument && isOwnProgram(place));
}

void refusePlace(const QString& place) {
    if (isOwn(place))
        throw Failure("This computer's own settings and programs can't be replaced: " + files::system(place),
                      failures::invalidArgument);
}

}  // namespace

void own_settings::lieAt(const QStringList& paths, const QString& office, const QStringList& programs) {
    // Whoever can write beside the office's folder may have put a link to somebody's home in its place.
    Places places{.office = placesOf(files::native(office)).first() + '/',
                  .program = own_places::folderWithoutLinks(QCoreApplication::applicationDirPath()) + '/'};
    for (const QString& path : paths) places.paths += placesOf(files::native(path)).last();
    const auto liesThere = [&](const QString& place) { return place.startsWith(places.program); };
    if (liesThere(places.office) || std::ranges::any_of(places.paths, liesThere)) places.program.clear();
    for (const QString& path : programs) places.paths += placesOf(files::native(path)).last();
    const std::lock_guard held(changing);
    known = places;
}

void own_settings::refuse(const QString& path) {
    if (writing == 0) std::ranges::for_each(placesOf(path), refusePlace);
}

bool own_settings::lieThere(const QString& path) {
    return std::ranges::any_of(placesOf(path), isOwn);
}

void own_settings::refuse(const QFileDevice& opened, const QString& name) {
    const QString place = disk::placeOf(opened, name);
    if (writing > 0 || place.isEmpty()) return;
    const QFileInfo file(place);
    refusePlace(own_places::folderWithoutLinks(file.path()) + '/' + file.fileName());
}

own_settings::Writing::Writing() {
    ++writing;
}

own_settings::Writing::~Writing() {
    --writing;
}
