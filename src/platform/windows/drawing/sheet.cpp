#include "platform/windows/drawing/sheet.h"

#include <algorithm>
#include <cmath>

using namespace drawing;

namespace {

bool same(const Piece& one, const Piece& other) {
    return one.page == other.page && one.part == other.part && one.pixels == other.pixels &&
           one.look == other.look;
}

double scaleOf(const Piece& piece) {
    return piece.pixels.width() / piece.part.width();
}

}  // namespace

Sheet::Sheet(const QString& file, const QString& extension) : m_reading(file, extension) {
    connect(&m_reading, &Reading::opened, this, [this](int pages) {
        m_pages = pages;
        Q_EMIT opened();
    });
    connect(&m_reading, &Reading::failed, this, &Sheet::failed);
    connect(&m_reading, &Reading::pageKnown, this,
            [this](int number, const Page& page, const QString& failure) {
                if (!failure.isEmpty()) return Q_EMIT failed(failure), void();
                m_known[number] = page;
                Q_EMIT known(number);
            });
    connect(&m_reading, &Reading::drawn, this, &Sheet::take);
}

const Page* Sheet::page(int number) {
    const auto found = m_known.constFind(number);
    if (found != m_known.cend()) return &*found;
    m_reading.measure(number);
    return nullptr;
}

void Sheet::setLook(const Look& look) {
    m_look = look;
    drawNext();
}

void Sheet::want(const Wish& wish) {
    m_wish = wish;
    drawNext();
}

void Sheet::drawNext() {
    if (!m_known.contains(m_wish.page) || m_wish.canvas.isEmpty()) return;
    const QSizeF size = m_known[m_wish.page].size;
    Piece next{m_wish.page, QRectF(QPointF(), size), {}, m_look};
    next.pixels = size.scaled(m_wish.canvas, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    const auto there = [this](const Piece& piece) {
        return std::any_of(m_pictures.begin(), m_pictures.end(),
                           [&](const Picture& one) { return same(one.piece, piece); });
    };
    if (there(next)) {
        if (m_wish.scale <= scaleOf(next) * 1.01 || m_wish.part.isEmpty()) return;
        next.part = m_wish.part;
        next.pixels = (m_wish.part.size() * m_wish.scale).toSize().expandedTo({1, 1});
        if (there(next)) return;
    }
    if (m_busy) {
        if (!same(m_drawing, next)) m_reading.giveUp();
        return;
    }
    m_busy = true;
    m_drawing = next;
    m_reading.draw(next);
}

void Sheet::take(const Piece& piece, const QImage& picture, const QString& failure) {
    m_busy = false;
    if (!picture.isNull()) {
        if (m_pictures.size() > 4) m_pictures.erase(m_pictures.begin() + 1);
        m_pictures.push_back({piece, picture});
    }
    if (!failure.isEmpty()) return Q_EMIT failed(failure), void();
    drawNext();
    if (!picture.isNull()) Q_EMIT pictured(piece.page);
}

std::vector<const Sheet::Picture*> Sheet::pictures(int page) const {
    std::vector<const Picture*> found;
    for (const Picture& one : m_pictures)
        if (one.piece.page == page) found.push_back(&one);
    std::stable_sort(found.begin(), found.end(), [](const Picture* one, const Picture* other) {
        return scaleOf(one->piece) < scaleOf(other->piece);
    });
    return found;
}
