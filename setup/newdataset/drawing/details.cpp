#include <QtMath>

#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;
using Hatch = Draughtsman::Hatch;

namespace {

/// A cut part: tinted, hatched and outlined.
void cut(Draughtsman& draw, const QPolygonF& part, const QColor& tint, Hatch kind, double spacing = 4) {
    draw.solid(part, tint);
    draw.hatch(part, kind, spacing);
    draw.pen(Draughtsman::medium);
    draw.noFill();
    draw.shape(part);
}

void cut(Draughtsman& draw, const QRectF& part, const QColor& tint, Hatch kind, double spacing = 4) {
    cut(draw, QPolygonF({part.topLeft(), part.topRight(), part.bottomRight(), part.bottomLeft()}), tint, kind,
        spacing);
}

const QColor concrete(226, 228, 230), brick(238, 216, 206), wood(240, 228, 208), soft(250, 244, 214),
    steel(198, 206, 216);

/// The broken edge at which a drawn part goes on unseen.
void breakLine(Draughtsman& draw, QPointF from, QPointF to) {
    const QPointF middle = (from + to) / 2, along = (to - from) / QLineF(from, to).length();
    const QPointF across(-along.y(), along.x());
    draw.pen(Draughtsman::thin);
    QPainterPath path(from - along * 5);
    path.lineTo(middle - along * 4);
    path.lineTo(middle - along * 1.5 + across * 6);
    path.lineTo(middle + along * 1.5 - across * 6);
    path.lineTo(middle + along * 4);
    path.lineTo(to + along * 5);
    draw.noFill();
    draw.curve(path);
}

void titled(Draughtsman& draw, const TitleBlock& title) {
    const QString name = title.title.section(QStringLiteral(", "), -1);
    sheet::viewTitle(draw, {sheet::field.left() + 10, sheet::field.bottom() - 14},
                     name.left(1).toUpper() + name.mid(1), QStringLiteral("Scale ") + title.scale);
}

}  // namespace

void drawings::wallDetail(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    // A wall on its footing beside the ground floor. x runs inwards from the outer face, y up from the floor.
    const double k = title.metre / 1000, insulation = dice.pick(6, 9) * 20, footing = -500;
    const QPointF origin(226, 252);
    const auto at = [&](double x, double y) { return origin + QPointF(x, -y) * k; };
    const auto part = [&](double x, double y, double wide, double high) {
        return QRectF(at(x, y + high), QSizeF(wide, high) * k);
    };
    struct Layer {
        double thick;
        QString name;
        QColor tint;
        Hatch kind;
        double course;  ///< between two joints; 0: none
    };
    const double top = 520;
    const QList<Layer> layers = {
        {102.5, QStringLiteral("Facing brick 102.5"), brick, Hatch::Diagonal, 75},
        {50, QStringLiteral("Cavity 50 with ties"), Qt::white, Hatch::Diagonal, 0},
        {insulation, QStringLiteral("Mineral wool %1").arg(insulation), soft, Hatch::Insulation, 0},
        {140, QStringLiteral("Concrete block 140"), concrete, Hatch::Cross, 225},
        {13, QStringLiteral("Plaster 13"), {246, 246, 246}, Hatch::Diagonal, 0}};
    const double inner = 102.5 + 50 + insulation + 140 + 13, right = 930;

    draw.hatch(QPolygonF(QRectF(at(-420, -150), at(0, -290))), Hatch::Earth, 4);
    cut(draw, part(-120, footing - 225, inner + 260, 225), concrete, Hatch::Concrete, 6);
    double x = 0;
    for (const Layer& layer : layers) {
        const bool leaf = layer.course > 0;
        if (!leaf && layer.kind != Hatch::Insulation) {
            draw.pen(Draughtsman::medium);
            draw.box(part(x, 0, layer.thick, top));
        } else {
            cut(draw, part(x, leaf ? footing : -150, layer.thick, top - (leaf ? footing : -150)), layer.tint,
                layer.kind, 5);
        }
        draw.pen(Draughtsman::thin);
        for (double y = footing + layer.course; leaf && y < top; y += layer.course)
            draw.line(at(x, y).x(), at(x, y).y(), at(x + layer.thick, y).x(), at(x, y).y());
        x += layer.thick;
    }
    const struct {
        double thick;
        const char* name;
        QColor tint;
        Hatch kind;
    } floor[] = {{20, "Oak boards 20", wood, Hatch::Timber},
                 {65, "Screed 65 with heating", {240, 240, 238}, Hatch::Concrete},
                 {100, "Rigid insulation 100", soft, Hatch::Insulation},
                 {150, "Slab 150, mesh A252", concrete, Hatch::Concrete},
                 {150, "Crushed stone 150", {232, 226, 214}, Hatch::Concrete}};
    double y = 0;
    int number = 0;
    for (const auto& layer : floor) {
        cut(draw, part(inner, y - layer.thick, right - inner, layer.thick), layer.tint, layer.kind,
            layer.thick < 30 ? 2 : 5);
        draw.note({470, 464 + 13.0 * number}, at(570 - 22 * number, y - layer.thick / 2),
                  QString::fromLatin1(layer.name), 5);
        y -= layer.thick;
        ++number;
    }
    cut(draw, part(inner, 0, 18, 110), wood, Hatch::Timber, 3);
    draw.pen(Draughtsman::thick);
    draw.line(at(-420, -150).x(), at(0, -150).y(), at(0, 0).x(), at(0, -150).y());
    draw.pen(2, Ink::Red);
    draw.painter().drawPolyline(
        QPolygonF({at(0, -75), at(102.5, -75), at(152.5, 75), at(152.5 + insulation, 75)}));
    draw.painter().drawPolyline(QPolygonF({at(152.5 + insulation, -185), at(right, -185)}));

    breakLine(draw, at(0, top), at(inner, top));
    breakLine(draw, at(right, 20), at(right, -485));
    x = 0;
    for (qsizetype n = 0; n < layers.size(); ++n) {
        draw.note({at(inner, 0).x() + 60, at(0, top).y() + 20 + 15.0 * double(n)},
                  at(x + layers[n].thick / 2, top - 60 - 40.0 * double(n)), layers[n].name, 5);
        if (n < 4)
            draw.dimension(at(x, top), at(x + layers[n].thick, top), 16, QString::number(layers[n].thick));
        x += layers[n].thick;
    }
    draw.note({170, 200}, at(50, -60), QStringLiteral("Damp-proof course"), 5);
    draw.note({170, 470}, at(0, footing - 100), QStringLiteral("Strip footing, C25/30"), 5);
    draw.dimension(at(-120, footing - 225), at(-120, footing), 18, QStringLiteral("225"));
    titled(draw, title);
    sheet::notes(draw,
                 {QStringLiteral("The red line is the damp-proof layer; lap joints by 150 mm and seal them."),
                  QStringLiteral("Keep the cavity clear of mortar."),
                  QStringLiteral("Insulation to be fixed tight, without gaps.")});
}

namespace {

/// A column standing on its footing, from the side and from above.
void columnBase(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const double k = title.metre / 1000, column = 200 * k, plate = dice.pick(13, 14) * 25 * k, deep = 25 * k;
    const int bolt = dice.chance(50) ? 24 : 30;
    const double axis = 200, foot = 330, side = plate / 2 - 45 * k;
    const auto part = [&](const QRectF& area, const QColor& tint) {
        draw.solid(QPolygonF(area), tint);
        draw.pen(Draughtsman::medium);
        draw.noFill();
        draw.box(area);
    };
    cut(draw, QRectF(axis - plate / 2 - 22, foot + 18, plate + 44, 150), concrete, Hatch::Concrete, 7);
    part({axis - plate / 2, foot, plate, 18}, {236, 236, 232});
    part({axis - column / 2, 80, column, foot - deep - 80}, steel);
    draw.line(axis - column / 2 + 10, 80, axis - column / 2 + 10, foot - deep);
    draw.line(axis + column / 2 - 10, 80, axis + column / 2 - 10, foot - deep);
    part({axis - plate / 2, foot - deep, plate, deep}, steel);
    for (const double x : {axis - side, axis + side}) {
        draw.pen(Draughtsman::thick, Ink::Grey);
        draw.line(x, foot - deep - 14, x, foot + 130);
        draw.line(x, foot + 130, x + (x < axis ? 18 : -18), foot + 130);
        part({x - 8, foot - deep - 9, 16, 9}, steel);
    }
    breakLine(draw, {axis - column / 2, 80}, {axis + column / 2, 80});

    const QPointF above(500, 270);
    part({above.x() - plate / 2, above.y() - plate / 2, plate, plate}, steel);
    const QColor sliced(60, 72, 88);
    draw.solid(QPolygonF(QRectF(above.x() - column / 2, above.y() - column / 2, column, 14 * k)), sliced);
    draw.solid(QPolygonF(QRectF(above.x() - column / 2, above.y() + column / 2 - 14 * k, column, 14 * k)),
               sliced);
    draw.solid(QPolygonF(QRectF(above.x() - 5 * k, above.y() - column / 2, 10 * k, column)), sliced);
    for (const QPointF corner : {QPointF(-1, -1), QPointF(1, -1), QPointF(1, 1), QPointF(-1, 1)}) {
        draw.pen(Draughtsman::medium);
        draw.fill(Qt::white);
        draw.circle(above + corner * side, bolt * k * 0.55);
        draw.noFill();
    }
    draw.dimension(above - QPointF(plate, plate) / 2, above + QPointF(plate, -plate) / 2, 18,
                   QString::number(qRound(plate / k)));
    draw.dimension(above + QPointF(-side, side), above + QPointF(side, side), -44,
                   QString::number(qRound(2 * side / k)));
    draw.note({330, 110}, {axis + column / 4, 180}, QStringLiteral("Column 203 UC 60"), 5);
    draw.note({372, 490}, {axis + side, foot + 90}, QStringLiteral("4 anchors M%1, cast in").arg(bolt), 5);
    draw.note({372, 508}, {axis + 20, foot + 9}, QStringLiteral("Grout 30"), 5);
    draw.pen(Draughtsman::thin);
    draw.text(above + QPointF(0, plate / 2 + 62), 5.5, QStringLiteral("Base plate, from above"),
              Align::Centre, 0, true);
    titled(draw, title);
    sheet::notes(draw,
                 {QStringLiteral("Steel S355. Anchors grade 8.8 with plates at their feet."),
                  QStringLiteral("Level the plate on shims, then fill with grout that does not shrink.")});
}

}  // namespace

void drawings::steelDetail(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    if (title.title.contains(QLatin1String("connection")) && dice.chance(35))
        return columnBase(draw, title, dice);
    // A beam on a column with its end plate, seen from the front and from the side.
    const int deep = dice.pick(3, 5) * 50 + 100, rows = dice.pick(3, 5), bolt = dice.chance(50) ? 20 : 24;
    const double k = title.metre / 1000, beam = deep * k, flange = 16 * k;
    const QPointF centre(150, 270);
    const double column = 200 * k;
    const auto plate = [&](const QRectF& part, bool sliced = false) {
        draw.solid(QPolygonF(part), sliced ? QColor(60, 72, 88) : steel);
        draw.pen(Draughtsman::medium);
        draw.noFill();
        draw.box(part);
    };
    plate({centre.x() - column / 2, 70, column, 400});
    draw.pen(Draughtsman::thin);
    for (const double side : {-1.0, 1.0}) {
        const double x = centre.x() + side * (column / 2 - flange);
        draw.line(x, 70, x, 470);
    }
    const double face = centre.x() + column / 2, top = centre.y() - beam / 2;
    plate({face, top - 20 * k, 12, beam + 40 * k});
    plate({face + 12, top, 182, beam});
    draw.pen(Draughtsman::thin);
    draw.line(face + 12, top + flange, face + 194, top + flange);
    draw.line(face + 12, top + beam - flange, face + 194, top + beam - flange);
    for (const double y : {top + flange / 2, top + beam - flange / 2})
        plate({centre.x() - column / 2 + flange, y - 4, column - 2 * flange, 8});
    const double pitch = (beam - 2 * flange - 26) / (rows - 1);
    for (int n = 0; n < rows; ++n) {
        const double y = top + flange + 13 + n * pitch;
        plate({face - flange - 8, y - 4, 8, 8});
        plate({face + 12, y - 4, 8, 8});
        draw.pen(Draughtsman::fine, Ink::Red, Draughtsman::Stroke::Chain);
        draw.line(face - 30, y, face + 34, y);
    }
    breakLine(draw, {centre.x() - column / 2, 70}, {centre.x() + column / 2, 70});
    breakLine(draw, {centre.x() + column / 2, 470}, {centre.x() - column / 2, 470});
    breakLine(draw, {face + 194, top}, {face + 194, top + beam});
    draw.dimension({face + 194, top + beam}, {face + 194, top}, -22, QString::number(deep));
    draw.dimension({face + 12, top + flange + 13 + pitch}, {face + 12, top + flange + 13}, -74,
                   QString::number(qRound(pitch / k)));

    // The end plate seen from the beam.
    const QPointF end(545, centre.y());
    const double wide = 180 * k;
    plate({end.x() - wide / 2, top - 20 * k, wide, beam + 40 * k});
    draw.solid(QPolygonF(QRectF(end.x() - 75 * k, top, 150 * k, flange)), {60, 72, 88});
    draw.solid(QPolygonF(QRectF(end.x() - 75 * k, top + beam - flange, 150 * k, flange)), {60, 72, 88});
    draw.solid(QPolygonF(QRectF(end.x() - 5 * k, top, 10 * k, beam)), {60, 72, 88});
    for (int n = 0; n < rows; ++n)
        for (const double side : {-1.0, 1.0}) {
            const QPointF at(end.x() + side * 45 * k, top + flange + 13 + n * pitch);
            draw.pen(Draughtsman::medium);
            draw.fill(Qt::white);
            draw.circle(at, bolt * k * 0.55);
            draw.noFill();
            draw.pen(Draughtsman::fine, Ink::Red);
            draw.line(at.x() - 11, at.y(), at.x() + 11, at.y());
            draw.line(at.x(), at.y() - 11, at.x(), at.y() + 11);
        }
    draw.dimension({end.x() - 45 * k, top - 20 * k}, {end.x() + 45 * k, top - 20 * k}, 18,
                   QStringLiteral("90"));
    draw.dimension({end.x() - wide / 2, top - 20 * k}, {end.x() + wide / 2, top - 20 * k}, 34,
                   QStringLiteral("180"));
    draw.note({330, 96}, {face + 6, top - 8 * k}, QStringLiteral("End plate 180 x 12, welded all round 6"),
              5);
    draw.note({330, 488}, {face + 16, top + flange + 13 + (rows - 1) * pitch},
              QStringLiteral("%1 bolts M%2, 8.8").arg(2 * rows).arg(bolt), 5);
    draw.pen(Draughtsman::thin);
    draw.text({centre.x() - 40, 498}, 5.5, QStringLiteral("Column 203 UC 60"));
    draw.text({face + 70, centre.y() + 2}, 5.5, QStringLiteral("Beam %1 deep").arg(deep));
    draw.text({end.x(), top + beam + 40 * k + 12}, 5.5, QStringLiteral("End plate"), Align::Centre, 0, true);
    titled(draw, title);
    sheet::notes(draw, {QStringLiteral("Steel S355. Bolts grade 8.8, tightened and marked."),
                        QStringLiteral("All welds 6 mm fillet unless shown otherwise."),
                        QStringLiteral("Clean to bright metal and paint within four hours.")});
}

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
    cut(draw,
        QPolygonF({{wall - 26, deck},
                   {wall + 62, deck},
                   {wall + 62, deck + 34},
                   {wall + 20, deck + 34},
                   {wall + 20, deck + 74},
                   {wall - 26, deck + 74}}),
        concrete, Hatch::Concrete, 6);
    cut(draw, QRectF(wall + 62, deck, 600 - wall - 62, 14), {220, 220, 216}, Hatch::Diagonal, 4);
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
    titled(draw, title);
    sheet::notes(draw, {QStringLiteral("Levels are in metres above chart datum."),
                        QStringLiteral("Drive the piles to the level shown or to refusal."),
                        QStringLiteral("Tighten the tie rods before the fill reaches their level."),
                        QStringLiteral("Work below low water by divers, in slack water only.")});
}

void drawings::pipework(Draughtsman& draw, const TitleBlock&, Dice& dice) {
    const int pumps = dice.pick(2, 4);
    const double suction = 400, delivery = 150, first = 190, step = 340.0 / pumps;
    const auto pipe = [&](const QPolygonF& run, double weight = 2.4, Ink ink = Ink::Blue) {
        draw.pen(weight, ink);
        draw.painter().drawPolyline(run);
    };
    const auto valve = [&](QPointF at, bool upright) {
        const QPointF a = upright ? QPointF(5, 8) : QPointF(8, 5),
                      b = upright ? QPointF(-5, 8) : QPointF(8, -5);
        draw.pen(Draughtsman::medium);
        draw.solid({at - a, at - b, at + b, at + a}, Qt::white);
        draw.shape({at - a, at - b, at + b, at + a});
    };
    const auto tag = [&](QPointF at, const QString& name) {
        draw.pen(Draughtsman::thin);
        draw.text(at, 4.6, name);
    };
    const auto instrument = [&](QPointF at, const QString& name, int number) {
        draw.pen(Draughtsman::thin);
        draw.fill(Qt::white);
        draw.circle(at, 9.5);
        draw.noFill();
        draw.line(at.x() - 9.5, at.y(), at.x() + 9.5, at.y());
        draw.text(at - QPointF(0, 1.6), 4, name, Align::Centre);
        draw.text(at + QPointF(0, 6), 4, QString::number(number), Align::Centre);
    };
    // The wet well on the left, the rising main on the right.
    draw.solid(QPolygonF(QRectF(52, 340, 76, 130)), {214, 230, 242});
    draw.pen(Draughtsman::thick);
    draw.noFill();
    draw.painter().drawPolyline(QPolygonF({{52, 300}, {52, 470}, {128, 470}, {128, 300}}));
    tag({58, 482}, QStringLiteral("Wet well 42 m³"));
    instrument({90, 320}, QStringLiteral("LT"), 101);
    pipe({{128, suction + 40}, {first + (pumps - 1) * step + 21, suction + 40}}, 3.4);
    pipe({{first + 19, delivery}, {604, delivery}}, 3.4);
    for (int n = 0; n < pumps; ++n) {
        const double x = first + n * step + 20;
        pipe({{x, suction + 40}, {x, delivery}});
        valve({x, suction + 14}, true);
        valve({x, 226}, true);
        draw.pen(Draughtsman::medium);
        draw.solid({{x - 7, 262}, {x + 7, 262}, {x, 250}}, {28, 78, 140});
        draw.fill(Qt::white);
        draw.circle({x, 330}, 20);
        draw.noFill();
        draw.shape({{x - 17, 340}, {x + 17, 340}, {x, 311}});
        tag({x + 25, 326}, QStringLiteral("P%1").arg(n + 1));
        draw.pen(Draughtsman::thin, Ink::Grey);
        draw.text({x + 25, 335}, 4, QStringLiteral("%1 kW").arg(dice.pick(2, 6) * 7.5));
        tag({x + 10, suction + 16}, QStringLiteral("V%1").arg(10 + n));
        tag({x + 10, 228}, QStringLiteral("V%1").arg(30 + n));
        tag({x + 11, 260}, QStringLiteral("NR%1").arg(n + 1));
        instrument({x - 30, 200}, QStringLiteral("PI"), 200 + n);
        draw.pen(Draughtsman::fine);
        draw.line(x - 20.5, 200, x, 200);
    }
    instrument({576, 110}, QStringLiteral("FT"), 301);
    draw.pen(Draughtsman::fine);
    draw.line(576, 119.5, 576, delivery);
    draw.solid({{604, delivery - 6}, {604, delivery + 6}, {618, delivery}}, {28, 78, 140});
    tag({500, delivery + 16}, QStringLiteral("To rising main ⌀300"));
    // Signals to the control panel.
    draw.pen(Draughtsman::medium);
    draw.box({240, 58, 150, 40});
    draw.text({315, 82}, 6, QStringLiteral("Control panel"), Align::Centre, 0, true);
    draw.pen(Draughtsman::thin, Ink::Red, Draughtsman::Stroke::Dashed);
    draw.painter().drawPolyline(QPolygonF({{90, 310}, {90, 78}, {240, 78}}));
    draw.painter().drawPolyline(QPolygonF({{576, 100}, {576, 78}, {390, 78}}));
    sheet::viewTitle(draw, {sheet::field.left() + 10, sheet::field.bottom() - 14},
                     QStringLiteral("Flow diagram"), QStringLiteral("Not to scale"));
    sheet::notes(draw,
                 {QStringLiteral("Pumps work in turn; the next one starts when the level goes on rising."),
                  QStringLiteral("V: sluice valve. NR: non-return valve."),
                  QStringLiteral("LT level, FT flow, PI pressure."),
                  QStringLiteral("Pipes in the pump hall: ductile iron, flanged, PN16.")});
}

void drawings::schedule(Draughtsman& draw, const TitleBlock& title, Dice& dice) {
    const bool doors = !title.title.contains(QLatin1String("reinforc"), Qt::CaseInsensitive);
    const QStringList heads =
        doors ? QStringList{QStringLiteral("No."),    QStringLiteral("Place"),  QStringLiteral("Width"),
                            QStringLiteral("Height"), QStringLiteral("Leaf"),   QStringLiteral("Fire"),
                            QStringLiteral("Closer"), QStringLiteral("Remarks")}
              : QStringList{QStringLiteral("Mark"),   QStringLiteral("Member"), QStringLiteral("Dia."),
                            QStringLiteral("Length"), QStringLiteral("Shape"),  QStringLiteral("Count"),
                            QStringLiteral("Cover"),  QStringLiteral("Remarks")};
    const double widths[] = {48, 134, 52, 56, 76, 46, 50, 124};
    const QString places[] = {QStringLiteral("Entrance"),   QStringLiteral("Corridor"),
                              QStringLiteral("Plant room"), QStringLiteral("Store"),
                              QStringLiteral("Office"),     QStringLiteral("Stair"),
                              QStringLiteral("Workshop"),   QStringLiteral("WC")};
    const QString members[] = {QStringLiteral("Ground beam"),  QStringLiteral("Slab, top"),
                               QStringLiteral("Slab, bottom"), QStringLiteral("Column"),
                               QStringLiteral("Wall"),         QStringLiteral("Pile cap")};
    const QString leaves[] = {QStringLiteral("Solid oak"), QStringLiteral("Painted"), QStringLiteral("Steel"),
                              QStringLiteral("Glazed")};
    const QString shapes[] = {QStringLiteral("Straight"), QStringLiteral("L"), QStringLiteral("U"),
                              QStringLiteral("Link")};
    const double left = sheet::field.left() + 12, row = 15.5;
    const int rows = dice.pick(22, 30);
    double y = sheet::field.top() + 20;
    const auto line = [&](const QStringList& cells, bool head) {
        double x = left;
        draw.pen(Draughtsman::thin);
        for (int n = 0; n < 8; ++n) {
            draw.text({x + 4, y + row - 5}, head ? 4.8 : 4.6, cells.value(n), Align::Left, 0, head || n == 0);
            x += widths[n];
        }
        y += row;
        draw.pen(head ? Draughtsman::medium : Draughtsman::fine, head ? Ink::Black : Ink::Grey);
        draw.line(left, y, x, y);
    };
    double whole = 0;
    for (const double wide : widths) whole += wide;
    const double start = y;
    draw.solid(QPolygonF(QRectF(left, y, whole, row)), {220, 228, 238});
    line(heads, true);
    for (int n = 1; n <= rows; ++n) {
        if (n % 2 == 0) draw.solid(QPolygonF(QRectF(left, y, whole, row)), {247, 248, 250});
        if (doors)
            line({QStringLiteral("D%1").arg(n, 2, 10, QLatin1Char('0')), dice.one(places),
                  QString::number(dice.pick(7, 12) * 100 + 10),
                  dice.chance(80) ? QStringLiteral("2040") : QStringLiteral("2340"), dice.one(leaves),
                  dice.chance(40) ? QStringLiteral("30 min") : QStringLiteral("–"),
                  dice.chance(50) ? QStringLiteral("Yes") : QStringLiteral("No"),
                  dice.chance(20)   ? QStringLiteral("Kick plate both sides")
                  : dice.chance(15) ? QStringLiteral("Vision panel")
                                    : QString()},
                 false);
        else
            line({QStringLiteral("%1").arg(n, 2, 10, QLatin1Char('0')), dice.one(members),
                  QStringLiteral("H%1").arg(dice.pick(4, 12) * 2 + 2),
                  QString::number(dice.pick(12, 96) * 100), dice.one(shapes),
                  QString::number(dice.pick(4, 88)),
                  dice.chance(60) ? QStringLiteral("35") : QStringLiteral("50"),
                  dice.chance(20) ? QStringLiteral("Bend on site") : QString()},
                 false);
    }
    draw.pen(Draughtsman::medium);
    draw.noFill();
    draw.box({left, start, whole, y - start});
    draw.pen(Draughtsman::fine, Ink::Grey);
    double x = left;
    for (int n = 0; n < 7; ++n) {
        x += widths[n];
        draw.line(x, start, x, y);
    }
    sheet::notes(draw, {doors ? QStringLiteral("Sizes are those of the structural opening in millimetres.")
                              : QStringLiteral("Lengths in millimetres. Steel B500B."),
                        QStringLiteral("Check every size on site before ordering.")});
}
