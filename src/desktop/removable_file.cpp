#include "desktop/removable_file.h"

#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "startup/state.h"

namespace {

/// The place of a file in the removable drive of this workstation; where the data set names none, the place
/// that was noted. Empty for a document without a place: an extension alone is no file.
QString onMedium(const QString& noted, const QString& extension) {
    const QString place = fnSafeTrim(noted);
    if (place.isEmpty()) return {};
    QString drive = fnSafeTrim(glb_strRemDrive);
    if (drive.isEmpty()) return place + extension;
    if (drive.size() == 1) drive += ':';
    return fnAddBackslash(drive) + SplitPathRoot(place).rest + extension;
}

}  // namespace

std::optional<QString> FindRemovableFile(const DocRecord& document) {
    const QString extension = fnSafeTrim(document.EXT);
    const QString file = fnSafeTrim(document.FILEDESC);
    const QString noted = onMedium(document.LOCATION, extension);
    const QString registered = onMedium(document.FILEDESC, extension);
    if (!noted.isEmpty() && fnFileExists(noted)) return noted;

    const QString where = noted.isEmpty() ? registered : noted;
    if (where.isEmpty()) return {};
    const ask::Answer answer = ask::message(
        {.text = "The file you selected is stored on a removeable drive\r\nnoted as : " +
                 fnSafeTrim(document.LOCATIONNOTE) + "      ( " + where +
                 " )\r\nPlease insert the Removeable media now, or select cancel. OK to continue ?",
         .icon = ask::Icon::Question,
         .buttons = ask::Buttons::OkCancel});
    if (answer != ask::Answer::Ok) return {};
    for (const QString& path : {noted, file.isEmpty() ? QString() : file + extension, registered})
        if (!path.isEmpty() && fnFileExists(path)) return path;
    return {};
}
