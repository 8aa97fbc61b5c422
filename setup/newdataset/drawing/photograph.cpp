#include <algorithm>

#include "newdataset/drawing/figures.h"
#include "newdataset/drawing/sheet.h"

namespace {

constexpr double metre = 24;
const QRectF all(QPointF(0, 0), sheet::large);
const double ground = all.height() * 0.7;

void surroundings(Draughtsman& draw, Dice& dice) {
    QLinearGradient sky(0, 0, 0, ground);
    sky.setColorAt(0, {150, 166, 180});
    sky.setColorAt(1, {222, 226, 226});
    draw.painter().fillRect(all, sky);
    for (int n = 0; n < 12; ++n)
        figures::tree(draw, {all.width() * n / 11.0 + dice.between(-25, 25), ground + 4},
                      dice.between(60, 110), {112 + dice.pick(0, 12), 126 + dice.pick(0, 12), 108});
    QLinearGradient earth(0, ground, 0, all.height());
    earth.setColorAt(0, {146, 126, 100});
    earth.setColorAt(1, {112, 92, 70});
    draw.painter().fillRect(QRectF(0, ground, all.width(), all.height()), earth);
    // The tracks of lorries, coming nearer.
    for (const double side : {-1.0, 1.0})
        draw.solid({{430 + side * 12, ground},
                    {436 + side * 12, ground},
                    {330 + side * 130, all.height()},
                    {290 + side * 130, all.height()}},
                   {98, 80, 60});
}

/// A frame of concrete, as high as it has got; its lower storeys have their walls.
void building(Draughtsman& draw, Dice& dice, int storeys) {
    constexpr int bays = 6;
    const double bay = 3.9 * metre, storey = 3.3 * metre, left = 150, wide = bays * bay;
    const QColor concrete(176, 174, 168), inside(74, 74, 76);
    for (int level = 0; level < storeys; ++level) {
        const double floor = ground + 8 - level * storey;
        draw.solid(QPolygonF(QRectF(left, floor - storey, wide, storey)), inside);
        for (int n = 0; n < bays; ++n) {
            const QRectF opening(left + n * bay + 6, floor - storey + 10, bay - 6, storey - 10);
            if (level < storeys - 1 && dice.chance(75)) {
                draw.solid(QPolygonF(opening), {168, 98, 78});
                draw.solid(QPolygonF(opening.adjusted(24, 14, -24, -24)), {58, 66, 74});
            }
        }
        for (int n = 0; n <= bays; ++n)
            draw.solid(QPolygonF(QRectF(left + n * bay - 4, floor - storey, 10, storey)), concrete);
        draw.solid(QPolygonF(QRectF(left - 8, floor - storey, wide + 18, 10)), concrete.lighter(108));
    }
    const double top = ground + 8 - storeys * storey;
    for (int n = 0; n <= bays * 4; ++n)  // the bars that wait for the next storey
        draw.solid(QPolygonF(QRectF(left + n * bay / 4, top - 16, 1.2, 16)), {122, 74, 52});

    draw.pen(1.6, Draughtsman::Ink::Grey);
    for (int n = 0; n <= bays * 2; ++n)
        draw.line(left - 14 + n * (wide + 28) / (bays * 2), ground + 12,
                  left - 14 + n * (wide + 28) / (bays * 2), top - 22);
    for (double y = ground - 40; y > top - 22; y -= storey / 2)
        draw.solid(QPolygonF(QRectF(left - 18, y, wide + 36, 3)), {168, 142, 96});
}

void crane(Draughtsman& draw, double x) {
    const QColor yellow(214, 172, 52);
    draw.solid(QPolygonF(QRectF(x, 46, 9, ground - 40)), yellow);
    draw.solid(QPolygonF(QRectF(x - 250, 60, 340, 6)), yellow);
    draw.solid(QPolygonF(QRectF(x + 62, 66, 26, 20)), {120, 120, 118});
    draw.solid({{x + 4, 26}, {x + 7, 26}, {x + 80, 60}, {x - 180, 60}, {x + 4, 29}},
               QColor(214, 172, 52, 90));
    draw.solid(QPolygonF(QRectF(x - 170, 66, 1.2, 90)), {60, 60, 60});
}

}  // namespace

void drawings::photograph(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    surroundings(draw, dice);
    crane(draw, dice.between(650, 740));
    building(draw, dice, 1 + int(title.number.section('-', 1, 1).toInt() % 4));
    for (int n = 0; n < 3; ++n) {
        const double x = dice.between(60, 780), high = dice.between(14, 34);
        draw.solid({{x - high * 2, ground + 70},
                    {x - 5, ground + 70 - high},
                    {x + 9, ground + 68 - high},
                    {x + high * 2, ground + 70}},
                   {178, 158, 122});
    }
    for (int n = 0; n < 4; ++n) {
        const QPointF foot(dice.between(90, 750), ground + dice.between(50, 110));
        figures::person(draw, foot, metre * 1.25, n % 2 ? QColor(226, 120, 40) : QColor(206, 214, 60));
        draw.solid(QPolygonF(QRectF(foot.x() - 5, foot.y() - 1.78 * metre * 1.25, 10, 5)), Qt::white);
    }
    draw.painter().setPen(QColor(250, 150, 40));
    draw.text({all.width() - 24, all.height() - 20}, 10, title.date.toString(QStringLiteral("yyyy-MM-dd")),
              Draughtsman::Align::Right, 0, true);
}
