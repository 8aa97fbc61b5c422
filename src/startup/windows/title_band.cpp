#include "startup/windows/title_band.h"

#include <QLabel>
#include <QPainter>
#include <QVBoxLayout>

namespace {

constexpr int margin = 28, drawing = 36;

QLabel* line(const QString& text, double points, QFont::Weight weight, const QColor& colour) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setPointSizeF(points);
    font.setWeight(weight);
    label->setFont(font);
    QPalette palette = label->palette();
    palette.setColor(QPalette::WindowText, colour);
    label->setPalette(palette);
    return label;
}

/// A bridge in elevation, its deck from edge to edge.
void drawBridge(QPainter& painter, const QRectF& place) {
    const double deck = place.bottom() - place.height() / 4, span = place.width() / 3;
    painter.drawLine(QPointF(place.left(), deck), QPointF(place.right(), deck));
    painter.drawLine(QPointF(place.left(), deck + 3), QPointF(place.right(), deck + 3));
    for (double tower = place.left() + span / 2; tower < place.right(); tower += span) {
        painter.drawLine(QPointF(tower, place.top()), QPointF(tower, place.bottom()));
        for (int stay = 1; stay <= 8; ++stay)
            for (const int side : {-1, 1})
                painter.drawLine(QPointF(tower, place.top() + 2 + stay),
                                 QPointF(tower + side * stay * span / 17, deck));
    }
}

}  // namespace

TitleBand::TitleBand(const QString& name, const QString& purpose, QWidget* parent) : QWidget(parent) {
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(margin, margin - 6, margin, drawing + 14);
    rows->setSpacing(4);
    rows->addWidget(line(name, 22, QFont::DemiBold, Qt::white));
    auto* what = line(purpose, 9, QFont::Normal, QColor(0xd6e6f5));
    what->setObjectName("Prodspec");
    rows->addWidget(what);
}

void TitleBand::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient ground(0, 0, width(), height());
    ground.setColorAt(0, QColor(0x1c4a78));
    ground.setColorAt(1, QColor(0x2d70b3));
    painter.fillRect(rect(), ground);
    painter.setPen(QPen(QColor(255, 255, 255, 70), 1));
    drawBridge(painter, QRectF(0, height() - drawing, width(), drawing));
}
