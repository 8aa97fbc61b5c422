#include "reader/svg_pictures.h"

#include <QBuffer>
#include <QImageReader>
#include <cmath>
#include <cstring>

#include "platform/values/failure.h"
#include "reader/svg_document.h"

namespace {

constexpr int quickly = 80;  // but still compressed

QByteArray contentOf(const QString& link) {
    const qsizetype comma = link.indexOf(',');
    const QByteArray content = QByteArray::fromPercentEncoding(link.mid(comma + 1).toUtf8());
    const bool coded = link.left(comma).trimmed().endsWith(QLatin1String(";base64"), Qt::CaseInsensitive);
    return coded ? QByteArray::fromBase64(content) : content;
}

QString linkTo(const QByteArray& content) {
    return "data:image/png;base64," + QString::fromLatin1(content.toBase64());
}

svg::Picture drawn(QByteArray& content, int depth, double share) {
    // Drawings may hold hundreds of small ones.
    constexpr double ofWhole = 4000, fewest = 250, most = 2000;
    const double dotsAcross = qBound(fewest, ofWhole * share, most);
    constexpr int deepest = 3;
    if (depth >= deepest) throw Failure("The drawing has too many others in one another.");
    QBuffer file(&content);
    file.open(QBuffer::ReadOnly);
    SvgDocument document(file, depth + 1);
    const QSizeF size = document.page(0).size;
    const QSize dots = size.scaled(dotsAcross, dotsAcross, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    QImage picture(dots, QImage::Format_ARGB32_Premultiplied);
    if (picture.isNull()) throw std::bad_alloc();
    picture.fill(Qt::transparent);
    document.draw(0, {{0, 0}, size}, {}, picture, {});
    QBuffer png;
    picture.save(&png, "PNG", quickly);
    return {linkTo(png.data()), size, document.leftOut()};
}

/// The same picture with fewer pixels; nothing if it can't be read.
QByteArray smaller(QImageReader& picture, double times) {
    constexpr int most = 1100;  // megabytes: a scan of an A1 sheet with 600 dots an inch just fits
    const int usual = QImageReader::allocationLimit();
    const QSize size = (QSizeF(picture.size()) * times).toSize();
    // Those in full colour can get smaller while they are read.
    if (picture.imageFormat() == QImage::Format_RGB32) picture.setScaledSize(size);
    QImageReader::setAllocationLimit(most);
    QImage dots = picture.read();
    QImageReader::setAllocationLimit(usual);
    if (dots.isNull()) return {};
    if (dots.size() != size) dots = svg::averaged(dots, size);
    QBuffer file;
    if (dots.hasAlphaChannel())
        dots.save(&file, "PNG", quickly);
    else
        dots.save(&file, "JPEG", 90);  // which takes a fraction of the time
    return file.data();
}

}  // namespace

std::optional<svg::Picture> svg::picture(const QString& link, int depth, double share) {
    QByteArray content = contentOf(link);
    // By what it is, whatever it is called: the library would load what a drawing in it leads to.
    for (const char* mark : {"\x89PNG", "\xff\xd8\xff", "GIF8", "BM"})
        if (content.startsWith(mark)) {
            QBuffer file(&content);
            QImageReader reader(&file);
            const QSize size = reader.size();
            if (size.isEmpty()) return {};
            // What takes more memory than it allows, the library leaves out without a word.
            constexpr int bytes = 4;
            const double times = std::sqrt(double(QImageReader::allocationLimit()) * (1 << 20) / bytes /
                                           size.width() / size.height());
            if (times >= 1) return Picture{linkTo(content), size, {}};
            const QByteArray fitting = smaller(reader, 0.99 * times);
            return fitting.isEmpty() ? std::nullopt : std::optional(Picture{linkTo(fitting), size, {}});
        }
    try {
        return drawn(content, depth, share);
    } catch (const Failure&) {
        return {};
    }
}

QImage svg::averaged(const QImage& picture, QSize dots) {
    dots = dots.expandedTo({1, 1});
    QImage result(dots,
                  picture.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    if (result.isNull()) throw std::bad_alloc();
    // In strips: a scan of bits takes gigabytes once its pixels have colours.
    constexpr int high = 32;
    const auto rowAt = [&](int dot) { return int(qint64(dot) * picture.height() / dots.height()); };
    for (int done = 0; done < dots.height(); done += high) {
        const int next = qMin(done + high, dots.height()), row = rowAt(done);
        const QImage strip =
            picture.copy(0, row, picture.width(), rowAt(next) - row)
                .convertToFormat(result.format())
                .scaled(dots.width(), next - done, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        if (strip.isNull()) throw std::bad_alloc();
        for (int y = done; y < next; ++y)
            std::memcpy(result.scanLine(y), strip.constScanLine(y - done), size_t(result.bytesPerLine()));
    }
    return result;
}
