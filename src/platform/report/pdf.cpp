#include <QBuffer>
#include <QPdfWriter>

#include "platform/report/pages.h"
#include "platform/report/save.h"
#include "platform/values/failure.h"

namespace report {

QByteArray toPdf(const Pages& pages) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QPdfWriter writer(&buffer);
    writer.setTitle(pages.document().title);
    writer.setCreator(QStringLiteral("Vellumark"));
    writer.setResolution(1440);
    QPageLayout paper = pages.document().page();
    paper.setMode(QPageLayout::FullPageMode);
    writer.setPageLayout(paper);
    QPainter painter;
    if (!painter.begin(&writer)) throw Failure(QStringLiteral("The PDF could not be made"));
    for (int page = 0; page < pages.count(); ++page) {
        if (page > 0) writer.newPage();
        pages.paint(painter, page);
    }
    painter.end();
    return buffer.data();
}

}  // namespace report
