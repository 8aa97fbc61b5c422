#include "platform/database/data_file.h"

#include <sqlite3.h>

#include <QFile>

#include "platform/database/error.h"
#include "platform/database/file/keeper.h"
#include "platform/database/file/place.h"
#include "platform/files/disk.h"
#include "platform/files/files.h"

using namespace database;

namespace {

/// Made in memory: whoever may write to a share could exchange a file there while the engine opens it, and
/// have it write into a database of the person's own.
QByteArray emptyDatabase(bool isOwn, bool isOnNetwork) {
    sqlite3* draft = nullptr;
    sqlite3_open(":memory:", &draft);
    // The number marks our files.
    const QByteArray mark =
        "PRAGMA application_id = " + QByteArray::number(isOwn ? file::ownFileId : file::sharedFileId);
    sqlite3_exec(draft, mark.constData(), nullptr, nullptr, nullptr);
    sqlite3_int64 size = 0;
    unsigned char* const bytes = sqlite3_serialize(draft, "main", &size, 0);
    QByteArray content(reinterpret_cast<const char*>(bytes), bytes ? qsizetype(size) : 0);
    sqlite3_free(bytes);
    sqlite3_close_v2(draft);
    // The journal is a property of the file: whoever opens it follows. This is what "WAL" writes there.
    if (isOwn && !isOnNetwork && !content.isEmpty()) content[18] = content[19] = 2;
    return content;
}

}  // namespace

void database::createFile(const QString& path, Use use) {
    const QString native = files::native(path);
    const auto fail = [&](const QString& reason) {
        throw Error(errors::pathNotValid, "The database file " + path + " can't be made: " + reason);
    };
    if (QFile::exists(native)) fail("There is one already");

    // Beside its place first: until its first page is written, it is no database, and would stay one that
    // can't be opened.
    const QByteArray content = emptyDatabase(use == Use::ThisMachine, disk::isOnNetwork(native));
    QFile made(disk::temporaryName(native));
    if (!made.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered))
        fail(made.errorString());
    if (use == Use::Shared) disk::shareWithFolder(made.fileName());
    const bool whole = !content.isEmpty() && made.write(content) == content.size();
    if (whole) disk::flush(made);
    const QString reason = whole ? QString("It can't be put there") : made.errorString();
    made.close();
    // On a share, a link may lie there that leads to somebody's home: it gives way, and isn't followed.
    if (whole && disk::renameIfFree(made.fileName(), native)) return;
    made.remove();
    fail(reason);
}

void database::releaseFiles() {
    file::Keeper::get().release();
}

bool database::isOpenFile(const QString& path) {
    return file::Keeper::get().isOpen(files::native(path));
}
