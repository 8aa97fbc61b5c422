#include "viewer/view_plan.h"

#include "docfiles/applications.h"
#include "docfiles/outdated_files.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/drawing/formats.h"
#include "platform/files/files.h"
#include "platform/programs/associations.h"
#include "register/document_files.h"
#include "startup/operations.h"

namespace {

const QString insufficient = QStringLiteral("Insufficient\r\nRights"),
              unavailable = QStringLiteral("File Unavailable");

/// The name of the program that people would open such a file with; empty when there is none.
QString programFor(const QString& extension) {
    const QString listed = GetAppNameForExt(extension);
    if (!listed.isEmpty()) return listed;
    const auto associated = programs::associated(extension);
    return associated ? associated->name : QString();
}

bool canBeDrawn(const QString& path, const QString& extension) {
    return drawing::formatOf(files::native(path), extension) != nullptr;
}

QString pageForMissingFile() {
    return glb_strCentralPath.trimmed() + "\\BORDERS\\DOCUMENT UNAVAILABLE.DOC";
}

QString pageForDamagedFile() {
    return glb_strCentralPath.trimmed() + "\\Borders\\VM-Failed.Doc";
}

/// Without a path unless the site has that page, in a form that can be drawn.
ViewPlan showing(const QString& page) {
    if (!fnFileExists(page) || !canBeDrawn(page, GetExtension(page))) return {};
    return {.path = page, .extension = GetExtension(page)};
}

}  // namespace

bool isStandInPage(const QString& path) {
    return values::same(path, pageForMissingFile()) || values::same(path, pageForDamagedFile());
}

ViewPlan planForDamagedFile() {
    return showing(pageForDamagedFile());
}

ViewPlan planView(const DocRecord& document) {
    if (const QString against = objectionTo(Operation::View, document); !against.isEmpty())
        return {.title = insufficient, .reason = against};
    return planView(fnSafeTrim(document.DWGFILE), fnSafeTrim(document.EXT));
}

ViewPlan planView(const QString& path, const QString& extension) {
    if (!glb_blnSecViewDoc)
        return {.title = insufficient, .reason = "You don't have the right to view documents."};

    const QString kind = (extension.isEmpty() ? GetExtension(path) : extension).toUpper();
    QString problem;
    if (path.isEmpty()) return {.title = unavailable, .reason = "The document has no file."};
    if (!fnFileExists(path, &problem)) {
        if (const ViewPlan page = showing(pageForMissingFile()); !page.path.isEmpty()) return page;
        return {.title = unavailable, .reason = problem.isEmpty() ? "There is no file " + path : problem};
    }
    if (canBeDrawn(path, kind)) return {.path = path, .extension = kind};

    const QString cannot =
        (kind.isEmpty() ? "Files without an extension" : kind.mid(1) + " files") + " can't be shown here.";
    if (const Plot plot = plotOf(path); !plot.path.isEmpty() && canBeDrawn(plot.path, ".PDF"))
        return {.path = plot.path,
                .extension = ".PDF",
                .note = cannot + " This is the .PDF beside it" +
                        (plot.isEarlier || isNewerCopy(path, plot.path) ? ", which is older." : "."),
                .isEarlier = plot.isEarlier};
    const QString program = programFor(kind);
    return {.title = unavailable,
            .reason = cannot + (program.isEmpty() ? " No program for them is set up on this workstation."
                                                  : "\r\nThey open in " + program + ".")};
}
