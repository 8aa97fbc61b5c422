#include "newdataset/drawing/central_files.h"

#include <QBuffer>
#include <QImage>

#include "newdataset/drawing/draughtsman.h"
#include "newdataset/drawing/transmittal_templates.h"
#include "newdataset/drawing/user_guide.h"
#include "newdataset/sample/draw_file.h"
#include "platform/files/files.h"

namespace {

/// A small sheet with a folded corner and a band in the application's colour.
QByteArray icon(const QColor& colour, const QString& letters) {
    QImage image(32, 32, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(120, 126, 134), 1.4));
    painter.setBrush(Qt::white);
    painter.drawPolygon(QPolygonF({{5, 2}, {20, 2}, {27, 9}, {27, 30}, {5, 30}}));
    painter.drawPolyline(QPolygonF({{20, 2}, {20, 9}, {27, 9}}));
    painter.fillRect(QRectF(2, 14, 28, 11), colour);
    Draughtsman draw(painter);
    painter.setPen(Qt::white);
    draw.text({16, 23}, 7, letters, Draughtsman::Align::Centre, 0, true);
    painter.end();
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "ico");
    return buffer.data();
}

}  // namespace

void writeCentralFiles(const DataSet& set) {
    // A site's own files stay as they are.
    const auto write = [&](const QString& name, const QByteArray& content) {
        const QString path = set.centralPath + '\\' + name;
        if (!files::exists(path)) files::write(path, content);
    };
    for (const QString& size : QStringList{"A1", "A2", "A3"})
        write("BORDERS\\" + size + ".SVG", drawBorder(size));
    // What stands between a number and its revision, as Create gives them: a later revision that arrives as a
    // file is known by it.
    write("SEPARATOR.TXT", "-\r\n");
    write("BORDERS\\NOTE.TXT", "\r\n");
    write("BORDERS\\TRANSMITTAL.HTML", templates::htmlTransmittal());
    write("BORDERS\\TRANSMITTAL.DOCX", templates::docxTransmittal());
    write("BORDERS\\XMTBLANK.DOC", templates::rtfTransmittal());
    // The guide is that of the version, unless a site has put its own there.
    if (const QString guide = set.centralPath + "\\help\\Vmuserguide.pdf";
        !files::exists(guide) || isUserGuide(files::read(guide)))
        files::write(guide, userGuide());
    const struct {
        QString application, letters;
        QColor colour;
    } icons[] = {{"XLS", "XLS", {34, 116, 71}},     {"PDF", "PDF", {188, 52, 44}},
                 {"DRAWING", "SVG", {28, 98, 160}}, {"DXF", "DXF", {20, 118, 128}},
                 {"PICTURE", "PNG", {64, 132, 72}}, {"PHOTO", "JPG", {150, 110, 40}},
                 {"SCAN", "TIF", {124, 92, 52}},    {"NOTE", "TXT", {96, 102, 112}}};
    for (const auto& one : icons) write("ICONS\\" + one.application + ".ICO", icon(one.colour, one.letters));
}
