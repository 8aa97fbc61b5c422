#include "reader/svg_pictures.h"

#include <QBuffer>
#include <QImageReader>

#include "platform/values/failure.h"
#include "reader/svg_document.h"

namespace {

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
    constexpr int quickly = 80;  // but still compressed
    picture.save(&png, "PNG", quickly);
    return {linkTo(png.data()), size, document.leftOut()};
}

}  // namespace

std::optional<svg::Picture> svg::picture(const QString& link, int depth, double share) {
    QByteArray content = contentOf(link);
    // By what it is, whatever it is called: the library would load what a drawing in it leads to.
    for (const char* mark : {"\x89PNG", "\xff\xd8\xff", "GIF8", "BM"})
        if (content.startsWith(mark)) {
            QBuffer file(&content);
            const QSize size = QImageReader(&file).size();
            return size.isEmpty() ? std::nullopt : std::optional(Picture{linkTo(content), size, {}});
        }
    try {
        return drawn(content, depth, share);
    } catch (const Failure&) {
        return {};
    }
}
