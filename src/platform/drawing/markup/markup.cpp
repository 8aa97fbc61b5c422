#include "platform/drawing/markup/markup.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <functional>

#include "platform/drawing/document.h"
#include "platform/values/accents.h"

using namespace drawing;

namespace {

/// Letters are laid out in this size and then made as large as they shall be: their lines break alike at any
/// zoom.
constexpr int fontPixels = 100;

QFont lettering() {
    QFont font;
    font.setPixelSize(fontPixels);
    font.setStyleStrategy(QFont::PreferOutline);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

/// From the letters' own size to the page.
QTransform textPlace(const Markup& markup) {
    QTransform place = QTransform::fromTranslate(markup.from.x(), markup.from.y());
    place.rotate(markup.turned);
    const double scale = markup.height / QFontMetricsF(lettering()).lineSpacing();
    return place.scale(scale, scale);
}

QStringList linesOf(const Markup& markup) {
    constexpr qsizetype readable = 5000;
    QStringList lines = markup.text.split(u'\n');
    for (QString& line : lines) {
        if (line.size() > readable) line = line.left(readable) + u'\u2026';
        leaveOutPiledAccents(line);
    }
    return lines;
}

QRectF textRoom(const Markup& markup) {
    const QFontMetricsF metrics(lettering());
    const QStringList lines = linesOf(markup);
    double widest = 0;
    for (const QString& line : lines) widest = std::max(widest, metrics.horizontalAdvance(line));
    return {0, 0, widest, metrics.lineSpacing() * double(lines.size())};
}

/// Half circles along the edges of a box, each in its square, and with the angle at which it begins.
void forEachBow(const QRectF& box, const std::function<void(const QRectF& square, int start)>& visit) {
    const double shorter = std::min(box.width(), box.height()), both = box.width() + box.height();
    const double wanted = std::max({shorter / 3, both / 24, 1e-9});
    const auto bows = [wanted](double length) { return std::max(1, int(std::lround(length / wanted))); };
    const struct {
        QPointF from, to;
        int start;
    } edges[] = {{box.topLeft(), box.topRight(), 180},
                 {box.topRight(), box.bottomRight(), 90},
                 {box.bottomRight(), box.bottomLeft(), 0},
                 {box.bottomLeft(), box.topLeft(), 270}};
    for (const auto& [from, to, start] : edges) {
        const double length = std::hypot(to.x() - from.x(), to.y() - from.y());
        const int count = bows(length);
        const QPointF step = (to - from) / count;
        const double radius = length / count / 2;
        for (int i = 0; i < count; ++i) {
            const QPointF centre = from + step * (i + 0.5);
            visit({centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius}, start);
        }
    }
}

constexpr int halfRound = -180;

QPainterPath cloud(const QRectF& box) {
    QPainterPath path(box.topLeft());
    forEachBow(box, [&](const QRectF& square, int start) { path.arcTo(square, start, halfRound); });
    path.closeSubpath();
    return path;
}

QPainterPath outline(const Markup& markup) {
    QPainterPath path(markup.from);
    switch (markup.shape) {
        case Markup::Shape::Line:
        case Markup::Shape::Arrow:
            path.lineTo(markup.to);
            break;
        case Markup::Shape::Box:
            path.addRect(QRectF(markup.from, markup.to).normalized());
            break;
        case Markup::Shape::Cloud:
            return cloud(QRectF(markup.from, markup.to).normalized());
        case Markup::Shape::Text:
            break;
    }
    return path;
}

constexpr double rounding = 0.005;  // sheets of paper have whole millimetres, and scans whole dots

/// How many times as large a page is as the one on which a markup was drawn; 0 when it is another page.
double growth(const Markup& markup, const Page& page) {
    if (markup.pageSize.isEmpty() || !page.origin.isNull()) return 1;
    const double across = page.size.width() / markup.pageSize.width(),
                 down = page.size.height() / markup.pageSize.height();
    return std::abs(across / down - 1) <= rounding ? across : 0;
}

/// A drawing that counts from its own origin grows where somebody adds to it. If all of it is many times as
/// large, or as small, it counts in other units by now.
bool hasOtherUnits(const Markup& markup, const Page& page) {
    if (markup.pageSize.isEmpty() || page.origin.isNull()) return false;
    constexpr double many = 5;
    const double across = page.size.width() / markup.pageSize.width(),
                 down = page.size.height() / markup.pageSize.height();
    return std::min(across, down) > many || std::max(across, down) < 1 / many;
}

double headLength(const Markup& markup, double width) {
    return std::min(6 * width, std::hypot(markup.to.x() - markup.from.x(), markup.to.y() - markup.from.y()));
}

/// The head covers the end of the line, whose own end would make its point blunt.
void paintArrow(QPainter& painter, const Markup& markup, double width) {
    const QPointF way = markup.to - markup.from;
    const double length = std::hypot(way.x(), way.y());
    if (length <= 0) return;
    const QPointF along = way / length * headLength(markup, width), across(-along.y() / 3, along.x() / 3);
    const QPointF base = markup.to - along;
    painter.drawLine(markup.from, base);
    painter.setPen(Qt::NoPen);
    painter.setBrush(markup.colour);
    painter.drawPolygon(QPolygonF({markup.to, base + across, base - across}));
}

/// Its whole outline would take four times as long, and people may have drawn hundreds.
void paintCloud(QPainter& painter, const Markup& markup) {
    constexpr int partsOfDegree = 16;
    forEachBow(QRectF(markup.from, markup.to).normalized(), [&](const QRectF& square, int start) {
        painter.drawArc(square, start * partsOfDegree, halfRound * partsOfDegree);
    });
}

void paintText(QPainter& painter, const Markup& markup) {
    painter.setTransform(textPlace(markup), true);
    QColor ground = groundOf(markup.colour);
    ground.setAlphaF(0.8F);
    painter.fillRect(textRoom(markup), ground);
    const QFont font = lettering();
    painter.setFont(font);
    const QFontMetricsF metrics(font);
    QPointF line(0, metrics.ascent());
    for (const QString& text : linesOf(markup)) {
        painter.drawText(line, text);
        line.ry() += metrics.lineSpacing();
    }
}

}  // namespace

void drawing::paint(QPainter& painter, const Markup& markup, double thinnest) {
    const double width = std::max(markup.width, thinnest);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    // Round ends would take twenty times as long.
    painter.setPen(QPen(markup.colour, width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    if (markup.shape == Markup::Shape::Text)
        paintText(painter, markup);
    else if (markup.shape == Markup::Shape::Arrow)
        paintArrow(painter, markup, width);
    else if (markup.shape == Markup::Shape::Cloud)
        paintCloud(painter, markup);
    else
        painter.drawPath(outline(markup));
    painter.restore();
}

QColor drawing::groundOf(const QColor& letters) {
    return qGray(letters.rgb()) < 200 ? Qt::white : Qt::black;
}

QRectF drawing::bounds(const Markup& markup) {
    if (markup.shape == Markup::Shape::Text) return textPlace(markup).mapRect(textRoom(markup));
    const double around = markup.shape == Markup::Shape::Arrow ? headLength(markup, markup.width) / 3 : 0;
    const double edge = std::max(around, markup.width / 2);
    return outline(markup).boundingRect().adjusted(-edge, -edge, edge, edge);
}

bool drawing::touches(const Markup& markup, const QPointF& place, double distance) {
    if (!bounds(markup).adjusted(-distance, -distance, distance, distance).contains(place)) return false;
    if (markup.shape == Markup::Shape::Text) return true;  // it is turned by right angles only
    QPainterPathStroker around;
    around.setWidth(markup.width + 2 * distance);
    return around.createStroke(outline(markup)).contains(place);
}

QRectF drawing::roomOf(const Page& page) {
    return {-page.origin, page.size};
}

Markup drawing::placed(Markup markup, const Page& page) {
    if (const double times = growth(markup, page); times > 0) {
        markup.from *= times;
        markup.to *= times;
        markup.width *= times;
        markup.height *= times;
    }
    markup.pageSize = page.size;
    return markup;
}

QString drawing::misplaced(const QList<Markup>& markups, int number, const Page& page, int pages) {
    const QRectF room = roomOf(page);
    // On a larger sheet the drawing may be larger, or have kept its scale and got more room.
    const bool mayKeepScale = page.perInch > 0 && page.pixels.isEmpty();
    const bool any = std::ranges::any_of(markups, [&](const Markup& one) {
        if (one.page != number) return one.page >= pages;
        const Markup now = placed(one, page);
        const double times = growth(one, page);
        // When a sheet has been put in or taken out, nobody can know which is where. The model of a drawing
        // stays before its layouts.
        const bool isModel = number == 0 && !page.origin.isNull();
        const bool mayBeAnother = !isModel && one.pages > 0 && one.pages != pages;
        return times == 0 || (mayKeepScale && std::abs(times - 1) > rounding) || mayBeAnother ||
               hasOtherUnits(one, page) || !fits(now, room) || !bounds(now).intersects(room);
    });
    return any ? "Some markups were drawn on a different page: they may be misplaced or missing." : QString();
}

bool drawing::fits(const Markup& markup, const QRectF& page) {
    constexpr double most = 20;  // the drawing may have become smaller since
    const double side = std::max(page.width(), page.height());
    if (markup.shape == Markup::Shape::Text)
        return markup.height <= side;  // a pasted line may be of any length
    const QRectF room = bounds(markup);
    return std::max(room.width(), room.height()) <= most * side && markup.width <= side;
}

Markup drawing::moved(Markup markup, const QPointF& way, const QRectF& page) {
    const QRectF room = bounds(markup).translated(way - page.topLeft());
    const auto back = [](double first, double length, double whole) {
        return std::max(-first, std::min(0.0, whole - length - first));  // its beginning can be seen
    };
    const QPointF there = way + QPointF(back(room.left(), room.width(), page.width()),
                                        back(room.top(), room.height(), page.height()));
    markup.from += there;
    markup.to += there;
    return markup;
}

double drawing::pointOf(const Page& page) {
    constexpr double pointsPerInch = 72, pointsOfA1 = 2384;
    return std::max(page.perInch / pointsPerInch,
                    std::max(page.size.width(), page.size.height()) / pointsOfA1);
}
