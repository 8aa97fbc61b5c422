#include "reader/svg_document.h"

#include <QPainter>
#include <QPicture>
#include <algorithm>

#include "platform/drawing/file.h"
#include "platform/values/failure.h"
#include "reader/svg_composer.h"
#include "reader/svg_source.h"

SvgDocument::SvgDocument(const QString& file) {
    QFile content(file);
    drawing::openToRead(content);
    read(content, 0);
}

SvgDocument::SvgDocument(QIODevice& file, int depth) {
    read(file, depth);
}

void SvgDocument::read(QIODevice& file, int depth) {
    const SvgSource source(file, depth);
    if (!m_renderer.load(source.content)) throw Failure("The SVG drawing is damaged.");
    m_renderer.setAspectRatioMode(Qt::KeepAspectRatio);
    m_page.size = source.size.isEmpty() ? m_renderer.viewBoxF().size() : source.size;
    m_page.perInch = source.paper ? 96 : 0;
    m_leftOut = source.leftOut;
    if (!m_leftOut.isEmpty()) m_page.leftOut = "Not shown: " + m_leftOut.join(", ") + '.';
    m_composed = source.composed;
    if (m_page.size.isEmpty()) throw Failure("The SVG drawing is empty.");
}

void SvgDocument::draw(int, const QRectF& part, const drawing::Look&, QImage& picture, const drawing::Stop&) {
    paint(part, picture);
}

bool SvgDocument::record(int, const QRectF& part, const drawing::Look&, QPicture& picture) {
    // All lines are painted: whoever gets a part of the page would find the rest of it beside that.
    const double slack = std::max(m_page.size.width(), m_page.size.height()) / 1000;
    if (!part.adjusted(-slack, -slack, slack, slack).contains(QRectF({}, m_page.size))) return false;
    paint(part, picture);
    return true;
}

void SvgDocument::paint(const QRectF& part, QPaintDevice& picture) {
    QPainter target(&picture);
    SvgComposer composer(target);
    QPainter composed;
    if (m_composed) composed.begin(&composer);
    QPainter& painter = m_composed ? composed : target;
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(picture.width() / part.width(), picture.height() / part.height());
    painter.translate(-part.topLeft());
    m_renderer.render(&painter, QRectF({0, 0}, m_page.size));
}
