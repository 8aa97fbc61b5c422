#include "reader/pdf_document.h"

#include <QPainter>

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
}

int PdfDocument::pages() const {
    constexpr int most = 100'000;  // a damaged document may promise any number
    return qMin(m_document.pageCount(), most);
}

drawing::Page PdfDocument::page(int number) {
    return {m_document.pagePointSize(number), 72};
}

void PdfDocument::draw(int page, const QRectF& part, const drawing::Look&, QImage& picture,
                       const drawing::Stop&) {
    const double across = picture.width() / part.width(), down = picture.height() / part.height();
    const QSizeF whole = m_document.pagePointSize(page);
    QPdfDocumentRenderOptions options;
    options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);  // stamps are such
    options.setScaledSize(QSizeF(whole.width() * across, whole.height() * down).toSize());
    // The library takes the rectangle to end at the beginning of its last dot, and shrinks the page by as
    // much.
    options.setScaledClipRect(
        {QPointF(part.x() * across, part.y() * down).toPoint(), picture.size() + QSize(1, 1)});
    const QImage drawn = m_document.render(page, picture.size(), options);
    if (drawn.isNull()) throw Failure(QString("Page %1 of the PDF document is damaged.").arg(page + 1));
    QPainter(&picture).drawImage(0, 0, drawn);
}
