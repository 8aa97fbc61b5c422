#include "newdataset/drawing/draughtsman.h"

#include <QFontMetricsF>
#include <QtMath>
#include <algorithm>

#include "newdataset/drawing/dice.h"
#include "newdataset/drawing/dxf_device.h"

namespace {

QColor colour(Draughtsman::Ink ink) {
    using Ink = Draughtsman::Ink;
    switch (ink) {
        case Ink::Grey:
            return {130, 136, 142};
        case Ink::Blue:
            return {28, 78, 140};
        case Ink::Red:
            return {178, 40, 36};
        case Ink::Green:
            return {56, 118, 62};
        case Ink::Brown:
            return {124, 84, 46};
        case Ink::Black:
            break;
    }
    return {20, 22, 24};
}

// Letters are set at one size and scaled, so that every device gives them the same width.
constexpr int setSize = 100;
constexpr double capital = 0.729;  // of the size, for this face
constexpr double narrowing = 0.88;

const QFont& face(bool bold) {
    static const auto make = [](bool heavy) {
        QFont font(QStringLiteral("DejaVu Sans"));
        font.setPixelSize(setSize);
        font.setBold(heavy);
        return font;
    };
    static const QFont plain = make(false), heavy = make(true);
    return bold ? heavy : plain;
}

/// Adds the parts of a line that lie inside an area. Not every format can clip, so the lines end by
/// themselves.
void addInside(QPainterPath& path, const QPolygonF& area, const QLineF& line) {
    QList<double> cuts = {0, 1};
    for (qsizetype n = 0; n < area.size(); ++n) {
        const QPointF from = area[n], edge = area[(n + 1) % area.size()] - from;
        const double across = line.dx() * edge.y() - line.dy() * edge.x();
        if (qFuzzyIsNull(across)) continue;
        const QPointF apart = from - line.p1();
        const double along = (apart.x() * edge.y() - apart.y() * edge.x()) / across;
        const double onEdge = (apart.x() * line.dy() - apart.y() * line.dx()) / across;
        if (along > 0 && along < 1 && onEdge >= 0 && onEdge <= 1) cuts.append(along);
    }
    std::sort(cuts.begin(), cuts.end());
    for (qsizetype n = 1; n < cuts.size(); ++n) {
        if (!area.containsPoint(line.pointAt((cuts[n - 1] + cuts[n]) / 2), Qt::OddEvenFill)) continue;
        path.moveTo(line.pointAt(cuts[n - 1]));
        path.lineTo(line.pointAt(cuts[n]));
    }
}

/// The wavy line that stands for soft insulation, along the longer side.
void addWaves(QPainterPath& path, const QRectF& area) {
    const bool lying = area.width() > area.height();
    const double depth = lying ? area.height() : area.width(), length = lying ? area.width() : area.height();
    const int waves = qMax(1, qRound(length / (depth * 0.5)));
    const double step = length / waves;
    const auto at = [&](double along, bool far) {
        return lying ? QPointF(area.left() + along, far ? area.top() : area.bottom())
                     : QPointF(far ? area.right() : area.left(), area.bottom() - along);
    };
    path.moveTo(at(0, false));
    for (int n = 0; n < waves; ++n) {
        const double from = n * step, middle = from + step / 2;
        path.cubicTo(at(middle, false), at(from, true), at(middle, true));
        path.cubicTo(at(from + step, true), at(middle, false), at(from + step, false));
    }
}

}  // namespace

void Draughtsman::pen(double weight, Ink ink, Stroke stroke) {
    QPen pen(colour(ink), weight, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    if (stroke == Stroke::Dashed) pen.setDashPattern({3 / weight, 1.8 / weight});
    if (stroke == Stroke::Chain) pen.setDashPattern({9 / weight, 1.8 / weight, 1.8 / weight, 1.8 / weight});
    m_painter.setPen(pen);
}

void Draughtsman::arc(QPointF centre, double radius, double from, double span) {
    const QRectF around(centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius);
    m_painter.drawArc(around, qRound(from * 16), qRound(span * 16));
}

void Draughtsman::solid(const QPolygonF& points, const QColor& colour) {
    m_painter.save();
    m_painter.setPen(Qt::NoPen);
    m_painter.setBrush(colour);
    m_painter.drawPolygon(points);
    m_painter.restore();
}

void Draughtsman::hatch(const QPolygonF& area, Hatch kind, double spacing) {
    const QRectF around = area.boundingRect();
    const double left = around.left(), top = around.top(), wide = around.width(), high = around.height();
    QPainterPath strokes;
    const auto stroke = [&](double x1, double y1, double x2, double y2) {
        addInside(strokes, area, {x1, y1, x2, y2});
    };
    if (kind == Hatch::Diagonal || kind == Hatch::Cross)
        for (double x = left - high; x < left + wide; x += spacing) stroke(x, top + high, x + high, top);
    if (kind == Hatch::Cross)
        for (double x = left - high; x < left + wide; x += spacing) stroke(x, top, x + high, top + high);
    if (kind == Hatch::Timber)
        for (double y = top; y < top + high; y += spacing) stroke(left, y, left + wide, y + spacing * 0.4);
    if (kind == Hatch::Earth)
        for (double x = left; x < left + wide; x += spacing * 5)
            for (double y = top; y < top + high; y += spacing * 3)
                for (int n = 0; n < 3; ++n) {
                    const double first = x + n * spacing * 0.6, second = first + spacing * 2.4;
                    stroke(first, y + spacing * 1.6, first + spacing, y);
                    stroke(second, y, second + spacing, y + spacing * 1.6);
                }
    if (kind == Hatch::Concrete) {
        Dice dice(quint32(wide * 31 + high * 7));
        const int stones = qBound(4, int(wide * high / (spacing * spacing * 3)), 900);
        for (int n = 0; n < stones; ++n) {
            const QPointF at(dice.between(left, left + wide), dice.between(top, top + high));
            const double size = n % 3 == 0 ? dice.between(0.25, 0.7) * spacing * 0.5 : 0.25;
            stroke(at.x(), at.y(), at.x() + size, at.y() + size * 0.3);
            if (n % 3 != 0) continue;
            stroke(at.x() + size, at.y() + size * 0.3, at.x() + size * 0.4, at.y() + size);
            stroke(at.x() + size * 0.4, at.y() + size, at.x(), at.y());
        }
    }
    if (kind == Hatch::Insulation) addWaves(strokes, around);
    m_painter.save();
    pen(fine, Ink::Grey);
    m_painter.setBrush(Qt::NoBrush);
    m_painter.drawPath(strokes);
    m_painter.restore();
}

void Draughtsman::cut(const QPolygonF& part, const QColor& tint, Hatch kind, double spacing) {
    solid(part, tint);
    hatch(part, kind, spacing);
    pen(medium);
    noFill();
    shape(part);
}

void Draughtsman::breakLine(QPointF from, QPointF to) {
    const QPointF middle = (from + to) / 2, along = (to - from) / QLineF(from, to).length();
    const QPointF across(-along.y(), along.x());
    QPainterPath path(from - along * 5);
    path.lineTo(middle - along * 4);
    path.lineTo(middle - along * 1.5 + across * 6);
    path.lineTo(middle + along * 1.5 - across * 6);
    path.lineTo(middle + along * 4);
    path.lineTo(to + along * 5);
    pen(thin);
    noFill();
    curve(path);
}

double Draughtsman::width(double height, const QString& words, bool bold) {
    return QFontMetricsF(face(bold)).horizontalAdvance(words) * narrowing * height / (capital * setSize);
}

void Draughtsman::text(QPointF at, double height, const QString& words, Align align, double turn, bool bold) {
    if (words.isEmpty()) return;
    m_painter.save();
    m_painter.translate(at);
    m_painter.rotate(-turn);
    const double size = height / (capital * setSize);
    m_painter.scale(size * narrowing, size);
    m_painter.setFont(face(bold));
    m_painter.setPen(m_painter.pen().color());
    const double wide = QFontMetricsF(face(bold)).horizontalAdvance(words);
    m_painter.drawText(QPointF(align == Align::Left    ? 0
                               : align == Align::Right ? -wide
                                                       : -wide / 2,
                               0),
                       words);
    m_painter.restore();
}

double Draughtsman::lines(QPointF at, double height, double wide, const QString& words, double leading) {
    double y = at.y();
    for (const QString& paragraph : words.split(QLatin1Char('\n'))) {
        QString line;
        for (const QString& word : paragraph.split(QLatin1Char(' '))) {
            const QString longer = line.isEmpty() ? word : line + QLatin1Char(' ') + word;
            if (!line.isEmpty() && width(height, longer) > wide) {
                text({at.x(), y}, height, line);
                y += height * leading;
                line = word;
            } else {
                line = longer;
            }
        }
        text({at.x(), y}, height, line);
        y += height * leading;
    }
    return y;
}

void Draughtsman::dimension(QPointF from, QPointF to, double offset, const QString& figure) {
    const QLineF along(from, to);
    const QLineF across = along.normalVector().unitVector();
    const QPointF side = QPointF(across.dx(), across.dy()) * offset;
    const QPointF away = side / std::abs(offset);
    const QPointF one = from + side, two = to + side;
    const DxfGroup group(m_painter, from, to, two, figure);
    m_painter.save();
    pen(fine, Ink::Blue);
    m_painter.drawLine(from + away * 2, one + away * 2);
    m_painter.drawLine(to + away * 2, two + away * 2);
    m_painter.drawLine(one, two);
    const QLineF unit = along.unitVector();
    const QPointF tick = QPointF(unit.dx() - unit.dy(), unit.dy() + unit.dx()) * 1.4;
    pen(medium, Ink::Blue);
    m_painter.drawLine(one - tick, one + tick);
    m_painter.drawLine(two - tick, two + tick);
    // Figures read from below or from the right.
    double turn = along.angle();
    if (turn > 90.5 && turn < 270.5) turn -= 180;
    const QPointF up(-std::sin(qDegreesToRadians(turn)), -std::cos(qDegreesToRadians(turn)));
    text((one + two) / 2 + up * 1.6, 3.4, figure, Align::Centre, turn);
    m_painter.restore();
}

void Draughtsman::north(QPointF centre, double radius) {
    pen(thin);
    noFill();
    circle(centre, radius);
    const QPointF tip = centre - QPointF(0, radius * 0.95);
    solid({tip, centre + QPointF(radius * 0.42, radius * 0.7), centre + QPointF(0, radius * 0.4)},
          {20, 22, 24});
    shape({tip, centre + QPointF(-radius * 0.42, radius * 0.7), centre + QPointF(0, radius * 0.4)});
    text(centre - QPointF(0, radius * 1.2), radius * 0.5, QStringLiteral("N"), Align::Centre, 0, true);
}

void Draughtsman::note(QPointF words, QPointF target, const QString& what, double height) {
    const bool leftwards = target.x() < words.x();
    pen(fine);
    const QPointF elbow = words + QPointF(leftwards ? -3 : 3, -height * 0.4);
    const QPointF bend = elbow + QPointF(leftwards ? -6 : 6, 0);
    line(elbow.x(), elbow.y(), bend.x(), bend.y());
    line(bend.x(), bend.y(), target.x(), target.y());
    solid(QPolygonF(QRectF(target.x() - 0.8, target.y() - 0.8, 1.6, 1.6)), {20, 22, 24});
    text(words, height, what, leftwards ? Align::Left : Align::Right);
}

void Draughtsman::level(QPointF at, const QString& figure) {
    pen(thin, Ink::Blue);
    solid({at, at + QPointF(-2.4, -4), at + QPointF(2.4, -4)}, {28, 78, 140});
    line(at.x() - 4, at.y(), at.x() + 24, at.y());
    text(at + QPointF(4.5, -1.6), 3.6, figure);
}
