#include "docfiles/list_of_parts.h"

#include <QtEndian>
#include <algorithm>

#include "platform/files/files.h"
#include "platform/files/ordinary.h"

namespace {

/// All the places are named here, whatever kind of file it is.
constexpr qsizetype head = 512;

qint64 numberAt(const QByteArray& bytes, qsizetype at) {
    return qFromLittleEndian<quint32>(bytes.constData() + at);
}

/// In drawings since 2004 a sequence of numbers lies over this part.
QByteArray uncovered(QByteArray bytes) {
    quint32 number = 1;
    for (char& byte : bytes) {
        number = number * 0x343fd + 0x269ec3;
        byte = char(uchar(byte) ^ uchar(number >> 16));
    }
    return bytes;
}

QList<qint64> inDrawing(const QByteArray& start) {
    if (const QByteArray header = uncovered(start.mid(0x80, 0x6c)); header.startsWith("AcFssFcAJMB"))
        return {0x100 + numberAt(header, 0x54)};
    constexpr qsizetype mostRecords = 10, sizeOfRecord = 9, objects = 2;
    const QByteArray version = start.first(6);
    if (version != "AC1012" && version != "AC1014" && version != "AC1015") return {};
    for (qsizetype n = 0; n < std::min<qsizetype>(numberAt(start, 0x15), mostRecords); ++n)
        if (const qsizetype record = 0x19 + n * sizeOfRecord; start[record] == objects)
            return {numberAt(start, record + 1)};
    return {};
}

QList<qint64> inCompound(const QByteArray& start) {
    constexpr qint64 noSector = 0xFFFFFFFA;  // and above
    constexpr qsizetype mostLists = 109, firstList = 0x4C;
    const int shift = start[0x1E];
    if (shift != 9 && shift != 12) return {};
    QList<qint64> sectors;
    for (qsizetype n = 0; n < std::min<qsizetype>(numberAt(start, 0x2C), mostLists); ++n)
        sectors += numberAt(start, firstList + n * 4);
    sectors.removeIf([](qint64 sector) { return sector >= noSector; });
    for (qint64& sector : sectors) sector = (sector + 1) << shift;
    return sectors;
}

/// Where the lists lie that the file names.
QList<qint64> placesIn(const QByteArray& start) {
    if (start.startsWith("AC10")) return inDrawing(start);
    if (start.startsWith("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1")) return inCompound(start);
    if (start.startsWith(QByteArray("II*\0", 4))) return {numberAt(start, 4)};
    if (start.startsWith(QByteArray("MM\0*", 4))) return {qFromBigEndian<quint32>(start.constData() + 4)};
    return {};
}

}  // namespace

bool lacksListOfParts(const QString& path) {
    QFile file(files::native(path));
    if (!ordinary::open(file, QFile::ReadOnly)) return false;
    const QByteArray start = file.read(head);
    if (start.size() < head) return false;
    const QList<qint64> places = placesIn(start);
    return std::ranges::any_of(places, [&](qint64 place) {
        const QByteArray there = file.seek(place) ? file.read(16) : QByteArray();
        return file.error() == QFile::NoError && there.count('\0') == there.size();
    });
}
