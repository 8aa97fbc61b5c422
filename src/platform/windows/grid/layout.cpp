#include "platform/windows/grid/layout.h"

#include <QFontMetrics>

namespace {

constexpr int step = 15;  // from one outline level to the next
constexpr int gap = 4;    // between a picture and its text

QRect inside(const QRect& area, int size, Qt::Alignment alignment) {
    QRect place(0, 0, size, size);
    place.moveCenter(area.center());
    if (alignment & Qt::AlignLeft) place.moveLeft(area.left() + GridLayout::beside);
    if (alignment & Qt::AlignRight) place.moveRight(area.right() - GridLayout::beside);
    return place;
}

}  // namespace

int GridLayout::indent(const GridRow& row, int column) const {
    if (column != m_model.outlineColumn || !m_model.hasOutline()) return 0;
    return row.depth * step + openerSize + gap;
}

GridLayout::Places GridLayout::places(const QRect& cell, const GridRow& row, int column) const {
    Places places;
    QRect line = cell;  // a high row shows all its cells on its first line
    if (cell.height() > usualHeight) line.setHeight(usualHeight);
    const int left = indent(row, column);
    if (left > 0 && row.parent) {
        places.opener = inside(line, openerSize, Qt::AlignLeft);
        places.opener.moveLeft(openerMiddle(cell, row.depth) - openerSize / 2);
    }
    line.setLeft(line.left() + left);

    const bool texts = !m_model.shownText(row, column).isEmpty();
    const GridLook* look = row.look(column);
    const Qt::Alignment alone = m_model.column(column).alignment & Qt::AlignHorizontal_Mask;
    if (m_model.tick(row, column) != GridTick::None) {
        places.tick = inside(line, tickSize, texts ? Qt::AlignLeft : Qt::AlignHCenter);
        line.setLeft(texts ? places.tick.right() + 1 + gap - beside : line.left());
    }
    if (look && !look->picture.isNull()) {
        const Qt::Alignment asked = look->pictureAlignment & Qt::AlignHorizontal_Mask;
        places.picture =
            inside(line, pictureSize, texts && !(asked & Qt::AlignRight) ? Qt::AlignLeft : asked);
        if (texts && asked & Qt::AlignRight)
            line.setRight(places.picture.left() - 1 - gap + beside);
        else if (texts)
            line.setLeft(places.picture.right() + 1 + gap - beside);
    } else if (m_model.listedPicture(row, column)) {
        places.picture =
            inside(line, pictureSize, alone & Qt::AlignRight ? Qt::AlignRight : Qt::AlignHCenter);
    }
    if (texts) {
        places.text = QRect(line.left() + beside, cell.top(), line.width() - 2 * beside, cell.height());
        if (cell.height() > usualHeight) places.text.setTop(cell.top() + above);
    }
    return places;
}

int GridLayout::openerMiddle(const QRect& cell, int depth) {
    return cell.left() + beside + depth * step + openerSize / 2;
}

int GridLayout::widthBesideText(const GridRow& row, int column) const {
    int width = indent(row, column);
    const bool texts = !m_model.shownText(row, column).isEmpty();
    if (m_model.tick(row, column) != GridTick::None) width += tickSize + (texts ? gap : 0);
    const GridLook* look = row.look(column);
    if ((look && !look->picture.isNull()) || m_model.listedPicture(row, column))
        width += pictureSize + (texts ? gap : 0);
    return width + 2 * beside;
}

QString GridLayout::legible(const QString& text) {
    constexpr qsizetype most = 50'000;
    return text.size() > most ? text.left(most) + u'\u2026' : text;
}

QString GridLayout::breakable(QString text) {
    for (const QChar end : {u'\\', u'/', u'_'}) text.replace(end, QString(end) + QChar(0x200B));
    return text;
}

int GridLayout::wrappedHeight(const GridRow& row, int column, int width, const QFont& font) const {
    const QString text = breakable(legible(m_model.shownText(row, column)));
    const int room = width - widthBesideText(row, column);
    if (text.isEmpty() || room <= 0) return usualHeight;
    const QRect wanted = QFontMetrics(font).boundingRect(QRect(0, 0, room, 1 << 20), Qt::TextWordWrap, text);
    return std::max(usualHeight, wanted.height() + 2 * above);
}
