#include "platform/windows/grid/delegate.h"

#include <QGuiApplication>
#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>
#include <QWindow>
#include <memory>

#include "platform/windows/grid.h"
#include "platform/windows/grid/colours.h"
#include "platform/windows/grid/editors.h"
#include "platform/windows/theme.h"

namespace {

// How much of the highlight colour lies over a chosen row: its own colour still shows.
constexpr double chosenOnLight = 0.28;
constexpr double chosenOnDark = 0.5;
constexpr double line = 0.1;  // how dark the lines between rows are
constexpr double columnLine = 0.2;

void paintOpener(QPainter& painter, const QRect& box, bool open, const QColor& ink, const QColor& ground) {
    painter.fillRect(box, gridcolours::mixed(ground, ink, 0.55));
    painter.fillRect(box.adjusted(1, 1, -1, -1), ground);
    const QPoint middle = box.center();
    const int arm = box.width() / 2 - 3;
    painter.fillRect(QRect(middle.x() - arm, middle.y(), 2 * arm + 1, 1), ink);
    if (!open) painter.fillRect(QRect(middle.x(), middle.y() - arm, 1, 2 * arm + 1), ink);
}

void paintTick(QPainter& painter, const QRect& place, bool ticked, const QColor& ink, const QColor& ground,
               const QColor& highlight) {
    const QRectF box = QRectF(place).adjusted(1.5, 1.5, -1.5, -1.5);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ticked ? highlight : gridcolours::mixed(ground, ink, 0.45), 1));
    painter.setBrush(ticked ? QBrush(highlight) : QBrush(Qt::NoBrush));
    painter.drawRoundedRect(box, 2, 2);
    if (ticked) {
        const QPointF corner = box.topLeft();
        const double size = box.width();
        painter.setPen(QPen(gridcolours::readable(Qt::white, highlight), 1.8, Qt::SolidLine, Qt::RoundCap,
                            Qt::RoundJoin));
        painter.drawPolyline(
            QPolygonF({corner + QPointF(0.22, 0.52) * size, corner + QPointF(0.42, 0.72) * size,
                       corner + QPointF(0.78, 0.3) * size}));
    }
    painter.restore();
}

}  // namespace

GridDelegate::GridDelegate(Grid& grid, GridModel& model, GridLayout& layout)
    : QStyledItemDelegate(&grid), m_grid(grid), m_model(model), m_layout(layout) {}

QColor GridDelegate::paintGround(QPainter& painter, const QRect& area, QRgb back, bool isChosen,
                                 const QPalette& theme) const {
    QColor ground = gridcolours::ground(back, theme);
    if (isChosen)
        ground = gridcolours::mixed(ground, theme.color(QPalette::Highlight),
                                    Theme::isDark() ? chosenOnDark : chosenOnLight);
    const bool paper = back == 0 || back == gridcolours::white;
    if (!paper || !hasBackground || isChosen) painter.fillRect(area, ground);
    painter.fillRect(QRect(area.left(), area.bottom(), area.width(), 1),
                     gridcolours::mixed(ground, theme.color(QPalette::Text), line));
    return ground;
}

void GridDelegate::paintRest(QPainter& painter, const QRect& area, int shownRow) const {
    const GridLook* look = m_model.shownRow(shownRow).look(-1);
    const bool isChosen = m_grid.selectionModel()->isRowSelected(shownRow);
    paintGround(painter, area, look ? look->back : 0, isChosen, m_grid.palette());
    if (shownRow == dropRow) paintDropMark(painter, area);
}

/// Where what is being dragged would land: a line above and below the row.
void GridDelegate::paintDropMark(QPainter& painter, const QRect& area) const {
    const QColor mark = m_grid.palette().color(QPalette::Highlight);
    painter.fillRect(QRect(area.left(), area.top(), area.width(), 2), mark);
    painter.fillRect(QRect(area.left(), area.bottom() - 1, area.width(), 2), mark);
}

void GridDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                         const QModelIndex& index) const {
    const GridRow& row = m_model.shownRow(index.row());
    const int column = index.column();
    const GridLook look = row.wholeLook(column);
    const QColor ground =
        paintGround(*painter, option.rect, look.back, option.state & QStyle::State_Selected, option.palette);
    const QColor ink = gridcolours::ink(look.ink, ground, option.palette);
    if (column == lineAfter)
        painter->fillRect(QRect(option.rect.right(), option.rect.top(), 1, option.rect.height()),
                          gridcolours::mixed(ground, option.palette.color(QPalette::Text), columnLine));

    const GridLayout::Places places = m_layout.places(option.rect, row, column);
    if (column == m_model.outlineColumn && m_model.hasOutline())
        paintBranches(*painter, option.rect, row, gridcolours::mixed(ground, ink, 0.35));
    if (!places.opener.isNull()) paintOpener(*painter, places.opener, row.open, ink, ground);
    if (!places.tick.isNull())
        paintTick(*painter, places.tick, m_model.tick(row, column) == GridTick::Ticked, ink, ground,
                  option.palette.color(QPalette::Highlight));
    if (!places.picture.isNull())
        m_model.picture(row, column)
            .paint(painter, places.picture, Qt::AlignCenter,
                   m_grid.isEnabled() ? QIcon::Normal : QIcon::Disabled);
    if (!places.text.isNull()) paintText(*painter, places.text, row, column, look, ink);
    if (index.row() == dropRow) paintDropMark(*painter, option.rect);
    if (option.state & QStyle::State_HasFocus) {
        painter->setPen(option.palette.color(QPalette::Highlight));
        painter->drawRect(option.rect.adjusted(0, 0, -1, -1));
    }
}

/// The lines that lead from a row to those that belong to it.
void GridDelegate::paintBranches(QPainter& painter, const QRect& cell, const GridRow& row,
                                 const QColor& colour) const {
    const int middle = cell.top() + (std::min(cell.height(), m_layout.usualHeight) - 1) / 2;
    const auto down = [&](int depth, int from, int to) {
        painter.fillRect(QRect(GridLayout::openerMiddle(cell, depth), from, 1, to - from + 1), colour);
    };
    for (int depth = 1; depth < row.depth; ++depth)
        if (row.followed & (1U << depth)) down(depth - 1, cell.top(), cell.bottom());
    if (row.depth > 0) {
        down(row.depth - 1, cell.top(), row.followed & (1U << row.depth) ? cell.bottom() : middle);
        const int from = GridLayout::openerMiddle(cell, row.depth - 1);
        painter.fillRect(QRect(from, middle, GridLayout::openerSize, 1), colour);
    }
    if (row.parent && row.open) down(row.depth, middle, cell.bottom());
}

void GridDelegate::paintText(QPainter& painter, const QRect& place, const GridRow& row, int column,
                             const GridLook& look, const QColor& ink) const {
    QFont font = m_grid.font();
    font.setBold(look.bold == 1);
    font.setUnderline(look.underline == 1);
    painter.setFont(font);
    painter.setPen(ink);
    const bool high = place.height() > m_layout.usualHeight;
    const Qt::Alignment across = m_model.column(column).alignment & Qt::AlignHorizontal_Mask;
    QString text = GridLayout::legible(m_model.shownText(row, column));
    if (m_model.column(column).wraps) {
        painter.drawText(
            place, static_cast<int>(across) | Qt::TextWordWrap | (high ? Qt::AlignTop : Qt::AlignVCenter),
            GridLayout::breakable(text));
        return;
    }
    text = painter.fontMetrics().elidedText(text.replace(u'\n', u' '), Qt::ElideRight, place.width());
    painter.drawText(place,
                     static_cast<int>(across) | Qt::TextSingleLine | (high ? Qt::AlignTop : Qt::AlignVCenter),
                     text);
}

bool GridDelegate::helpEvent(QHelpEvent* event, QAbstractItemView*, const QStyleOptionViewItem& option,
                             const QModelIndex& index) {
    if (event->type() != QEvent::ToolTip || !index.isValid()) return false;
    const GridRow& row = m_model.shownRow(index.row());
    const QString text = GridLayout::legible(m_model.shownText(row, index.column()));
    const QRect place = m_layout.places(option.rect, row, index.column()).text;
    const bool whole =
        m_model.column(index.column()).wraps || m_grid.fontMetrics().horizontalAdvance(text) <= place.width();
    const QString picture = m_model.pictureName(row, index.column());
    if (!text.isEmpty() && !whole)
        QToolTip::showText(event->globalPos(), text, &m_grid, option.rect);
    else if (text.isEmpty() && !picture.isEmpty())
        QToolTip::showText(event->globalPos(), picture, &m_grid, option.rect);
    else if (const QString tip = m_model.column(index.column()).toolTip; !tip.isEmpty())
        QToolTip::showText(event->globalPos(), tip, &m_grid, option.rect);
    else
        QToolTip::hideText();
    return true;
}

QWidget* GridDelegate::createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const {
    auto* delegate =
        const_cast<GridDelegate*>(this);  // made by a const function, an editor yet ends by signals
    const auto end = [delegate](QWidget* editor, EndEditHint hint) {
        if (hint != RevertModelCache) Q_EMIT delegate->commitData(editor);
        Q_EMIT delegate->closeEditor(editor, hint);
    };
    if (m_grid.isPickingDate()) return GridEditor::forDate(parent, !m_grid.actsOnEnter(), end);
    if (!m_grid.comboList().isEmpty()) return GridEditor::forList(parent, m_grid.comboList(), end);
    const bool lines = m_model.column(index.column()).wraps && option.rect.height() > m_layout.usualHeight;
    return GridEditor::forText(parent, lines, end);
}

void GridDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const {
    dynamic_cast<GridEditor&>(*editor).setText(m_model.shownRow(index.row()).text(index.column()).toString());
}

void GridDelegate::setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const {
    if (const std::optional<QString> text = dynamic_cast<GridEditor&>(*editor).text())
        m_grid.setText(m_model.positionOf(index) + m_grid.firstRow(), index.column(), *text);
}

void GridDelegate::updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                                        const QModelIndex&) const {
    GridEditor::place(editor, option.rect, m_grid.viewport());
}

bool GridDelegate::eventFilter(QObject* editor, QEvent* event) {
    // Who looks something up in another program goes on with his word when he comes back to it. Another
    // window of this one finds it stored.
    if (event->type() == QEvent::FocusOut && !QGuiApplication::focusWindow() &&
        static_cast<QFocusEvent*>(event)->reason() == Qt::ActiveWindowFocusReason) {
        const auto back = std::make_shared<QMetaObject::Connection>();
        *back = connect(qApp, &QGuiApplication::focusWindowChanged, editor, [this, back](QWindow* now) {
            if (!now) return;
            const bool here = now == m_grid.window()->windowHandle();
            disconnect(*back);
            if (!here) m_grid.commitEdit();
        });
        return false;
    }
    auto* cell = event->type() == QEvent::KeyPress ? dynamic_cast<GridEditor*>(editor) : nullptr;
    return (cell && cell->takesKey(static_cast<QKeyEvent&>(*event))) ||
           QStyledItemDelegate::eventFilter(editor, event);
}
