#include <QtMath>

#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;

namespace {

void treeFromAbove(Draughtsman& draw, Dice& dice, QPointF centre, double radius) {
    QPainterPath crown;
    constexpr int lobes = 9;
    const double first = dice.between(0, 1);
    for (int n = 0; n <= lobes; ++n) {
        const double angle = (n + first) * 2 * M_PI / lobes, middle = angle - M_PI / lobes;
        const QPointF edge = centre + QPointF(std::cos(angle), std::sin(angle)) * radius;
        if (n == 0)
            crown.moveTo(edge);
        else
            crown.quadTo(centre + QPointF(std::cos(middle), std::sin(middle)) * radius * 1.32, edge);
    }
    draw.painter().save();
    draw.pen(Draughtsman::fine, Ink::Green);
    draw.fill(QColor(222, 236, 218));
    draw.curve(crown);
    draw.circle(centre, radius * 0.08);
    draw.painter().restore();
}

}  // namespace

void drawings::sitePlan(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const QRectF field = sheet::field.adjusted(14, 14, -14, -54);
    const bool water = title.project.contains(QLatin1String("Quay")) ||
                       title.project.contains(QLatin1String("Bridge")) ||
                       title.project.contains(QLatin1String("Pumping"));
    draw.painter().save();
    draw.painter().setClipRect(field);

    // Contours of a slope that rises to one corner.
    const QPointF summit(field.left() + field.width() * dice.between(-0.1, 0.3), field.top() - 60);
    const double bulge = dice.between(0.06, 0.12), turn = dice.between(0, 6);
    for (int n = 1; n < 15; ++n) {
        QPainterPath contour;
        for (int step = 0; step <= 48; ++step) {
            const double angle = step * 2 * M_PI / 48;
            const double radius =
                n * 58 * (1 + bulge * std::sin(3 * angle + turn) + 0.04 * std::sin(7 * angle));
            const QPointF on = summit + QPointF(std::cos(angle) * 1.25, std::sin(angle)) * radius;
            step == 0 ? contour.moveTo(on) : contour.lineTo(on);
        }
        draw.pen(n % 5 == 0 ? Draughtsman::thin : Draughtsman::fine, Ink::Brown);
        draw.noFill();
        draw.curve(contour);
        const double angle = 1.1 + 0.05 * n;
        const QPointF on = summit + QPointF(std::cos(angle) * 1.25, std::sin(angle)) * n * 58.0;
        if (field.contains(on)) draw.text(on, 3.2, QString::number(24 - n * 0.5, 'f', 1), Align::Centre);
    }

    // A road along the site with its junction, a river or a basin on the far side.
    const double road = field.bottom() - dice.between(54, 80),
                 side = field.left() + field.width() * dice.between(0.68, 0.78);
    const QColor tarmac(232, 232, 230);
    draw.solid(QPolygonF(QRectF(field.left(), road, field.width(), 34)), tarmac);
    draw.solid(QPolygonF(QRectF(side, field.top(), 26, road - field.top() + 1)), tarmac);
    draw.pen(Draughtsman::thin);
    draw.line(field.left(), road + 34, field.right(), road + 34);
    draw.line(field.left(), road, side, road);
    draw.line(side + 26, road, field.right(), road);
    draw.line(side, field.top(), side, road);
    draw.line(side + 26, field.top(), side + 26, road);
    draw.pen(Draughtsman::fine, Ink::Grey, Draughtsman::Stroke::Dashed);
    draw.line(field.left(), road + 17, field.right(), road + 17);
    draw.line(side + 13, field.top(), side + 13, road);
    const QString roads[] = {QStringLiteral("Mill Lane"), QStringLiteral("Harbour Road"),
                             QStringLiteral("Ferry Street"), QStringLiteral("Tannery Road")};
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text({field.left() + 120, road + 14}, 5, dice.one(roads));

    double top = field.top() + 34;
    if (water) {
        QPainterPath bank;
        bank.moveTo(field.topLeft());
        bank.lineTo(field.left(), field.top() + 96);
        bank.cubicTo(field.left() + 180, field.top() + 130, field.left() + 300, field.top() + 60,
                     field.right(), field.top() + 104);
        bank.lineTo(field.topRight());
        bank.closeSubpath();
        draw.pen(Draughtsman::medium, Ink::Blue);
        draw.fill(QColor(214, 230, 242));
        draw.curve(bank);
        draw.noFill();
        draw.pen(Draughtsman::thin, Ink::Blue);
        draw.text({field.left() + 170, field.top() + 54}, 8,
                  title.project.contains(QLatin1String("Quay")) ? QStringLiteral("Outer basin")
                                                                : QStringLiteral("River Oster"));
        top += 100;
    }

    // The site, its buildings, its car park.
    const QRectF site(field.left() + 40, top, side - field.left() - 74, road - top - 22);
    draw.pen(Draughtsman::thick, Ink::Red, Draughtsman::Stroke::Chain);
    draw.box(site);
    const double wide = site.width() * dice.between(0.5, 0.62),
                 deep = site.height() * dice.between(0.2, 0.28);
    // An L whose foot stands at either end.
    const double x = site.left() + 34, y = site.top() + 30, foot = wide * 0.3;
    const double from = dice.chance(50) ? x : x + wide - foot;
    const QPolygonF outline({{x, y},
                             {x + wide, y},
                             {x + wide, y + deep},
                             {from + foot, y + deep},
                             {from + foot, y + deep * 2.1},
                             {from, y + deep * 2.1},
                             {from, y + deep},
                             {x, y + deep}});
    draw.solid(outline, {214, 216, 220});
    draw.hatch(outline, Draughtsman::Hatch::Diagonal, 5);
    draw.pen(Draughtsman::thick);
    draw.shape(outline);
    draw.pen(Draughtsman::thin);
    draw.text({site.left() + 34 + wide / 2, site.top() + 30 + deep / 2}, 6, QStringLiteral("New building"),
              Align::Centre, 0, true);
    draw.text({site.left() + 34 + wide / 2, site.top() + 40 + deep / 2}, 4, QStringLiteral("Floor +18.35"),
              Align::Centre);

    const double bays = 9, first = site.right() - bays * 12 - 14, park = site.bottom() - 36;
    draw.solid(QPolygonF(QRectF(first - 6, park - 22, bays * 12 + 12, 58)), {240, 240, 238});
    draw.pen(Draughtsman::fine);
    for (int n = 0; n <= bays; ++n) draw.line(first + n * 12, park, first + n * 12, park + 26);
    draw.pen(Draughtsman::thin, Ink::Grey);
    draw.text({first + bays * 6, park - 8}, 4.5, QStringLiteral("9 spaces"), Align::Centre);

    for (int n = 0; n < 26; ++n) {
        const QPointF place(dice.between(field.left() + 10, field.right() - 10),
                            dice.between(top - 6, road - 14));
        const double radius = dice.between(5, 10);
        const QRectF around(place.x() - radius, place.y() - radius, 2 * radius, 2 * radius);
        if (outline.boundingRect().adjusted(-6, -6, 6, 6).intersects(around) ||
            QRectF(side - 6, field.top(), 38, field.height()).intersects(around) ||
            QRectF(first - 12, park - 28, bays * 12 + 24, 70).intersects(around))
            continue;
        treeFromAbove(draw, dice, place, radius);
    }
    const QPointF main = site.bottomLeft() + QPointF(18, -14);
    draw.pen(Draughtsman::thin, Ink::Blue, Draughtsman::Stroke::Dashed);
    draw.line(main.x(), main.y(), first - 10, main.y());
    draw.line(main.x(), main.y(), main.x(), road + 8);
    draw.text(main + QPointF(8, -3), 3.6, QStringLiteral("Drain ⌀225, 1:120"));
    draw.painter().restore();

    draw.pen(Draughtsman::thin);
    draw.noFill();
    draw.box(field);
    draw.solid(QPolygonF(QRectF(field.right() - 54, field.top() + 6, 46, 58)), Qt::white);
    draw.north({field.right() - 31, field.top() + 42}, 13);
    sheet::viewTitle(draw, {sheet::field.left() + 14, sheet::field.bottom() - 14},
                     QStringLiteral("Site plan"), QStringLiteral("Scale ") + title.scale);
    sheet::notes(
        draw, {QStringLiteral("Levels are in metres above datum. Contours every 0.5 m."),
               QStringLiteral("The red line shows the limit of the works."),
               QStringLiteral("Existing trees are kept unless marked otherwise."),
               QStringLiteral("Positions of services are taken from records and must be proved on site.")});
}
