#pragma once

#include <QBuffer>
#include <QPdfDocument>
#include <optional>

#include "platform/drawing/document.h"
#include "reader/pdf_form.h"

/// A PDF document, in points.
class PdfDocument : public drawing::Document {
public:
    explicit PdfDocument(const QString& file);
    [[nodiscard]] int pages() const override;
    [[nodiscard]] drawing::Page page(int number) override;
    void draw(int page, const QRectF& part, const drawing::Look& look, QImage& picture,
              const drawing::Stop& stop) override;

private:
    std::optional<PdfForm> m_form;
    QBuffer m_stamped;  ///< is read in place of the file, if it has a form
    QPdfDocument m_document;
};
