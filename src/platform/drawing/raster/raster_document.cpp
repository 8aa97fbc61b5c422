#include "platform/drawing/raster/raster_document.h"

#include <QPainter>
#include <QTransform>
#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/drawing/raster/averages.h"
#include "platform/values/failure.h"

using namespace drawing;

namespace {

/// From the stored pixels to those that are shown.
QTransform turned(int orientation, QSizeF stored) {
    struct Turn {
        int m11, m12, m21, m22;
    };
    constexpr Turn turns[] = {{1, 0, 0, 1}, {-1, 0, 0, 1}, {-1, 0, 0, -1}, {1, 0, 0, -1},
                              {0, 1, 1, 0}, {0, 1, -1, 0}, {0, -1, -1, 0}, {0, -1, 1, 0}};
    const Turn& turn = turns[orientation >= 1 && orientation <= 8 ? orientation - 1 : 0];
    const double x = std::min(turn.m11, 0) * stored.width() + std::min(turn.m21, 0) * stored.height();
    const double y = std::min(turn.m12, 0) * stored.width() + std::min(turn.m22, 0) * stored.height();
    return {double(turn.m11), double(turn.m12), double(turn.m21), double(turn.m22), -x, -y};
}

/// By how much a part must get smaller to be held.
int leastSmaller(QSize part, double pixelBytes) {
    const double pixels = double(part.width()) * part.height();
    if (pixels * pixelBytes <= double(mostBytesHeld)) return 1;
    // Bits that get smaller become shades.
    return int(std::ceil(std::sqrt(pixels * std::max(pixelBytes, 1.0) / double(mostBytesHeld))));
}

/// Colours become shades: the brightest ink, yellow, is as dark as black.
void takeColour(QImage& dots) {
    if (dots.depth() != 32) return;
    for (int y = 0; y < dots.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(dots.scanLine(y));
        for (int x = 0; x < dots.width(); ++x) {
            const int shade = std::min({qRed(line[x]), qGreen(line[x]), qBlue(line[x])});
            line[x] = qRgba(shade, shade, shade, qAlpha(line[x]));
        }
    }
}

}  // namespace

void drawing::checkSize(QSize pixels, double pixelBytes, double mostBytes) {
    constexpr int longest = 1'000'000;
    if (pixels.isEmpty()) throw Failure("The picture is damaged: it has no size.");
    if (std::max(pixels.width(), pixels.height()) > longest ||
        pixelBytes * pixels.width() * pixels.height() > mostBytes)
        throw Failure(QStringLiteral("The picture is too large to be shown: %1 x %2 pixels.")
                          .arg(pixels.width())
                          .arg(pixels.height()));
}

Page RasterDocument::page(int number) {
    const Sheet stored = sheet(number);
    const bool sideways = stored.orientation > 4;
    const QSize pixels = sideways ? stored.pixels.transposed() : stored.pixels;
    const QSizeF perInch = sideways ? stored.perInch.transposed() : stored.perInch;
    const QString leftOut = stored.cutOff ? "Not shown: the rest of the picture (the file is cut off)."
                            : m_damaged.contains(number)
                                ? "Not shown: a part of the picture (the file is damaged)."
                                : "";
    if (perInch.isEmpty()) return {pixels, 0, pixels, {}, leftOut};
    // Faxes have fewer rows than columns an inch: the page is as high as on paper.
    return {QSizeF(pixels.width(), pixels.height() * perInch.width() / perInch.height()),
            perInch.width(),
            pixels,
            {},
            leftOut};
}

QImage RasterDocument::inStrips(const QRect& part, int smaller,
                                const std::function<QImage(const QRect&)>& strip, const Stop& stop) {
    constexpr int high = 8;  // a strip fits the cache of a processor
    const auto less = [&](int pixels) { return (pixels + smaller - 1) / smaller; };
    QImage result;
    for (int done = 0; done < less(part.height()) && !stop.asked(); done += high) {
        const QRect lines =
            QRect(part.left(), part.top() + done * smaller, part.width(), high * smaller) & part;
        const QSize dots(less(lines.width()), less(lines.height()));
        const QImage some = averages(strip(lines), QRectF(QPointF(), QSizeF(dots) * smaller), dots, {}, stop);
        if (result.isNull()) result = QImage(dots.width(), less(part.height()), some.format());
        if (result.isNull() || some.isNull()) throw std::bad_alloc();
        for (int y = 0; y < dots.height(); ++y)
            std::memcpy(result.scanLine(done + y), some.constScanLine(y), size_t(some.bytesPerLine()));
    }
    return result;
}

const RasterDocument::Held& RasterDocument::hold(int number, const QRect& part, double pixelsPerDot,
                                                 const Stop& stop) {
    const Sheet stored = sheet(number);
    const double enough = std::max(pixelsPerDot, double(leastSmaller(part.size(), stored.pixelBytes)));
    for (const Held* held : {&m_whole, &m_part})
        if (held->page == number && held->smaller <= enough && held->part.contains(part)) return *held;

    int smaller = leastSmaller(stored.pixels, stored.pixelBytes);
    if (stored.cheapHalves)
        for (int half = 8; half > smaller; half /= 2)
            if (half <= pixelsPerDot) smaller = half;
    const bool whole = smaller <= enough;
    const QRect all(QPoint(), stored.pixels);
    // Somebody who moves on soon needs what lies around.
    const int around = std::max(part.width(), part.height()) / 4;
    QRect wanted = whole ? all : part.adjusted(-around, -around, around, around) & all;
    if (!whole) {
        if (leastSmaller(wanted.size(), stored.pixelBytes) > enough) wanted = part;
        smaller = leastSmaller(wanted.size(), stored.pixelBytes);
    }

    Held& held = whole ? m_whole : m_part;
    held = {};
    if (whole) m_part = {};
    QImage pixels = read(number, wanted, smaller, stop);
    if (!stop.asked()) held = {number, wanted, smaller, pixels};
    return held;
}

void RasterDocument::draw(int number, const QRectF& part, const Look& look, QImage& picture,
                          const Stop& stop) {
    const Sheet stored = sheet(number);
    const QSizeF size = page(number).size;
    if (part.isEmpty() || picture.isNull()) return;
    // From the stored pixels to the page, and on to the dots of the picture.
    const QSizeF shown = stored.orientation > 4 ? QSizeF(stored.pixels).transposed() : QSizeF(stored.pixels);
    const QTransform toDots =
        turned(stored.orientation, stored.pixels) *
        QTransform::fromScale(size.width() / shown.width(), size.height() / shown.height()) *
        QTransform::fromTranslate(-part.left(), -part.top()) *
        QTransform::fromScale(picture.width() / part.width(), picture.height() / part.height());
    const QRectF all(QPointF(), stored.pixels);
    constexpr double hair = 1e-3;
    const QRect target =
        toDots.mapRect(all).adjusted(hair, hair, -hair, -hair).toAlignedRect() & picture.rect();
    if (target.isEmpty()) return;

    const QRectF from = toDots.inverted().mapRect(QRectF(target));
    const QSize dots = stored.orientation > 4 ? target.size().transposed() : target.size();
    const double pixelsPerDot = std::min(from.width() / dots.width(), from.height() / dots.height());
    const Held& held = hold(number, (from & all).toAlignedRect(), pixelsPerDot, stop);
    if (stop.asked()) return;
    const QRectF inHeld((from.topLeft() - held.part.topLeft()) / held.smaller, from.size() / held.smaller);
    QImage result = averages(held.pixels, inHeld, dots, look, stop);
    if (look.monochrome) takeColour(result);
    if (stored.orientation != 1) result = result.transformed(turned(stored.orientation, dots));
    QPainter(&picture).drawImage(target.topLeft(), result);
}
