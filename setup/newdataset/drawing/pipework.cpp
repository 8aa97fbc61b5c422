#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;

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
