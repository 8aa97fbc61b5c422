#include "platform/database/file/content.h"

#include <sqlite3.h>

#include "platform/database/error.h"
#include "platform/files/files.h"
#include "platform/files/own_places.h"

using namespace database;

file::Content::Content(const QString& path) : m_held(path) {
    const int result = sqlite3_open_v2(m_held.name().constData(), &m_database,
                                       SQLITE_OPEN_READONLY | SQLITE_OPEN_NOMUTEX, nullptr);
    if (result != SQLITE_OK) {
        const QString reason = qt_error_string(sqlite3_system_errno(m_database));
        sqlite3_close_v2(m_database);
        throw Error(errors::pathNotValid,
                    "The database file " + files::system(path) + " can't be opened: " + reason);
    }
    try {
        own_places::refuseDetour(path, placeOf(m_database));
    } catch (...) {
        sqlite3_close_v2(m_database);
        throw;
    }
    sqlite3_file_control(m_database, "main", SQLITE_FCNTL_FILE_POINTER, &m_file);
    open(ReadOnly | Unbuffered);
}

file::Content::~Content() {
    sqlite3_close_v2(m_database);
}

qint64 file::Content::size() const {
    sqlite3_int64 size = 0;
    return m_file->pMethods->xFileSize(m_file, &size) == SQLITE_OK ? size : 0;
}

qint64 file::Content::readData(char* data, qint64 most) {
    const qint64 wanted = qMin(most, size() - pos());
    if (wanted <= 0) return 0;
    return m_file->pMethods->xRead(m_file, data, int(wanted), pos()) == SQLITE_OK ? wanted : -1;
}
