#include "platform/windows/drawing/sheet.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

using namespace drawing;
using namespace std::chrono_literals;

namespace {

/// Parts begin and end at multiples of this many pixels, so that moving a page doesn't leave splinters.
constexpr int grid = 256;
constexpr qint64 leastMemory = 64 << 20;
constexpr int canvasesKept = 8;
/// Where a picture takes longer than this, it comes in halves, and none is drawn that nobody has asked for.
constexpr auto quick = 300ms;
constexpr int mostAhead = 8;

QSize pixelsOf(const Page& page, double scale) {
    const auto length = [scale](double units) { return std::max(1, int(std::ceil(units * scale - 1e-6))); };
    return {length(page.size.width()), length(page.size.height())};
}

/// A raster picture has no more to show than its own pixels.
double usefulScale(const Page& page, double scale) {
    return page.pixels.isEmpty() ? scale : std::min(scale, page.pixels.width() / page.size.width());
}

QRect toGrid(const QRectF& part) {
    const auto down = [](double length) { return int(std::floor(length / grid)) * grid; };
    const auto up = [](double length) { return int(std::ceil(length / grid)) * grid; };
    return {QPoint(down(part.left()), down(part.top())), QPoint(up(part.right()) - 1, up(part.bottom()) - 1)};
}

int distance(const QRect& area, const QPoint& point) {
    const QPoint nearest(std::clamp(point.x(), area.left(), area.right()),
                         std::clamp(point.y(), area.top(), area.bottom()));
    return (point - nearest).manhattanLength();
}

/// The half of an area that lies nearer to a point.
QRect nearerHalf(const QRect& area, const QPoint& point) {
    const bool across = area.width() >= area.height();
    const int half = toGrid({0, 0, (across ? area.width() : area.height()) / 2.0, 1}).width();
    const QRect one(area.topLeft(), across ? QSize(half, area.height()) : QSize(area.width(), half));
    const QRect other = area.adjusted(across ? half : 0, across ? 0 : half, 0, 0);
    return other.isEmpty() || distance(one, point) <= distance(other, point) ? one & area : other;
}

}  // namespace

Sheet::Sheet(const QString& file, const QString& extension, QObject* parent)
    : QObject(parent), m_file(file), m_extension(extension) {}

void Sheet::start() {
    m_reading = std::make_unique<Reading>(m_file, m_extension, m_compared);
    connect(m_reading.get(), &Reading::opened, this, [this](int pages) {
        m_pages = pages;
        view.page = std::clamp(view.page, 0, std::max(0, pages - 1));
        Q_EMIT opened();
    });
    connect(m_reading.get(), &Reading::failed, this, &Sheet::failed);
    connect(m_reading.get(), &Reading::measured, this, &Sheet::setPage);
    connect(m_reading.get(), &Reading::drawn, this, &Sheet::take);
    connect(m_reading.get(), &Reading::changed, this, [this] {
        m_outdated = true;
        Q_EMIT outdated();
    });
    connect(m_reading.get(), &Reading::soughtAgain, this, [this](bool isThere) {
        if (std::exchange(m_missing, !isThere) == isThere) Q_EMIT missed();
    });
    connect(m_reading.get(), &Reading::closed, this, &Sheet::closed);
    (void)page(view.page);  // asked already, it is known as soon as the file is open
}

bool Sheet::holds(const QString& file) const {
    return file == m_file || std::any_of(m_compared.begin(), m_compared.end(),
                                         [&](const ComparedFile& one) { return one.file == file; });
}

void Sheet::close() {
    if (m_reading) m_reading->close();
}

bool Sheet::waitForClosed(std::chrono::milliseconds patience) {
    return !m_reading || m_reading->waitForClosed(patience);
}

const Page* Sheet::page(int number) {
    const auto found = m_known.constFind(number);
    if (found != m_known.cend()) return &*found;
    if (m_reading && !m_asked.contains(number)) {
        m_asked.insert(number);
        m_reading->measure(number);
    }
    return nullptr;
}

void Sheet::setPage(int number, const Page& page, const QString& failure) {
    if (failure.isEmpty() && !page.size.isEmpty()) {
        m_known[number] = page;
        Q_EMIT known(number);
    } else if (!m_known.contains(number)) {
        m_failures[number] = failure.isEmpty() ? QStringLiteral("The page is empty.") : failure;
        Q_EMIT pageFailed(number);
    }
    drawNext();
}

double Sheet::fitting(Fit fit, const QSizeF& canvas) const {
    const double scale =
        fit == Fit::Width ? view.placement.fittingWidth(canvas) : view.placement.fitting(canvas);
    return usefulScale(m_known[view.page], scale);  // nobody wants to see a small picture blown up
}

void Sheet::fit(const QSizeF& canvas) {
    if (!m_known.contains(view.page)) return;
    view.placement.setPage(m_known[view.page].size);
    if (view.fit != Fit::None) view.placement.centre(fitting(view.fit, canvas), canvas);
}

void Sheet::setLook(const Look& look) {
    m_look = look;
    drawNext();
}

void Sheet::want(const Wish& wish) {
    m_wish = wish;
    m_ahead = 0;
    drawNext();
}

void Sheet::rest() {
    m_wish.part = {};
    m_pictures.trim(0, view.page);
}

Picture Sheet::picture(int page, double scale, const QRectF& part) const {
    const Page& known = m_known[page];
    Picture made{page, m_look, usefulScale(known, scale)};
    const QRect all(QPoint(), pixelsOf(known, made.scale));
    made.place = toGrid({part.topLeft() * made.scale, part.size() * made.scale}).intersected(all);
    made.whole = made.place == all;
    return made;
}

std::optional<Picture> Sheet::wholePage(int page) {
    const Page* known = this->page(page);
    if (!known || m_failures.contains(page) || m_pictures.hasWhole(page, m_look)) return {};
    Placement placement = view.placement;
    placement.setPage(known->size);
    const double scale = usefulScale(*known, placement.fitting(m_wish.canvas)) * m_wish.density;
    return picture(page, scale, {QPointF(), known->size});
}

std::optional<Picture> Sheet::missing(const QRectF& part) const {
    Picture wanted = picture(m_wish.page, m_wish.scale, part);
    const QRegion left = m_pictures.missing(wanted);
    if (left.isEmpty()) return {};
    const QPoint pointer = (m_wish.pointer * wanted.scale).toPoint();
    wanted.place = *std::min_element(left.begin(), left.end(), [&](const QRect& one, const QRect& other) {
        return distance(one, pointer) < distance(other, pointer);
    });
    const QSizeF canvas = m_wish.canvas * m_wish.density;
    const double area = double(wanted.place.width()) * wanted.place.height();
    if (!m_quick && area > canvas.width() * canvas.height() / 2)
        wanted.place = nearerHalf(wanted.place, pointer);
    wanted.whole = wanted.place.size() == pixelsOf(m_known[m_wish.page], wanted.scale);
    return wanted;
}

/// What the canvas lacks: first the page as a whole, so that there is something to see wherever people go.
std::optional<Picture> Sheet::needed() {
    if (const auto whole = wholePage(m_wish.page)) return whole;
    if (m_wish.part.isEmpty() || !page(m_wish.page) || m_failures.contains(m_wish.page)) return {};
    return missing(m_wish.part);
}

/// What the canvas may want next: a little more on every side, and the pages before and after.
std::optional<Picture> Sheet::welcome() {
    if (!m_quick || m_ahead >= mostAhead || m_wish.part.isEmpty() || !m_known.contains(m_wish.page))
        return {};
    ++m_ahead;
    const QSizeF more = m_wish.part.size() / 4;
    const QRectF around = m_wish.part.adjusted(-more.width(), -more.height(), more.width(), more.height());
    if (const auto found = missing(around.intersected({QPointF(), m_known[m_wish.page].size}))) return found;
    for (const int next : {m_wish.page + 1, m_wish.page - 1})
        if (next >= 0 && next < m_pages)
            if (const auto whole = wholePage(next)) return whole;
    return {};
}

bool Sheet::stillNeeded(const Picture& drawn) const {
    if (drawn.page != m_wish.page || drawn.look != m_look) return false;
    if (drawn.whole && !m_pictures.hasWhole(drawn.page, drawn.look)) return true;
    const Picture visible = picture(m_wish.page, m_wish.scale, m_wish.part);
    return drawn.fits(visible) && drawn.place.intersects(visible.place);
}

void Sheet::drawNext() {
    if (!m_reading || m_pages == 0 || m_outdated) return;
    auto next = needed();
    if (m_drawing) {
        if (next && !stillNeeded(*m_drawing)) m_reading->giveUp();
        return;
    }
    if (!next) next = welcome();
    if (!next) return;
    m_drawing = next;
    m_since = std::chrono::steady_clock::now();
    const QRectF part(QPointF(next->place.topLeft()) / next->scale, QSizeF(next->place.size()) / next->scale);
    m_reading->draw(next->page, part, next->place.size(), next->look);
}

void Sheet::take(const QImage& image, const QString& failure) {
    Picture drawn = *m_drawing;
    m_drawing.reset();
    if (!failure.isEmpty()) m_failures[drawn.page] = failure;
    if (!image.isNull()) {
        m_quick = std::chrono::steady_clock::now() - m_since < quick;
        drawn.image = image;
        if (drawn.whole && !m_pictures.has(drawn.page)) m_reading->measure(drawn.page);  // for what it lacks
        m_pictures.add(drawn);
        const QSizeF canvas = m_wish.canvas * m_wish.density;
        const auto bytes = qint64(4 * canvas.width() * canvas.height());
        m_pictures.trim(std::max(leastMemory, canvasesKept * bytes), m_wish.page);
    }
    drawNext();
    if (!failure.isEmpty()) return Q_EMIT pageFailed(drawn.page), void();
    if (!image.isNull()) Q_EMIT pictured(drawn.page);
}

void Sheet::paint(QPainter& painter, int page, double scale, const QRectF& part) {
    if (m_known.contains(page)) m_pictures.paint(painter, picture(page, scale, part), scale);
}
