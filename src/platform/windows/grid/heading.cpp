#include "platform/windows/grid/heading.h"

#include <QPainter>
#include <QPainterPath>

#include "platform/windows/grid/colours.h"
#include "platform/windows/grid/layout.h"

namespace {

constexpr int arrowWidth = 8;
constexpr int above = 5;

}  // namespace

GridHeading::GridHeading(GridModel& model, QWidget* parent)
    : QHeaderView(Qt::Horizontal, parent), m_model(model) {
    setMinimumSectionSize(8);
    setSectionsClickable(true);
    setHighlightSections(false);
    connect(this, &QHeaderView::sectionResized, this, [this](int column) {
        if (m_pressed) m_resized = column;
    });
}

QColor GridHeading::ground() const {
    return gridcolours::mixed(palette().color(QPalette::Window), palette().color(QPalette::Base), 0.35);
}

void GridHeading::paintEvent(QPaintEvent* event) {
    QHeaderView::paintEvent(event);
    QPainter painter(viewport());
    const int end = length() - offset();
    if (end < viewport()->width())
        paintSection(&painter, QRect(end, 0, viewport()->width() - end, height()), -1);
}

void GridHeading::paintSection(QPainter* painter, const QRect& area, int column) const {
    const QColor ink =
        palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::WindowText);
    painter->fillRect(area, ground());
    painter->fillRect(QRect(area.left(), area.bottom(), area.width(), 1),
                      gridcolours::mixed(ground(), ink, 0.3));
    if (column < 0) return;
    if (area.right() + 1 < length() - offset())
        painter->fillRect(QRect(area.right(), area.top() + above, 1, area.height() - 2 * above),
                          gridcolours::mixed(ground(), ink, 0.15));

    const GridModel::Column& shown = m_model.column(column);
    QRect room = area.adjusted(GridLayout::beside, 0, -GridLayout::beside, 0);
    if (isSortIndicatorShown() && sortIndicatorSection() == column) {
        const QPointF middle(room.right() - arrowWidth / 2.0 + 1, area.center().y() + 0.5);
        const double up = sortIndicatorOrder() == Qt::AscendingOrder ? -2 : 2;
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        QPainterPath arrow(middle + QPointF(-arrowWidth / 2.0, -up));
        arrow.lineTo(middle + QPointF(0, up));
        arrow.lineTo(middle + QPointF(arrowWidth / 2.0, -up));
        painter->setPen(QPen(ink, 1.4));
        painter->drawPath(arrow);
        painter->restore();
        room.setRight(room.right() - arrowWidth - 4);
    }
    if (!shown.headingPicture.isNull()) {
        QRect place(0, 0, GridLayout::pictureSize, GridLayout::pictureSize);
        place.moveCenter(area.center());
        if (!shown.heading.isEmpty()) place.moveLeft(room.left());
        shown.headingPicture.paint(painter, place, Qt::AlignCenter,
                                   isEnabled() ? QIcon::Normal : QIcon::Disabled);
        room.setLeft(place.right() + 5);
    }
    if (shown.heading.isEmpty()) return;
    painter->setPen(ink);
    const Qt::Alignment across = shown.alignment & Qt::AlignHorizontal_Mask;
    painter->drawText(room, static_cast<int>(across) | Qt::AlignVCenter | Qt::TextSingleLine,
                      painter->fontMetrics().elidedText(shown.heading, Qt::ElideRight, room.width()));
}

QSize GridHeading::sectionSizeFromContents(int column) const {
    const GridModel::Column& shown = m_model.column(column);
    int width = 2 * GridLayout::beside + 1;
    if (!shown.heading.isEmpty()) width += fontMetrics().horizontalAdvance(shown.heading) + 1;
    if (!shown.headingPicture.isNull()) width += GridLayout::pictureSize + (shown.heading.isEmpty() ? 0 : 5);
    if (isSortIndicatorShown() && !shown.heading.isEmpty()) width += arrowWidth + 4;
    return {width, std::max(fontMetrics().height(), GridLayout::pictureSize) + 2 * above};
}

void GridHeading::mousePressEvent(QMouseEvent* event) {
    m_pressed = true;
    m_resized = -1;
    QHeaderView::mousePressEvent(event);
}

void GridHeading::mouseReleaseEvent(QMouseEvent* event) {
    QHeaderView::mouseReleaseEvent(event);
    m_pressed = false;
    if (m_resized >= 0) Q_EMIT resizedByUser(m_resized);
    m_resized = -1;
}
