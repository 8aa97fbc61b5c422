#include "platform/database/data_file.h"

#include <sqlite3.h>

#include <QFile>

#include "platform/database/error.h"
#include "platform/database/file/keeper.h"
#include "platform/database/file/place.h"
#include "platform/files/files.h"

using namespace database;

void database::createFile(const QString& path, Use use) {
    const QString native = files::native(path);
    QFile empty(native);
    if (!empty.open(QIODevice::WriteOnly | QIODevice::NewOnly))
        throw Error(errors::pathNotValid,
                    "The database file " + path + " can't be made: " + empty.errorString());
    empty.close();

    sqlite3* database = nullptr;
    sqlite3_open_v2(QFile::encodeName(native).constData(), &database, SQLITE_OPEN_READWRITE, nullptr);
    // The journal is a property of the file: whoever opens it follows. The number marks our files.
    const bool own = use == Use::ThisMachine;
    const QByteArray statements =
        "PRAGMA application_id = " + QByteArray::number(own ? file::ownFileId : file::sharedFileId) +
        "; PRAGMA journal_mode = " + (own && !file::onNetwork(native) ? "WAL" : "DELETE");
    const bool made = sqlite3_exec(database, statements.constData(), nullptr, nullptr, nullptr) == SQLITE_OK;
    const QString reason = QString::fromUtf8(sqlite3_errmsg(database));
    sqlite3_close_v2(database);
    if (made) return;
    empty.remove();
    throw Error(errors::pathNotValid, "The database file " + path + " can't be made: " + reason);
}

void database::releaseFiles() {
    file::Keeper::get().release();
}

bool database::isOpenFile(const QString& path) {
    return file::Keeper::get().isOpen(files::native(path));
}
