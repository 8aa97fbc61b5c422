#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;
using Hatch = Draughtsman::Hatch;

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
    draw.cut(QRectF(axis - plate / 2 - 22, foot + 18, plate + 44, 150), materials::concrete, Hatch::Concrete,
             7);
    part({axis - plate / 2, foot, plate, 18}, {236, 236, 232});
    part({axis - column / 2, 80, column, foot - deep - 80}, materials::steel);
    draw.line(axis - column / 2 + 10, 80, axis - column / 2 + 10, foot - deep);
    draw.line(axis + column / 2 - 10, 80, axis + column / 2 - 10, foot - deep);
    part({axis - plate / 2, foot - deep, plate, deep}, materials::steel);
    for (const double x : {axis - side, axis + side}) {
        draw.pen(Draughtsman::thick, Ink::Grey);
        draw.line(x, foot - deep - 14, x, foot + 130);
        draw.line(x, foot + 130, x + (x < axis ? 18 : -18), foot + 130);
        part({x - 8, foot - deep - 9, 16, 9}, materials::steel);
    }
    draw.breakLine({axis - column / 2, 80}, {axis + column / 2, 80});

    const QPointF above(500, 270);
    part({above.x() - plate / 2, above.y() - plate / 2, plate, plate}, materials::steel);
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
    sheet::viewTitle(draw, title);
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
        draw.solid(QPolygonF(part), sliced ? QColor(60, 72, 88) : materials::steel);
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
    draw.breakLine({centre.x() - column / 2, 70}, {centre.x() + column / 2, 70});
    draw.breakLine({centre.x() + column / 2, 470}, {centre.x() - column / 2, 470});
    draw.breakLine({face + 194, top}, {face + 194, top + beam});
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
    draw.text({face + 100, centre.y() + 2}, 5.5, QStringLiteral("Beam %1 deep").arg(deep));
    draw.text({end.x(), top + beam + 40 * k + 12}, 5.5, QStringLiteral("End plate"), Align::Centre, 0, true);
    sheet::viewTitle(draw, title);
    sheet::notes(draw, {QStringLiteral("Steel S355. Bolts grade 8.8, tightened and marked."),
                        QStringLiteral("All welds 6 mm fillet unless shown otherwise."),
                        QStringLiteral("Clean to bright metal and paint within four hours.")});
}
