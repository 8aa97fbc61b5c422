#include "platform/drawing/raster/picture_document.h"

#include <QImageReader>
#include <QtEndian>
#include <algorithm>
#include <cstring>
#include <mutex>

#include "platform/drawing/raster/raster_document.h"
#include "platform/drawing/raster/resolution.h"
#include "platform/drawing/shared_file.h"
#include "platform/values/failure.h"

using namespace drawing;

namespace {

/// The decoders can't be stopped, but their file can end.
class StoppedFile : public QFile {
public:
    StoppedFile(const QString& file, const Stop& stop) : QFile(file), m_stop(stop) { openShared(*this); }

protected:
    qint64 readData(char* to, qint64 size) override {
        return m_stop.asked() ? -1 : QFile::readData(to, size);
    }

private:
    const Stop& m_stop;
};

/// The library also takes drawings for pictures, whatever the file is called. It would show in them any
/// picture of this computer, or ask another one for it, as their senders wish.
QByteArray kindOf(const QImageReader& reader) {
    const QByteArray kind = reader.format();
    if (kind.startsWith("svg") || kind == "pdf")
        throw Failure("The file holds a drawing, and no picture as its name says.");
    // An icon may hold a PNG, whose texts nobody has counted.
    return kind == "ico" || kind == "cur" || kind == "icns" ? QByteArray() : kind;
}

/// The libraries keep all texts that a picture has, and can't be stopped. In a PNG, few bytes may become
/// megabytes of them, and then gigabytes; a JPEG file with very many takes hours.
void refuseManyTexts(QIODevice& file) {
    const struct {
        QByteArray start;
        QByteArrayList texts;
        qsizetype most;  ///< far more than a picture has
    } kinds[] = {{"\x89PNG", {"iTXt", "zTXt"}, 30},
                 {"\xff\xd8", {"\xff\xfe", "\xff\xe1", "\xff\xe2"}, 10'000}};
    constexpr qint64 block = 1 << 20;
    for (const auto& [start, texts, most] : kinds) {
        if (!file.seek(0) || !file.peek(start.size()).startsWith(start)) continue;
        qsizetype found = 0;
        QByteArray bytes;
        for (QByteArray next = file.read(block); !next.isEmpty(); next = file.read(block)) {
            bytes = bytes.right(texts[0].size() - 1) + next;
            for (const QByteArray& text : texts) found += bytes.count(text);
            if (found > most) throw Failure("The picture is damaged: it holds too many texts.");
        }
    }
}

/// As TIFF and Exif number it.
int orientationOf(QImageIOHandler::Transformations turn) {
    constexpr int numbers[] = {1, 2, 4, 3, 6, 7, 5, 8};
    return numbers[int(turn) & 7];
}

/// In one of the formats that averages() takes.
QImage plain(QImage pixels) {
    switch (pixels.format()) {
        case QImage::Format_Mono:
        case QImage::Format_MonoLSB: {
            const QList<QRgb> colours = pixels.colorTable();
            const QRgb black = qRgb(0, 0, 0), white = qRgb(255, 255, 255);
            if (colours != QList{white, black} && colours != QList{black, white})
                return pixels.convertToFormat(QImage::Format_RGB32);
            if (colours.front() == black) pixels.invertPixels();
            return pixels.convertToFormat(QImage::Format_Mono);
        }
        case QImage::Format_Grayscale8:
        case QImage::Format_RGB32:
        case QImage::Format_ARGB32_Premultiplied:
            return pixels;
        case QImage::Format_Indexed8:
            return pixels.convertToFormat(pixels.isGrayscale()       ? QImage::Format_Grayscale8
                                          : pixels.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                                     : QImage::Format_RGB32);
        case QImage::Format_Grayscale16:
            return pixels.convertToFormat(QImage::Format_Grayscale8);
        default:
            return pixels.convertToFormat(pixels.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                                   : QImage::Format_RGB32);
    }
}

constexpr uchar white = 0xff;

bool blank(const QImage& pixels) {
    const uchar* bytes = pixels.constBits();
    return std::all_of(bytes, bytes + pixels.sizeInBytes(), [](uchar byte) { return byte == white; });
}

/// Bytes for each pixel that are held while a JPEG file is decoded. One that tells its colours or details one
/// after the other is held as a whole, however small the picture is wanted; else it is hardly a line.
double heldToDecode(QIODevice& file) {
    constexpr int mostSegments = 10'000, bytesOfSample = 2;
    constexpr double unknown = 3 * bytesOfSample;
    int colours = 0;
    double bytes = unknown;
    bool severalScans = false;
    qint64 at = 2;
    for (int n = 0; n < mostSegments && file.seek(at); ++n) {
        const QByteArray head = file.read(24);
        if (head.size() < 5 || head[0] != '\xff') break;
        const uchar kind = uchar(head[1]);
        if (kind == 0xda) return severalScans || head[4] != colours ? bytes : 0;
        const bool describes = kind >= 0xc0 && kind <= 0xcf && kind != 0xc4 && kind != 0xc8 && kind != 0xcc;
        if (describes && head.size() > 9 && head[9] > 0 && head.size() > 9 + 3 * head[9]) {
            colours = uchar(head[9]);
            severalScans = (kind & 3) == 2;
            int samples = 0, most = 1;  // some colours may have fewer samples than there are pixels
            for (int colour = 0; colour < colours; ++colour) {
                const int across = uchar(head[11 + 3 * colour]) >> 4, down = head[11 + 3 * colour] & 15;
                const int here = across * down;
                samples += here;
                most = std::max(most, here);
            }
            bytes = double(bytesOfSample) * samples / most;
        }
        at += kind == 0xff ? 1 : 2 + qFromBigEndian<quint16>(head.constData() + 2);
    }
    return unknown;
}

/// Whether the mark is missing with which files of a format end. Cameras put more behind it.
bool lacksEnd(QIODevice& file, const QByteArray& format) {
    const QByteArray mark = format == "png" ? "IEND" : format == "jpeg" ? "\xff\xd9" : "";
    if (mark.isEmpty()) return false;
    for (const qint64 tail : {16, 1 << 20})
        if (file.seek(std::max<qint64>(0, file.size() - tail)) && file.read(tail).contains(mark))
            return false;
    return true;
}

class PictureDocument : public RasterDocument {
public:
    PictureDocument(const QString& name, const Stop& stop) : m_name(name) {
        StoppedFile file(name, stop);
        const QSizeF perInch = resolutionOf(file);
        refuseManyTexts(file);
        file.seek(0);
        QImageReader reader(&file);
        m_kind = kindOf(reader);
        // Phones and browsers call pictures .jpg that are of newer kinds.
        if (m_kind.isEmpty())
            throw Failure("The file is damaged, or no picture of a kind that is shown here.");
        // The format of a picture without a size is anything.
        if (reader.size().isEmpty()) throw Failure("The picture is damaged: it has no size.");
        m_format = reader.imageFormat();
        const bool halves = m_kind == "jpeg";
        const bool colours = m_format == QImage::Format_Invalid || m_format == QImage::Format_Indexed8;
        const double bytes = colours ? 4 : QImage(1, 1, m_format).depth() / 8.0;
        m_sheet = {reader.size(),         orientationOf(reader.transformation()), perInch, bytes, halves,
                   lacksEnd(file, m_kind)};
        constexpr double most = 1 << 30;
        checkSize(m_sheet.pixels, bytes, halves ? 2 * most : most);
        const double held = halves ? heldToDecode(file) : bytes;
        if (halves) checkSize(m_sheet.pixels, held, 1.5 * most);
        constexpr double large = most / 4;
        m_isLarge = held * m_sheet.pixels.width() * m_sheet.pixels.height() > large;
    }

protected:
    Sheet sheet(int) override { return m_sheet; }

    QImage read(int, const QRect& part, int smaller, const Stop& stop) override {
        // Large ones come one after the other: a decoder may go on when nobody waits for it any more.
        static std::timed_mutex turn;
        std::unique_lock mine(turn, std::defer_lock);
        while (m_isLarge && !mine.try_lock_for(std::chrono::milliseconds(20)))
            if (stop.asked()) return {};

        StoppedFile file(m_name, stop);
        QImageReader reader(&file, m_kind);
        reader.setAutoDetectImageFormat(false);
        const auto less = [&](int pixels) { return (pixels + smaller - 1) / smaller; };
        const QSize dots(less(part.width()), less(part.height()));
        const bool whole = part.size() == m_sheet.pixels;
        // Besides photographs, only pictures in full colour can get smaller while they are read.
        const bool shrinks = smaller > 1 && whole &&
                             (m_sheet.cheapHalves || m_format == QImage::Format_RGB32) &&
                             reader.supportsOption(QImageIOHandler::ScaledSize);
        const bool clips = !whole && reader.supportsOption(QImageIOHandler::ClipRect);
        if (shrinks) reader.setScaledSize(dots);
        if (clips) reader.setClipRect(part);

        QImage pixels = decoded(reader, shrinks ? dots : clips ? part.size() : m_sheet.pixels, stop);
        if (stop.asked() || shrinks) return plain(pixels);
        const QPoint first = clips ? part.topLeft() : QPoint();
        const auto strip = [&](const QRect& lines) { return plain(pixels.copy(lines.translated(-first))); };
        if (smaller > 1) return inStrips(part, smaller, strip, stop);
        return whole || clips ? plain(pixels) : strip(part);
    }

private:
    [[nodiscard]] QImage decoded(QImageReader& reader, QSize size, const Stop& stop) {
        // Decoders fill a picture that fits. What a file that was cut off lacks stays white.
        QImage pixels;
        if (m_format != QImage::Format_Invalid) {
            pixels = QImage(size, m_format);
            if (pixels.isNull()) throw std::bad_alloc();
            std::memset(pixels.bits(), white, size_t(pixels.sizeInBytes()));
        }
        const bool complete = reader.read(&pixels);
        if (stop.asked()) return {};
        if (!complete) noteDamage(0);
        if (pixels.size() != size || (!complete && blank(pixels)))
            throw Failure("The picture is damaged: nothing of it can be read.");
        return pixels;
    }

    QString m_name;
    QByteArray m_kind;
    bool m_isLarge = false;  ///< while it is decoded
    QImage::Format m_format;
    Sheet m_sheet;
};

std::unique_ptr<Document> open(const QString& file, const Stop& stop) {
    return std::make_unique<PictureDocument>(file, stop);
}

}  // namespace

Format drawing::pngFormat() {
    return {QStringLiteral("PNG picture"),
            {".PNG"},
            [](QByteArrayView start) { return start.startsWith("\x89PNG\r\n"); },
            open};
}

Format drawing::jpegFormat() {
    return {QStringLiteral("JPEG picture"),
            {".JPG", ".JPEG", ".JPE"},
            [](QByteArrayView start) { return start.startsWith("\xff\xd8\xff"); },
            open};
}

Format drawing::bmpFormat() {
    // Texts may begin with the same two letters.
    const auto fits = [](QByteArrayView start) {
        return start.startsWith("BM") && start.size() > 18 &&
               start.sliced(6, 4) == QByteArrayView("\0\0\0\0", 4) &&
               start.sliced(15, 3) == QByteArrayView("\0\0\0", 3);
    };
    return {QStringLiteral("BMP picture"), {".BMP", ".DIB"}, fits, open};
}

Format drawing::gifFormat() {
    return {QStringLiteral("GIF picture"),
            {".GIF"},
            [](QByteArrayView start) { return start.startsWith("GIF8"); },
            open};
}
