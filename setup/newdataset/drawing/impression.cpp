#include "newdataset/drawing/figures.h"
#include "newdataset/drawing/sheet.h"

namespace {

constexpr double metre = 21;
const QRectF all(QPointF(0, 0), sheet::large);
const double horizon = all.height() * 0.72;
const QColor white(246, 244, 238);

void landscape(Draughtsman& draw, Dice& dice, bool evening) {
    QLinearGradient sky(0, 0, 0, horizon);
    sky.setColorAt(0, evening ? QColor(96, 120, 168) : QColor(122, 172, 214));
    sky.setColorAt(1, evening ? QColor(246, 208, 170) : QColor(232, 241, 246));
    draw.painter().fillRect(all, sky);
    for (int n = 0; n < 7; ++n)
        figures::tree(draw, {all.width() * n / 6.0 + dice.between(-30, 30), horizon + 2},
                      dice.between(90, 150), {138, 168, 144});
    draw.painter().fillRect(QRectF(0, horizon, all.width(), all.height()), QColor(150, 172, 122));
    draw.solid(
        {{0, horizon + 60}, {all.width(), horizon + 34}, {all.width(), horizon + 84}, {0, horizon + 130}},
        {176, 176, 172});
}

void window(Draughtsman& draw, const QRectF& opening, bool door, bool lit) {
    draw.solid(QPolygonF(opening.adjusted(-2.4, -2.4, 2.4, door ? 0 : 2.4)), white);
    draw.solid(QPolygonF(opening), lit ? QColor(252, 222, 150) : QColor(92, 116, 134));
    draw.solid({opening.topLeft(), {opening.center().x(), opening.top()}, opening.bottomLeft()},
               lit ? QColor(255, 234, 180) : QColor(122, 146, 162));
    draw.solid(QPolygonF(QRectF(opening.center().x() - 1, opening.top(), 2, opening.height())), white);
}

void house(Draughtsman& draw, Dice& dice, bool evening) {
    const int bays = dice.pick(5, 7), storeys = dice.pick(2, 3);
    const double bay = 4.6 * metre, storey = 3.5 * metre, wide = bays * bay;
    const double left = (all.width() - wide) / 2, top = horizon + 14 - storeys * storey;
    const QColor walls[] = {{186, 104, 82}, {212, 196, 168}, {196, 150, 112}, {168, 176, 182}};
    const QColor wall = dice.one(walls);
    draw.solid(QPolygonF(QRectF(left, top, wide, storeys * storey)), wall);
    draw.solid({{left - 12, top},
                {left + 34, top - 3 * metre},
                {left + wide - 34, top - 3 * metre},
                {left + wide + 12, top}},
               wall.darker(190));
    for (int level = 0; level < storeys; ++level)
        for (int n = 0; n < bays; ++n) {
            const bool door = level == storeys - 1 && n == bays / 2;
            window(draw,
                   {left + (n + 0.22) * bay, top + (level + (door ? 0.28 : 0.22)) * storey, bay * 0.56,
                    (door ? 0.72 : 0.5) * storey},
                   door, evening && dice.chance(55));
        }
}

}  // namespace

void drawings::impression(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const bool evening = dice.chance(40);
    landscape(draw, dice, evening);
    house(draw, dice, evening);
    for (int n = 0; n < 6; ++n)
        figures::person(draw, {dice.between(90, all.width() - 90), horizon + dice.between(40, 80)},
                        metre * 1.1, QColor::fromHsv(dice.pick(0, 359), 90, 110));
    for (const double x : {70.0, all.width() - 80})
        figures::tree(draw, {x, horizon + 96}, dice.between(210, 260), {96, 134, 92});

    draw.painter().fillRect(QRectF(0, all.height() - 46, all.width(), 46), QColor(255, 255, 255, 225));
    draw.pen(Draughtsman::thin);
    using Align = Draughtsman::Align;
    draw.text({22, all.height() - 17}, 11, title.project + QStringLiteral(": ") + title.title, Align::Left, 0,
              true);
    draw.text({all.width() - 22, all.height() - 17}, 8, title.number + QStringLiteral("   ") + title.office,
              Align::Right);
}
