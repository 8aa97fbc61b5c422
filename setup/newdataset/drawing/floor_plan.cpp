#include <QtMath>

#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;

namespace {

constexpr double outerWall = 0.4, innerWall = 0.15, corridor = 2.2;

struct Room {
    QRectF area;  ///< in metres, to the middle of its walls
    QString name;
    bool above = false;  ///< above its corridor
};

/// Rooms by what the building is for. The first is the large one.
QStringList roomNames(const QString& project) {
    const QPair<const char*, const char*> kinds[] = {
        {"School", "Hall|Classroom|Classroom|Classroom|Staff|Store|WC|Library|Art room"},
        {"Baths", "Pool hall|Changing|Showers|Office|First aid|Store|WC|Plant|Cafe"},
        {"Pumping", "Pump hall|Control room|Switch room|Workshop|Store|Mess|WC|Screens"},
        {"Library", "Reading room|Stacks|Children|Archive|Office|Meeting|WC|Store"},
        {"Quay", "Net loft|Ticket office|Waiting|Office|Store|Workshop|WC|Mess"},
    };
    for (const auto& [word, names] : kinds)
        if (project.contains(QLatin1String(word))) return QString::fromLatin1(names).split(QLatin1Char('|'));
    return QStringLiteral("Meeting|Office|Office|Office|Print|Store|WC|Reception|Kitchen")
        .split(QLatin1Char('|'));
}

class Plan {
public:
    Plan(Draughtsman& draw, const TitleBlock& title, Dice& dice)
        : m_draw(draw), m_title(title), m_dice(dice), m_metre(title.metre) {}

    void paint() {
        layOut();
        m_origin = sheet::field.center() - QPointF(m_long, m_deep) * m_metre / 2 + QPointF(6, -4);
        grid();
        walls();
        for (const Room& room : m_rooms) furnish(room);
        openings();
        for (const Room& room : m_rooms) label(room);
        dimensions();
        sectionMark();
        m_draw.north({sheet::field.right() - 28, sheet::field.top() + 40}, 14);
        sheet::viewTitle(m_draw, m_title);
        scaleBar({sheet::field.right() - 190, sheet::field.bottom() - 10});
    }

private:
    [[nodiscard]] QPointF at(double x, double y) const { return m_origin + QPointF(x, y) * m_metre; }
    [[nodiscard]] QRectF on(const QRectF& area) const {
        return {at(area.x(), area.y()), area.size() * m_metre};
    }

    void layOut() {
        const double roomWide = (sheet::field.width() - 110) / m_metre;
        const double roomHigh = (sheet::field.height() - 150) / m_metre;
        m_bay = roomWide > 40 ? 6 : roomWide > 22 ? 4.8 : 3.6;
        m_bays = qBound(3, int(roomWide / m_bay), 9);
        m_long = m_bay * m_bays;
        m_strip = qBound(3.2, roomHigh * 0.3, 6.6);
        const double block = 2 * m_strip + corridor;
        m_names = roomNames(m_title.project);
        strip({0, 0, m_long, m_strip}, true);
        m_rooms.append({{0, m_strip, m_long, corridor}, {}, false});
        m_footprint.append({0, 0, m_long, block});
        m_deep = block;
        // A wing towards the reader when the sheet has room for one.
        const double more = qMin(roomHigh - block, 14.0);
        if (more > 6) {
            const int wing = qMax(2, m_bays / 3);
            const bool leftwards = m_dice.chance(50);
            const double from = leftwards ? 0 : m_long - wing * m_bay;
            m_rooms.append(
                {{from, m_strip + corridor, wing * m_bay, m_strip + more}, m_names.first(), false});
            m_footprint.append({from, m_strip + corridor, wing * m_bay, m_strip + more});
            strip({leftwards ? wing * m_bay : 0, m_strip + corridor, m_long - wing * m_bay, m_strip}, false);
            m_deep += more;
        } else {
            strip({0, m_strip + corridor, m_long, m_strip}, false);
        }
    }

    void strip(const QRectF& area, bool above) {
        double x = area.left();
        while (x < area.right() - 0.1) {
            double wide = m_bay * (m_dice.chance(30) ? 1.5 : m_dice.chance(25) ? 0.5 : 1);
            if (area.right() - x - wide < m_bay * 0.45) wide = area.right() - x;
            QString name = m_names[m_dice.pick(1, int(m_names.size()) - 1)];
            if (wide < m_bay * 0.6) name = m_dice.chance(50) ? QStringLiteral("WC") : QStringLiteral("Store");
            if (!m_stairs && x > area.left() && wide >= m_bay * 0.9) {
                m_stairs = true;
                wide = m_bay * 0.5;
                name = QStringLiteral("Stair");
            }
            m_rooms.append({{x, area.top(), wide, area.height()}, name, above});
            x += wide;
        }
    }

    void grid() {
        m_draw.pen(Draughtsman::fine, Ink::Red, Draughtsman::Stroke::Chain);
        const double over = 44 / m_metre;
        for (int n = 0; n <= m_bays; ++n)
            m_draw.line(at(n * m_bay, -over).x(), at(0, -over).y(), at(n * m_bay, 0).x(),
                        at(0, m_deep + 1).y());
        for (const double y : {0.0, m_strip, m_strip + corridor, m_deep})
            m_draw.line(at(-over, y).x(), at(0, y).y(), at(m_long + 1, y).x(), at(0, y).y());
        for (int n = 0; n <= m_bays; ++n)
            sheet::bubble(m_draw, at(n * m_bay, 0) - QPointF(0, 50), QString::number(n + 1));
        int letter = 0;
        for (const double y : {m_deep, m_strip + corridor, m_strip, 0.0})
            sheet::bubble(m_draw, at(0, y) - QPointF(50, 0), QString(QChar('A' + letter++)));
    }

    void walls() {
        const QColor wall(48, 52, 58);
        QPainterPath outline;
        for (const QRectF& part : m_footprint)
            outline = outline.united([&] {
                QPainterPath one;
                one.addRect(on(part.adjusted(-outerWall / 2, -outerWall / 2, outerWall / 2, outerWall / 2)));
                return one;
            }());
        m_draw.painter().save();
        m_draw.painter().setPen(Qt::NoPen);
        m_draw.painter().setBrush(wall);
        m_draw.painter().drawPath(outline);
        m_draw.painter().restore();
        for (const Room& room : m_rooms) clear(inside(room.area));
        for (int n = 0; n <= m_bays; ++n)
            for (const double y : {m_strip, m_strip + corridor})
                m_draw.solid(QPolygonF(on({n * m_bay - 0.2, y - 0.2, 0.4, 0.4})), wall);
    }

    [[nodiscard]] QRectF inside(const QRectF& area) const {
        const auto half = [&](bool outer) { return (outer ? outerWall : innerWall) / 2; };
        const auto edge = [](double one, double other) { return std::abs(one - other) < 0.05; };
        return area.adjusted(
            half(edge(area.left(), 0)), half(edge(area.top(), 0)), -half(edge(area.right(), m_long)),
            -half(edge(area.bottom(), m_deep) || edge(area.bottom(), 2 * m_strip + corridor)));
    }

    void clear(const QRectF& area, const QColor& colour = Qt::white) {
        m_draw.solid(QPolygonF(on(area)), colour);
    }

    void openings() {
        for (const Room& room : m_rooms) {
            if (room.name.isEmpty()) continue;
            const QRectF& area = room.area;
            const bool hall = area.height() > m_strip + 1;
            const double wallAt = room.above ? area.bottom() : area.top();
            door(area.left() + qMin(0.7, area.width() * 0.15), wallAt, room.above, hall);
            const double front = room.above ? area.top() : area.bottom();
            window(area.left(), area.right(), front, false);
            if (std::abs(area.left()) < 0.05) window(area.top(), area.bottom(), area.left(), true);
            if (std::abs(area.right() - m_long) < 0.05) window(area.top(), area.bottom(), area.right(), true);
        }
        // The way in, at both ends of the corridor.
        for (const double x : {0.0, m_long}) {
            clear({x - outerWall, m_strip + 0.4, 2 * outerWall, corridor - 0.8});
            m_draw.pen(Draughtsman::thin);
            const QPointF hinge = at(x, m_strip + 0.4), other = at(x, m_strip + corridor - 0.4);
            const double leaf = (corridor - 0.8) / 2 * m_metre;
            const double into = x > 0 ? -leaf : leaf;
            m_draw.line(hinge.x(), hinge.y(), hinge.x() + into, hinge.y());
            m_draw.line(other.x(), other.y(), other.x() + into, other.y());
            m_draw.pen(Draughtsman::fine, Ink::Grey);
            m_draw.arc(hinge, leaf, x > 0 ? 180 : 270, 90);
            m_draw.arc(other, leaf, x > 0 ? 90 : 0, 90);
        }
    }

    void door(double x, double y, bool above, bool wide) {
        const double leaf = wide ? 1.4 : 0.9;
        clear({x, y - innerWall, leaf, 2 * innerWall});
        const QPointF hinge = at(x, y);
        const double radius = leaf * m_metre, into = above ? -radius : radius;
        m_draw.pen(Draughtsman::thin);
        m_draw.line(hinge.x(), hinge.y(), hinge.x(), hinge.y() + into);
        m_draw.pen(Draughtsman::fine, Ink::Grey);
        m_draw.arc(hinge, radius, above ? 0 : 270, 90);
    }

    void window(double from, double to, double line, bool upright) {
        const double wide = 1.8, step = 3;
        const int count = qMax(1, int((to - from) / step));
        for (int n = 0; n < count; ++n) {
            const double middle = from + (to - from) * (n + 0.5) / count;
            const double half = qMin(wide, (to - from) * 0.6) / 2;
            const QRectF gap = upright ? QRectF(line - outerWall / 2, middle - half, outerWall, 2 * half)
                                       : QRectF(middle - half, line - outerWall / 2, 2 * half, outerWall);
            clear(gap);
            const QRectF drawn = on(gap);
            m_draw.pen(Draughtsman::fine, Ink::Blue);
            m_draw.box(drawn);
            if (upright)
                m_draw.line(drawn.center().x(), drawn.top(), drawn.center().x(), drawn.bottom());
            else
                m_draw.line(drawn.left(), drawn.center().y(), drawn.right(), drawn.center().y());
        }
    }

    void furnish(const Room& room) {
        const QRectF area = inside(room.area);
        m_draw.pen(Draughtsman::fine, Ink::Grey);
        m_draw.noFill();
        if (room.name == QLatin1String("Stair")) {
            const double tread = 0.28, flight = area.width() / 2;
            for (double y = 0.5; y < area.height() - 1.4; y += tread)
                m_draw.line(at(area.left(), 0).x(), at(0, area.top() + y).y(), at(area.right(), 0).x(),
                            at(0, area.top() + y).y());
            m_draw.line(at(area.left() + flight, 0).x(), at(0, area.top() + 0.5).y(),
                        at(area.left() + flight, 0).x(), at(0, area.bottom() - 1.4).y());
        } else if (room.name == QLatin1String("Pool hall")) {
            const QRectF water = on(area.adjusted(2, 2.2, -2, -1.6));
            m_draw.solid(QPolygonF(water), {214, 232, 243});
            m_draw.pen(Draughtsman::thin, Ink::Blue);
            m_draw.box(water);
            m_draw.pen(Draughtsman::fine, Ink::Blue, Draughtsman::Stroke::Dashed);
            for (int lane = 1; lane < 5; ++lane)
                m_draw.line(water.left() + water.width() * lane / 5, water.top(),
                            water.left() + water.width() * lane / 5, water.bottom());
        } else if (room.name == QLatin1String("Pump hall")) {
            for (double x = area.left() + 2; x < area.right() - 1.4; x += 3) {
                m_draw.circle(at(x, area.center().y()), 0.8 * m_metre);
                m_draw.circle(at(x, area.center().y()), 0.3 * m_metre);
                m_draw.box(on({x - 0.5, area.center().y() + 0.9, 1, 1.4}));
            }
        } else if (room.name == QLatin1String("WC")) {
            for (double x = area.left() + 0.2; x < area.right() - 0.8; x += 0.95) {
                m_draw.box(on({x, room.above ? area.top() + 0.1 : area.bottom() - 1.6, 0.9, 1.5}));
                m_draw.circle(at(x + 0.45, room.above ? area.top() + 0.55 : area.bottom() - 0.55),
                              0.2 * m_metre);
            }
        } else if (room.name == QLatin1String("Hall")) {
            const QRectF court = on(area.adjusted(1.2, 1.8, -1.2, -1.2));
            m_draw.pen(Draughtsman::fine, Ink::Blue);
            m_draw.box(court);
            m_draw.line(court.left(), court.center().y(), court.right(), court.center().y());
            m_draw.circle(court.center(), court.width() * 0.16);
        } else if (room.name == QLatin1String("Changing") || room.name == QLatin1String("Showers")) {
            for (double x = area.left() + 1; x < area.right() - 0.8; x += 1.6)
                m_draw.box(on({x, room.above ? area.top() + 0.4 : area.bottom() - 2.6, 0.4, 2.2}));
        } else if (room.name != QLatin1String("Store") && !room.name.isEmpty()) {
            desks(room, area);
        }
    }

    void desks(const Room& room, const QRectF& area) {
        const QRectF words = QRectF(on(area).center() - QPointF(22, 10), QSizeF(44, 20));
        for (double y = area.top() + (room.above ? 0.7 : 1.7); y < area.bottom() - (room.above ? 2 : 1);
             y += 1.9)
            for (double x = area.left() + 1.2; x < area.right() - 1.6; x += 2.3) {
                const QRectF desk(x, y, 1.4, 0.7);
                if (on(desk.adjusted(0, 0, 0, 0.6)).intersects(words)) continue;
                m_draw.box(on(desk));
                m_draw.circle(at(x + 0.7, y + 1), 0.22 * m_metre);
            }
    }

    void label(const Room& room) {
        if (room.name.isEmpty()) return;
        const QRectF area = inside(room.area);
        const double height = qBound(2.6, area.width() * m_metre / 14, 5.5);
        const QPointF middle = on(area).center();
        const QString size = QStringLiteral("%1 m²").arg(area.width() * area.height(), 0, 'f', 1);
        const double wide =
            qMax(Draughtsman::width(height, room.name, true), Draughtsman::width(height * 0.75, size));
        m_draw.solid(
            QPolygonF(QRectF(middle.x() - wide / 2 - 1.5, middle.y() - height * 1.6, wide + 3, height * 3.2)),
            Qt::white);
        m_draw.pen(Draughtsman::thin);
        m_draw.text(middle, height, room.name, Align::Centre, 0, true);
        m_draw.pen(Draughtsman::thin, Ink::Grey);
        m_draw.text(middle + QPointF(0, height * 1.3), height * 0.75, size, Align::Centre);
    }

    void dimensions() {
        const auto millimetres = [](double metres) { return QString::number(qRound(metres * 1000)); };
        for (int n = 0; n < m_bays; ++n)
            m_draw.dimension(at(n * m_bay, 0), at((n + 1) * m_bay, 0), 18, millimetres(m_bay));
        m_draw.dimension(at(0, 0), at(m_long, 0), 32, millimetres(m_long));
        const double lines[] = {0, m_strip, m_strip + corridor, m_deep};
        for (int n = 0; n < 3; ++n)
            m_draw.dimension(at(0, lines[n + 1]), at(0, lines[n]), 18, millimetres(lines[n + 1] - lines[n]));
        m_draw.dimension(at(0, m_deep), at(0, 0), 32, millimetres(m_deep));
    }

    void sectionMark() {
        const int before = m_bays / 2;
        const double x = (before + 0.5) * m_bay;
        const QString letter(QChar('A' + m_dice.pick(0, 2)));
        for (const bool top : {true, false}) {
            const QPointF end = at(x, top ? 0 : m_deep) + QPointF(0, top ? -9 : 16);
            m_draw.pen(Draughtsman::thick);
            m_draw.line(end.x(), end.y(), end.x(), end.y() + (top ? 7 : -7));
            m_draw.solid({end + QPointF(2, -3), end + QPointF(2, 3), end + QPointF(8, 0)}, {20, 22, 24});
            m_draw.text(end + QPointF(-7, 2), 6, letter, Align::Left, 0, true);
        }
    }

    void scaleBar(QPointF from) {
        const double step = m_metre >= 15 ? 1 : m_metre >= 6 ? 2 : 5;
        for (int n = 0; n < 5; ++n) {
            const QRectF part(from.x() + n * step * m_metre, from.y() - 3, step * m_metre, 3);
            if (n % 2 == 0) m_draw.solid(QPolygonF(part), {20, 22, 24});
            m_draw.pen(Draughtsman::fine);
            m_draw.box(part);
            m_draw.text(part.topLeft() - QPointF(0, 2), 3.4, QString::number(n * step), Align::Centre);
        }
        m_draw.text(from + QPointF(5 * step * m_metre, -5), 3.4,
                    QString::number(5 * step) + QStringLiteral(" m"), Align::Centre);
    }

    Draughtsman& m_draw;
    const TitleBlock& m_title;
    Dice& m_dice;
    double m_metre, m_bay = 6, m_long = 0, m_deep = 0, m_strip = 6;
    int m_bays = 6;
    bool m_stairs = false;
    QPointF m_origin;
    QStringList m_names;
    QList<Room> m_rooms;
    QList<QRectF> m_footprint;
};

}  // namespace

void drawings::floorPlan(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    Plan(draw, title, dice).paint();
    sheet::notes(draw, {QStringLiteral("Do not scale from this drawing. Use figured dimensions only."),
                        QStringLiteral("All dimensions are in millimetres to structural faces."),
                        QStringLiteral("Read with the general specification and the door schedule."),
                        QStringLiteral("Report any difference to the engineer before work starts.")});
}
