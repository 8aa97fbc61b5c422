#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"

#include <QFileInfo>
#include <QScopeGuard>

#include "docfiles/file_copies.h"
#include "docfiles/office_places.h"
#include "docfiles/session/edit_session.h"
#include "docfiles/viewer_windows.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/afterwards.h"
#include "platform/database/data_file.h"
#include "platform/database/reach.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/held.h"
#include "platform/files/links.h"
#include "platform/files/lock.h"
#include "platform/files/read_only.h"
#include "platform/values/failure.h"
#include "platform/wait/background.h"
#include "register/document_files.h"
#include "register/document_marks.h"

namespace {

/// What an incoming document says about itself stays with the delivery.
const QString deliveryNote = QStringLiteral(".V_I");
constexpr qint64 noticeableSize = 4 << 20;
constexpr qsizetype noticeablyMany = 100;  ///< small files

bool sameFile(const QString& one, const QString& other) {
    const QFileInfo first(files::native(one));
    return first.exists() && first == QFileInfo(files::native(other));
}

/// From each member to its place under the other base name, unless it lies there already.
QList<files::Step> stepsOf(const QString& source, const QString& target,
                           files::Look look = files::Look::Again) {
    QList<files::Step> steps;
    for (const QString& file : files::set(source, look))
        if (const files::Step step{file, target + fnGetFileExt(file)}; !sameFile(step.from, step.to))
            steps.append(step);
    return steps;
}

/// For a document that seems to have no files: its folder may have gone while they were looked for, and it
/// would go on without them.
void requireFolder(const QString& source) {
    (void)files::setToTransfer(source, files::Look::AsKnown);
}

bool hasExtension(const QString& path, const QString& extension) {
    return values::same(fnGetFileExt(path), extension);
}

bool onFiles(const std::function<void()>& work) {
    return attemptOnFiles({.routine = "MoveFile:",
                           .title = "Vellumark File Error - File Not Recovered",
                           .lost = "If you select Cancel ALL Changes will be lost"},
                          work);
}

void run(const Transfer& transfer) {
    QStringList sources;
    qint64 size = 0;
    for (const files::Step& step : transfer.steps) {
        sources += step.from;
        size += files::size(step.from);
        if (transfer.mustBeFree) files::handOver(step.from);
    }
    if (const QString held = transfer.mustBeFree ? files::held(sources) : QString(); !held.isEmpty())
        throw Failure("Another program has the file open: " + held, failures::permissionDenied);

    const auto work = [&] {
        transfer.move            ? files::moveAll(transfer.steps)
        : transfer.isFromOutside ? files::copyAllFromOutside(transfer.steps)
                                 : files::copyAll(transfer.steps);
    };
    const bool isQuick = size < noticeableSize && sources.size() < noticeablyMany;
    if (isQuick || std::ranges::any_of(sources, &database::isOpenFile)) return work();
    // Windows can only let go of a file in their own thread.
    for (const files::Step& step : transfer.steps) {
        files::handOver(step.to);
        if (transfer.move) files::handOver(step.from);
    }
    waits::inBackground(work);
}

bool bothNamed(const QString& source, const QString& target) {
    if (source.isEmpty() || target.isEmpty()) reportMissingFileName(source, target);
    return !source.isEmpty() && !target.isEmpty();
}

bool areOfficePlaces(const QString& source, const QString& target) {
    return attempt("MoveFile:", [&] {
        for (const QString& base : {source, target}) requireOfficePlace(base);
    });
}

/// Of the sources of some steps, or of their targets.
FileStamps stampsAt(QString files::Step::*end, const QList<files::Step>& steps) {
    QStringList paths;
    for (const files::Step& step : steps) paths += step.*end;
    return stampsOfFiles(paths);
}

/// Deletes the files that a document's row has left. What was stored among them since they were copied, by a
/// check-in or as a markup, follows the document first.
void leave(const QString& from, const QString& to, const FileStamps& originals, const FileStamps& copies) {
    const QList<files::Step> steps = stepsOf(from, to);
    const FileStamps here = stampsAt(&files::Step::from, steps);
    QStringList leaving;
    for (const files::Step& step : steps) leaving += step.from;
    files::fillLinksTo(leaving);
    for (const files::Step& step : steps) {
        if (hasExtension(step.from, deliveryNote)) continue;
        if (const QString type = fnGetFileExt(step.from).toUpper(); here[type] != originals[type]) {
            if (stampsOfFiles(files::set(to)).value(type) != copies[type])
                throw Failure("It was changed in both places: " + step.from);
            files::copy(step.from, step.to);
        }
        // What can't be deleted is a copy too many.
        quietly([&] { files::removeReadOnly(step.from); });
    }
}

/// Of two who copy or move files to one name at once, the loser would take the winner's for his own copies.
/// While the person is asked to close a program, nobody waits for the names.
struct Names {
    std::optional<files::Lock> to, from;

    bool whileLocked(const std::function<void()>& work) {
        return onFiles([&] {
            auto free = qScopeGuard([this] { to.reset(), from.reset(); });
            work();
            free.dismiss();
        });
    }
};

void requireOnlyCopies(const QStringList& present, const QString& from, const QString& to) {
    if (!areCopies(present, from)) throw Failure("There are files of this name already: " + to);
}

void withoutDeliveryNote(QList<files::Step>& steps) {
    steps.removeIf([](const files::Step& step) { return hasExtension(step.from, deliveryNote); });
}

/// Calls store, and takes the copies away again when that answers False.
bool storeOrTakeBack(const QList<files::Step>& copied, const QStringList& before,
                     const std::function<bool()>& store) {
    const database::Doubt doubt;
    if (store()) return true;
    for (const files::Step& step : copied)
        if (!doubt && !before.contains(step.to, Qt::CaseInsensitive))
            quietly([&] { files::removeReadOnly(step.to); });
    return false;
}

bool duplicate(const QString& from, const QString& to, const std::function<bool()>& store) {
    Names names;
    Transfer transfer;
    QStringList before;
    const bool copied = names.whileLocked([&] {
        files::createFolder(SplitPath(to).folder);
        names.to.emplace(to);
        before = files::set(to);
        requireOnlyCopies(before, from, to);
        transfer.steps = stepsOf(from, to, files::Look::AsKnown);
        if (transfer.steps.isEmpty()) return requireFolder(from);
        withoutDeliveryNote(transfer.steps);
        run(transfer);
    });
    return copied && storeOrTakeBack(transfer.steps, before, store);
}

bool relocate(const QString& from, const QString& to, const std::function<bool()>& store) {
    Names names;
    Transfer transfer{.mustBeFree = true};
    FileStamps originals, copies;
    QStringList before;
    const bool copied = names.whileLocked([&] {
        transfer.steps.clear();  // a colleague may have moved the document while a program was being closed
        if (stepsOf(from, to, files::Look::AsKnown).isEmpty() && stepsOf(from, to).isEmpty())
            return requireFolder(from);
        files::createFolder(SplitPath(to).folder);
        names.to.emplace(to);
        // Nobody may move the document back onto files that are about to go. Without this lock they stay.
        quietly([&] { names.from.emplace(from); });
        before = files::set(to);
        transfer.steps = stepsOf(from, to);
        originals = stampsAt(&files::Step::from, transfer.steps);
        withoutDeliveryNote(transfer.steps);
        if (transfer.steps.isEmpty()) return requireFolder(from);
        requireOnlyCopies(before, from, to);
        run(transfer);
        copies = stampsAt(&files::Step::to, transfer.steps);
    });
    if (!copied || !storeOrTakeBack(transfer.steps, before, store)) return false;
    if (names.from)
        attempt(
            "A file that was changed during the move has stayed at " + from + "\r\n",
            [&] { leave(from, to, originals, copies); }, ask::Icon::Exclamation);
    return true;
}

}  // namespace

void DropView(const QString& base) {
    attempt("DropView:", [&] {
        for (const QString& file : files::set(fnSafeTrim(base), files::Look::AsKnown)) files::handOver(file);
        // Second, because a file that is merely closed has its viewer settings written beside it.
        if (auto* windows = provided<ViewerWindows>()) windows->empty();
    });
}

bool transferFiles(const Transfer& transfer) {
    return onFiles([&] { run(transfer); });
}

void transferOrThrow(const Transfer& transfer) {
    run(transfer);
}

bool MoveFile(const QString& source, const QString& target, MoveMode mode, const QString& skipExtension) {
    const QString from = fnSafeTrim(source), to = fnSafeTrim(target);
    return bothNamed(from, to) && onFiles([&] {
               Transfer transfer{.move = mode == MoveMode::Clear};
               QStringList obsolete;
               const bool clears = mode == MoveMode::Clear || mode == MoveMode::Clear2;
               const auto look = clears ? files::Look::Again : files::Look::AsKnown;
               for (const files::Step& step : stepsOf(from, to, look)) {
                   if (mode == MoveMode::Redlines && hasExtension(step.from, skipExtension)) continue;
                   if (mode != MoveMode::Clear2 && !hasExtension(step.from, deliveryNote))
                       transfer.steps.append(step);
                   else if (clears && files::exists(step.to))
                       obsolete.append(step.from);
               }
               run(transfer);
               for (const QString& file : obsolete) files::removeReadOnly(file);
           });
}

bool duplicateSet(const QString& source, const QString& target, const std::function<bool()>& store) {
    const QString from = fnSafeTrim(source), to = fnSafeTrim(target);
    return bothNamed(from, to) && areOfficePlaces(from, to) &&
           ask::tellAfterwards([&] { return duplicate(from, to, store); });
}

bool relocateSet(const QString& source, const QString& target, const std::function<bool()>& store) {
    const QString from = fnSafeTrim(source), to = fnSafeTrim(target);
    return bothNamed(from, to) && areOfficePlaces(from, to) &&
           ask::tellAfterwards([&] { return relocate(from, to, store); });
}

QString freeBase(const QString& base) {
    QString name = base;
    for (int number = 2; !files::set(name).isEmpty(); ++number) name = base + '_' + QString::number(number);
    return name;
}

bool DeleteFileSet(const QString& base) {
    QString problem;
    for (const QString& file : files::set(base == "FOLIANT" ? workingBase() : fnSafeTrim(base))) try {
            files::removeReadOnly(file);
        } catch (const Failure& failure) {
            problem = failure.description();
        }
    if (!problem.isEmpty())
        ask::message("Unable to carry out important function (Deleting Files)\r\n" + problem,
                     ask::Icon::Critical);
    return problem.isEmpty();
}

bool DeleteMarkupFiles(const QString& base, const QString& ownExtension,
                       const std::function<bool(const QString& file)>& mayGo) {
    QStringList extensions = LoadRedlineExts() + QStringList{"RDL", "XQV", usualRedlineExt};
    for (int layer = 0; layer <= 20; ++layer) extensions += values::format(layer, u"000");
    bool all = true;
    for (const QString& file : files::set(fnSafeTrim(base)))
        if (!hasExtension(file, fnSafeTrim(ownExtension)) &&
            (extensions.contains(fnGetFileExt(file).mid(1), Qt::CaseInsensitive) ||
             drawing::isMarkupFile(file)))
            all &= (mayGo && !mayGo(file)) || fnDeleteFile(file);
    return all;
}

void TidyBoundaryRep(const QString& base) {
    const QString file = fnSafeTrim(base) + ".BRP";
    if (fnFileExists(file) && ask::confirmed("Modeler Boundary Rep file found\r\nDelete ?",
                                             ask::Icon::Question, "Vellumark - Tidy"))
        fnDeleteFile(file);
}

QString GetFileBase(const QString& path) {
    if (path.size() >= 3) return fnNameWithoutExt(path);
    ask::message("Unusable File descriptor", ask::Icon::Critical);
    return {};
}

bool fnIsFileNewer(const QString& path, const QString& other) {
    return fnFileExists(path) && (!fnFileExists(other) || files::modified(path) > files::modified(other));
}
