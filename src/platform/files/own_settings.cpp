#include "platform/files/own_settings.h"

#include <QDir>
#include <mutex>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

thread_local int writing = 0;

/// Files are also copied by other threads.
struct Places {
    std::mutex lock;
    QStringList paths;

    static Places& get() {
        static Places& places = *new Places;
        return places;
    }
};

/// Where a file lies or would be made, links followed.
QString placeOf(const QString& path) {
    QFileInfo end(path);
    for (int links = 0; end.isSymLink() && links < 40; ++links) end.setFile(end.symLinkTarget());
    return end.dir().canonicalPath() + '/' + end.fileName();
}

#ifndef Q_OS_WIN

/// Drives may lie among the hidden files, and usually do. One that holds the home as well shows them.
bool liesOnHiddenDrive(const QString& place, const QString& home) {
    const auto holds = [&](const QString& folder) {
        const QString root = QFileInfo(folder).canonicalFilePath() + '/';
        return root.startsWith(home + '.') && place.startsWith(root);
    };
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (holds(files::driveFolder(QLatin1Char(letter)))) return true;
    return holds(files::native("\\\\"));
}

bool isHiddenAtHome(const QString& place) {
    const QString home = QDir::home().canonicalPath() + '/', name = place.mid(home.size());
    return place.startsWith(home) && name.startsWith('.') && !disk::isTemporary(name) &&
           !liesOnHiddenDrive(place, home);
}

#else

bool isHiddenAtHome(const QString&) {
    return false;
}

#endif

}  // namespace

void own_settings::lieAt(const QStringList& paths) {
    QStringList places;
    for (const QString& path : paths) places += placeOf(files::native(path));
    const std::lock_guard held(Places::get().lock);
    Places::get().paths = places;
}

void own_settings::refuse(const QString& path) {
    if (writing > 0) return;
    const QString place = placeOf(path);
    const auto isOne = [&] {
        const std::lock_guard held(Places::get().lock);
        return Places::get().paths.contains(place, Qt::CaseInsensitive);
    };
    if (isOne() || isHiddenAtHome(place))
        throw Failure("Nothing can be stored among this computer's own settings: " + files::system(place),
                      failures::invalidArgument);
}

own_settings::Writing::Writing() {
    ++writing;
}

own_settings::Writing::~Writing() {
    --writing;
}
