#include "program/life/plots.h"

#include "platform/files/files.h"

namespace life {

namespace {

const QByteArray head = "%PDF, a plot of\n";

}  // namespace

QByteArray asPlotted(const QByteArray& drawing) {
    return head + QByteArray(drawing).replace('#', '=');  // nobody has written these lines here
}

bool Plotted::isMisleading() const {
    return plot.startsWith(head) && plot != drawing && plot != asPlotted(drawing);
}

Plotted plottedAt(const DocRecord& document) {
    const QString plot = document.FILEDESC + ".PDF";
    return {files::read(document.DWGFILE), files::exists(plot) ? files::read(plot) : QByteArray(),
            document.EXT};
}

}  // namespace life
