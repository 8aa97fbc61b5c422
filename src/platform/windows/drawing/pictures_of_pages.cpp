#include "platform/windows/drawing/pictures_of_pages.h"

#include <QPainter>
#include <algorithm>

using namespace drawing;

namespace {

/// Finer pictures than this take longer to be made smaller than new ones take to come.
constexpr double tooFine = 2.5;
/// From here on people want to see the pixels of a picture, not a blur.
constexpr double pixelsShow = 4;

/// Paints the visible part of a picture at another scale. Coordinates stay small however far people zoom.
void paintScaled(QPainter& painter, const Picture& picture, const QRectF& visible, double times) {
    const QRectF wanted(visible.topLeft() / times - picture.place.topLeft(), visible.size() / times);
    const QRect source = wanted.toAlignedRect().adjusted(-1, -1, 1, 1).intersected(picture.image.rect());
    if (source.isEmpty()) return;
    const QRectF target(QPointF(source.topLeft() + picture.place.topLeft()) * times,
                        QSizeF(source.size()) * times);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, times < pixelsShow);
    painter.drawImage(target, picture.image, source);
}

}  // namespace

void PicturesOfPages::add(const Picture& picture) {
    m_pictures.push_back(picture);
    m_pictures.back().used = ++m_uses;
}

bool PicturesOfPages::has(int page) const {
    return std::any_of(m_pictures.begin(), m_pictures.end(),
                       [page](const Picture& one) { return one.page == page; });
}

bool PicturesOfPages::hasWhole(int page, const Look& look) const {
    return std::any_of(m_pictures.begin(), m_pictures.end(),
                       [&](const Picture& one) { return one.whole && one.page == page && one.look == look; });
}

QRegion PicturesOfPages::missing(const Picture& wanted) const {
    QRegion left(wanted.place);
    for (const Picture& one : m_pictures)
        if (one.fits(wanted)) left -= one.place;
    return left;
}

void PicturesOfPages::paint(QPainter& painter, const Picture& visible, double scale) {
    const double magnified = scale / visible.scale;
    const QRectF seen(QPointF(visible.place.topLeft()) * magnified, QSizeF(visible.place.size()) * magnified);
    const bool complete = missing(visible).isEmpty();
    std::vector<Picture*> found;
    for (Picture& one : m_pictures) {
        if (one.page != visible.page || (complete && !one.fits(visible))) continue;
        if (one.whole || one.scale < visible.scale * tooFine) found.push_back(&one);
    }
    // The best comes last, over the others.
    const auto worth = [&](const Picture* one) {
        return std::tuple(one->fits(visible), one->look == visible.look, one->scale);
    };
    std::stable_sort(found.begin(), found.end(),
                     [&](const Picture* one, const Picture* other) { return worth(one) < worth(other); });
    ++m_uses;
    for (Picture* one : found) {
        one->used = m_uses;
        if (one->scale == scale)
            painter.drawImage(one->place.topLeft(), one->image);
        else
            paintScaled(painter, *one, seen, scale / one->scale);
    }
}

void PicturesOfPages::trim(qint64 bytes, int page) {
    std::stable_sort(m_pictures.begin(), m_pictures.end(),
                     [](const Picture& one, const Picture& other) { return one.used > other.used; });
    bool kept = false;
    std::erase_if(m_pictures, [&](const Picture& one) {
        bytes -= one.image.sizeInBytes();
        if (bytes >= 0) {
            kept = kept || (one.whole && one.page == page);
            return false;
        }
        const bool keep = !kept && one.whole && one.page == page;
        kept = kept || keep;
        return !keep;
    });
}
