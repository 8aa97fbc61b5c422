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

void tree(Draughtsman& draw, QPointF foot, double high, const QColor& leaves) {
    draw.solid(QPolygonF(QRectF(foot.x() - high * 0.03, foot.y() - high * 0.4, high * 0.06, high * 0.4)),
               {110, 84, 62});
    draw.painter().save();
    draw.painter().setPen(Qt::NoPen);
    draw.painter().setBrush(leaves);
    for (const QPointF part : {QPointF(0, -0.68), QPointF(-0.16, -0.5), QPointF(0.17, -0.52)})
        draw.painter().drawEllipse(foot + part * high, high * 0.2, high * 0.21);
    draw.painter().restore();
}

void person(Draughtsman& draw, QPointF foot, double metre, const QColor& colour) {
    draw.painter().save();
    draw.painter().setPen(Qt::NoPen);
    draw.painter().setBrush(colour);
    draw.painter().drawEllipse(foot - QPointF(0, 1.6 * metre), 0.13 * metre, 0.14 * metre);
    draw.painter().drawRoundedRect(
        QRectF(foot.x() - 0.2 * metre, foot.y() - 1.42 * metre, 0.4 * metre, 0.75 * metre), 0.1 * metre,
        0.1 * metre);
    draw.painter().drawRect(
        QRectF(foot.x() - 0.14 * metre, foot.y() - 0.7 * metre, 0.11 * metre, 0.7 * metre));
    draw.painter().drawRect(
        QRectF(foot.x() + 0.03 * metre, foot.y() - 0.7 * metre, 0.11 * metre, 0.7 * metre));
    draw.painter().restore();
}

QString viewName(const TitleBlock& title) {
    const QString name = title.title.section(QStringLiteral(", "), -1);
    return name.left(1).toUpper() + name.mid(1);
}

}  // namespace

void drawings::section(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const Building b(title, dice);
    axes(draw, b);
    // The ground, with footings under each row of columns.
    const double slab = 0.3, footing = 1.5;
    QPolygonF earth({b.at(-4, 0), b.at(-4, -2.1), b.at(b.wide + 4, -2.1), b.at(b.wide + 4, 0)});
    draw.hatch(QPolygonF(QRectF(b.at(-4, 0), QSizeF(4 * b.metre, 0.7 * b.metre))), Hatch::Earth, 3.2);
    draw.hatch(QPolygonF(QRectF(b.at(b.wide, 0), QSizeF(4 * b.metre, 0.7 * b.metre))), Hatch::Earth, 3.2);
    draw.pen(Draughtsman::thick);
    draw.line(earth[0].x(), earth[0].y(), b.at(0, 0).x(), earth[0].y());
    draw.line(b.at(b.wide, 0).x(), earth[0].y(), earth[3].x(), earth[0].y());

    const auto cut = [&](const QRectF& part) {
        draw.solid(QPolygonF(part), {226, 228, 230});
        draw.hatch(QPolygonF(part), Hatch::Concrete, 3);
        draw.pen(Draughtsman::medium);
        draw.noFill();
        draw.box(part);
    };
    for (int n = 0; n <= b.bays; ++n) {
        cut(b.area(n * b.bay - 0.8, -footing, 1.6, 0.5));
        cut(b.area(n * b.bay - 0.2, -footing + 0.5, 0.4, footing - 0.5 - slab));
    }
    for (int n = 0; n <= b.storeys; ++n) cut(b.area(-0.2, n * b.storey - slab, b.wide + 0.4, slab));
    for (int storey = 0; storey < b.storeys; ++storey)
        for (int n = 0; n <= b.bays; ++n) {
            const bool outer = n == 0 || n == b.bays;
            const QRectF column = b.area(n * b.bay - 0.2, storey * b.storey, 0.4, b.storey - slab);
            if (outer || dice.chance(75)) {
                cut(column);
                continue;
            }
            draw.pen(Draughtsman::thin, Ink::Grey);
            draw.box(column);
        }
    // What is seen behind the cut: doors, ceilings, people for the scale.
    const QString uses[] = {QStringLiteral("Office"), QStringLiteral("Store"),    QStringLiteral("Meeting"),
                            QStringLiteral("Plant"),  QStringLiteral("Corridor"), QStringLiteral("Workshop")};
    for (int storey = 0; storey < b.storeys; ++storey)
        for (int n = 0; n < b.bays; ++n) {
            const double x = n * b.bay, floor = storey * b.storey;
            draw.pen(Draughtsman::fine, Ink::Grey);
            draw.line(b.at(x + 0.2, 0).x(), b.at(0, floor + b.storey - slab - 0.35).y(),
                      b.at(x + b.bay - 0.2, 0).x(), b.at(0, floor + b.storey - slab - 0.35).y());
            draw.box(b.area(x + 0.8, floor, 0.9, 2.1));
            draw.text(b.at(x + b.bay / 2 + 0.3, floor + 1.2), qMin(5.0, b.bay * b.metre / 12), dice.one(uses),
                      Align::Centre);
            if (dice.chance(30)) person(draw, b.at(x + b.bay - 1, floor), b.metre, {150, 156, 162});
        }
    if (b.pitched) {
        const QPointF ridge = b.at(b.wide / 2, b.high + b.wide * 0.16);
        for (const double thick : {0.0, 0.35}) {
            draw.pen(thick > 0 ? Draughtsman::thick : Draughtsman::medium);
            draw.line(b.at(-0.8, b.high).x(), b.at(0, b.high + thick).y(), ridge.x(),
                      ridge.y() - thick * b.metre);
            draw.line(b.at(b.wide + 0.8, b.high).x(), b.at(0, b.high + thick).y(), ridge.x(),
                      ridge.y() - thick * b.metre);
        }
        draw.pen(Draughtsman::thin, Ink::Brown);
        for (int n = 1; n < b.bays; ++n) {
            const double x = n * b.bay, run = b.wide / 2 + 0.8,
                         rise = b.wide * 0.16 * (run - std::abs(x - b.wide / 2)) / run;
            draw.line(b.at(x, b.high).x(), b.at(x, b.high).y(), b.at(x, 0).x(), b.at(0, b.high + rise).y());
        }
    } else {
        cut(b.area(-0.2, b.high, 0.3, 0.9));
        cut(b.area(b.wide - 0.1, b.high, 0.3, 0.9));
        draw.hatch(QPolygonF(b.area(0.1, b.high, b.wide - 0.2, 0.22)), Hatch::Insulation);
    }
    levels(draw, b);
    for (int n = 0; n < b.bays; ++n)
        draw.dimension(b.at(n * b.bay, 0) + QPointF(0, 2.2 * b.metre - 10),
                       b.at((n + 1) * b.bay, 0) + QPointF(0, 2.2 * b.metre - 10), -8,
                       QString::number(qRound(b.bay * 1000)));
    sheet::viewTitle(draw, {sheet::field.left() + 10, sheet::field.bottom() - 14}, viewName(title),
                     QStringLiteral("Scale ") + title.scale);
    sheet::notes(draw, {QStringLiteral("Levels are in metres above the ground floor."),
                        QStringLiteral("Footings to be founded in firm gravel; depth to be agreed on site."),
                        QStringLiteral("Concrete C30/37. Cover 35 mm, in contact with ground 50 mm.")});
}

void drawings::elevation(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const Building b(title, dice);
    draw.pen(Draughtsman::thick);
    draw.line(b.at(-5, 0).x(), b.ground, b.at(b.wide + 5, 0).x(), b.ground);
    for (const double x : {-3.5, b.wide + 3.2})
        tree(draw, b.at(x, 0), dice.between(5, 7) * b.metre, {205, 222, 205});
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
    for (int n = 0; n < 3; ++n) person(draw, b.at(dice.between(-2, b.wide + 2), 0), b.metre, {120, 126, 132});
    levels(draw, b);
    draw.dimension(b.at(0, -1), b.at(b.wide, -1), -14, QString::number(qRound(b.wide * 1000)));
    sheet::viewTitle(draw, {sheet::field.left() + 10, sheet::field.bottom() - 14}, viewName(title),
                     QStringLiteral("Scale ") + title.scale);
    sheet::notes(draw, {QStringLiteral("Brick: red-brown, lime mortar, struck joints."),
                        QStringLiteral("Windows: painted timber, as the window schedule."),
                        QStringLiteral("Levels are in metres above the ground floor.")});
}

void drawings::impression(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    QPainter& painter = draw.painter();
    const QRectF all(QPointF(0, 0), sheet::large);
    const double horizon = all.height() * 0.72, metre = 21;
    QLinearGradient sky(0, 0, 0, horizon);
    const bool evening = dice.chance(40);
    sky.setColorAt(0, evening ? QColor(96, 120, 168) : QColor(122, 172, 214));
    sky.setColorAt(1, evening ? QColor(246, 208, 170) : QColor(232, 241, 246));
    painter.fillRect(all, sky);
    for (int n = 0; n < 7; ++n) {
        const double x = all.width() * n / 6.0;
        tree(draw, {x + dice.between(-30, 30), horizon + 2}, dice.between(90, 150), {138, 168, 144});
    }
    painter.fillRect(QRectF(0, horizon, all.width(), all.height()), QColor(150, 172, 122));
    draw.solid(
        {{0, horizon + 60}, {all.width(), horizon + 34}, {all.width(), horizon + 84}, {0, horizon + 130}},
        {176, 176, 172});
    const int bays = dice.pick(5, 7), storeys = dice.pick(2, 3);
    const double bay = 4.6 * metre, storey = 3.5 * metre, left = (all.width() - bays * bay) / 2;
    const QColor walls[] = {{186, 104, 82}, {212, 196, 168}, {196, 150, 112}, {168, 176, 182}};
    const QColor wall = dice.one(walls);
    const double top = horizon + 14 - storeys * storey;
    draw.solid(QPolygonF(QRectF(left, top, bays * bay, storeys * storey)), wall);
    draw.solid({{left - 12, top},
                {left + 34, top - 3 * metre},
                {left + bays * bay - 34, top - 3 * metre},
                {left + bays * bay + 12, top}},
               wall.darker(190));
    for (int level = 0; level < storeys; ++level)
        for (int n = 0; n < bays; ++n) {
            const bool door = level == storeys - 1 && n == bays / 2;
            const QRectF opening(left + n * bay + bay * 0.22,
                                 top + level * storey + (door ? 0.28 : 0.22) * storey, bay * 0.56,
                                 (door ? 0.72 : 0.5) * storey);
            draw.solid(QPolygonF(opening.adjusted(-2.4, -2.4, 2.4, door ? 0 : 2.4)), {246, 244, 238});
            const bool lit = evening && dice.chance(55);
            draw.solid(QPolygonF(opening), lit ? QColor(252, 222, 150) : QColor(92, 116, 134));
            draw.solid({opening.topLeft(), opening.topLeft() + QPointF(opening.width() * 0.5, 0),
                        opening.bottomLeft()},
                       lit ? QColor(255, 234, 180) : QColor(122, 146, 162));
            draw.solid(QPolygonF(QRectF(opening.center().x() - 1, opening.top(), 2, opening.height())),
                       {246, 244, 238});
        }
    for (int n = 0; n < 6; ++n)
        person(draw, {dice.between(90, all.width() - 90), horizon + dice.between(40, 80)}, metre * 1.1,
               QColor::fromHsv(dice.pick(0, 359), 90, 110));
    for (const double x : {70.0, all.width() - 80})
        tree(draw, {x, horizon + 96}, dice.between(210, 260), {96, 134, 92});
    painter.fillRect(QRectF(0, all.height() - 46, all.width(), 46), QColor(255, 255, 255, 225));
    draw.pen(Draughtsman::thin);
    draw.text({22, all.height() - 17}, 11, title.project + QStringLiteral(": ") + title.title, Align::Left, 0,
              true);
    draw.text({all.width() - 22, all.height() - 17}, 8, title.number + QStringLiteral("   ") + title.office,
              Align::Right);
}
