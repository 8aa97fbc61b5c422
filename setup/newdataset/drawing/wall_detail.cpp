#include "newdataset/drawing/sheet.h"

using Ink = Draughtsman::Ink;
using Hatch = Draughtsman::Hatch;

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
        {102.5, QStringLiteral("Facing brick 102.5"), materials::brick, Hatch::Diagonal, 75},
        {50, QStringLiteral("Cavity 50 with ties"), Qt::white, Hatch::Diagonal, 0},
        {insulation, QStringLiteral("Mineral wool %1").arg(insulation), materials::soft, Hatch::Insulation,
         0},
        {140, QStringLiteral("Concrete block 140"), materials::concrete, Hatch::Cross, 225},
        {13, QStringLiteral("Plaster 13"), {246, 246, 246}, Hatch::Diagonal, 0}};
    const double inner = 102.5 + 50 + insulation + 140 + 13, right = 930;

    draw.hatch(QPolygonF(QRectF(at(-420, -150), at(0, -290))), Hatch::Earth, 4);
    draw.cut(part(-120, footing - 225, inner + 260, 225), materials::concrete, Hatch::Concrete, 6);
    double x = 0;
    for (const Layer& layer : layers) {
        const bool leaf = layer.course > 0;
        if (!leaf && layer.kind != Hatch::Insulation) {
            draw.pen(Draughtsman::medium);
            draw.box(part(x, 0, layer.thick, top));
        } else {
            draw.cut(part(x, leaf ? footing : -150, layer.thick, top - (leaf ? footing : -150)), layer.tint,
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
    } floor[] = {{20, "Oak boards 20", materials::wood, Hatch::Timber},
                 {65, "Screed 65 with heating", {240, 240, 238}, Hatch::Concrete},
                 {100, "Rigid insulation 100", materials::soft, Hatch::Insulation},
                 {150, "Slab 150, mesh A252", materials::concrete, Hatch::Concrete},
                 {150, "Crushed stone 150", {232, 226, 214}, Hatch::Concrete}};
    double y = 0;
    int number = 0;
    for (const auto& layer : floor) {
        draw.cut(part(inner, y - layer.thick, right - inner, layer.thick), layer.tint, layer.kind,
                 layer.thick < 30 ? 2 : 5);
        draw.note({470, 464 + 13.0 * number}, at(570 - 22 * number, y - layer.thick / 2),
                  QString::fromLatin1(layer.name), 5);
        y -= layer.thick;
        ++number;
    }
    draw.cut(part(inner, 0, 18, 110), materials::wood, Hatch::Timber, 3);
    draw.pen(Draughtsman::thick);
    draw.line(at(-420, -150).x(), at(0, -150).y(), at(0, 0).x(), at(0, -150).y());
    draw.pen(2, Ink::Red);
    draw.painter().drawPolyline(
        QPolygonF({at(0, -75), at(102.5, -75), at(152.5, 75), at(152.5 + insulation, 75)}));
    draw.painter().drawPolyline(QPolygonF({at(152.5 + insulation, -185), at(right, -185)}));

    draw.breakLine(at(0, top), at(inner, top));
    draw.breakLine(at(right, 20), at(right, -485));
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
    sheet::viewTitle(draw, title);
    sheet::notes(draw,
                 {QStringLiteral("The red line is the damp-proof layer; lap joints by 150 mm and seal them."),
                  QStringLiteral("Keep the cavity clear of mortar."),
                  QStringLiteral("Insulation to be fixed tight, without gaps.")});
}
