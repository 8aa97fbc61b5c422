#include "desktop/additions.h"

#include "foundation/file_helpers.h"
#include "foundation/please_wait.h"
#include "foundation/state.h"
#include "platform/ask/ask.h"
#include "register/doc_record.h"

namespace {

/// The companion file is there now, or the person knows why not.
bool prepareCompanion(const QString& file, const QString& suffix) {
    if (fnFileExists(file)) return true;
    const QString blank = glb_strCentralPath.trimmed() + "\\BORDERS\\BLANK" + suffix;
    if (fnFileExists(blank)) return subFileCopy(blank, file, true, true);
    ask::message("No Seed File Found\r\nBLANK" + suffix, ask::Icon::Exclamation, "Warning!!");
    return false;
}

}  // namespace

QList<Addition> readAdditions() {
    QList<Addition> additions;
    for (const MapEntry& line : LoadMapFile(glb_strCentralPath.trimmed() + "\\ADDITION.DAT"))
        additions.append({line.MapKey, line.MapValue, line.MapExtra.trimmed()});
    return additions;
}

void runAddition(const Addition& addition, const DocRecord& document) {
    const QString name = document.FILEDESC.trimmed();
    if (name.isEmpty()) return;
    if (!fnFileExists(addition.program)) {
        ask::message("Addition Runfile Not Found", ask::Icon::Critical, "Warning !!");
        return;
    }
    const QString file = name + addition.suffix;
    if (!prepareCompanion(file, addition.suffix)) return;
    Displaymes("Launching Addition\r\n" + addition.caption, "WAIT");
    glb_strWaitTitle = addition.caption;
    RunProgramAndWait({addition.program, {file}});
}
