#pragma once

#include <QSet>
#include <functional>

#include "platform/drawing/document.h"

namespace drawing {

/// A file of pictures made of pixels. Its readers only get pixels out of the file; what they got is kept, as
/// far as it is small enough, and drawn from here at any scale.
class RasterDocument : public Document {
public:
    [[nodiscard]] Page page(int number) override;
    void draw(int page, const QRectF& part, const Look& look, QImage& picture, const Stop& stop) override;

protected:
    struct Sheet {
        QSize pixels;           ///< as they are stored
        int orientation = 1;    ///< how they are to be shown: 1 to 8, as TIFF and Exif number them
        QSizeF perInch{};       ///< pixels of the stored rows and columns; empty where the file doesn't say
        double pixelBytes = 4;  ///< in memory
        bool cheapHalves = false;  ///< half, a quarter or an eighth of the size is read faster than the whole
        bool cutOff = false;       ///< the file ends before the pixels do
    };

    /// What the file says of a page. Called often.
    [[nodiscard]] virtual Sheet sheet(int number) = 0;
    /// The pixels of a part of a page, each side divided by a whole number and rounded up, in one of the
    /// formats that averages() takes. Once stopped, anything.
    [[nodiscard]] virtual QImage read(int number, const QRect& part, int smaller, const Stop& stop) = 0;

    /// For read(): some of the pixels can't be had.
    void noteDamage(int number) { m_damaged.insert(number); }
    /// For read(): makes a part smaller a strip at a time, so that it's never in memory as a whole.
    [[nodiscard]] static QImage inStrips(const QRect& part, int smaller,
                                         const std::function<QImage(const QRect&)>& strip, const Stop& stop);

private:
    struct Held {
        int page = -1;
        QRect part;
        int smaller = 1;
        QImage pixels;
    };

    const Held& hold(int number, const QRect& part, double pixelsPerDot, const Stop& stop);

    Held m_whole, m_part;
    QSet<int> m_damaged;
};

/// Throws a Failure for a picture that has no size, or more bytes than anybody would wait for.
void checkSize(QSize pixels, double pixelBytes, double mostBytes);

/// No page is held in more bytes than this: a bitonal A0 sheet of 600 dots an inch just fits.
inline constexpr qint64 mostBytesHeld = 72 << 20;

}  // namespace drawing
