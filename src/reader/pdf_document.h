#pragma once

#include <QPdfDocument>

#include "platform/drawing/document.h"

/// A PDF document, in points.
class PdfDocument : public drawing::Document {
public:
    explicit PdfDocument(const QString& file);
    [[nodiscard]] int pages() const override;
    [[nodiscard]] drawing::Page page(int number) override;
    void draw(int page, const QRectF& part, const drawing::Look& look, QImage& picture,
              const drawing::Stop& stop) override;

private:
    QPdfDocument m_document;
};
