#include "newdataset/drawing/sheet.h"

using Ink = Draughtsman::Ink;
using Hatch = Draughtsman::Hatch;

namespace {

void boat(Draughtsman& draw, QPointF bow, double size) {
    const auto at = [&](double x, double y) { return bow + QPointF(x, y) * size; };
    const QPolygonF hull({at(0, 0), at(158, -6), at(142, 40), at(24, 40)});
    draw.solid(hull, {252, 252, 250});
    draw.pen(Draughtsman::medium);
    draw.noFill();
    draw.shape(hull);
    draw.box({at(42, -28), at(90, -2)});
    draw.line(at(112, 0).x(), at(112, -4).y(), at(112, 0).x(), at(112, -86).y());
}

}  // namespace

void drawings::quaySection(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const double deck = 160, bed = 370 + dice.pick(0, 8) * 10, wall = 286 + dice.pick(0, 6) * 10;
    const double top = dice.pick(30, 38) / 10.0;
    const auto level = [&](double y) {
        const double height = top - (y - deck) / title.metre;
        return (height < 0 ? QStringLiteral("−") : QStringLiteral("+")) +
               QString::number(std::abs(height), 'f', 2);
    };
    draw.solid(QPolygonF(QRectF(30, deck + 62, wall - 30, bed - deck - 62)), {214, 230, 242});
    draw.pen(Draughtsman::medium, Ink::Blue);
    draw.line(30, deck + 62, wall, deck + 62);
    draw.line(30, deck + 104, wall - 70, deck + 104);
    draw.pen(Draughtsman::thin, Ink::Blue);
    draw.text({44, deck + 57}, 4.6, QStringLiteral("High water ") + level(deck + 62));
    draw.text({44, deck + 99}, 4.6, QStringLiteral("Low water ") + level(deck + 104));
    const QPolygonF ground({{30, bed}, {150, bed + 4}, {wall, bed + 10}, {wall, 510}, {30, 510}});
    draw.solid(ground, {236, 226, 206});
    draw.hatch(ground, Hatch::Earth, 6);
    const QPolygonF fill({{wall + 12, deck + 26}, {600, deck + 26}, {600, 510}, {wall + 12, 510}});
    draw.solid(fill, {240, 234, 220});
    draw.hatch(fill, Hatch::Concrete, 9);
    draw.solid(QPolygonF(QRectF(wall, deck + 20, 12, 330)), {70, 82, 98});
    draw.cut(QPolygonF({{wall - 26, deck},
                        {wall + 62, deck},
                        {wall + 62, deck + 34},
                        {wall + 20, deck + 34},
                        {wall + 20, deck + 74},
                        {wall - 26, deck + 74}}),
             materials::concrete, Hatch::Concrete, 6);
    draw.cut(QRectF(wall + 62, deck, 600 - wall - 62, 14), {220, 220, 216}, Hatch::Diagonal, 4);
    // The tie rod and its anchor wall.
    draw.pen(2.2, Ink::Grey);
    draw.line(wall + 12, deck + 60, 530, deck + 76);
    draw.solid(QPolygonF(QRectF(530, deck + 40, 9, 84)), {70, 82, 98});
    draw.pen(Draughtsman::medium);
    draw.fill(QColor(44, 48, 54));
    for (const double y : {deck + 8.0, deck + 44.0})
        draw.painter().drawRoundedRect(QRectF(wall - 40, y, 14, 26), 3, 3);
    draw.noFill();
    draw.painter().drawRoundedRect(QRectF(wall + 4, deck - 16, 12, 16), 4, 4);
    draw.line(wall - 2, deck - 16, wall + 22, deck - 16);
    if (dice.chance(60)) boat(draw, {dice.between(50, wall - 210), deck + 40}, dice.between(0.75, 1.1));
    if (dice.chance(50)) {
        // A crane on its rails.
        const double foot = wall + 100;
        draw.pen(Draughtsman::medium);
        draw.line(foot, deck, foot + 14, deck - 62);
        draw.line(foot + 54, deck, foot + 40, deck - 62);
        draw.box({foot + 10, deck - 82, 34, 20});
        draw.line(foot + 12, deck - 82, foot - 70, deck - 116);
        draw.line(foot - 70, deck - 116, foot - 70, deck - 84);
    }
    draw.note({wall + 92, 300}, {wall + 50, deck + 26}, QStringLiteral("Capping beam, concrete C35/45"), 5);
    draw.note({wall + 92, 330}, {wall + 70, deck + 63}, QStringLiteral("Tie rod M64, 2.4 m apart"), 5);
    draw.note({wall + 92, 400}, {wall + 8, 380}, QStringLiteral("Sheet piles, 18 m long"), 5);
    draw.note({150, 92}, {wall - 34, deck + 18}, QStringLiteral("Rubber fenders"), 5);
    draw.note({wall + 92, 470}, {wall + 60, 450}, QStringLiteral("Gravel fill in layers of 300"), 5);
    draw.dimension({70, bed}, {70, deck + 104}, -20,
                   QString::number(qRound((bed - deck - 104) / title.metre * 1000)));
    draw.level({560, deck}, level(deck));
    draw.level({60, bed}, level(bed));
    sheet::viewTitle(draw, title);
    sheet::notes(draw, {QStringLiteral("Levels are in metres above chart datum."),
                        QStringLiteral("Drive the piles to the level shown or to refusal."),
                        QStringLiteral("Tighten the tie rods before the fill reaches their level."),
                        QStringLiteral("Work below low water by divers, in slack water only.")});
}
