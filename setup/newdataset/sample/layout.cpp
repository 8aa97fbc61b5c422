#include "newdataset/sample/share.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

namespace {

/// A first layout in which lists and drawings can be read on a small screen. A workstation's own stays.
const SampleShare share("layout", [](const Sample& sample) {
    const auto write = [&](const QString& name, const QStringList& lines) {
        const QString file = sample.set.localPath + '\\' + name;
        if (!files::exists(file)) files::writeLines(file, lines);
    };
    // The desktop's place is left to the program (four zeros); the panes' shares follow.
    write("SCREEN.DAT", {"0", "0", "0", "0", "0.4", "0.64", "0.6", "0.64", "0.36"});
    // Left, top, width and height in twips, and whether Document Info is shown.
    write("Vm2kView.cfg", {"Vellumark - Viewer Settings", "0", "0", "14400", "10800", "False"});
});

}  // namespace
