#include "reader/pdf_document.h"

#include <QPainter>
#include <cmath>

#include "platform/drawing/file.h"
#include "platform/values/failure.h"
#include "reader/pdf_layers.h"

namespace {

constexpr double pointsPerInch = 72;

/// The libraries don't say why they can't read a file, and wait for ever for what a pipe never gives.
const QString& readable(const QString& file) {
    QFile content(file);
    drawing::openToRead(content);
    return file;
}

}  // namespace

PdfDocument::PdfDocument(const QString& file) : m_file(readable(file)), m_pages(file) {
    using Error = QPdfDocument::Error;
    const Error error = m_document.load(file);
    if (error == Error::IncorrectPassword || error == Error::UnsupportedSecurityScheme)
        throw Failure("The PDF document is protected: it can only be read with its password.");
    if (error != Error::None || m_document.pageCount() == 0) throw Failure("The PDF document is damaged.");
    if (m_form.emplace(file).stamped().isEmpty()) return;
    readInstead(m_form->stamped());
    if (m_document.pageCount() == 0) throw Failure("The form in the PDF document is damaged.");
}

void PdfDocument::readInstead(const QByteArray& copy) {
    m_copy.close();
    m_copy.setData(copy);
    m_copy.open(QIODevice::ReadOnly);
    m_document.load(&m_copy);
}

int PdfDocument::pages() const {
    constexpr int most = 100'000;  // a damaged document may promise any number
    return qMin(m_document.pageCount(), most);
}

drawing::Page PdfDocument::page(int number) {
    QStringList leftOut = m_form->leftOut(number);
    if (m_drawn.contains(number) && !m_damaged.contains(number)) {
        m_damaged[number] = m_pages.isDamaged(number);
        m_missingFonts[number] = m_pages.missingFont(number);
    }
    if (const QString font = m_missingFonts.value(number); !font.isEmpty())
        leftOut.append(QString("Letters may be wrong or missing: the file lacks the font %1.").arg(font));
    if (m_damaged.value(number))
        leftOut.append("Not shown: a part of the page (it is damaged, or too long a scan).");
    leftOut.removeAll(QString());
    return {.size = m_document.pagePointSize(number),
            .perInch = pointsPerInch / m_pages.pointsOfUnit(number),
            .leftOut = leftOut.join(' '),
            .beside = m_form->attached(),
            .hasRemarks = m_form->hasRemarks(),
            .isOnlyStamped = m_form->isOnlyStamped()};
}

QByteArray PdfDocument::content() const {
    QFile file(m_file);
    return m_copy.data().isEmpty() && file.open(QFile::ReadOnly) ? file.readAll() : m_copy.data();
}

/// Whoever prints a document opens it for that.
void PdfDocument::takeLayersOfPrints() {
    if (std::exchange(m_isPrinted, true) || !(m_pages.hasLayers() || m_form->hasMoreInPrint())) return;
    try {
        if (const QByteArray copy = withLayersOfPrints(content()); !copy.isEmpty()) readInstead(copy);
    } catch (const std::exception&) {
        return;  // one library can draw what the other can't read
    }
}

/// Before a page is drawn for the first time.
void PdfDocument::correct(int page) {
    if (m_corrected || m_drawn.contains(page) || !m_pages.isDrawnWrong(page)) return;
    m_corrected = true;
    try {
        readInstead(corrected(content()));
    } catch (const std::exception&) {
        m_damaged[page] = true;
    }
}

void PdfDocument::draw(int page, const QRectF& part, const drawing::Look& look, QImage& picture,
                       const drawing::Stop&) {
    if (look.printed) takeLayersOfPrints();
    correct(page);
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
    m_drawn.insert(page);
}
