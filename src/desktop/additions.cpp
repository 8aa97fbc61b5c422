#include "desktop/additions.h"

#include "foundation/file_helpers.h"
#include "foundation/please_wait.h"
#include "foundation/state.h"
#include "platform/ask/ask.h"
#include "platform/files/administered.h"
#include "register/doc_record.h"
#include "startup/operations.h"

namespace {

QString listFile() {
    return glb_strCentralPath.trimmed() + "\\ADDITION.DAT";
}

/// Everybody can write to the office's folder, so a list or a program there must show that an administrator
/// has put it there. Gives the program's path, or tells the person why not.
QString trustedProgram(const Addition& addition, const files::Administered& program) {
    const QString office = glb_strCentralPath.trimmed().section('\\', 0, -2) + '\\';
    const bool isShared = addition.program.startsWith(office, Qt::CaseInsensitive);
    const QString doubtful = !addition.isAdministrators ? listFile()
                             : isShared && !program     ? addition.program
                                                        : QString();
    if (doubtful.isEmpty()) return isShared ? program.path() : addition.program;
    ask::message(addition.program + " has not been started: anybody could have written\r\n" + doubtful +
                     "\r\n\r\nIf it comes from your administrator, he can let it start:\r\n" +
                     files::howToAdminister(doubtful),
                 ask::Icon::Exclamation);
    return {};
}

/// The companion file is there now, or the person knows why not.
bool prepareCompanion(const DocRecord& document, const QString& file, const QString& suffix) {
    if (fnFileExists(file)) return true;
    if (refused(objectionTo(Operation::Change, document))) return false;
    const QString blank = glb_strCentralPath.trimmed() + "\\BORDERS\\BLANK" + suffix;
    if (fnFileExists(blank)) return subFileCopy(blank, file, true, true);
    ask::message("No Seed File Found\r\nBLANK" + suffix, ask::Icon::Exclamation, "Warning!!");
    return false;
}

}  // namespace

QList<Addition> readAdditions() {
    QList<Addition> additions;
    const files::Administered list(listFile());
    for (const MapEntry& line : LoadMapFile(list ? list.path() : listFile()))
        additions.append({line.MapKey, line.MapValue, line.MapExtra.trimmed(), bool(list)});
    return additions;
}

void runAddition(const Addition& addition, const DocRecord& document) {
    const QString name = document.FILEDESC.trimmed();
    if (name.isEmpty() || refused(objectionTo(Operation::View, document))) return;
    if (!fnFileExists(addition.program)) {
        ask::message("Addition Runfile Not Found", ask::Icon::Critical, "Warning !!");
        return;
    }
    const files::Administered held(addition.program);
    const QString program = trustedProgram(addition, held);
    if (program.isEmpty()) return;
    const QString file = name + addition.suffix;
    if (!prepareCompanion(document, file, addition.suffix)) return;
    Displaymes("Launching Addition\r\n" + addition.caption, "WAIT");
    glb_strWaitTitle = addition.caption;
    RunProgramAndWait(programs::Command{program, {}}.opening(file));
}
