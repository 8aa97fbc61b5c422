#include "platform/animation/avi.h"

#include <QtEndian>

#include "platform/drawing/raster/timed_pictures.h"

namespace {

constexpr qsizetype infoSize = 40;
constexpr quint32 plain = 0, runLength = 1;
constexpr int deepest = 8;  ///< lists within lists
/// Everybody's waiting window plays what lies in the central folder, so no file may fill the memory.
constexpr int widest = 2000;
constexpr qsizetype mostBytes = 64 << 20;   ///< of all frames
constexpr qsizetype leastBytes = 16 << 10;  ///< that a frame counts for: also the smallest takes time to read

quint32 number(const QByteArray& from, qsizetype at) {
    return at + 4 <= from.size() ? qFromLittleEndian<quint32>(from.constData() + at) : 0;
}

class Reader {
public:
    Animation animation;

    /// Chunks have a name, a length and an even number of bytes; lists hold chunks.
    void read(const QByteArray& chunks, int depth = 0) {
        for (qsizetype at = 0; at + 8 <= chunks.size();) {
            const QByteArray name = chunks.mid(at, 4);
            const qsizetype length = std::min<qsizetype>(number(chunks, at + 4), chunks.size() - at - 8);
            const QByteArray content = chunks.mid(at + 8, length);
            if (name == "RIFF" || name == "LIST") {
                if (depth < deepest) read(content.mid(4), depth + 1);
            } else {
                take(name, content);
            }
            at += 8 + length + length % 2;
        }
    }

private:
    void take(const QByteArray& name, const QByteArray& content) {
        if (name == "avih")
            animation.interval = std::clamp(int(number(content, 0) / 1000), 10, 1000);
        else if (name == "strh")
            m_isVideo = content.startsWith("vids");
        else if (name == "strf" && m_isVideo && m_format.isEmpty())
            m_format = content;
        else if ((name.endsWith("db") || name.endsWith("dc")) && m_format.size() >= infoSize)
            takeFrame(content);
    }

    void takeFrame(const QByteArray& content) {
        if (m_bytes > mostBytes) return;
        const quint32 kind = number(m_format, 16);
        QImage frame;
        if (kind == plain)
            frame = picture(content);
        else if (kind == runLength)
            frame = change(content);
        else
            frame = m_pictures.read(content, widest);
        m_bytes += std::max(frame.sizeInBytes(), leastBytes);
        if (!frame.isNull() && m_bytes <= mostBytes) animation.frames.append(frame);
    }

    /// A plain picture is a bitmap file without its first bytes.
    QImage picture(const QByteArray& content) {
        QByteArray head("BM");
        const auto add = [&](qsizetype value) {
            const quint32 little = qToLittleEndian(quint32(value));
            head.append(reinterpret_cast<const char*>(&little), 4);
        };
        add(14 + m_format.size() + content.size());
        add(0);
        add(14 + m_format.size());
        return m_pictures.read(head + m_format + content, widest);
    }

    /// Says only what is other than in the frame before, from the bottom line up.
    [[nodiscard]] QImage change(const QByteArray& content) {
        const int width = int(number(m_format, 4)), height = int(number(m_format, 8));
        if (width <= 0 || height <= 0 || width > widest || height > widest) return {};
        if (m_last.isNull()) {
            m_last = QImage(width, height, QImage::Format_Indexed8);
            m_last.fill(0);
            QList<QRgb> colours(256, qRgb(0, 0, 0));
            for (int i = 0; i < 256 && infoSize + 4 * i + 4 <= m_format.size(); ++i)
                colours[i] = number(m_format, infoSize + 4 * i) | 0xFF000000;
            m_last.setColorTable(colours);
        }
        int x = 0, y = height - 1;
        // Neither goes on counting outside the picture: after some million steps it would be back inside.
        const auto set = [&](uchar colour) {
            if (x < width) m_last.scanLine(y)[x++] = colour;
        };
        for (qsizetype at = 0; y >= 0 && at + 1 < content.size();) {
            const uchar count = content[at], code = content[at + 1];
            at += 2;
            if (count > 0) {
                for (int i = 0; i < count && x < width; ++i) set(code);
            } else if (code == 0) {
                x = 0;
                --y;
            } else if (code == 1) {
                break;
            } else if (code == 2) {
                if (at + 1 >= content.size()) break;
                x = std::min(x + uchar(content[at]), width);
                y -= uchar(content[at + 1]);
                at += 2;
            } else {
                for (int i = 0; i < code && at + i < content.size(); ++i) set(content[at + i]);
                at += code + code % 2;
            }
        }
        return m_last;
    }

    QByteArray m_format;  ///< size, kind and colours of the pictures
    QImage m_last;
    drawing::TimedPictures m_pictures;
    bool m_isVideo = false;
    qsizetype m_bytes = 0;  ///< of the frames so far
};

}  // namespace

Animation readAnimation(const QByteArray& avi) {
    Reader reader;
    reader.read(avi);
    return reader.animation;
}
