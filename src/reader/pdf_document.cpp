#include "reader/pdf_document.h"

#include <QPainter>
#include <cmath>

#include "platform/values/failure.h"

PdfDocument::PdfDocument(const QString& file) {
    Poppler::setDebugErrorFunction([](const QString&, const QVariant&) {}, {});
    m_document = Poppler::Document::load(file);
    if (!m_document) throw Failure("The PDF document is damaged.");
    if (m_document->isLocked())
        throw Failure("The PDF document is protected: it can only be read with its password.");
    m_document->setRenderHint(Poppler::Document::Antialiasing);
    m_document->setRenderHint(Poppler::Document::TextAntialiasing);
}

int PdfDocument::pages() const {
    constexpr int most = 100'000;  // a damaged document may promise any number
    return qMin(m_document->numPages(), most);
}

drawing::Page PdfDocument::page(int number) {
    return {opened(number).pageSizeF(), 72};
}

void PdfDocument::draw(int page, const QRectF& part, const drawing::Look& look, QImage& picture,
                       const drawing::Stop& stop) {
    const Poppler::Page& from = opened(page);
    const double across = picture.width() / part.width(), down = picture.height() / part.height();
    const auto stopped = [](const QVariant& asked) {
        return static_cast<const drawing::Stop*>(asked.value<void*>())->asked();
    };
    m_document->setPaperColor(look.background);
    const QImage drawn = from.renderToImage(
        72 * across, 72 * down, int(std::lround(part.x() * across)), int(std::lround(part.y() * down)),
        picture.width(), picture.height(), Poppler::Page::Rotate0, nullptr,
        [](const QVariant&) { return false; }, stopped,
        QVariant::fromValue(const_cast<void*>(static_cast<const void*>(&stop))));
    if (stop.asked()) return;
    if (drawn.isNull()) throw Failure(QString("Page %1 can't be drawn.").arg(page + 1));
    QPainter(&picture).drawImage(0, 0, drawn);
}

const Poppler::Page& PdfDocument::opened(int number) {
    if (!m_page || number != m_number) {
        m_page = m_document->page(number);
        m_number = number;
    }
    if (!m_page) throw Failure(QString("Page %1 of the PDF document is damaged.").arg(number + 1));
    return *m_page;
}
