#pragma once

#include <QSvgRenderer>

#include "platform/drawing/document.h"

/// An SVG drawing, in the format's pixels.
class SvgDocument : public drawing::Document {
public:
    explicit SvgDocument(const QString& file);
    /// One that stands in so many others.
    SvgDocument(QIODevice& file, int depth);
    [[nodiscard]] const QStringList& leftOut() const { return m_leftOut; }
    [[nodiscard]] drawing::Page page(int) override { return m_page; }
    void draw(int page, const QRectF& part, const drawing::Look& look, QImage& picture,
              const drawing::Stop& stop) override;
    [[nodiscard]] bool record(int page, const QRectF& part, const drawing::Look& look,
                              QPicture& picture) override;

private:
    void read(QIODevice& file, int depth);
    void paint(const QRectF& part, QPaintDevice& picture);

    QSvgRenderer m_renderer;
    drawing::Page m_page;
    QStringList m_leftOut;
    bool m_composed = false;
};
