#pragma once

#include <QSvgRenderer>

#include "platform/drawing/document.h"

/// An SVG drawing, in the format's pixels.
class SvgDocument : public drawing::Document {
public:
    explicit SvgDocument(const QString& file);
    [[nodiscard]] drawing::Page page(int) override { return m_page; }
    void draw(int page, const QRectF& part, const drawing::Look& look, QImage& picture,
              const drawing::Stop& stop) override;
    [[nodiscard]] bool record(int page, const QRectF& part, const drawing::Look& look,
                              QPicture& picture) override;

private:
    void paint(const QRectF& part, QPaintDevice& picture);

    QSvgRenderer m_renderer;
    drawing::Page m_page;
    bool m_composed = false;
};
