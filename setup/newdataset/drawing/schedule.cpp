#include "newdataset/drawing/sheet.h"

using Align = Draughtsman::Align;
using Ink = Draughtsman::Ink;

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
