#include "newdataset/sample/share.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

namespace {

/// A first layout in which both the list and the drawing can be read on a small screen. The window's place is
/// left open (four zeros), so that the program chooses it; the panes' shares follow.
const SampleShare share("layout", [](const Sample& sample) {
    const QString file = sample.set.localPath + "\\SCREEN.DAT";
    if (!files::exists(file))
        files::writeLines(file, {"0", "0", "0", "0", "0.4", "0.64", "0.6", "0.64", "0.36"});
});

}  // namespace
