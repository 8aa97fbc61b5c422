#pragma once

#include <poppler-qt6.h>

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
    const Poppler::Page& opened(int number);

    std::unique_ptr<Poppler::Document> m_document;
    std::unique_ptr<Poppler::Page> m_page;  ///< the one asked for last
    int m_number = -1;
};
