#include "desktop/additions.h"

#include "docfiles/file_copies.h"
#include "docfiles/office_places.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/files/administered.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/files/ordinary.h"
#include "platform/values/values.h"
#include "register/doc_record.h"
#include "startup/operations.h"

namespace {

QString listFile() {
    return glb_strCentralPath.trimmed() + "\\ADDITION.DAT";
}

/// Where everybody at the office can write: its share, or on this computer's own drive its folder alone.
QString sharedFolder() {
    const QString central = glb_strCentralPath.trimmed();
    return central.startsWith("C:", Qt::CaseInsensitive) ? central.section('\\', 0, -2) + '\\'
                                                         : SplitPathRoot(central).root;
}

/// Whatever letter or link the list reaches it by. Whoever puts a link into the share, which leads away from
/// there, makes no program this computer's own.
bool isOnShare(QString program) {
    program.replace('/', '\\');
    if (!program.contains(':')) return !files::isAdministeredPlace(program);  // it may lie on any disc
    const auto lies = [shared = sharedFolder()](const QString& place) {
        return files::isShared(place) || files::leadsInto(shared, place);
    };
    if (lies(program)) return true;
    for (qsizetype end = program.lastIndexOf('\\'); end > 0; end = program.lastIndexOf('\\', end - 1))
        if (lies(program.first(end + 1))) return true;
    return false;
}

/// Everybody can write to the office's folder. Unless a list or a program there shows that an administrator
/// has put it there, the person decides whether to start it. Gives the program's path, or nothing.
QString wantedProgram(const Addition& addition, files::Administered& program) {
    const bool isShared = isOnShare(addition.program);
    const QString doubtful = !addition.isAdministrators ? listFile()
                             : isShared && !program     ? addition.program
                                                        : QString();
    if (doubtful.isEmpty()) return isShared ? program.program() : addition.program;
    return ask::confirmed("Do you know this program, and want to start it ?\r\n\"" +
                              pathToShow(addition.program) + "\"\r\n\r\nAnybody could have written " +
                              doubtful + "\r\nAn administrator can stop this question from coming up:\r\n" +
                              files::howToAdminister(doubtful),
                          ask::Icon::Exclamation, ask::productName, 2)
               ? addition.program
               : QString();
}

/// The companion file, which is there now; else the person knows why not. What the program does with it may
/// be for others, and it follows any link. A document that is itself of that type is only shown: it is edited
/// by checking it out, which nobody can once it is issued.
QString companionOf(const DocRecord& document, const QString& suffix) {
    const QString file = document.FILEDESC.trimmed() + suffix;
    const bool isItself = values::same(suffix, fnSafeTrim(document.EXT));
    if (refused(objectionToPlace(file))) return {};
    QString there;
    const auto look = [&] {
        if (!files::exists(file)) return;
        (void)ordinary::beginning(files::native(file), 1);
        there = isItself ? copyToLookAt(file) : file;
    };
    if (!attempt("Addition:", look) || !there.isEmpty()) return there;
    if (refused(isItself ? "File not found: " + file : objectionTo(Operation::Change, document))) return {};
    const QString blank = glb_strCentralPath.trimmed() + "\\BORDERS\\BLANK" + suffix;
    if (fnFileExists(blank)) return subFileCopy(blank, file, true, true) ? file : QString();
    ask::message("No Seed File Found\r\nBLANK" + suffix, ask::Icon::Exclamation, "Warning!!");
    return {};
}

}  // namespace

QList<Addition> readAdditions() {
    QList<Addition> additions;
    // The desktop comes up without them, too.
    attempt("The additions in " + listFile() + " can't be offered\r\n", [&] {
        const files::Administered list(listFile());
        for (const MapEntry& line : LoadMapFile(list ? list.path() : listFile()))
            additions.append({line.MapKey, line.MapValue, line.MapExtra.trimmed(), bool(list)});
    });
    return additions;
}

void runAddition(const Addition& addition, const DocRecord& document) {
    if (document.FILEDESC.trimmed().isEmpty() || refused(objectionTo(Operation::View, document))) return;
    if (!fnFileExists(addition.program)) {
        ask::message("Addition Runfile Not Found", ask::Icon::Critical, "Warning !!");
        return;
    }
    files::Administered held(addition.program);
    const QString program = wantedProgram(addition, held);
    if (program.isEmpty()) return;
    const QString file = companionOf(document, addition.suffix);
    if (file.isEmpty()) return;
    Displaymes("Launching Addition\r\n" + addition.caption, "WAIT");
    glb_strWaitTitle = addition.caption;
    RunProgramAndWait(programs::Command{program, {}}.opening(file));
}
