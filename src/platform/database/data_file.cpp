#include "platform/database/data_file.h"

#include <sqlite3.h>

#include <QFile>

#include "platform/database/error.h"
#include "platform/database/file/keeper.h"
#include "platform/database/file/place.h"
#include "platform/files/disk.h"
#include "platform/files/files.h"

using namespace database;

void database::createFile(const QString& path, Use use) {
    const QString native = files::native(path);
    const auto fail = [&](const QString& reason) {
        throw Error(errors::pathNotValid, "The database file " + path + " can't be made: " + reason);
    };
    if (QFile::exists(native)) fail("There is one already");

    // Beside its place first: until its first page is written, it is no database, and would stay one that
    // can't be opened.
    QFile made(disk::temporaryName(native));
    if (!made.open(QIODevice::WriteOnly | QIODevice::NewOnly)) fail(made.errorString());
    made.close();
    if (use == Use::Shared) disk::shareWithFolder(made.fileName());
    sqlite3* database = nullptr;
    sqlite3_open_v2(QFile::encodeName(made.fileName()).constData(), &database, SQLITE_OPEN_READWRITE,
                    nullptr);
    // The journal is a property of the file: whoever opens it follows. The number marks our files.
    const bool own = use == Use::ThisMachine;
    const QByteArray statements =
        "PRAGMA application_id = " + QByteArray::number(own ? file::ownFileId : file::sharedFileId) +
        "; PRAGMA journal_mode = " + (own && !disk::isOnNetwork(native) ? "WAL" : "DELETE");
    const bool whole = sqlite3_exec(database, statements.constData(), nullptr, nullptr, nullptr) == SQLITE_OK;
    const QString reason = QString::fromUtf8(sqlite3_errmsg(database));
    sqlite3_close_v2(database);
    // On a share, a link may lie there that leads to somebody's home: it gives way, and isn't followed.
    if (whole && disk::renameIfFree(made.fileName(), native)) return;
    made.remove();
    fail(whole ? "It can't be put there" : reason);
}

void database::releaseFiles() {
    file::Keeper::get().release();
}

bool database::isOpenFile(const QString& path) {
    return file::Keeper::get().isOpen(files::native(path));
}
