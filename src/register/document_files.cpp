#include "register/document_files.h"

#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/wait/background.h"
#include "register/document_state.h"

namespace {

/// What an incoming document says about itself stays with the delivery.
const QString sideFile = QStringLiteral(".V_I");

bool wanted(const files::Step& step, const FilesToCopy& which) {
    const QString extension = fnGetFileExt(step.from);
    if (values::same(extension, sideFile)) return false;
    const bool redline = which.redlineExts.contains(extension.mid(1), Qt::CaseInsensitive);
    if (!redline && (which.onlyRedlines || (which.keepExisting && files::exists(step.to)))) return false;
    return !which.only || which.only(step.from, step.to);
}

}  // namespace

bool isNewerCopy(const QString& file, const QString& other) {
    constexpr qint64 toleranceMs = 2000;
    return !files::exists(other) || files::modified(other).msecsTo(files::modified(file)) > toleranceMs;
}

void reportMissingFileName(const QString& source, const QString& target) {
    ask::message(
        "There is a serious problem. Vellumark has been asked to move a file\r\n"
        "without a description. This can't be done. Please note the name of the file you were\r\n"
        "working on, and copy the file\r\n" +
            glb_strLocalPath.trimmed() + "\\FOLIANT.* to somewhere safe",
        ask::Icon::Exclamation, "Vellumark");
    ask::message("The Input file location is " + source + "\r\nThe Output file location is " + target,
                 ask::Icon::Information);
}

QDateTime storedAt(const DocRecord& document) {
    return fnFileExists(document.DWGFILE) ? files::modified(document.DWGFILE) : QDateTime();
}

QString markOfFile(const DocRecord& document) {
    const QDateTime stored = storedAt(document);
    return stored.isValid()
               ? QString("%1 %2").arg(files::size(document.DWGFILE)).arg(stored.toMSecsSinceEpoch())
               : QString();
}

QString objectionToStoredSince(const DocRecord& document, const QString& seen) {
    return markOfFile(document) == seen
               ? QString()
               : "Somebody has stored " + sheetName(document) + " meanwhile.\r\nLook at it first";
}

bool fnMoveFile(const QString& source, const QString& target, const FilesToCopy& which) {
    const QString from = fnSafeTrim(source), to = fnSafeTrim(target);
    if (from.isEmpty() || to.isEmpty()) {
        reportMissingFileName(from, to);
        return false;
    }
    const FileWork work{.routine = "fnMoveFile:",
                        .title = "Vellumark File Error - File Not Recovered",
                        .lost = "If you select Cancel ALL Changes will be lost"};
    return attemptOnFiles(work, [&] {
        QList<files::Step> steps;
        for (const QString& file : files::setToTransfer(from))
            if (const files::Step step{file, to + file.mid(from.size())}; wanted(step, which))
                steps.append(step);
        if (steps.isEmpty()) return;
        files::createFolder(SplitPath(to).folder);
        // Drawings may have hundreds of megabytes. Windows can only let go of a file in their own thread.
        for (const files::Step& step : steps) files::handOver(step.to);
        waits::inBackground([&] { files::copyAll(steps); });
    });
}

void AddFileDescAlias(const QString& before, const QString& now) {
    const BorrowedTable aliases("ALIAS", "CRVDB");
    aliases->execute(
        "INSERT INTO " + aliases.quoted() + " ([oldfiledesc],[NewFileDesc],[Changedate]) VALUES (?,?,?)",
        {fnSafeTrim(before), fnSafeTrim(now), clocks::now()});
}
