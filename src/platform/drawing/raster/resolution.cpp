#include "platform/drawing/raster/resolution.h"

#include <QtEndian>

using namespace drawing;

namespace {

constexpr double metresPerInch = 0.0254;

QSizeF ofPng(QIODevice& file) {
    constexpr int signature = 8, mostChunks = 100, headBytes = 8, checkBytes = 4;
    qint64 at = signature;
    for (int n = 0; n < mostChunks && file.seek(at); ++n) {
        const QByteArray head = file.read(headBytes + 9);
        if (head.size() < headBytes + 9 || head.mid(4, 4) == "IDAT") break;
        if (head.mid(4, 4) == "pHYs") {
            const char* values = head.constData() + headBytes;
            if (values[8] != 1) break;  // only the shape of a pixel is known
            return QSizeF(qFromBigEndian<quint32>(values), qFromBigEndian<quint32>(values + 4)) *
                   metresPerInch;
        }
        at += headBytes + qint64(qFromBigEndian<quint32>(head.constData())) + checkBytes;
    }
    return {};
}

QSizeF ofJpeg(const QByteArray& start) {
    if (start.size() < 18 || start.mid(6, 5) != QByteArray("JFIF", 5)) return {};
    const QSizeF dots(qFromBigEndian<quint16>(start.constData() + 14),
                      qFromBigEndian<quint16>(start.constData() + 16));
    return start[13] == 1 ? dots : start[13] == 2 ? dots * 2.54 : QSizeF();
}

QSizeF ofBmp(const QByteArray& start) {
    constexpr quint32 shortHeader = 40;
    if (start.size() < 46 || qFromLittleEndian<quint32>(start.constData() + 14) < shortHeader) return {};
    return QSizeF(qFromLittleEndian<quint32>(start.constData() + 38),
                  qFromLittleEndian<quint32>(start.constData() + 42)) *
           metresPerInch;
}

}  // namespace

QSizeF drawing::likelyResolution(QSizeF perInch) {
    const auto likely = [](double dots) { return dots >= 1 && dots <= 100'000; };
    const double skew = perInch.width() / perInch.height();
    return likely(perInch.width()) && likely(perInch.height()) && skew > 0.1 && skew < 10 ? perInch
                                                                                          : QSizeF();
}

QSizeF drawing::resolutionOf(QIODevice& file) {
    const QByteArray start = file.seek(0) ? file.read(64) : QByteArray();
    return likelyResolution(start.startsWith("\x89PNG")    ? ofPng(file)
                            : start.startsWith("\xff\xd8") ? ofJpeg(start)
                            : start.startsWith("BM")       ? ofBmp(start)
                                                           : QSizeF());
}
