#include "reader/svg_composer.h"

#include <cmath>

#include "reader/svg_pictures.h"

using svg::Command;

namespace {

constexpr size_t pattern = 3;

double lengthOf(const QTransform& place) {
    return std::sqrt(std::abs(place.determinant()));
}

/// What lies in one or the other.
QPainterPath both(QPainterPath one, const QPainterPath& other) {
    constexpr int quicklyUnited = 5000;
    if (one.isEmpty()) return other;
    const bool isApart =
        one.fillRule() == other.fillRule() && !one.controlPointRect().intersects(other.controlPointRect());
    if (!isApart && one.elementCount() + other.elementCount() < quicklyUnited) return one.united(other);
    one.addPath(other);
    return one;
}

/// As large as it is painted. A painter looks at no more than four pixels for each dot: in a scan that gets
/// much smaller, walls would be missing.
QImage fitting(const QImage& picture, const QRectF& place, const QPainter& to) {
    const QTransform& toDots = to.transform();
    const QSizeF dots(std::hypot(toDots.m11(), toDots.m12()) * place.width(),
                      std::hypot(toDots.m21(), toDots.m22()) * place.height());
    const bool muchSmaller = picture.width() > 2 * dots.width() && picture.height() > 2 * dots.height();
    if (!muchSmaller || to.device()->devType() != QInternal::Image) return picture;
    return svg::averaged(picture, dots.toSize());
}

}  // namespace

int SvgComposer::metric(PaintDeviceMetric metric) const {
    const QPaintDevice& device = *m_engine.target().device();
    switch (metric) {
        case PdmWidth:
            return device.width();
        case PdmHeight:
            return device.height();
        case PdmWidthMM:
            return device.widthMM();
        case PdmHeightMM:
            return device.heightMM();
        case PdmDpiX:
            return device.logicalDpiX();
        case PdmDpiY:
            return device.logicalDpiY();
        case PdmPhysicalDpiX:
            return device.physicalDpiX();
        case PdmPhysicalDpiY:
            return device.physicalDpiY();
        case PdmDepth:
            return device.depth();
        case PdmDevicePixelRatio:
            return int(device.devicePixelRatio());
        default:
            return QPaintDevice::metric(metric);
    }
}

void SvgComposer::Engine::run(Command command, const QRectF& payload) {
    switch (command) {
        case Command::Clip:
            m_outlining = true;
            m_outline = {};
            break;
        case Command::ClipContent:
            m_outlining = false;
            [[fallthrough]];
        case Command::ClipEnd:
        case Command::Mask:
        case Command::MaskContent:
        case Command::AlphaMaskContent:
        case Command::MaskEnd:
            if (m_ignored) break;
            if (m_recording)
                add({.path = m_recording->from.inverted().map(m_outline), .limit = command});
            else
                limit(command, m_outline);
            break;
        case Command::StartMarker:
        case Command::MidMarker:
        case Command::EndMarker:
        case Command::Pattern:
            if (m_recording) ++m_ignored;
            if (m_recording) break;
            m_line = {};
            m_recording = &m_parts[size_t(command) - size_t(Command::StartMarker)];
            *m_recording = {.items = {}, .from = painter()->combinedTransform(), .payload = {}, .place = {}};
            break;
        case Command::RecordEnd:
            if (m_ignored == 0) m_recording = nullptr;
            m_ignored = std::max(0, m_ignored - 1);
            break;
        case Command::MarkerTurn:
        case Command::Tile:
        case Command::TileOfShape:
            if (!m_recording || m_ignored) break;
            m_recording->kind = command;
            m_recording->payload = payload;
            m_recording->place = painter()->combinedTransform() * m_recording->from.inverted();
            break;
        case Command::DrawMarkers:
            if (m_recording) break;
            drawMarkers();
            m_parts = {};
            break;
        case Command::PatternColour:
        case Command::LineColour:
            break;
    }
}

/// Begins or ends what is clipped or masked.
void SvgComposer::Engine::limit(Command command, const QPainterPath& outline) {
    if (command == Command::ClipContent) {
        to().save();
        to().resetTransform();
        to().setClipPath(outline, Qt::IntersectClip);
    } else if (command == Command::ClipEnd) {
        to().restore();
    } else if (command == Command::MaskEnd) {
        if (m_layers.size() > 1) drawMasked();
    } else {
        m_layers.push_back(std::make_unique<Layer>(QSize(to().device()->width(), to().device()->height())));
        m_layers.back()->byAlpha = command == Command::AlphaMaskContent;
    }
}

SvgComposer::Layer::Layer(const QSize& size) : picture(size, QImage::Format_ARGB32_Premultiplied) {
    if (picture.isNull()) throw std::bad_alloc();
    picture.fill(Qt::transparent);
    painter.begin(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
}

/// What was drawn last, as far as the layer below it lets it through.
void SvgComposer::Engine::drawMasked() {
    const std::unique_ptr<Layer> content = std::move(m_layers.back());
    m_layers.pop_back();
    const std::unique_ptr<Layer> mask = std::move(m_layers.back());
    m_layers.pop_back();
    content->painter.end();
    mask->painter.end();
    for (int y = 0; y < content->picture.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(content->picture.scanLine(y));
        const auto* through = reinterpret_cast<const QRgb*>(mask->picture.constScanLine(y));
        for (int x = 0; x < content->picture.width(); ++x) {
            if (line[x] == 0) continue;
            const int share = content->byAlpha ? qAlpha(through[x]) : qGray(through[x]);
            const auto part = [share](int value) { return value * share / 255; };
            line[x] = qRgba(part(qRed(line[x])), part(qGreen(line[x])), part(qBlue(line[x])),
                            part(qAlpha(line[x])));
        }
    }
    to().save();
    to().resetTransform();
    to().setOpacity(1);
    to().drawImage(0, 0, content->picture);
    to().restore();
}

/// That of the library, as wide as it is meant.
QPen SvgComposer::Engine::pen() const {
    const QPen written = painter()->pen();
    const double width = svg::meantWidth(written.widthF()), share = written.widthF() / width;
    if (!(width > svg::widest)) return written;
    QPen pen(written.brush(), width, written.style(), written.capStyle(), written.joinStyle());
    pen.setMiterLimit(written.miterLimit());
    if (written.style() != Qt::CustomDashLine) return pen;
    QList<qreal> dashes = written.dashPattern();
    for (qreal& dash : dashes) dash *= share;
    pen.setDashPattern(dashes);
    pen.setDashOffset(written.dashOffset() * share);
    return pen;
}

/// The state in which the library draws.
void SvgComposer::Engine::take(QPainter& to) const {
    to.setTransform(painter()->combinedTransform());
    to.setPen(pen());
    to.setBrush(painter()->brush());
    to.setOpacity(painter()->opacity());
    to.setRenderHints(painter()->renderHints());
}

void SvgComposer::Engine::add(Item item) {
    item.pen = pen();
    item.opacity = painter()->opacity();
    item.place = painter()->combinedTransform() * m_recording->from.inverted();
    m_recording->items.push_back(item);
}

void SvgComposer::Engine::drawPath(const QPainterPath& path) {
    draw(path, painter()->brush());
}

void SvgComposer::Engine::draw(const QPainterPath& path, const QBrush& brush) {
    if (m_ignored || (painter()->pen() == Qt::NoPen && brush == Qt::NoBrush)) return;
    if (m_outlining) {
        if (brush != Qt::NoBrush) m_outline = both(m_outline, painter()->combinedTransform().map(path));
        return;
    }
    if (m_recording) return add({.path = path, .brush = brush});
    take(to());
    to().setBrush(svg::commandOf(brush.color()) == Command::PatternColour ? tiles(path) : brush);
    to().drawPath(path);
    m_line = path;
    m_linePen = pen();
    m_linePlace = painter()->combinedTransform();
}

void SvgComposer::Engine::drawRects(const QRectF* rects, int count) {
    const auto command = svg::commandOf(painter()->brush().color());
    if (command && *command < Command::PatternColour) return run(*command, *rects);
    QPainterPath path;
    for (int n = 0; n < count; ++n) path.addRect(rects[n]);
    drawPath(path);
}

void SvgComposer::Engine::drawLines(const QLineF* lines, int count) {
    QPainterPath path;
    for (int n = 0; n < count; ++n) {
        path.moveTo(lines[n].p1());
        path.lineTo(lines[n].p2());
    }
    drawPath(path);
}

void SvgComposer::Engine::drawEllipse(const QRectF& bounds) {
    QPainterPath path;
    path.addEllipse(bounds);
    drawPath(path);
}

void SvgComposer::Engine::drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) {
    QPainterPath path;
    path.addPolygon(QPolygonF(QList<QPointF>(points, points + count)));
    // The library has filled it before, as a polygon.
    if (mode == PolylineMode) {
        draw(path, Qt::NoBrush);
        if (!m_line.isEmpty()) m_line = path;  // markers may stand on one without a colour of its own
        return;
    }
    path.closeSubpath();
    path.setFillRule(mode == WindingMode ? Qt::WindingFill : Qt::OddEvenFill);
    drawPath(path);
}

void SvgComposer::Engine::drawPoints(const QPointF* points, int count) {
    for (int n = 0; n < count; ++n) {
        const QLineF point(points[n], points[n]);
        drawLines(&point, 1);
    }
}

void SvgComposer::Engine::drawPixmap(const QRectF& place, const QPixmap& picture, const QRectF& part) {
    drawImage(place, picture.toImage(), part, Qt::AutoColor);
}

void SvgComposer::Engine::drawImage(const QRectF& place, const QImage& picture, const QRectF& part,
                                    Qt::ImageConversionFlags) {
    if (m_outlining || m_ignored) return;
    if (m_recording) {
        QPainterPath frame;
        frame.addRect(place);
        return add({.path = frame, .image = picture.copy(part.toAlignedRect())});
    }
    take(to());
    if (part == picture.rect())
        to().drawImage(place, fitting(picture, place, to()));
    else
        to().drawImage(place, picture, part);
}

void SvgComposer::Engine::drawTextItem(const QPointF& place, const QTextItem& text) {
    const bool hatched = svg::commandOf(painter()->pen().color()) == Command::PatternColour;
    if (m_outlining || m_recording || hatched) return QPaintEngine::drawTextItem(place, text);  // as paths
    take(to());
    to().drawTextItem(place, text);
}

void SvgComposer::Engine::draw(const Part& part, const QTransform& place) {
    const auto coloured = [this](const QColor& colour) {
        return svg::commandOf(colour) == Command::LineColour ? m_linePen.color() : colour;
    };
    for (const Item& item : part.items) {
        if (item.limit) {
            limit(*item.limit, place.map(item.path));
            continue;
        }
        QPainter& to = this->to();
        to.setTransform(item.place * place);
        to.setOpacity(item.opacity);
        QPen pen = item.pen;
        pen.setColor(coloured(pen.color()));
        QBrush brush = item.brush;
        if (brush.style() == Qt::SolidPattern) brush.setColor(coloured(brush.color()));
        to.setPen(pen);
        to.setBrush(brush);
        if (item.image.isNull())
            to.drawPath(item.path);
        else
            to.drawImage(item.path.boundingRect(), item.image);
    }
}

void SvgComposer::Engine::drawMarkers() {
    const int last = m_line.elementCount() - 1;
    if (last < 0) return;
    to().save();
    const auto at = [this](int n) { return QPointF(m_line.elementAt(n)); };
    // Towards the next point that lies elsewhere.
    const auto direction = [&](int from, int step) {
        int to = from + step;
        while (to > 0 && to < last && at(to) == at(from)) to += step;
        return to < 0 || to > last ? 0 : QLineF(at(from), at(to)).angle();
    };
    const auto mark = [&](size_t number, int vertex) {
        const Part& part = m_parts[number];
        if (part.items.empty()) return;
        const bool start = number == 0, turns = part.payload.x() > 0;
        const double ahead = -direction(vertex, 1), here = 180 - direction(vertex, -1);
        // In the middle it lies halfway between both lines.
        double angle = number == 0   ? ahead
                       : number == 2 ? here
                                     : here + std::remainder(ahead - here, 360) / 2;
        if (start && part.payload.x() > 1) angle += 180;
        const double size = part.payload.y() > 0 ? m_linePen.widthF() : 1;
        draw(part, QTransform::fromScale(size, size) * QTransform().rotate(turns ? angle : 0) *
                       QTransform::fromTranslate(at(vertex).x(), at(vertex).y()) * m_linePlace);
    };
    mark(0, 0);
    const auto isInCurve = [this](int n) {
        return m_line.elementAt(n).type == QPainterPath::CurveToDataElement;
    };
    for (int n = 1; n < last; ++n)
        if (m_line.elementAt(n).isLineTo() || (isInCurve(n) && !isInCurve(n + 1))) mark(1, n);
    mark(2, last);
    to().restore();
}

/// A tile becomes a picture as fine as the page is drawn.
QBrush SvgComposer::Engine::tiles(const QPainterPath& shape) {
    constexpr int largest = 2048;
    const Part& part = m_parts[pattern];
    QRectF tile = part.payload;
    // Letters are drawn in a measure of their own.
    const QTransform fromShape = painter()->combinedTransform() * part.from.inverted();
    if (part.kind == Command::TileOfShape) {
        const QRectF all = fromShape.mapRect(shape.boundingRect());
        tile = {all.x() + tile.x() * all.width(), all.y() + tile.y() * all.height(),
                tile.width() * all.width(), tile.height() * all.height()};
    }
    if (tile.isEmpty() || part.items.empty()) return Qt::NoBrush;
    const double scale = lengthOf(part.place * part.from);
    const QSize dots(qBound(1, int(std::ceil(tile.width() * scale)), largest),
                     qBound(1, int(std::ceil(tile.height() * scale)), largest));
    m_layers.push_back(std::make_unique<Layer>(dots));
    // What is in a tile counts from its corner.
    const QTransform toDots =
        QTransform::fromScale(dots.width() / tile.width(), dots.height() / tile.height());
    draw(part, part.place.inverted() * toDots);
    const std::unique_ptr<Layer> drawn = std::move(m_layers.back());
    m_layers.pop_back();
    drawn->painter.end();
    QBrush brush(drawn->picture);
    brush.setTransform(toDots.inverted() * QTransform::fromTranslate(tile.x(), tile.y()) * part.place *
                       fromShape.inverted());
    return brush;
}
