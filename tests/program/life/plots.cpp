#include "program/life/plots.h"

#include "docfiles/outdated_files.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"

namespace life {

namespace {

const QByteArray head = "%PDF, a plot of\n", remarks = "Remarks of ";

}  // namespace

QByteArray asPlotted(const QByteArray& drawing) {
    return head + QByteArray(drawing).replace('#', '=');  // nobody has written these lines here
}

QByteArray withRemarks(const QByteArray& plot) {
    return (plot.startsWith(head) ? plot : head) + remarks + clocks::now().toString(Qt::ISODate).toUtf8() +
           '\n';
}

bool hasRemarks(const QByteArray& plot) {
    return plot.contains(remarks);
}

QByteArray drawingIn(const QByteArray& content) {
    return content.startsWith(head) ? content.mid(head.size()).replace('=', '#') : content;
}

bool Plotted::isMisleading() const {
    return plot.startsWith(head) && plot != drawing && plot != asPlotted(drawing);
}

Plotted plottedAt(const DocRecord& document) {
    const Plot plot = plotOf(document.DWGFILE);
    const bool isNow = !plot.path.isEmpty() && !plot.isEarlier;
    return {files::read(document.DWGFILE), isNow ? files::read(plot.path) : QByteArray(), document.EXT};
}

}  // namespace life
