// What colleagues and administrators do on the share with a file manager, a backup or a drawing program,
// without meaning harm.

#include <QDataStream>
#include <QDir>
#include <QDirIterator>

#include "foundation/connections.h"
#include "foundation/paths.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "program/life/deeds.h"
#include "program/life/snapshot.h"
#include "program/life/trouble.h"

namespace life {

namespace {

QString central(const QString& folder) {
    return files::native(glb_strCentralPath) + '/' + folder;
}

/// Moves files as a file manager does, which asks before it replaces one.
void moveFiles(const QString& from, const QString& to) {
    QDir().mkpath(to);
    for (const QFileInfo& file : QDir(from).entryInfoList(QDir::Files | QDir::Hidden))
        if (!QFile::rename(file.filePath(), to + '/' + file.fileName()))
            QFile::rename(file.filePath(), to + "/Second " + file.fileName());
    QDir().rmdir(from);
}

Outcome renameFolder(Step& step) {
    step.isCareless = true;
    const QString folder =
        step.chance.among(QStringList{"Projects/Bridge", "Projects/School", "OLDIDG", "Projects", "Scans"});
    const QString place = central(folder), old = place + " old";
    if (QFileInfo(old).isDir()) {
        step.say("gives " + folder + " its name back");
        if (!QFileInfo::exists(place))
            QDir().rename(old, place);
        else if (folder != u"Projects")
            moveFiles(old, place);
        else
            for (const QString& one : QDir(old).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
                moveFiles(old + '/' + one, place + '/' + one);
        QDir().rmdir(old);
        return Outcome::Done;
    }
    if (!QFileInfo(place).isDir()) return Outcome::NotOffered;
    step.say("renames " + folder);
    QDir().rename(place, old);
    return Outcome::Done;
}

Outcome editOnShare(Step& step) {
    step.isCareless = true;
    const auto document = step.pickAny([](const DocRecord& one) { return files::exists(one.DWGFILE); });
    if (!document) return Outcome::NotOffered;
    step.say("changes the file of " + named(*document) + " on the share");
    step.office.letTimePass(5);  // files tell by their times which one is newer
    step.office.write(document->DWGFILE);
    return Outcome::Done;
}

Outcome tidyUp(Step& step) {
    step.isCareless = true;
    const QString old = central("Old stuff");
    if (QFileInfo(old).isDir() && step.chance.oneIn(2)) {
        step.say("puts back what he has tidied away");
        QDirIterator all(old, QDir::Files, QDirIterator::Subdirectories);
        QStringList paths;
        while (all.hasNext()) paths += all.next();
        for (const QString& path : paths) {
            const QString to = central(QDir(old).relativeFilePath(path));
            QDir().mkpath(QFileInfo(to).path());
            QFile::rename(path, to);
        }
        return Outcome::Done;
    }
    const auto document = step.pickAny([](const DocRecord& one) { return files::exists(one.DWGFILE); });
    if (!document) return Outcome::NotOffered;
    const QString from = files::native(document->DWGFILE);
    const QString to = old + '/' + QDir(central({})).relativeFilePath(from);
    step.say("tidies the file of " + named(*document) + " away");
    QDir().mkpath(QFileInfo(to).path());
    if (!QFile::rename(from, to)) return Outcome::NotOffered;
    return Outcome::Done;
}

Outcome leaveConflictCopy(Step& step) {
    step.isCareless = true;
    const auto document = step.pickAny([](const DocRecord& one) { return files::exists(one.DWGFILE); });
    if (!document) return Outcome::NotOffered;
    const QString form =
        step.chance.among(QStringList{"%1 (conflicted copy)%2", "%1.sync-conflict-20260101%2", "%1 - Copy%2",
                                      "%1%2~", "%1_2%2", "%1.bak%2"});
    const QString path = form.arg(document->FILEDESC, document->EXT);
    step.say("leaves " + GetFileNameOfPath(path));
    if (files::exists(path)) return Outcome::NotOffered;
    step.office.write(path);
    return Outcome::Done;
}

/// The dump of a server lies on the share.
Outcome restoreServer(Step& step, const QString& dump) {
    QFile file(dump);
    QDataStream stream(&file);
    if (!file.exists() || step.chance.oneIn(3)) {
        step.say("dumps the server's database");
        file.open(QIODevice::WriteOnly);
        stream << tablesOnServer();
        return Outcome::Done;
    }
    step.say("restores the server's database");
    file.open(QIODevice::ReadOnly);
    ServerTables tables;
    stream >> tables;
    restoreOnServer(tables);
    return Outcome::Done;
}

Outcome restoreDatabases(Step& step) {
    step.isCareless = true;
    const trouble::Calm calm;
    const QString data = files::native(glb_strDataPath), backup = data + "/yesterday";
    if (singleDatabase()) return restoreServer(step, backup + ".MDB");
    if (!QFileInfo::exists(backup) || step.chance.oneIn(3)) {
        step.say("backs the databases up");
        QDir(backup).removeRecursively();
        QDir().mkpath(backup);
        for (const QFileInfo& file : QDir(data).entryInfoList({"*.MDB"}, QDir::Files))
            QFile::copy(file.filePath(), backup + '/' + file.fileName());
        return Outcome::Done;
    }
    step.say("restores the databases");
    for (const QString& name : QDir(backup).entryList(QDir::Files)) {
        QFile::copy(backup + '/' + name, data + "/new");
        std::rename(QFile::encodeName(data + "/new").constData(),
                    QFile::encodeName(data + '/' + name).constData());
    }
    CloseAllConnections();
    database::releaseFiles();
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOfCareless() {
    return {{"rename a folder", 12, renameFolder},
            {"edit on the share", 12, editOnShare},
            {"tidy up", 10, tidyUp},
            {"leave a conflict copy", 8, leaveConflictCopy},
            {"restore the databases", 12, restoreDatabases}};
}

}  // namespace life
