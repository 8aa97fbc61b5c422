#include "platform/database/file/held_place.h"

#include <sqlite3.h>

#include <QFile>
#include <QFileInfo>

#ifndef Q_OS_WIN
#include <fcntl.h>
#include <unistd.h>

#include <climits>

#include "platform/files/disk.h"
#endif

using namespace database;

#ifdef Q_OS_WIN

file::HeldPlace::HeldPlace(const QString& path) : m_name(QFile::encodeName(path)) {}

bool file::isHeld(const char*) {
    return false;
}

QString file::placeOf(sqlite3* database) {
    return QFile::decodeName(sqlite3_db_filename(database, "main"));
}

#else

namespace {

constexpr QByteArrayView handles = "/proc/self/fd/";

/// Opens the folder of a path that is read from another folder.
int folderOf(int from, const QByteArray& path) {
    const qsizetype end = path.lastIndexOf('/');
    const QByteArray folder = end < 0 ? "." : path.first(end + 1);
    const int handle = ::openat(from, folder.constData(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0 || disk::isOnShownDisk(handle)) return handle;
    ::close(handle);
    return -1;
}

}  // namespace

file::HeldPlace::HeldPlace(const QString& path) {
    QByteArray at = QFile::encodeName(path);
    m_name = at;
    if (!QFileInfo(QLatin1StringView(handles)).isDir()) return;  // a computer that doesn't show them
    // The database itself may be a link, beside which there is no journal.
    constexpr int most = 20;
    for (int links = 0; links < most; ++links) {
        const int next = folderOf(m_folder < 0 ? AT_FDCWD : m_folder, at);
        if (m_folder >= 0) ::close(m_folder);
        m_folder = next;
        const QByteArray name = at.mid(at.lastIndexOf('/') + 1);
        m_name = handles.toByteArray() + QByteArray::number(m_folder) + '/' + name;
        QByteArray target(PATH_MAX, '\0');
        const auto size =
            m_folder < 0 ? -1 : ::readlinkat(m_folder, name.constData(), target.data(), PATH_MAX);
        if (size <= 0) return;
        at = target.first(size);
    }
}

file::HeldPlace::~HeldPlace() {
    if (m_folder >= 0) ::close(m_folder);
}

bool file::isHeld(const char* name) {
    return QByteArrayView(name).startsWith(handles);
}

QString file::placeOf(sqlite3* database) {
    const char* name = sqlite3_db_filename(database, "main");
    if (!name) return {};
    const QFileInfo file(QFile::decodeName(name));
    return isHeld(name) ? QFile::symLinkTarget(file.path()) + '/' + file.fileName() : file.filePath();
}

#endif
