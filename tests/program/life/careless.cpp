// What colleagues and administrators do on the share with a file manager, a backup or a drawing program,
// without meaning harm.

#include <QDataStream>
#include <QDir>
#include <QDirIterator>

#include "foundation/connections.h"
#include "foundation/paths.h"
#include "platform/clock/clock.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "program/life/deeds.h"
#include "program/life/mischief.h"
#include "program/life/plots.h"
#include "program/life/snapshot.h"
#include "program/life/trouble.h"
#include "register/read.h"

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

/// What he does with its file doesn't count as the program's doing.
std::optional<DocRecord> pickFile(Step& step) {
    step.isCareless = true;
    return step.pickAny([](const DocRecord& one) { return files::exists(one.DWGFILE); });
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

/// Some programs write the type in small letters, beside an earlier plot.
void plotByHand(Step& step, const QString& drawing) {
    const QString path = RemoveExtension(files::native(drawing)) + step.chance.among({".PDF", ".pdf"});
    step.givesUp(path);
    QFile plot(path);
    if (!plot.open(QIODevice::WriteOnly)) return;
    plot.write(asPlotted(files::read(drawing)));
    plot.setFileTime(clocks::now(), QFile::FileModificationTime);
}

Outcome editOnShare(Step& step) {
    const auto document = pickFile(step);
    if (!document) return Outcome::NotOffered;
    step.say("changes the file of " + named(*document) + " on the share");
    step.office.letTimePass(5);  // files tell by their times which one is newer
    step.office.write(document->DWGFILE);
    if (!isInUse(*document) && !values::same(document->EXT, u".PDF") && step.chance.oneIn(2))
        plotByHand(step, document->DWGFILE);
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
    const auto document = pickFile(step);
    if (!document) return Outcome::NotOffered;
    const QString from = files::native(document->DWGFILE);
    const QString to = old + '/' + QDir(central({})).relativeFilePath(from);
    step.say("tidies the file of " + named(*document) + " away");
    QDir().mkpath(QFileInfo(to).path());
    if (!QFile::rename(from, to)) return Outcome::NotOffered;
    return Outcome::Done;
}

Outcome leaveConflictCopy(Step& step) {
    const auto document = pickFile(step);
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

/// Somebody keeps a file of his own where the program may want to store one.
Outcome putOwnFile(Step& step) {
    const auto document = pickFile(step);
    if (!document) return Outcome::NotOffered;
    const QString name = GetFileNameOfPath(document->FILEDESC), type = document->EXT,
                  next = name.left(name.lastIndexOf('_') + 1) + step.chance.among({"A", "B", "C", "1", "2"}),
                  folder = central(step.chance.among({"Projects/Bridge", "Projects/School", "OLDIDG"}));
    const QString path =
        folder + '/' +
        step.chance.among({next + type, next + type.toLower(), next + ".PDF", name + type, name + ".DWG"});
    if (!QFileInfo(folder).isDir() || QFileInfo::exists(path)) return Outcome::NotOffered;
    step.say("puts a file of his own to " + path);
    step.office.write(path);
    return Outcome::Done;
}

/// As some editors do, which then save a new one.
Outcome renameFile(Step& step) {
    const auto document = pickFile(step);
    if (!document) return Outcome::NotOffered;
    const QString path = files::native(document->DWGFILE), stem = RemoveExtension(path),
                  to = stem + step.chance.among({" old" + document->EXT, document->EXT.toLower(), ".BAK"});
    if (QFileInfo::exists(to)) return Outcome::NotOffered;
    step.say("renames " + path + " to " + to);
    QFile::rename(path, to);
    if (step.chance.oneIn(2)) step.office.write(path);
    return Outcome::Done;
}

/// So that nobody changes it by mistake.
Outcome protectFile(Step& step) {
    const auto document = pickFile(step);
    if (!document) return Outcome::NotOffered;
    step.say("makes the file of " + named(*document) + " read-only");
    QFile::setPermissions(files::native(document->DWGFILE),
                          QFile::ReadOwner | QFile::ReadGroup | QFile::ReadOther);
    return Outcome::Done;
}

Outcome exchangeFiles(Step& step) {
    const auto one = pickFile(step), other = pickFile(step);
    if (!one || !other || one->DWGFILE == other->DWGFILE) return Outcome::NotOffered;
    const QString first = files::native(one->DWGFILE), second = files::native(other->DWGFILE);
    step.say("exchanges " + first + " and " + second);
    QFile::rename(first, first + ".x");
    QFile::rename(second, first);
    QFile::rename(first + ".x", second);
    return Outcome::Done;
}

/// A script that runs each night: deleted documents, hidden files and empty folders go.
Outcome cleanUp(Step& step) {
    step.isCareless = true;
    step.say("cleans up");
    QDirIterator all(central({}), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot,
                     QDirIterator::Subdirectories);
    QStringList folders;
    while (all.hasNext()) {
        const QFileInfo one = all.nextFileInfo();
        if (one.isDir()) {
            folders.prepend(one.filePath());
        } else if (one.isHidden() || one.path().startsWith(central("Recycle"))) {
            step.givesUp(one.filePath());
            QFile::remove(one.filePath());
        }
    }
    for (const QString& folder : folders) QDir().rmdir(folder);  // which only works for empty ones
    return Outcome::Done;
}

/// Somebody brings an earlier state of a file back.
Outcome restoreFile(Step& step) {
    const auto document = pickFile(step);
    if (!document) return Outcome::NotOffered;
    const QString path = files::native(document->DWGFILE),
                  copy = central("Copies/" + QFileInfo(path).fileName());
    const bool isKept = QFileInfo::exists(copy);
    step.say((isKept ? "restores " : "copies ") + path);
    if (isKept) step.givesUp(path);
    if (isKept) QFile::remove(path);
    QDir().mkpath(central("Copies"));
    QFile::copy(isKept ? copy : path, isKept ? path : copy);
    return Outcome::Done;
}

/// A tool that keeps folders in step, or an administrator, brings yesterday's files back.
Outcome restoreFolder(Step& step) {
    step.isCareless = true;
    const QString name = step.chance.among({"Projects/Bridge", "Projects/School", "OLDIDG"}),
                  folder = central(name), backup = central("Backup/" + name);
    const bool isKept = QFileInfo::exists(backup) && !step.chance.oneIn(3);
    step.say((isKept ? "restores " : "backs up ") + name);
    const QString from = isKept ? backup : folder, to = isKept ? folder : backup;
    QDir().mkpath(to);
    for (const QString& file : QDir(from).entryList(QDir::Files)) {
        step.givesUp(to + '/' + file);
        QFile::remove(to + '/' + file);
        QFile::copy(from + '/' + file, to + '/' + file);
    }
    return Outcome::Done;
}

/// What has gone since a backup comes back from there, also a plot of before the last change.
Outcome restorePlot(Step& step) {
    step.isCareless = true;
    const auto document = step.pickAny([](const DocRecord& one) {
        return files::exists(one.DWGFILE) && files::exists(one.FILEDESC + ".PDF~");
    });
    const QString plot = document ? files::native(document->FILEDESC) + ".PDF" : QString();
    if (!document || !QFile::copy(plot + '~', plot)) return Outcome::NotOffered;
    step.say("restores the earlier " + plot);
    return Outcome::Done;
}

/// A computer's clock is wrong, until somebody sets it right.
Outcome setClock(Step& step) {
    const int hours = QList<int>{-24, -3, -1, 1, 3, 24}[step.chance.below(6)];
    step.say(QString("sets the clock by %1 hours").arg(hours));
    step.office.letTimePass(hours * 3600);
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

/// Somebody corrects the register with a database tool. He leaves alone where files lie.
Outcome correctRows(Step& step) {
    static const QStringList tables = {"NEWMAIN",      "NEWMAIN",   "HISTORY",   "DEVHISTORY",
                                       "DISTRIBUTION", "FOLDERTBL", "REFERENCE", "TREEGROUP"},
                             places = {"DWGNO", "SHEETNO",  "FDWGNO", "FSHEETNO", "DRGNO", "FILEDESC",
                                       "EXT",   "LOCATION", "ONLINE", "DBSOURCE", "TMPOS"};
    const auto document = pickFile(step);
    if (!document) return Outcome::NotOffered;
    const trouble::Calm calm;
    const BorrowedTable table(tables[step.chance.below(int(tables.size()))], document->DBSOURCE);
    const QString changed = Mischief(step.chance).spoil(table, GetDocKey(*document), places);
    step.say("changes a row of " + named(*document) + ": " + changed);
    return changed.isEmpty() ? Outcome::NotOffered : Outcome::Done;
}

/// Somebody begins a new document with a copy of another one's row, and forgets to name a file for it.
Outcome copyRow(Step& step) {
    const auto document = pickFile(step);
    const QString number = QString("COPY-%1-A").arg(step.chance.below(100));
    if (!document ||
        std::ranges::any_of(step.before.documents, [&](const DocRecord& one) { return one.DWGNO == number; }))
        return Outcome::NotOffered;
    const trouble::Calm calm;
    const BorrowedTable table("NEWMAIN", document->DBSOURCE);
    step.say("copies the row of " + named(*document) + " for " + number);
    const bool isMade = Mischief::addLike(table, GetDocKey(*document),
                                          {{"DWGNO", number}, {"DRGNO", number}, {"UI", 0}, {"USE", "NO"}});
    return isMade ? Outcome::Done : Outcome::NotOffered;
}

/// Somebody changes a settings file of the office with an editor, or puts it back.
Outcome editSettings(Step& step) {
    step.isCareless = true;
    const QString path = central(step.chance.among({"SEPARATOR.TXT", "REGS/LISTED.RSF", "REGS/LETTERS.RSF",
                                                    "BORDERS/TRANSMITTAL.HTML", "BORDERS/BLANK.DWG"}));
    const QString before = path + ".BEFORE";
    if (QFile::exists(before)) {
        step.say("puts " + path + " back");
        QFile::remove(path);
        QFile::rename(before, path);
        return Outcome::Done;
    }
    step.say("changes " + path);
    QFile::copy(path, before);
    QFile file(path);
    if (step.chance.oneIn(4)) return file.remove() ? Outcome::Done : Outcome::NotOffered;
    if (!file.open(QIODevice::ReadWrite)) return Outcome::NotOffered;
    QByteArray content = file.readAll();
    Mischief(step.chance).spoil(content);
    file.resize(0);
    file.write(content);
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
    QStringList names = QDir(backup).entryList(QDir::Files);
    if (step.chance.oneIn(3)) names = {step.chance.among(names)};
    step.say("restores " + (names.size() == 1 ? names.first() : QString("the databases")));
    for (const QString& name : std::as_const(names)) {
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
            {"put a file of his own", 14, putOwnFile},
            {"rename a file", 10, renameFile},
            {"protect a file", 6, protectFile},
            {"exchange two files", 6, exchangeFiles},
            {"clean up", 5, cleanUp},
            {"restore a file", 10, restoreFile},
            {"restore a folder", 8, restoreFolder},
            {"restore a plot", 8, restorePlot},
            {"set the clock", 6, setClock},
            {"correct rows", 12, correctRows},
            {"copy a row", 10, copyRow},
            {"edit the settings", 5, editSettings},
            {"restore the databases", 12, restoreDatabases}};
}

}  // namespace life
