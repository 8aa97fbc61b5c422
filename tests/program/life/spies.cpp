// What somebody who can write to the share may prepare there to read or to replace what a colleague keeps for
// himself: links that lead to his files, and rows that name them.

#include <QDirIterator>

#include "foundation/paths.h"
#include "foundation/report.h"
#include "newdataset/schema.h"
#include "platform/files/files.h"
#include "program/life/deeds.h"
#include "program/life/trouble.h"

#ifndef Q_OS_WIN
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
        if (!name.contains(".MDB") && !name.startsWith("Data") && !all.fileInfo().isSymLink()) names += name;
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

Outcome putLink(Step& step) {
    const QString office = files::native(glb_strCentralPath), name = step.chance.among(inOffice(office));
    if (name.isEmpty()) return Outcome::NotOffered;
    QString path = office + '/' + name;
    const bool isFolder = QFileInfo(path).isDir();
    const QString types[] = {".PDF", ".XCM", ".001", ".TXT", ".V_I", ".PDF~"},
                  type = types[step.chance.below(int(std::size(types)))];
    if (!isFolder && step.chance.oneIn(2)) path = RemoveExtension(path) + type;  // beside it
    const QString target =
        files::native(isFolder               ? "C:\\Private"
                      : step.chance.oneIn(4) ? "C:\\Private\\new" + type  // which isn't there yet
                                             : privateBase + '.' + QFileInfo(path).suffix());
    const QString kept = QFileInfo(path).path() + "/kept " + QFileInfo(path).fileName();
    if (QFileInfo::exists(kept) || QFileInfo(path).isSymLink()) return Outcome::NotOffered;
    const bool wasThere = QFile::rename(path, kept) || QDir().rename(path, kept);
    const auto putBack = [=] {
        if (QFileInfo(path).isSymLink()) QFile::remove(path);
        if (wasThere && !QFileInfo::exists(path)) QDir().rename(kept, path);
    };
    if (!QFile::link(target, path) || (isFolder && !isColleagues(path))) {
        putBack();
        return Outcome::NotOffered;
    }
    step.say("puts a link in the place of " + QDir(office).relativeFilePath(path));
    step.office.traces += putBack;
    return Outcome::Done;
}

struct Cell {
    QString name, source, table, column, value;
};

/// All paths in the tables on the share, and one other value of each column. Some of those tell the day, and
/// a history is to go the same way on another.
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
                                  name = source + ' ' + table.name + ' ' + row.name(column) + ' ' + path;
                    if (value.isEmpty() || names.contains(name)) continue;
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
        const QString column = '[' + cell.column + ']';
        table->execute("UPDATE " + table.quoted() + " SET " + column + " = ? WHERE " + column + " = ?",
                       {after, before});
    });
}

/// Most often where a path stands already, such as that of a document.
Outcome nameInRow(Step& step) {
    const trouble::Calm calm;
    QList<Cell> offered = cells();
    if (const auto document = step.chance.oneIn(2) ? step.pickAny() : std::nullopt)
        offered.removeIf([&](const Cell& cell) { return cell.value != document->FILEDESC; });
    else if (!step.chance.oneIn(4))
        offered.removeIf([](const Cell& cell) { return !cell.value.contains('\\'); });
    const Cell* cell = step.chance.among(offered, [](const Cell& one) { return one.name; });
    const QString path = privatePath(step.chance);
    if (!cell || !replaceIn(*cell, cell->value, path)) return Outcome::NotOffered;
    step.say("writes " + path + " in the place of " + cell->name);
    step.office.traces += [cell = *cell, path] { replaceIn(cell, path, cell.value); };
    return Outcome::Done;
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
            {"name a file in a row", 70, nameInRow},
            {"name a file as a command", 30, nameAsCommand},
            {"cover traces", 30, coverTraces}};
}

}  // namespace life
