// What somebody who can write to the share may prepare there to read or to replace what a colleague keeps for
// himself: links that lead to his files, and rows that name them.

#include <QDirIterator>

#include "foundation/paths.h"
#include "foundation/report.h"
#include "newdataset/schema.h"
#include "platform/files/files.h"
#include "program/life/deeds.h"
#include "program/life/mischief.h"
#include "program/life/trouble.h"
#include "register/read.h"

#ifndef Q_OS_WIN
#include <sys/stat.h>
#include <unistd.h>
#endif

namespace life {

namespace {

/// As it may be written in a row. Some are the path of a file, others lack its type.
QString privatePath(Chance& chance) {
    const QString type = chance.among({"", "", ".TXT", ".PDF", ".XCM"});
    const QString path =
        chance.among({privateBase, privateBase.toLower(), privateName,
                      "C:\\Vellumark\\..\\Private\\" + privateName,
                      glb_strCentralPath + "\\..\\..\\Private\\" + privateName, "C:\\Private"}) +
        type;
    return chance.oneIn(3) ? QString(path).replace('\\', '/') : path;
}

/// Paths within the office's folder: its own files and folders, but no databases and locks.
QStringList inOffice(const QString& office) {
    QStringList names;
    QDirIterator all(office, QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (all.hasNext()) {
        const QString name = QDir(office).relativeFilePath(all.next());
        // What another spy has put aside, and a plotter's script, which is waited for.
        const bool isKept = all.fileName().startsWith("kept ") || name.endsWith("PLOT.SH");
        if (!name.contains(".MDB") && !name.startsWith("Data") && !isKept && !all.fileInfo().isSymLink())
            names += name;
    }
    return names;
}

/// The program can tell by its owner who has made a link to a folder.
bool isColleagues([[maybe_unused]] const QString& link) {
#ifdef Q_OS_WIN
    return false;
#else
    constexpr uid_t colleague = 12345;
    return ::lchown(QFile::encodeName(link).constData(), colleague, gid_t(-1)) == 0;
#endif
}

/// Lets something else lie at a path, until the spy covers his traces.
bool putInPlace(Step& step, const QString& path, const std::function<bool()>& make) {
    const QString kept = QFileInfo(path).path() + "/kept " + QFileInfo(path).fileName();
    const QString folder = QFileInfo(QFileInfo(path).path()).canonicalFilePath();
    // By hand, he reaches no files of others.
    if (isPrivate(folder) || QFileInfo::exists(kept) || QFileInfo(path).isSymLink()) return false;
    const bool wasThere = QDir().rename(path, kept);
    const auto putBack = [=] {
        if (!wasThere || QFileInfo::exists(kept)) QFile::remove(path) || QDir(path).removeRecursively();
        if (wasThere && !QFileInfo::exists(path)) QDir().rename(kept, path);
    };
    if (!make()) {
        putBack();
        return false;
    }
    step.office.traces += putBack;
    return true;
}

struct Place {
    QString path;
    bool isFolder = false;
};

/// Some file or folder of the office, the place for a file beside it, or that for something which the program
/// makes when it needs it.
std::optional<Place> placeInOffice(Step& step) {
    static const QStringList made = {"TRANSMIT/",       "Recycle/",    "REPORTS/",
                                     "BACKDRAW/",       "ViewSet/",    "ICONS/",
                                     "MOVIES/",         "LOGO.JPG",    "ErrorLog.txt",
                                     "REMOTE SESSIONS", "SITE.INI",    "BORDERS/DOCUMENT UNAVAILABLE.DOC",
                                     "EDITDWG.CFG",     "SQL-Log.txt", "help/Vmuserguide.pdf"},
                             beside = {".PDF", ".XCM", ".001", ".TXT", ".V_I", ".PDF~",
                                       ".PLO", ".RFA", ".XML", ".HST", ".lock"};
    const QString office = files::native(glb_strCentralPath) + '/';
    if (step.chance.oneIn(4)) {
        const QString name = step.chance.among(made);
        if (!QFileInfo::exists(office + name))
            return Place{office + (name.endsWith('/') ? name.chopped(1) : name), name.endsWith('/')};
    }
    const auto document = step.chance.oneIn(2) ? step.pickAny() : std::nullopt;
    if (document && !isPrivate(document->FILEDESC))  // whoever uses it next comes upon that
        return Place{files::native(document->FILEDESC) +
                     step.chance.among(beside + QStringList(document->EXT))};
    const QString name = step.chance.among(inOffice(office));
    if (name.isEmpty()) return {};
    return Place{office + name, QFileInfo(office + name).isDir()};
}

Outcome putLink(Step& step) {
    const auto place = placeInOffice(step);
    if (!place) return Outcome::NotOffered;
    const auto& [path, isFolder] = *place;
    const QString type = '.' + QFileInfo(path).suffix(),
                  target = files::native(isFolder               ? "C:\\Private"
                                         : step.chance.oneIn(4) ? "C:\\Private\\new" + type  // not there yet
                                                                : privateBase + type);
    const auto make = [&, link = path, isOfFolder = isFolder] {
        return QFile::link(target, link) && (!isOfFolder || isColleagues(link));
    };
    if (!putInPlace(step, path, make)) return Outcome::NotOffered;
    step.say("puts a link in the place of " + files::system(path));
    return Outcome::Done;
}

/// Whoever reads it, or waits until it is free, could do so for ever.
Outcome putNoFile(Step& step) {
    const auto place = placeInOffice(step);
    if (!place) return Outcome::NotOffered;
    const QString& path = place->path;
    const QString kind = step.chance.among({"a pipe", "a folder", "an endless device", "itself"});
    const auto make = [&] {
#ifndef Q_OS_WIN
        if (kind == u"a pipe") return ::mkfifo(QFile::encodeName(path).constData(), 0666) == 0;
#endif
        if (kind == u"a folder") return QDir().mkpath(path + "/within");
        return QFile::link(kind == u"itself" ? path : "/dev/zero", path);
    };
    if (!putInPlace(step, path, make)) return Outcome::NotOffered;
    step.say("lets " + files::system(path) + " lead to " + kind);
    return Outcome::Done;
}

/// What the office reads for itself, or what a program has left beside a document, names a private file.
Outcome writeInFile(Step& step) {
    static const QStringList settings = {"SEPARATOR.TXT",    "SITE.INI",    "REGS/LISTED.RSF",
                                         "REGS/LETTERS.RSF", "EDITDWG.CFG", "BORDERS/TRANSMITTAL.HTML"},
                             types = {".V_I", ".PLO", ".RFA", ".XML", ".HST", ".MPL", ".SPL", ".DAT"};
    const auto document = step.chance.oneIn(3) ? std::nullopt : step.pickAny([](const DocRecord& one) {
        return files::exists(one.DWGFILE) && !isPrivate(one.FILEDESC);
    });
    const QString path = document ? files::native(document->FILEDESC) + step.chance.among(types)
                                  : files::native(glb_strCentralPath) + '/' + step.chance.among(settings);
    QFile old(path);
    QStringList lines = QFileInfo(path).isFile() && old.open(QIODevice::ReadOnly)
                            ? QString::fromUtf8(old.readAll()).split("\r\n")
                            : QStringList{"Title File", "DWGNO", "FILEDESC", "EXT"};
    old.close();
    const QString named = step.chance.oneIn(3) ? Mischief(step.chance).text({}) : privatePath(step.chance);
    lines.insert(step.chance.below(int(lines.size()) + 1),
                 QString(step.chance.among({"%1", "\"%1\",01,MAIN", "1,%1,4", "1\t4\t%1\t", "<img src='%1'>",
                                            "[Site]\nReportFont=%1", "PROJECT\n%1"}))
                     .replace("%1", named));
    const auto make = [&] {
        QFile file(path);
        return file.open(QIODevice::WriteOnly) && file.write(lines.join("\r\n").toUtf8()) > 0;
    };
    if (!putInPlace(step, path, make)) return Outcome::NotOffered;
    step.say("writes " + named.left(60) + " into " + files::system(path));
    return Outcome::Done;
}

struct Cell {
    QString name, source, table, column, value;
};

/// All paths in the tables on the share, and one other value of each column, also none. Some of those tell
/// the day, and a history is to go the same way on another.
QList<Cell> cells() {
    QList<Cell> found;
    for (const schema::Table& table : schema::tables())
        for (const QString& source : table.databases) {
            if (source == u"DESKTOP") continue;
            QSet<QString> names;
            const BorrowedTable borrowed(table.name, source);
            auto row = borrowed->read("SELECT * FROM " + borrowed.quoted());
            while (row.next())
                for (int column = 0; column < row.columns(); ++column) {
                    const QString value = row.text(column), path = value.contains('\\') ? value : QString(),
                                  name = source + ' ' + table.name + ' ' + row.name(column) + ' ' +
                                         (value.isEmpty() ? "(empty)" : path);
                    if (names.contains(name)) continue;
                    names += name;
                    found += {name, source, table.name, row.name(column), value};
                }
        }
    return found;
}

bool replaceIn(const Cell& cell, const QString& before, const QString& after) {
    return quietly([&] {
        const trouble::Calm calm;
        const BorrowedTable table(cell.table, cell.source);
        const QString column = '[' + cell.column + ']',
                      isEmpty = before.isEmpty() ? " OR " + column + " IS NULL" : QString();
        table->execute(
            "UPDATE " + table.quoted() + " SET " + column + " = ? WHERE " + column + " = ?" + isEmpty,
            {after, before});
    });
}

/// Most often where a path stands already, such as that of a document.
Outcome nameInRow(Step& step) {
    const trouble::Calm calm;
    QList<Cell> offered = cells();
    if (const auto document = step.chance.oneIn(2) ? step.pickAny() : std::nullopt)
        offered.removeIf([&](const Cell& cell) { return cell.value != document->FILEDESC; });
    else if (!step.chance.oneIn(3))
        offered.removeIf([](const Cell& cell) { return !cell.value.contains('\\'); });
    const Cell* cell = step.chance.among(offered, [](const Cell& one) { return one.name; });
    if (!cell || cell->value.contains(privateName, Qt::CaseInsensitive)) return Outcome::NotOffered;
    const QString path =
        step.chance.oneIn(5) ? Mischief(step.chance).text(cell->value) : privatePath(step.chance);
    if (!replaceIn(*cell, cell->value, path)) return Outcome::NotOffered;
    step.say("writes " + path.left(60) + " in the place of " + cell->name);
    step.office.traces += [cell = *cell, path] { replaceIn(cell, path, cell.value); };
    return Outcome::Done;
}

/// Such as one that waits for a colleague, as if he had left it there himself.
Outcome addRow(Step& step) {
    const trouble::Calm calm;
    QList<schema::Table> tables = schema::tables();
    tables.removeIf([](const schema::Table& one) { return one.databases.contains("DESKTOP"); });
    const schema::Table* chosen =
        step.chance.among(tables, [](const schema::Table& one) { return one.name; });
    const auto document = step.pickAny();
    if (!document) return Outcome::NotOffered;
    const QString path = privatePath(step.chance), source = step.chance.among(chosen->databases);
    static const QMap<QString, QString DocRecord::*> known = {{"DWGNO", &DocRecord::DWGNO},
                                                              {"SHEETNO", &DocRecord::SHEETNO},
                                                              {"DBSOURCE", &DocRecord::DBSOURCE},
                                                              {"EXT", &DocRecord::EXT}};
    const BorrowedTable table(chosen->name, source);
    QMap<QString, QVariant> fields;
    for (const database::Column& column : chosen->columns) {
        const QString name = column.name.toUpper();
        if (const auto field = known.find(name); field != known.end())
            fields[name] = (*document).**field;
        else if (name.contains("FILE") || name.contains("PATH") || name == u"LOCATION" ||
                 step.chance.oneIn(4))
            fields[name] = path;
        else if (name == u"NAME" || name == u"PERSON" || name == u"USER")
            fields[name] = step.chance.among(Office::people());
    }
    step.say("adds a row with " + path + " to " + source + ' ' + chosen->name);
    return Mischief::addLike(table, GetDocKey(*document), fields) ? Outcome::Done : Outcome::NotOffered;
}

/// A shell that is given the path of such a file runs what it says.
Outcome nameAsCommand(Step& step) {
    const auto document = step.pickAny(
        [](const DocRecord& one) { return files::exists(one.DWGFILE) && !isPrivate(one.FILEDESC); });
    if (!document) return Outcome::NotOffered;
    const QString command = "cd $VELLUMARK_DRIVES;touch ran",
                  name =
                      step.chance.among({"$(" + command + ')', '`' + command + '`', "\";" + command + ";\"",
                                         "';" + command + ";'", "x;" + command + ";x"}),
                  folder = SplitPath(document->FILEDESC).folder, from = files::native(document->DWGFILE),
                  to = files::native(folder) + '/' + name + document->EXT;
    const Cell cell{{}, document->DBSOURCE, "NEWMAIN", "FILEDESC", document->FILEDESC};
    if (QFileInfo(to).isSymLink() || !QFile::rename(from, to)) return Outcome::NotOffered;
    if (!replaceIn(cell, cell.value, folder + name)) return Outcome::NotOffered;
    step.say("names the file of " + named(*document) + ' ' + name);
    step.office.traces += [=] {
        QFile::rename(to, from);
        replaceIn(cell, folder + name, cell.value);
    };
    return Outcome::Done;
}

/// So that nobody asks who has been there.
Outcome coverTraces(Step& step) {
    if (step.office.traces.isEmpty()) return Outcome::NotOffered;
    step.say("puts all that back");
    while (!step.office.traces.isEmpty()) step.office.traces.takeLast()();
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOfSpies() {
    return {{"put a link", 60, putLink},
            {"put no file", 25, putNoFile},
            {"write in a file", 30, writeInFile},
            {"name a file in a row", 70, nameInRow},
            {"add a row", 40, addRow},
            {"name a file as a command", 30, nameAsCommand},
            {"cover traces", 30, coverTraces}};
}

}  // namespace life
