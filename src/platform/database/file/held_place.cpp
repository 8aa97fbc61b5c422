#include "platform/database/file/held_place.h"

#include <sqlite3.h>

#include <QFile>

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

/// The database itself may be a link, beside which there is no journal.
QString withoutLastLinks(QString path) {
    constexpr int most = 20;
    for (int links = 0; links < most && QFileInfo(path).isSymLink(); ++links)
        path = QFileInfo(path).symLinkTarget();
    return path;
}

}  // namespace

file::HeldPlace::HeldPlace(const QString& path) : m_file(withoutLastLinks(path)), m_folder(m_file) {
    const QByteArray folder = handles.toByteArray() + QByteArray::number(m_folder.handle());
    // There may be no such folder, or a computer that doesn't show handles.
    const bool isHeld = QFileInfo(QFile::decodeName(folder)).isDir();
    m_name =
        isHeld ? folder + '/' + QFile::encodeName(QFileInfo(m_file).fileName()) : QFile::encodeName(path);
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
