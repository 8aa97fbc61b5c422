#include "platform/drawing/raster/timed_pictures.h"

#include <QImageReader>
#include <QtEndian>
#include <algorithm>
#include <cstring>

namespace {

/// The decoders can't be stopped, but their file can end.
class EndingFile : public QIODevice {
public:
    EndingFile(const QByteArray& content, std::clock_t end) : m_content(content), m_end(end) {
        open(ReadOnly | Unbuffered);
    }

    [[nodiscard]] qint64 size() const override { return m_content.size(); }

protected:
    qint64 readData(char* to, qint64 most) override {
        if (std::clock() >= m_end) return -1;
        const qint64 length = std::clamp<qint64>(m_content.size() - pos(), 0, most);
        std::memcpy(to, m_content.constData() + pos(), size_t(length));
        return length;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    const QByteArray& m_content;
    std::clock_t m_end;
};

/// Texts and colour profiles are packed. Each is unpacked at a stroke, to some megabytes, and nobody sees
/// them.
QByteArray withoutTexts(const QByteArray& png) {
    constexpr qsizetype start = 8, frame = 12;  // of the file, and around what a chunk holds
    QByteArray rest = png.left(start);
    for (qsizetype at = start; at + frame <= png.size();) {
        const qsizetype length = frame + qFromBigEndian<quint32>(png.constData() + at);
        const QByteArray name = png.mid(at + 4, 4);
        if (name != "zTXt" && name != "iTXt" && name != "iCCP") rest += png.mid(at, length);
        at += length;
    }
    return rest;
}

}  // namespace

QImage drawing::TimedPictures::read(const QByteArray& file, int widest) {
    const std::clock_t start = std::clock(), end = start + CLOCKS_PER_SEC - m_taken;
    if (start >= end) return {};
    const bool png = file.startsWith("\x89PNG"), bmp = file.startsWith("BM");
    // A JPEG file may have many layers, and each takes as long as a picture.
    if (!png && !bmp && (file.contains("\xff\xc2") || file.contains("\xff\xca"))) return {};
    const QByteArray content = png ? withoutTexts(file) : file;
    EndingFile ending(content, end);
    QImageReader reader(&ending, png ? "png" : bmp ? "bmp" : "jpeg");
    reader.setAutoDetectImageFormat(false);
    // A bitmap that begins with its upper line has a negative height.
    const qint64 width = reader.size().width(), height = std::abs(qint64(reader.size().height()));
    QImage picture;
    if (width > 0 && height > 0 && std::max(width, height) <= widest) picture = reader.read();
    m_taken += std::clock() - start;
    return picture;
}
