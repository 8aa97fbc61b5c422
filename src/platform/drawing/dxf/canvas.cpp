#include "platform/drawing/dxf/canvas.h"

#include <QPainter>

namespace drawing::dxf {

namespace {

constexpr quint32 whole = 256;

}  // namespace

Canvas::Canvas(QPaintDevice& picture, QPainter* painter)
    : m_painter(painter), m_picture(0, 0, picture.width(), picture.height()), m_clip(m_picture) {
    if (auto* image = dynamic_cast<QImage*>(&picture)) {
        m_dots = reinterpret_cast<quint32*>(image->bits());
        m_stride = image->bytesPerLine() / 4;
    }
}

inline void Canvas::blend(int x, int y, quint32 part, QRgb colour) {
    quint32& dot = m_dots[y * m_stride + x];
    if (part >= whole) {
        dot = colour;
        return;
    }
    constexpr quint32 pair = 0x00FF00FF;  // two of the four colours at a time
    const quint32 rest = whole - part;
    const quint32 even = ((colour & pair) * part + (dot & pair) * rest) >> 8 & pair;
    const quint32 odd = ((colour >> 8 & pair) * part + (dot >> 8 & pair) * rest) & ~pair;
    dot = even | odd;
}

void Canvas::dot(QPointF at, double part, QRgb colour) {
    if (!m_dots) return line(at, at + QPointF(part, 0), part, colour);
    const int x = int(std::floor(at.x())), y = int(std::floor(at.y()));
    if (m_clip.contains(x, y)) blend(x, y, quint32(part * whole), colour);
}

bool Canvas::clipped(QPointF& from, QPointF& to, double edge) const {
    const double left = m_clip.left() - edge, right = m_clip.right() + 1 + edge;
    const double top = m_clip.top() - edge, bottom = m_clip.bottom() + 1 + edge;
    const double dx = to.x() - from.x(), dy = to.y() - from.y();
    double first = 0, last = 1;
    // Each side lets through what is on the inner side of it.
    const auto side = [&](double towards, double room) {
        if (towards == 0) return room >= 0;
        const double at = room / towards;
        if (towards < 0)
            first = qMax(first, at);
        else
            last = qMin(last, at);
        return first <= last;
    };
    if (!side(-dx, from.x() - left) || !side(dx, right - from.x()) || !side(-dy, from.y() - top) ||
        !side(dy, bottom - from.y()))
        return false;
    const QPointF start = from;
    if (last < 1) to = {start.x() + dx * last, start.y() + dy * last};
    if (first > 0) from = {start.x() + dx * first, start.y() + dy * first};
    return true;
}

void Canvas::straight(QPointF from, QPointF to, double width, QRgb colour, bool upright) {
    // Whole dots, so that the edges are sharp.
    const int thick = qMax(1, qRound(width));
    const double across = upright ? from.x() : from.y();
    const int side = int(std::floor(across - (thick - 1) / 2.0));
    double start = upright ? from.y() : from.x(), end = upright ? to.y() : to.x();
    if (start > end) std::swap(start, end);
    const int first = int(std::floor(start)), last = qMax(first, int(std::ceil(end)) - 1);
    const QRect area =
        (upright ? QRect(side, first, thick, last - first + 1) : QRect(first, side, last - first + 1, thick))
            .intersected(m_clip);
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::fill_n(m_dots + y * m_stride + area.left(), area.width(), colour);
}

void Canvas::line(QPointF from, QPointF to, double width, QRgb colour) {
    if (!clipped(from, to, width + 1)) return;
    if (!m_dots) {
        m_painter->setPen(QPen(QColor(colour), width, Qt::SolidLine, Qt::FlatCap));
        return m_painter->drawLine(from, to);
    }
    const double dx = to.x() - from.x(), dy = to.y() - from.y();
    constexpr double level = 0.05;
    if (std::abs(dy) < level && std::abs(dx) > 1) return straight(from, to, width, colour, false);
    if (std::abs(dx) < level && std::abs(dy) > 1) return straight(from, to, width, colour, true);

    // Along the longer side dot by dot; across it in 65536ths of a dot, the edges covered in part.
    const bool steep = std::abs(dy) > std::abs(dx);
    double start = steep ? from.y() : from.x(), end = steep ? to.y() : to.x();
    double side = steep ? from.x() : from.y();
    const double slope = steep ? (dy != 0 ? dx / dy : 0) : (dx != 0 ? dy / dx : 0);
    if (start > end) {
        std::swap(start, end);
        side = steep ? to.x() : to.y();
    }
    const double thick = width * std::sqrt(1 + slope * slope);
    const int lowest = steep ? m_clip.top() : m_clip.left(),
              highest = steep ? m_clip.bottom() : m_clip.right();
    const int low = steep ? m_clip.left() : m_clip.top(), high = steep ? m_clip.right() : m_clip.bottom();
    const int first = qMax(lowest, int(std::floor(start))), last = qMin(highest, int(std::floor(end)));
    constexpr double one = 65536;
    qint64 edge = qint64((side + (first + 0.5 - start) * slope - thick / 2) * one);
    const auto step = qint64(slope * one), across = qint64(thick * one);
    for (int along = first; along <= last; ++along, edge += step) {
        quint32 part = whole;
        if (along == first || along == last) {
            const double covered = qMin(along + 1.0, end) - qMax(double(along), start);
            part = quint32(qBound(0.0, covered, 1.0) * whole);
        }
        const qint64 until = edge + across;
        for (qint64 dot = qMax<qint64>(low, edge >> 16); dot <= high && dot << 16 < until; ++dot) {
            const qint64 covered = qMin(until, (dot + 1) << 16) - qMax(edge, dot << 16);
            const quint32 share = quint32(covered >> 8) * part >> 8;
            steep ? blend(int(dot), along, share, colour) : blend(along, int(dot), share, colour);
        }
    }
}

}  // namespace drawing::dxf
