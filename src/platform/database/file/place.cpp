#include "platform/database/file/place.h"

#include <sqlite3.h>

#include <QtEndian>

#include "platform/database/reach.h"
#include "platform/files/files.h"

using namespace database;

file::Header::Header(sqlite3* opened, const QString& path) {
    QByteArray start(72, '\0');  // a shorter file leaves zeros
    sqlite3_file* content = nullptr;
    sqlite3_file_control(opened, "main", SQLITE_FCNTL_FILE_POINTER, &content);
    const int result = content->pMethods->xRead(content, start.data(), int(start.size()), 0);
    if (result != SQLITE_OK && result != SQLITE_IOERR_SHORT_READ)
        throw unreachable("The database file " + files::system(path) + " can't be read");
    if (start.startsWith("SQLite format 3")) {
        sharesMemory = start[18] == 2;
        isOwn = qFromBigEndian<qint32>(start.constData() + 68) == ownFileId;
        return;
    }
    const bool access =
        start.mid(4).startsWith("Standard Jet DB") || start.mid(4).startsWith("Standard ACE DB");
    const QString reason =
        access ? QStringLiteral("an Access database. Its data must be brought into a new data set first")
               : QStringLiteral("not a database");
    throw Error(errors::general, files::system(path) + " is " + reason + ". The file was left as it is.");
}
