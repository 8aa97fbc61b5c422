#include "reader/pdf_document.h"

#include <QPainter>
#include <cmath>

#include "platform/drawing/file.h"
#include "platform/values/failure.h"

PdfDocument::PdfDocument(const QString& file) {
    QFile content(file);
    drawing::openToRead(content);  // the library doesn't say why it can't
    using Error = QPdfDocument::Error;
    const Error error = m_document.load(file);
    if (error == Error::IncorrectPassword || error == Error::UnsupportedSecurityScheme)
        throw Failure("The PDF document is protected: it can only be read with its password.");
    if (error != Error::None || m_document.pageCount() == 0) throw Failure("The PDF document is damaged.");
    if (m_form.emplace(file).stamped().isEmpty()) return;
    m_stamped.setData(m_form->stamped());
    m_stamped.open(QIODevice::ReadOnly);
    m_document.load(&m_stamped);
    if (m_document.pageCount() == 0) throw Failure("The form in the PDF document is damaged.");
}

int PdfDocument::pages() const {
    constexpr int most = 100'000;  // a damaged document may promise any number
    return qMin(m_document.pageCount(), most);
}

drawing::Page PdfDocument::page(int number) {
    return {.size = m_document.pagePointSize(number), .leftOut = m_form->leftOut()};
}

void PdfDocument::draw(int page, const QRectF& part, const drawing::Look&, QImage& picture,
                       const drawing::Stop&) {
    const double across = picture.width() / part.width(), down = picture.height() / part.height();
    const QSizeF whole = m_document.pagePointSize(page);
    QPdfDocumentRenderOptions options;
    options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);  // stamps are such
    // The library squeezes a page into whole points, and a part into one dot less than it has: it is asked
    // for as much more, or lengths that are measured would be short.
    const auto stretched = [](double points) { return points * points / qMax(1.0, std::floor(points)); };
    options.setScaledSize(
        QSizeF(stretched(whole.width()) * across, stretched(whole.height()) * down).toSize());
    options.setScaledClipRect(
        {QPointF(part.x() * across, part.y() * down).toPoint(), picture.size() + QSize(1, 1)});
    const QImage drawn = m_document.render(page, picture.size(), options);
    if (drawn.isNull()) throw Failure(QString("Page %1 of the PDF document is damaged.").arg(page + 1));
    QPainter painter(&picture);
    painter.drawImage(0, 0, drawn);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(across, down);
    painter.translate(-part.topLeft());
    m_form->paint(painter, page);
}
