#include "platform/database/data_file.h"

#include <sqlite3.h>

#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>

#include "platform/database/error.h"
#include "platform/database/file/keeper.h"
#include "platform/files/files.h"

using namespace database;

namespace {

/// Where a file lies on a disk of another machine, programs on both can't share memory about it.
bool onNetwork(const QString& path) {
    static const QStringList types = {"nfs",   "nfs4",       "cifs", "smb",        "smb2",     "smb3",
                                      "smbfs", "fuse.sshfs", "9p",   "afpfs",      "webdav",   "fuse.davfs",
                                      "afs",   "ncpfs",      "ceph", "fuse.gvfsd", "glusterfs"};
    const QStorageInfo storage(QFileInfo(path).absolutePath());
    return path.startsWith("//") || storage.device().startsWith("//") ||
           storage.device().startsWith("\\\\") ||
           types.contains(QString::fromLatin1(storage.fileSystemType()).toLower());
}

}  // namespace

void database::createFile(const QString& path) {
    const QString native = files::native(path);
    QFile empty(native);
    if (!empty.open(QIODevice::WriteOnly | QIODevice::NewOnly))
        throw Error(errors::pathNotValid,
                    "The database file " + path + " can't be made: " + empty.errorString());
    empty.close();

    sqlite3* database = nullptr;
    sqlite3_open_v2(QFile::encodeName(native).constData(), &database, SQLITE_OPEN_READWRITE, nullptr);
    // The journal is a property of the file: whoever opens it follows. The number marks our files.
    const char* journal = onNetwork(native) ? "DELETE" : "WAL";
    const QByteArray statements =
        QByteArray("PRAGMA application_id = 0x564C4D4B; PRAGMA journal_mode = ") + journal;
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
