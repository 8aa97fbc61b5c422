#include "docfiles/outdated_files.h"

#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/incoming_files.h"
#include "docfiles/local_files.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/drawing/apart/formats.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/read_only.h"
#include "platform/values/values.h"
#include "platform/wait/background.h"
#include "register/document_state.h"

namespace {

bool hasType(const QStringList& files, const QString& type) {
    return std::ranges::any_of(files,
                               [&](const QString& file) { return file.endsWith(type, Qt::CaseInsensitive); });
}

/// Whoever selects the drawing waits for this, and a file of a few bytes can claim to have any length. The
/// time has to do for long ones: an earlier plot keeps it.
bool isEarlierOne(const QString& plot, const QString& earlier) {
    constexpr qint64 longest = 100 << 20;
    if (!files::exists(earlier)) return false;  // which a look that fails doesn't tell
    if (files::size(plot) <= longest) return isCopyOf(plot, earlier);
    return files::size(plot) == files::size(earlier) && files::modified(plot) == files::modified(earlier);
}

/// People write into a .PDF where they can't open the drawing, and perhaps nobody has read that. What lies
/// beside a working copy, the document still has.
void keepRemarks(const QString& plot) {
    if (values::same(RemoveExtension(plot), workingBase()) || !files::exists(plot) || !hasRemarks(plot))
        return;
    const QString name = GetFileNameOfPath(RemoveExtension(plot));
    ask::message("Somebody has written into the earlier .PDF of " + name + ". It is at " +
                     keepInRecycle(plot, {.DRGNO = name}),
                 ask::Icon::Information);
}

void becomeEarlier(const QString& plot) {
    const QString earlier = plot + '~';
    // A disk may have made one file of two that are alike, and a file isn't moved to itself.
    if (isEarlierOne(plot, earlier)) return files::remove(plot);
    keepRemarks(earlier);
    files::move(plot, earlier);
}

}  // namespace

Plot plotOf(const QString& drawing) {
    if (values::same(GetExtension(drawing), u".PDF")) return {};
    const QString base = RemoveExtension(drawing), earlier = base + ".PDF~";
    Plot latest;
    // Some machines tell X.pdf, which a colleague has saved there, from X.PDF. Who restores a backup of the
    // folder gets the earlier one back under its old name.
    for (const QString& plot : {base + ".PDF", base + ".pdf"})
        if (fnFileExists(plot) && !isEarlierOne(plot, earlier) &&
            (latest.path.isEmpty() || files::modified(plot) > files::modified(latest.path)))
            latest.path = plot;
    return latest.path.isEmpty() && fnFileExists(earlier) ? Plot{earlier, true} : latest;
}

bool hasBeside(const DocRecord& document, const QString& file) {
    const QString there = fnSafeTrim(document.FILEDESC) + GetExtension(file);
    return isCopyOf(file, there) || isCopyOf(file, there + '~');
}

void outdatePlot(const QString& drawing, const QStringList& arrived) {
    if (values::same(GetExtension(drawing), u".PDF")) return;
    const QString plot = RemoveExtension(drawing) + ".PDF";
    if (hasType(arrived, ".PDF")) {
        // Who goes back to an earlier state gets its .PDF back, too, which is no earlier one then.
        quietly([&] {
            keepRemarks(plot + '~');
            files::remove(plot + '~');
        });
        return;
    }
    // There may be one of each name. A look that fails doesn't tell that there is none.
    bool wasThere = true;
    while (wasThere)
        if (!attempt("The .PDF beside " + drawing + " still shows it as it was before:\r\n", [&] {
                wasThere = files::exists(plot);
                if (wasThere) becomeEarlier(plot);
            }))
            return;
}

bool hasRemarks(const QString& plot, Stamps stamps) {
    bool has = false;
    quietly([&] {
        waits::inBackground([&] {
            const auto page = drawing::pdfFormat().open(files::native(plot), drawing::Stop())->page(0);
            has = page.hasRemarks && (stamps == Stamps::Count || !page.isOnlyStamped);
        });
    });
    return has;
}

namespace {

/// Gives what the user must be told of it.
QString recycleEarlier(const QString& file, const DocRecord& now) {
    QString told;
    attempt(file + " still lies beside the new file:\r\n", [&] {
        if (!files::exists(file) || isNamedByAnother(now, fnSafeTrim(now.FILEDESC))) return;
        requireOfficePlace(file);  // the row has been read anew since that was asked
        told = "The earlier " + GetFileNameOfPath(file) + " of " + sheetName(now) + " is at " +
               keepInRecycle(file, now);
        // Somebody may look at it in a program of his own.
        files::removeReadOnly(file);
    });
    return told;
}

}  // namespace

QString recycleEarlierType(const DocRecord& before, const DocRecord& now, const QStringList& arrived) {
    const QString type = fnSafeTrim(before.EXT);
    const bool isOther = !values::same(type, fnSafeTrim(now.EXT)) && !hasType(arrived, type);
    return isOther ? recycleEarlier(fnSafeTrim(before.DWGFILE), now) : QString();
}

QString recycleDrawingsOf(const DocRecord& plot, const QStringList& arrived) {
    if (!values::same(fnSafeTrim(plot.EXT), u".PDF")) return {};
    QStringList drawings, told;
    attempt("What lies beside " + fnSafeTrim(plot.DWGFILE) + " may be from before:\r\n",
            [&] { drawings = files::set(fnSafeTrim(plot.FILEDESC)); });
    for (const QString& file : std::as_const(drawings))
        if (isPlotted(file) && !hasType(arrived, GetExtension(file))) told += recycleEarlier(file, plot);
    told.removeAll(QString());
    if (!told.isEmpty()) told.prepend("What lay beside the earlier .PDF may not show what the new one does.");
    return told.join("\r\n");
}

QString recycleMarkups(const DocRecord& issued, const DocRecord& archived, const QStringList& arrived) {
    requireOfficePlace(issued.FILEDESC);
    QStringList kept, told;
    bool all = true;
    const auto mayGo = [&](const QString& file) {
        const QString type = fnGetFileExt(file);
        if (arrived.contains(type, Qt::CaseInsensitive)) return false;
        // Those that the release has copied from the revision before lie in the archive with it. What was
        // drawn since then is nowhere else, and perhaps nobody has read it.
        const bool isKept = isCopyOf(file, fnSafeTrim(archived.FILEDESC) + type) ||
                            attempt("Markups:\r\n", [&] { kept += keepInRecycle(file, issued); });
        all &= isKept;
        return isKept;
    };
    all &= DeleteMarkupFiles(issued.FILEDESC, issued.EXT, mayGo);
    if (!kept.isEmpty())
        told += "Markups were drawn on " + sheetName(issued) +
                " before it was issued. They are no longer on it, and are kept at\r\n" + kept.join("\r\n");
    if (!all) told += "Markups that couldn't be deleted are still on " + sheetName(issued);
    return told.join("\r\n");
}

QString noteOnLateMarkups(const DocRecord& document) {
    const bool isLate = isInRegister(document, u"ARCH") || statusOf(document) == Status::IssuedUnderChange;
    return isLate ? "Markups came home for " + sheetName(document) +
                        ", whose next revision doesn't have them. Tell whoever draws it"
                  : QString();
}
