#include "newdataset/drawing/figures.h"

void figures::tree(Draughtsman& draw, QPointF foot, double high, const QColor& leaves) {
    draw.solid(QPolygonF(QRectF(foot.x() - high * 0.03, foot.y() - high * 0.4, high * 0.06, high * 0.4)),
               {110, 84, 62});
    draw.painter().save();
    draw.painter().setPen(Qt::NoPen);
    draw.painter().setBrush(leaves);
    for (const QPointF part : {QPointF(0, -0.68), QPointF(-0.16, -0.5), QPointF(0.17, -0.52)})
        draw.painter().drawEllipse(foot + part * high, high * 0.2, high * 0.21);
    draw.painter().restore();
}

void figures::person(Draughtsman& draw, QPointF foot, double metre, const QColor& colour) {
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
