#include <QtMath>
#include <algorithm>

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

class Site {
public:
    Site(Draughtsman& draw, const TitleBlock& title, Dice& dice)
        : m_draw(draw),
          m_title(title),
          m_dice(dice),
          m_road(m_field.bottom() - dice.between(54, 80)),
          m_side(m_field.left() + m_field.width() * dice.between(0.68, 0.78)) {}

    void paint() {
        m_draw.painter().save();
        m_draw.painter().setClipRect(m_field);
        contours();
        roads();
        double top = m_field.top() + 34;
        if (besideWater()) {
            water();
            top += 100;
        }
        m_site = QRectF(m_field.left() + 40, top, m_side - m_field.left() - 74, m_road - top - 22);
        m_draw.pen(Draughtsman::thick, Ink::Red, Draughtsman::Stroke::Chain);
        m_draw.box(m_site);
        building();
        carPark();
        trees();
        drain();
        m_draw.painter().restore();

        m_draw.pen(Draughtsman::thin);
        m_draw.noFill();
        m_draw.box(m_field);
        m_draw.solid(QPolygonF(QRectF(m_field.right() - 54, m_field.top() + 6, 46, 58)), Qt::white);
        m_draw.north({m_field.right() - 31, m_field.top() + 42}, 13);
    }

private:
    [[nodiscard]] bool besideWater() const {
        return m_title.project.contains(QLatin1String("Quay")) ||
               m_title.project.contains(QLatin1String("Bridge")) ||
               m_title.project.contains(QLatin1String("Pumping"));
    }

    /// A slope that rises to one corner.
    void contours() {
        const QPointF summit(m_field.left() + m_field.width() * m_dice.between(-0.1, 0.3),
                             m_field.top() - 60);
        const double bulge = m_dice.between(0.06, 0.12), turn = m_dice.between(0, 6);
        const auto at = [&](double angle, double radius) {
            return summit + QPointF(std::cos(angle) * 1.25, std::sin(angle)) * radius;
        };
        for (int n = 1; n < 15; ++n) {
            QPolygonF contour;
            for (int step = 0; step <= 48; ++step) {
                const double angle = step * 2 * M_PI / 48;
                contour.append(at(
                    angle, n * 58 * (1 + bulge * std::sin(3 * angle + turn) + 0.04 * std::sin(7 * angle))));
            }
            m_draw.pen(n % 5 == 0 ? Draughtsman::thin : Draughtsman::fine, Ink::Brown);
            m_draw.painter().drawPolyline(contour);
            const QPointF figure = at(1.1 + 0.05 * n, n * 58);
            if (m_field.contains(figure))
                m_draw.text(figure, 3.2, QString::number(24 - n * 0.5, 'f', 1), Align::Centre);
        }
    }

    void roads() {
        const double left = m_field.left(), right = m_field.right(), top = m_field.top();
        const QColor tarmac(232, 232, 230);
        m_draw.solid(QPolygonF(QRectF(left, m_road, m_field.width(), 34)), tarmac);
        m_draw.solid(QPolygonF(QRectF(m_side, top, 26, m_road - top + 1)), tarmac);
        m_draw.pen(Draughtsman::thin);
        m_draw.line(left, m_road + 34, right, m_road + 34);
        m_draw.painter().drawPolyline(QPolygonF({{left, m_road}, {m_side, m_road}, {m_side, top}}));
        m_draw.painter().drawPolyline(
            QPolygonF({{m_side + 26, top}, {m_side + 26, m_road}, {right, m_road}}));
        m_draw.pen(Draughtsman::fine, Ink::Grey, Draughtsman::Stroke::Dashed);
        m_draw.line(left, m_road + 17, right, m_road + 17);
        m_draw.line(m_side + 13, top, m_side + 13, m_road);
        const QString names[] = {QStringLiteral("Mill Lane"), QStringLiteral("Harbour Road"),
                                 QStringLiteral("Ferry Street"), QStringLiteral("Tannery Road")};
        m_draw.pen(Draughtsman::thin, Ink::Grey);
        m_draw.text({left + 120, m_road + 14}, 5, m_dice.one(names));
    }

    void water() {
        const double left = m_field.left(), top = m_field.top();
        QPainterPath bank(m_field.topLeft());
        bank.lineTo(left, top + 96);
        bank.cubicTo(left + 180, top + 130, left + 300, top + 60, m_field.right(), top + 104);
        bank.lineTo(m_field.topRight());
        bank.closeSubpath();
        m_draw.pen(Draughtsman::medium, Ink::Blue);
        m_draw.fill(QColor(214, 230, 242));
        m_draw.curve(bank);
        m_draw.noFill();
        m_draw.pen(Draughtsman::thin, Ink::Blue);
        m_draw.text({left + 170, top + 54}, 8,
                    m_title.project.contains(QLatin1String("Quay")) ? QStringLiteral("Outer basin")
                                                                    : QStringLiteral("River Oster"));
    }

    /// An L whose foot stands at either end.
    void building() {
        const double wide = m_site.width() * m_dice.between(0.5, 0.62),
                     deep = m_site.height() * m_dice.between(0.2, 0.28);
        const double x = m_site.left() + 34, y = m_site.top() + 30, foot = wide * 0.3;
        const double from = m_dice.chance(50) ? x : x + wide - foot;
        m_building = {{x, y},
                      {x + wide, y},
                      {x + wide, y + deep},
                      {from + foot, y + deep},
                      {from + foot, y + deep * 2.1},
                      {from, y + deep * 2.1},
                      {from, y + deep},
                      {x, y + deep}};
        m_draw.cut(m_building, {214, 216, 220}, Draughtsman::Hatch::Diagonal, 5);
        m_draw.pen(Draughtsman::thick);
        m_draw.shape(m_building);
        m_draw.pen(Draughtsman::thin);
        m_draw.text({x + wide / 2, y + deep / 2}, 6, QStringLiteral("New building"), Align::Centre, 0, true);
        m_draw.text({x + wide / 2, y + 10 + deep / 2}, 4, QStringLiteral("Floor +18.35"), Align::Centre);
    }

    void carPark() {
        constexpr int bays = 9;
        const double first = m_site.right() - bays * 12 - 14, top = m_site.bottom() - 36;
        m_carPark = {first - 6, top - 22, bays * 12 + 12, 58};
        m_draw.solid(QPolygonF(m_carPark), {240, 240, 238});
        m_draw.pen(Draughtsman::fine);
        for (int n = 0; n <= bays; ++n) m_draw.line(first + n * 12, top, first + n * 12, top + 26);
        m_draw.pen(Draughtsman::thin, Ink::Grey);
        m_draw.text({m_carPark.center().x(), top - 8}, 4.5, QStringLiteral("%1 spaces").arg(bays),
                    Align::Centre);
    }

    void trees() {
        const QRectF taken[] = {m_building.boundingRect().adjusted(-6, -6, 6, 6),
                                m_carPark.adjusted(-6, -6, 6, 6),
                                {m_side - 6, m_field.top(), 38, m_field.height()}};
        for (int n = 0; n < 26; ++n) {
            const QPointF place(m_dice.between(m_field.left() + 10, m_field.right() - 10),
                                m_dice.between(m_site.top() - 6, m_road - 14));
            const double radius = m_dice.between(5, 10);
            const QRectF around(place.x() - radius, place.y() - radius, 2 * radius, 2 * radius);
            if (std::none_of(std::begin(taken), std::end(taken),
                             [&](const QRectF& one) { return one.intersects(around); }))
                treeFromAbove(m_draw, m_dice, place, radius);
        }
    }

    void drain() {
        const QPointF corner = m_site.bottomLeft() + QPointF(18, -14);
        m_draw.pen(Draughtsman::thin, Ink::Blue, Draughtsman::Stroke::Dashed);
        m_draw.line(corner.x(), corner.y(), m_carPark.left() - 4, corner.y());
        m_draw.line(corner.x(), corner.y(), corner.x(), m_road + 8);
        m_draw.text(corner + QPointF(8, -3), 3.6, QStringLiteral("Drain ⌀225, 1:120"));
    }

    const QRectF m_field = sheet::field.adjusted(14, 14, -14, -54);
    Draughtsman& m_draw;
    const TitleBlock& m_title;
    Dice& m_dice;
    double m_road, m_side;  ///< where the two roads begin
    QRectF m_site, m_carPark;
    QPolygonF m_building;
};

}  // namespace

void drawings::sitePlan(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    Site(draw, title, dice).paint();
    sheet::viewTitle(draw, {sheet::field.left() + 14, sheet::field.bottom() - 14},
                     QStringLiteral("Site plan"), QStringLiteral("Scale ") + title.scale);
    sheet::notes(
        draw, {QStringLiteral("Levels are in metres above datum. Contours every 0.5 m."),
               QStringLiteral("The red line shows the limit of the works."),
               QStringLiteral("Existing trees are kept unless marked otherwise."),
               QStringLiteral("Positions of services are taken from records and must be proved on site.")});
}
