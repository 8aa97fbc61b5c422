#include "newdataset/drawing/figures.h"
#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;
using Hatch = Draughtsman::Hatch;

namespace {

/// A building seen from the side or cut open: the same storeys for both.
struct Building {
    Building(const TitleBlock& title, Dice& dice) : metre(title.metre) {
        const double room = (sheet::field.width() - 150) / metre;
        bay = room > 40 ? 6 : room > 20 ? 4.8 : 3.6;
        bays = qBound(3, int(room / bay), 8);
        storey = metre > 15 ? 3.0 : 3.6;
        storeys = qBound(1, int((sheet::field.height() - 230) / metre / storey), dice.pick(2, 5));
        pitched = dice.chance(55);
        wide = bay * bays;
        high = storeys * storey;
        const double roof = pitched ? 0.1 * wide : 0.5;
        ground = qMin(sheet::field.center().y() + (high + roof) * metre / 2,
                      sheet::field.bottom() - qMax(110.0, 2.2 * metre + 70));
        left = sheet::field.center().x() - wide * metre / 2 + 14;
    }
    [[nodiscard]] QPointF at(double x, double up) const { return {left + x * metre, ground - up * metre}; }
    [[nodiscard]] QRectF area(double x, double up, double w, double h) const {
        return {at(x, up + h), QSizeF(w * metre, h * metre)};
    }

    double metre, bay, storey, wide, high, ground, left;
    int bays, storeys;
    bool pitched;
};

void levels(Draughtsman& draw, const Building& building) {
    for (int n = 0; n <= building.storeys; ++n) {
        const double up = n * building.storey;
        draw.pen(Draughtsman::fine, Ink::Grey, Draughtsman::Stroke::Dashed);
        const QPointF end = building.at(building.wide, up);
        draw.line(end.x() + 6, end.y(), end.x() + 26, end.y());
        draw.level({end.x() + 32, end.y()},
                   (n == 0 ? QStringLiteral("±") : QStringLiteral("+")) + QString::number(up, 'f', 2));
    }
    for (int n = 0; n < building.storeys; ++n)
        draw.dimension(building.at(0, n * building.storey), building.at(0, (n + 1) * building.storey), 26,
                       QString::number(qRound(building.storey * 1000)));
}

void axes(Draughtsman& draw, const Building& building) {
    for (int n = 0; n <= building.bays; ++n) {
        const QPointF foot = building.at(n * building.bay, 0) + QPointF(0, 2.2 * building.metre + 8);
        draw.pen(Draughtsman::fine, Ink::Red, Draughtsman::Stroke::Chain);
        draw.line(foot.x(), foot.y(), foot.x(), building.at(0, building.high + 0.6).y());
        sheet::bubble(draw, foot + QPointF(0, 6), QString::number(n + 1));
    }
}

}  // namespace

namespace {

constexpr double slab = 0.3, footing = 1.5;

void cut(Draughtsman& draw, const QRectF& part) {
    draw.cut(part, materials::concrete, Hatch::Concrete, 3);
}

/// The ground beside the building, and the footings under each row of columns.
void ground(Draughtsman& draw, const Building& b) {
    for (const double from : {-4.0, b.wide}) {
        const QPointF start = b.at(from, 0);
        draw.hatch(QPolygonF(QRectF(start, QSizeF(4, 0.7) * b.metre)), Hatch::Earth, 3.2);
        draw.pen(Draughtsman::thick);
        draw.line(start.x(), start.y(), start.x() + 4 * b.metre, start.y());
    }
    for (int n = 0; n <= b.bays; ++n) {
        cut(draw, b.area(n * b.bay - 0.8, -footing, 1.6, 0.5));
        cut(draw, b.area(n * b.bay - 0.2, -footing + 0.5, 0.4, footing - 0.5 - slab));
    }
}

void frameOf(Draughtsman& draw, const Building& b, Dice& dice) {
    for (int n = 0; n <= b.storeys; ++n) cut(draw, b.area(-0.2, n * b.storey - slab, b.wide + 0.4, slab));
    for (int storey = 0; storey < b.storeys; ++storey)
        for (int n = 0; n <= b.bays; ++n) {
            const QRectF column = b.area(n * b.bay - 0.2, storey * b.storey, 0.4, b.storey - slab);
            if (n == 0 || n == b.bays || dice.chance(75)) {
                cut(draw, column);
                continue;
            }
            draw.pen(Draughtsman::thin, Ink::Grey);
            draw.box(column);
        }
}

/// What is seen behind the cut: a door, the ceiling, people for the scale.
void room(Draughtsman& draw, const Building& b, Dice& dice, double x, double floor) {
    const QString uses[] = {QStringLiteral("Office"), QStringLiteral("Store"),    QStringLiteral("Meeting"),
                            QStringLiteral("Plant"),  QStringLiteral("Corridor"), QStringLiteral("Workshop")};
    draw.pen(Draughtsman::fine, Ink::Grey);
    const double ceiling = floor + b.storey - slab - 0.35;
    draw.line(b.at(x + 0.2, 0).x(), b.at(0, ceiling).y(), b.at(x + b.bay - 0.2, 0).x(), b.at(0, ceiling).y());
    draw.box(b.area(x + 0.8, floor, 0.9, 2.1));
    draw.text(b.at(x + b.bay / 2 + 0.3, floor + 1.2), qMin(5.0, b.bay * b.metre / 12), dice.one(uses),
              Align::Centre);
    if (dice.chance(30)) figures::person(draw, b.at(x + b.bay - 1, floor), b.metre, {150, 156, 162});
}

void pitchedRoof(Draughtsman& draw, const Building& b) {
    const double run = b.wide / 2 + 0.8, rise = b.wide * 0.16;
    const QPointF ridge = b.at(b.wide / 2, b.high + rise);
    for (const double above : {0.0, 0.35}) {
        draw.pen(above > 0 ? Draughtsman::thick : Draughtsman::medium);
        for (const double eaves : {-0.8, b.wide + 0.8}) {
            const QPointF foot = b.at(eaves, b.high + above);
            draw.line(foot.x(), foot.y(), ridge.x(), ridge.y() - above * b.metre);
        }
    }
    draw.pen(Draughtsman::thin, Ink::Brown);
    for (int n = 1; n < b.bays; ++n) {
        const double x = n * b.bay, post = rise * (run - std::abs(x - b.wide / 2)) / run;
        draw.line(b.at(x, 0).x(), b.at(x, b.high).y(), b.at(x, 0).x(), b.at(x, b.high + post).y());
    }
}

void flatRoof(Draughtsman& draw, const Building& b) {
    cut(draw, b.area(-0.2, b.high, 0.3, 0.9));
    cut(draw, b.area(b.wide - 0.1, b.high, 0.3, 0.9));
    draw.hatch(QPolygonF(b.area(0.1, b.high, b.wide - 0.2, 0.22)), Hatch::Insulation);
}

}  // namespace

void drawings::section(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const Building b(title, dice);
    axes(draw, b);
    ground(draw, b);
    frameOf(draw, b, dice);
    for (int storey = 0; storey < b.storeys; ++storey)
        for (int n = 0; n < b.bays; ++n) room(draw, b, dice, n * b.bay, storey * b.storey);
    b.pitched ? pitchedRoof(draw, b) : flatRoof(draw, b);
    levels(draw, b);
    const QPointF below(0, 2.2 * b.metre - 10);
    for (int n = 0; n < b.bays; ++n)
        draw.dimension(b.at(n * b.bay, 0) + below, b.at((n + 1) * b.bay, 0) + below, -8,
                       QString::number(qRound(b.bay * 1000)));
    sheet::viewTitle(draw, title);
    sheet::notes(draw, {QStringLiteral("Levels are in metres above the ground floor."),
                        QStringLiteral("Footings to be founded in firm gravel; depth to be agreed on site."),
                        QStringLiteral("Concrete C30/37. Cover 35 mm, in contact with ground 50 mm.")});
}

void drawings::elevation(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const Building b(title, dice);
    draw.pen(Draughtsman::thick);
    draw.line(b.at(-5, 0).x(), b.ground, b.at(b.wide + 5, 0).x(), b.ground);
    for (const double x : {-3.5, b.wide + 3.2}) {
        const double high = dice.between(5, 7) * b.metre, room = high * 0.38;
        const double foot = qBound(sheet::field.left() + room, b.at(x, 0).x(), sheet::field.right() - room);
        figures::tree(draw, {foot, b.ground}, high, {205, 222, 205});
    }
    draw.pen(Draughtsman::medium);
    draw.noFill();
    draw.box(b.area(0, 0, b.wide, b.high));
    // Courses of brick up to the first floor, boards above.
    draw.hatch(QPolygonF(b.area(0, 0, b.wide, b.storey)), Hatch::Timber, qMax(2.0, b.metre * 0.15));
    const int door = dice.pick(1, b.bays - 2);
    for (int storey = 0; storey < b.storeys; ++storey) {
        draw.pen(Draughtsman::thin);
        draw.line(b.at(0, 0).x(), b.at(0, storey * b.storey).y(), b.at(b.wide, 0).x(),
                  b.at(0, storey * b.storey).y());
        for (int n = 0; n < b.bays; ++n) {
            const bool way = storey == 0 && n == door;
            const QRectF opening =
                way ? b.area(n * b.bay + b.bay / 2 - 1, 0, 2, 2.4)
                    : b.area(n * b.bay + b.bay / 2 - 1.1, storey * b.storey + 0.9, 2.2, 1.6);
            draw.solid(QPolygonF(opening), {222, 232, 240});
            draw.pen(Draughtsman::medium);
            draw.box(opening);
            draw.pen(Draughtsman::fine);
            draw.line(opening.center().x(), opening.top(), opening.center().x(), opening.bottom());
            if (!way)
                draw.line(opening.left(), opening.top() + opening.height() * 0.3, opening.right(),
                          opening.top() + opening.height() * 0.3);
        }
    }
    draw.pen(Draughtsman::medium);
    if (b.pitched) {
        const QPolygonF roof({b.at(-0.6, b.high), b.at(1.6, b.high + 3), b.at(b.wide - 1.6, b.high + 3),
                              b.at(b.wide + 0.6, b.high)});
        draw.solid(roof, {236, 230, 226});
        draw.hatch(roof, Hatch::Timber, qMax(2.4, b.metre * 0.3));
        draw.pen(Draughtsman::medium);
        draw.shape(roof);
    } else {
        draw.box(b.area(-0.2, b.high, b.wide + 0.4, 0.5));
    }
    for (int n = 0; n < 3; ++n)
        figures::person(draw, b.at(dice.between(-2, b.wide + 2), 0), b.metre, {120, 126, 132});
    levels(draw, b);
    draw.dimension(b.at(0, -1), b.at(b.wide, -1), -14, QString::number(qRound(b.wide * 1000)));
    sheet::viewTitle(draw, title);
    sheet::notes(draw, {QStringLiteral("Brick: red-brown, lime mortar, struck joints."),
                        QStringLiteral("Windows: painted timber, as the window schedule."),
                        QStringLiteral("Levels are in metres above the ground floor.")});
}
