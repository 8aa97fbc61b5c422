#include "platform/windows/drawing/excerpt.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>
#include <QSvgGenerator>
#include <QTextDocument>
#include <cmath>

#include "platform/values/failure.h"
#include "platform/wait/wait.h"
#include "platform/windows/drawing/canvas.h"

using namespace drawing;

namespace {

constexpr double pointsPerInch = 72, metresPerInch = 0.0254;

/// Units of a page on an inch of paper. What is larger than any roll of paper is made to fit an A1 sheet.
double perInchOnPaper(const Page& page) {
    constexpr double longestInches = 200, screen = 96;
    const double perInch = page.perInch <= 0 && !page.pixels.isEmpty() ? screen : page.perInch;
    const bool paper = std::max(page.size.width(), page.size.height()) <= longestInches * perInch;
    return paper ? perInch : pointOf(page) * pointsPerInch;
}

double scaleFor(const Page& page, const QRectF& part, double onScreen, double mostDots) {
    constexpr double print = 200, longest = 30'000;
    const double wanted = page.pixels.isEmpty() ? std::max(print / perInchOnPaper(page), 2 * onScreen)
                                                : std::max(page.pixels.width() / page.size.width(), onScreen);
    return std::min({wanted, std::sqrt(mostDots / part.width() / part.height()),
                     longest / std::max(part.width(), part.height())});
}

}  // namespace

Excerpt::Excerpt(DrawingCanvas& canvas, As as, double mostDots)
    : m_as(as),
      m_number(canvas.page()),
      m_rotation(canvas.rotation()),
      m_page(*canvas.sheet()->page(m_number)),
      m_look(canvas.sheet()->look()),
      m_part(canvas.visiblePart()),
      m_scale(scaleFor(m_page, m_part, canvas.sheet()->view.placement.scale(), mostDots)),
      m_dotsPerInch(m_scale * perInchOnPaper(m_page)),
      m_size((m_part.size() * m_scale).toSize().expandedTo({1, 1})) {}

std::optional<Excerpt> Excerpt::of(DrawingCanvas& canvas, As as, double mostDots) {
    if (canvas.page() < 0 || canvas.visiblePart().isEmpty()) return {};
    const auto made = std::make_shared<Excerpt>(Excerpt(canvas, as, mostDots));
    const auto answer = std::make_shared<std::optional<QString>>();
    const QPointer<Sheet> sheet = canvas.sheet();
    sheet->ask([made](Document& document) { made->read(document); },
               [answer](const QString& failure) { *answer = failure; });
    waits::until([&] { return *answer || !sheet || sheet->waitForClosed({}); });
    if (!*answer) return {};
    if (!(*answer)->isEmpty()) throw Failure(**answer);
    return *made;
}

void Excerpt::read(Document& document) {
    m_lines.setBoundingRect({QPoint(), m_size});
    if (m_as != As::Lines || !document.record(m_number, m_part, m_look, m_lines)) readDots(document);
    m_page.leftOut = document.page(m_number).leftOut;
}

void Excerpt::readDots(Document& document) {
    m_dots = QImage(m_size, QImage::Format_RGB32);
    if (m_dots.isNull()) throw std::bad_alloc();
    // In tiles: readers are given only so much time and memory for one picture.
    constexpr int side = 2048;
    QPainter painter(&m_dots);
    for (int top = 0; top < m_size.height(); top += side)
        for (int left = 0; left < m_size.width(); left += side) {
            const QRect place = QRect(left, top, side, side) & m_dots.rect();
            QImage tile(place.size(), QImage::Format_RGB32);
            tile.fill(m_look.background);
            tile.setDotsPerMeterX(qRound(m_dotsPerInch / metresPerInch));  // for the weights of lines
            document.draw(
                m_number,
                {m_part.topLeft() + QPointF(place.topLeft()) / m_scale, QSizeF(place.size()) / m_scale},
                m_look, tile, {});
            painter.drawImage(place.topLeft(), tile);
        }
}

/// The painter's units are dots.
void Excerpt::paint(QPainter& painter) const {
    painter.fillRect(QRect(QPoint(), turnedSize()), m_look.background);
    painter.save();
    painter.setTransform(QImage::trueMatrix(QTransform().rotate(m_rotation), m_size.width(), m_size.height()),
                         true);
    painter.save();
    if (hasLines()) {
        // A recording stretches itself to the resolution of the device.
        painter.scale(double(m_lines.logicalDpiX()) / painter.device()->logicalDpiX(),
                      double(m_lines.logicalDpiY()) / painter.device()->logicalDpiY());
        painter.drawPicture(0, 0, m_lines);
    } else {
        painter.drawImage(0, 0, m_dots);
    }
    painter.restore();
    painter.scale(m_scale, m_scale);
    painter.translate(m_page.origin - m_part.topLeft());
    // A file of lines would also hold, and programs would find, what lies beside the part.
    const double thinnest = 1 / m_scale;
    const QRectF seen = m_part.translated(-m_page.origin).adjusted(-thinnest, -thinnest, thinnest, thinnest);
    for (const Markup& stored : markups) {
        const Markup one = placed(stored, m_page);
        if (one.page == m_number && fits(one, roomOf(m_page)) && bounds(one).intersects(seen))
            drawing::paint(painter, one, thinnest);
    }
    painter.restore();
    if (!caption.isEmpty() || !m_page.leftOut.isEmpty()) paintCaption(painter);
}

void Excerpt::paintCaption(QPainter& painter) const {
    constexpr double width = 1000;  // in which it is laid out
    QTextDocument text;
    QFont font;
    font.setPixelSize(11);
    text.setDefaultFont(font);
    QStringList lines{caption, m_page.leftOut.toHtmlEscaped()};
    lines.removeAll(QString());
    text.setHtml("<span style='color:black; background:white'>" + lines.join("<br>") + "</span>");
    text.setTextWidth(width);
    painter.scale(turnedSize().width() / width, turnedSize().width() / width);
    text.drawContents(&painter);
}

QImage Excerpt::image() const {
    QImage made(turnedSize(), QImage::Format_RGB32);
    if (made.isNull()) throw Failure("There is not enough memory for the picture.");
    QPainter painter(&made);
    paint(painter);
    painter.end();
    made.setDotsPerMeterX(qRound(m_dotsPerInch / metresPerInch));
    made.setDotsPerMeterY(made.dotsPerMeterX());
    return made;
}

QByteArray Excerpt::svg() const {
    QBuffer buffer;
    QSvgGenerator drawing;
    drawing.setOutputDevice(&buffer);
    drawing.setDescription("Saved by Vellumark");
    // The size on paper is given in dots of a resolution, which has to be a whole number.
    constexpr int resolution = 1200;
    drawing.setResolution(resolution);
    drawing.setSize(turnedSize() * (resolution / m_dotsPerInch));
    drawing.setViewBox(QRect(QPoint(), turnedSize()));
    QPainter painter;
    if (!painter.begin(&drawing)) throw Failure("The SVG drawing could not be made.");
    paint(painter);
    painter.end();
    return buffer.data();
}

QByteArray Excerpt::pdf() const {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QPdfWriter writer(&buffer);
    writer.setCreator("Vellumark");
    writer.setPageSize(
        QPageSize(QSizeF(turnedSize()) / m_dotsPerInch, QPageSize::Inch, {}, QPageSize::ExactMatch));
    writer.setPageMargins({});
    QPainter painter;
    if (!painter.begin(&writer)) throw Failure("The PDF document could not be made.");
    painter.setRenderHint(QPainter::LosslessImageRendering);
    painter.scale(writer.resolution() / m_dotsPerInch, writer.resolution() / m_dotsPerInch);
    paint(painter);
    painter.end();
    return buffer.data();
}
