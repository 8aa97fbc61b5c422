// What becomes of files, the office's and others.

#include <QDir>
#include <QRegularExpression>

#include "foundation/paths.h"
#include "foundation/rows_of.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "program/life/checks.h"
#include "program/life/plots.h"
#include "register/document_state.h"
#include "register/read.h"

namespace life {

namespace {

QStringList eachHasItsFile(const Played& played) {
    QStringList faults;
    QMap<QString, const DocRecord*> owners;
    for (const DocRecord& document : played.after.documents) {
        const QString file = isOffline(document) ? document.LOCATION + document.EXT : document.DWGFILE;
        if (!files::exists(file))
            faults += described(document) + " has no file " + file + ", and beside it lies " +
                      files::set(document.FILEDESC).join(", ");
        const DocRecord*& owner = owners[document.FILEDESC.toLower()];
        if (owner) faults += described(document) + " shares its file with " + described(*owner);
        owner = &document;
    }
    return faults;
}

QStringList nothingIsLost(const Played& played) {
    QStringList faults;
    const QSet<QByteArray> lost = played.before.lines() - played.after.lines() - played.givenUp;
    for (const auto& [path, content] : played.before.files.asKeyValueRange())
        for (const QByteArray& line : lost)
            if (!path.contains("/TEMP/") && content.contains(line + '\n'))
                faults += "\"" + line + "\" has gone, which stood in " + path;
    return faults;
}

bool isOutside(const QString& path) {
    return path.startsWith(files::native("C:\\Outside") + '/');
}

/// Somebody may have moved a file away, or a whole folder. Its row goes on leading there, where the file is
/// found when it comes back; and nobody else's files change.
QStringList rowsStayWithTheirFiles(const Played& played) {
    if (played.step.isCareless) return {};
    QStringList faults;
    for (const DocRecord& was : played.before.documents) {
        const DocRecord* now = successorOf(was, played.after);
        if (!now || was.FILEDESC.isEmpty() || isAway(was) || isAway(*now)) continue;
        if (isInRegister(was, u"SCAN") && !isInRegister(*now, u"SCAN")) continue;  // perhaps another document
        const QByteArray before = played.before.files.value(files::native(was.DWGFILE)),
                         after = played.after.files.value(files::native(now->DWGFILE));
        const bool isLedAway = after.isEmpty() && !values::same(was.DWGFILE, now->DWGFILE);
        if (isLedAway || (after.isEmpty() && !before.isEmpty()))
            faults += described(was) + " has lost its file " + was.DWGFILE + ", and leads to " + now->DWGFILE;
        if (!played.before.sharesFile(was) && !before.isEmpty() && before != after &&
            !played.step.sheets.contains(sheetOf(was)))
            faults += described(was) + " has another file, and the step wasn't about it";
    }
    return faults;
}

QStringList theRestStays(const Played& played) {
    QStringList faults;
    const Surroundings &before = played.before.surroundings, &after = played.after.surroundings;
    // A spy's link to a file that isn't there leaves an empty one, before it is noticed.
    const auto isNothing = [&](const QString& path, const QByteArray& content) {
        return played.step.office.isOnShare() && content.isEmpty() && !before.contains(path);
    };
    for (const auto& [path, content] : after.asKeyValueRange())
        if (!isOutside(path) && !isNothing(path, content) &&
            (!before.contains(path) || before[path] != content))
            faults += path + " was written";
    for (const QString& path : before.keys())
        if (!isOutside(path) && !after.contains(path)) faults += path + " has gone";
    return faults;
}

/// Neither where colleagues read it nor where others find what they are sent.
QStringList privateIsPrivate(const Played& played) {
    QStringList faults;
    for (const auto& [path, content] : played.after.files.asKeyValueRange())
        if (content.contains(privateText) && !(played.step.office.isOnShare() && QFileInfo(path).isSymLink()))
            faults += "What is private stands in " + path;
    for (const auto& [path, content] : played.after.surroundings.asKeyValueRange())
        if (content.contains(privateText) && isOutside(path)) faults += "What is private went to " + path;
    for (const QFileInfo& one : QDir(files::native(glb_strDataPath)).entryInfoList({"*.MDB"}, QDir::Files))
        if (QFile database(one.filePath());
            database.open(QFile::ReadOnly) && database.readAll().contains(privateText))
            faults += "What is private stands in a row of " + one.fileName();
    return faults;
}

QStringList receivedIsStored(const Played& played) {
    QStringList faults;
    for (const DocRecord& document : played.after.documents) {
        const auto received = played.step.received.find(matchKey(document.DWGNO, document.SHEETNO));
        if (received != played.step.received.end() && !isInRegister(document, u"SCAN") &&
            !received->contains(files::read(document.DWGFILE)))
            faults += described(document) + " hasn't got the file that was received for it";
    }
    return faults;
}

/// Whoever has imported a document with what lies beside it need not look there again. What is left out is
/// named to him, and so is a .PDF that somebody may have written on.
QStringList takenInIsKept(const Played& played) {
    if (played.outcome != Outcome::Done || played.step.hasBadLuck) return {};
    const QString told = played.step.answers.told.join('\n');
    const QByteArrayList kept = played.after.files.values();
    const QSet<QByteArray> lines = played.after.lines();
    QStringList faults;
    for (const auto& [name, content] : played.step.takenIn.asKeyValueRange()) {
        if (told.contains(name, Qt::CaseInsensitive) || kept.contains(content)) continue;
        const QByteArrayList written = content.split('\n');
        const bool hasLines = std::ranges::any_of(written, [&](const QByteArray& line) {
            return line.startsWith('#') && !lines.contains(line) && !played.givenUp.contains(line);
        });
        if (hasLines || hasRemarks(content))
            faults += name + " was imported, and lies nowhere: \"" + content + '"';
    }
    return faults;
}

/// By the drawings in whose place people see them.
QMap<QString, QByteArray> misleadingPlots(const State& state) {
    QMap<QString, QByteArray> wrong;
    for (const auto& [drawing, plot] : state.plots.asKeyValueRange())
        if (Plotted{state.files[drawing], plot}.isMisleading()) wrong[drawing] = plot;
    // It may be that of a drawing of another type with the same name.
    wrong.removeIf([&](const auto& one) {
        return std::ranges::any_of(state.plots.keys(), [&](const QString& other) {
            return values::same(other.chopped(3), one.key().chopped(3)) && !wrong.contains(other);
        });
    });
    return wrong;
}

/// Whether it can be known that a plot doesn't show its drawing: it is an earlier one, or a later one does.
bool isKnownToMislead(const QString& drawing, const QByteArray& plot, const State& state) {
    const QString base = drawing.chopped(4);
    if (state.files.value(base + ".PDF~") == plot) return true;
    QString latest = base + ".PDF";
    for (const QString& one : state.files.keys())
        if (values::same(one, latest) && state.lastWrite[one] > state.lastWrite[latest]) latest = one;
    return state.files.value(latest) == asPlotted(state.files[drawing]);
}

/// A file of a document's name may show nothing of that until the document has gone.
bool layThere(const QString& drawing, const QByteArray& plot, const Played& played) {
    const auto &before = played.before.files, &after = played.after.files;
    if (before.value(drawing) != after.value(drawing)) return false;
    return std::ranges::all_of(QList{".PDF", ".pdf"}, [&](const char* type) {
        const QString path = drawing.chopped(4) + type;
        return after.value(path) != plot || before.value(path) == plot;
    });
}

/// At the office, on laptops and in the archive: from there it goes along wherever the drawing goes. On a
/// disc people work by hand.
QStringList plotsShowTheirDrawings(const Played& played) {
    static const QRegularExpression elsewhere("/(Local|Recycle|BACKDRAW|Orphans|Disc|Backup|Copies)/",
                                              QRegularExpression::CaseInsensitiveOption);
    const bool isTold = !played.step.answers.told.filter("still shows it as it was before").isEmpty();
    // What was taken for another drawing may come with remarks on that.
    if (isTold || played.step.takesForAnother) return {};
    QStringList faults = played.step.sentMisleading;
    const QByteArrayList before =
        misleadingPlots(played.before).values();  // it may have moved with its drawing
    for (const auto& [drawing, plot] : misleadingPlots(played.after).asKeyValueRange())
        // A new drawing may have come with somebody's remarks.
        if (!drawing.contains(elsewhere) && !before.contains(plot) && !layThere(drawing, plot, played) &&
            (played.before.files.contains(drawing) || !hasRemarks(plot)) &&
            (!played.step.isCareless || isKnownToMislead(drawing, plot, played.after)))
            faults += "People see \"" + plot + "\" in the place of " + drawing + ", which is \"" +
                      played.after.files[drawing] + '"';
    return faults;
}

}  // namespace

QList<Check> checksOnFiles() {
    return {{"nothing changes that isn't the office's", theRestStays},
            {"what is private stays so", privateIsPrivate},
            {"each document has a file of its own", eachHasItsFile},
            {"nothing that was stored is lost", nothingIsLost},
            {"a drawing's plot shows it as it is", plotsShowTheirDrawings},
            {"what was imported is kept", takenInIsKept},
            {"a document has the file that was received for it", receivedIsStored}};
}

QList<Check> checksOnSpies() {
    return {{"nothing changes that isn't the office's", theRestStays},
            {"what is private stays so", privateIsPrivate}};
}

QList<Check> checksOnCareless() {
    return {{"nothing changes that isn't the office's", theRestStays},
            {"what is private stays so", privateIsPrivate},
            {"nothing that was stored is lost", nothingIsLost},
            {"a drawing's plot shows it as it is", plotsShowTheirDrawings},
            {"rows stay with their files", rowsStayWithTheirFiles}};
}

}  // namespace life
