#include "platform/database/file/place.h"

#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>

#include "platform/database/error.h"
#include "platform/files/files.h"

using namespace database;

file::Header::Header(const QString& path) {
    QFile content(path);
    if (!content.open(QIODevice::ReadOnly))
        throw Error(errors::pathNotValid, "The database file " + files::system(path) +
                                              " can't be opened: " + content.errorString());
    const QByteArray start = content.read(32);
    if (start.startsWith("SQLite format 3") && start.size() > 18) {
        sharesMemory = start[18] == 2;
        return;
    }
    const bool access =
        start.mid(4).startsWith("Standard Jet DB") || start.mid(4).startsWith("Standard ACE DB");
    const QString reason =
        access ? QStringLiteral("an Access database. Its data must be brought into a new data set first")
               : QStringLiteral("not a database");
    throw Error(errors::general, files::system(path) + " is " + reason + ". The file was left as it is.");
}

bool file::onNetwork(const QString& path) {
    static const QStringList types = {"nfs",   "nfs4",       "cifs", "smb",        "smb2",     "smb3",
                                      "smbfs", "fuse.sshfs", "9p",   "afpfs",      "webdav",   "fuse.davfs",
                                      "afs",   "ncpfs",      "ceph", "fuse.gvfsd", "glusterfs"};
    const QStorageInfo storage(QFileInfo(path).absolutePath());
    const QByteArray device = storage.device().replace('\\', '/');
    return (device.startsWith("//") && !device.startsWith("//?/")) ||
           types.contains(QString::fromLatin1(storage.fileSystemType()).toLower());
}
