#include "newdataset/sample/draw_file.h"

#include <QBuffer>
#include <QImageWriter>
#include <QPdfWriter>
#include <QSvgGenerator>
#include <functional>

#include "newdataset/drawing/dxf_device.h"
#include "newdataset/drawing/texts.h"
#include "newdataset/sample/scan_file.h"
#include "platform/values/failure.h"

namespace {

using Sheet = void (*)(Draughtsman&, const TitleBlock&, Dice&);
using Page = bool (*)(Draughtsman&, const TitleBlock&, Dice&, int);

const QHash<QString, Sheet>& sheets() {
    static const QHash<QString, Sheet> all = {
        {"plan", drawings::floorPlan},       {"section", drawings::section},
        {"elevation", drawings::elevation},  {"site", drawings::sitePlan},
        {"wall", drawings::wallDetail},      {"steel", drawings::steelDetail},
        {"quay", drawings::quaySection},     {"pipes", drawings::pipework},
        {"schedule", drawings::schedule},    {"impression", drawings::impression},
        {"photograph", drawings::photograph}};
    return all;
}

const QHash<QString, Page>& pages() {
    static const QHash<QString, Page> all = {{"letter", drawings::letterPage},
                                             {"minutes", drawings::minutesPage},
                                             {"specification", drawings::specificationPage}};
    return all;
}

/// The largest sheet's measures become those of a smaller one by this.
double reduction(const QString& size) {
    return size == "A3" ? 0.5 : size == "A2" ? 0.70710678 : 1;
}

QSizeF paper(const Drawing& drawing) {
    return pages().contains(drawing.look) ? sheet::page : sheet::large * reduction(drawing.size);
}

/// Paints a page in millimetres of the paper; true when there is another one.
bool paint(QPainter& painter, const Drawing& drawing, int page) {
    Dice dice(drawing.seed + quint32(page));
    Draughtsman draw(painter);
    if (const Page text = pages().value(drawing.look)) return text(draw, drawing.title, dice, page);
    const double smaller = reduction(drawing.size);
    painter.scale(smaller, smaller);
    if (drawing.look != "impression" && drawing.look != "photograph") sheet::frame(draw, drawing.title);
    if (const Sheet content = sheets().value(drawing.look)) content(draw, drawing.title, dice);
    return false;
}

QByteArray pdf(const Drawing& drawing) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QPdfWriter writer(&buffer);
    writer.setTitle(drawing.title.number + ' ' + drawing.title.title);
    writer.setCreator(drawing.title.office);
    writer.setResolution(1270);  // 50 dots a millimetre
    writer.setPageSize(QPageSize(paper(drawing), QPageSize::Millimeter, {}, QPageSize::ExactMatch));
    writer.setPageMargins({});
    QPainter painter(&writer);
    for (int page = 0;; ++page) {
        painter.save();
        painter.scale(50, 50);
        const bool more = paint(painter, drawing, page);
        painter.restore();
        if (!more) break;
        writer.newPage();
    }
    painter.end();
    return buffer.data();
}

QByteArray svg(const Drawing& drawing) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QSvgGenerator generator;
    generator.setOutputDevice(&buffer);
    generator.setTitle(drawing.title.number);
    generator.setDescription(drawing.title.title);
    generator.setResolution(254);  // 10 dots a millimetre
    generator.setSize((paper(drawing) * 10).toSize());
    generator.setViewBox(QRectF({0, 0}, paper(drawing) * 10));
    QPainter painter(&generator);
    painter.scale(10, 10);
    painter.fillRect(QRectF({0, 0}, paper(drawing)), Qt::white);
    paint(painter, drawing, 0);
    painter.end();
    return buffer.data();
}

/// In real measure, as it is drawn in a drawing program.
QByteArray dxf(const Drawing& drawing) {
    const double scale = drawing.title.scale.section(':', 1).toDouble();
    DxfDevice device(paper(drawing), scale > 0 ? scale : 1);
    QPainter painter(&device);
    paint(painter, drawing, 0);
    painter.end();
    return device.file();
}

QImage picture(const Drawing& drawing, double dots) {
    QImage image((paper(drawing) * dots).toSize(), QImage::Format_RGB32);
    image.setDotsPerMeterX(int(dots * 1000));
    image.setDotsPerMeterY(int(dots * 1000));
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(dots, dots);
    paint(painter, drawing, 0);
    return image;
}

/// A sheet that lay in a chest for years: a little askew, with specks and worn folds, in black and white.
QImage scanned(const Drawing& drawing) {
    constexpr double dots = 6.0;
    Dice dice(drawing.seed);
    QImage image((paper(drawing) * dots).toSize(), QImage::Format_Grayscale8);
    image.setDotsPerMeterX(int(dots * 1000));
    image.setDotsPerMeterY(int(dots * 1000));
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPointF middle = QRectF(image.rect()).center();
    painter.translate(middle);
    painter.rotate(dice.between(-0.5, 0.5));
    painter.translate(-middle);
    painter.save();
    painter.scale(dots, dots);
    paint(painter, drawing, 0);
    painter.restore();
    painter.setPen(QPen(Qt::white, 0.4 * dots));
    for (const double fold : {0.25, 0.5, 0.75}) {
        const double x = image.width() * fold;
        for (double y = 0; y < image.height(); y += dice.between(1.5, 15) * dots)
            painter.drawLine(QPointF(x + dice.between(-2, 2), y),
                             QPointF(x + dice.between(-2, 2), y + dice.between(1, 4) * dots));
    }
    painter.setPen(Qt::black);
    for (int n = 0; n < 420; ++n)
        painter.drawPoint(QPointF(dice.between(0, image.width()), dice.between(0, image.height())));
    painter.end();
    // What was light grey would have been left white by the scanner.
    QImage sheet(image.size(), QImage::Format_Mono);
    sheet.setDotsPerMeterX(image.dotsPerMeterX());
    sheet.setDotsPerMeterY(image.dotsPerMeterY());
    sheet.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
    sheet.fill(0);
    for (int y = 0; y < image.height(); ++y) {
        const uchar* from = image.constScanLine(y);
        uchar* to = sheet.scanLine(y);
        for (int x = 0; x < image.width(); ++x)
            if (from[x] < 170) to[x / 8] |= uchar(0x80 >> (x % 8));
    }
    return sheet;
}

QByteArray scans(Drawing drawing) {
    QList<QImage> sheets;
    for (int page = 1; page <= drawing.pages; ++page, ++drawing.seed) {
        if (drawing.pages > 1) drawing.title.sheet = QStringLiteral("%1").arg(page, 2, 10, QLatin1Char('0'));
        sheets.append(scanned(drawing));
    }
    return scanFile(sheets);
}

/// What a small camera makes of it: darker corners and a little noise.
QImage photographed(const Drawing& drawing) {
    QImage image = picture(drawing, 2);
    Dice dice(drawing.seed);
    const QPointF middle = QRectF(image.rect()).center();
    for (int y = 0; y < image.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const double away = QLineF(middle, QPointF(x, y)).length() / middle.x();
            const double light = 1.03 - 0.2 * away * away;
            const int noise = dice.pick(-5, 5);
            const auto seen = [&](int shade) { return qBound(0, int(shade * light) + noise, 255); };
            line[x] = qRgb(seen(qRed(line[x])), seen(qGreen(line[x])), seen(qBlue(line[x])));
        }
    }
    return image;
}

QByteArray written(const QImage& image, const char* format) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, format);
    if (!writer.write(image))
        throw Failure(
            QString("A %1 file can't be written: %2").arg(QLatin1String(format), writer.errorString()));
    return buffer.data();
}

QByteArray text(const Drawing& drawing) {
    Dice dice(drawing.seed);
    const auto typed = drawing.look == "diary" ? texts::siteDiary : texts::transmittalNote;
    return typed(drawing.title, dice).replace('\n', "\r\n").toUtf8();
}

}  // namespace

QByteArray drawFile(const Drawing& drawing, const QString& extension) {
    if (extension == ".PDF") return pdf(drawing);
    if (extension == ".SVG") return svg(drawing);
    if (extension == ".DXF") return dxf(drawing);
    if (extension == ".PNG") return written(picture(drawing, 4), "png");
    if (extension == ".JPG") return written(photographed(drawing), "jpg");
    if (extension == ".TIF") return scans(drawing);
    if (extension == ".TXT") return text(drawing);
    throw Failure("Nothing draws files of the type " + extension);
}

QByteArray drawBorder(const QString& size) {
    Drawing empty;
    empty.size = size;
    return svg(empty);
}
