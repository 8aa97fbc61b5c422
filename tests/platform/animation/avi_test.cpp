#include "platform/animation/avi.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QtEndian>
#include <ctime>

namespace {

QByteArray number(quint32 value) {
    const quint32 little = qToLittleEndian(value);
    return {reinterpret_cast<const char*>(&little), 4};
}

QByteArray chunk(const char* name, const QByteArray& content) {
    return QByteArray(name) + number(quint32(content.size())) + content +
           QByteArray(content.size() % 2, '\0');
}

/// Two by two pixels, 20 frames a second.
QByteArray avi(quint32 kind, int bits, const QList<QRgb>& colours, const QList<QByteArray>& frames) {
    QByteArray format = number(40) + number(2) + number(2) + QByteArray("\x01\0", 2) + char(bits) + '\0' +
                        number(kind) + number(0) + number(0) + number(0) + number(quint32(colours.size())) +
                        number(0);
    for (const QRgb colour : colours) format += number(colour & 0xFFFFFF);
    QByteArray pictures = "movi";
    for (const QByteArray& frame : frames) pictures += chunk("00dc", frame);
    const QByteArray head = "hdrl" + chunk("avih", number(50'000)) +
                            chunk("LIST", "strl" + chunk("strh", "vids") + chunk("strf", format));
    return chunk("RIFF", "AVI " + chunk("LIST", head) + chunk("LIST", pictures));
}

QList<QRgb> pixels(const QImage& image) {
    return {image.pixel(0, 0), image.pixel(1, 0), image.pixel(0, 1), image.pixel(1, 1)};
}

constexpr QRgb black = 0xFF000000, red = 0xFFFF0000, blue = 0xFF0000FF;

}  // namespace

TEST(Animation, ShowsOnlyWhatChangesFromFrameToFrame) {
    const QByteArray first("\2\1\0\0\0\4\1\2\1\2\0\1", 12);  // a run, then single pixels and what lies beyond
    const QByteArray second("\0\2\1\1\1\0\0\1", 8);          // past the lower line and one pixel
    const Animation animation = readAnimation(avi(1, 8, {black, red, blue}, {first, second}));
    EXPECT_EQ(animation.interval, 50);
    ASSERT_EQ(animation.frames.size(), 2);
    EXPECT_EQ(pixels(animation.frames[0]), QList<QRgb>({red, blue, red, red}));
    EXPECT_EQ(pixels(animation.frames[1]), QList<QRgb>({red, black, red, red}));
}

TEST(Animation, ReadsPlainAndJpegPictures) {
    const QByteArray plain("\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0\0\0\0\0", 16);  // lines end at four bytes
    const Animation first = readAnimation(avi(0, 24, {}, {plain}));
    ASSERT_EQ(first.frames.size(), 1);
    EXPECT_EQ(pixels(first.frames[0]), QList<QRgb>({blue, black, red, red}));
    const QByteArray upperLineFirst =
        avi(0, 24, {}, {plain}).replace(number(2) + number(2), number(2) + number(quint32(-2)));
    EXPECT_EQ(pixels(readAnimation(upperLineFirst).frames.value(0)), QList<QRgb>({red, red, blue, black}));

    QImage grey(16, 16, QImage::Format_RGB32);
    grey.fill(Qt::gray);
    QBuffer jpeg;
    jpeg.open(QIODevice::WriteOnly);
    grey.save(&jpeg, "JPG");
    const Animation second = readAnimation(avi(0x47504A4D, 24, {}, {jpeg.data(), "damaged"}));
    ASSERT_EQ(second.frames.size(), 1);
    EXPECT_EQ(second.frames[0].size(), grey.size());
}

TEST(Animation, FillsNoMemoryAndReadsNoOtherFormats) {
    const QByteArray large = avi(1, 8, {black, red}, QList<QByteArray>(5000, "\1\1"))
                                 .replace(number(2) + number(2), number(1000) + number(1000));
    EXPECT_LT(readAnimation(large).frames.size(), 100);
    const QByteArray tiny(16, '\0');
    EXPECT_LT(readAnimation(avi(0, 24, {}, QList<QByteArray>(10'000, tiny))).frames.size(), 5000);
    QImage blank(2000, 2000, QImage::Format_RGB32);
    blank.fill(Qt::black);
    QBuffer damaged;
    damaged.open(QIODevice::WriteOnly);
    blank.save(&damaged, "PNG");
    damaged.buffer().chop(100);
    const std::clock_t start = std::clock();
    EXPECT_TRUE(
        readAnimation(avi(0x47504A4D, 24, {}, QList<QByteArray>(1000, damaged.data()))).frames.isEmpty());
    const QByteArray comments = "\xFF\xD8" + QByteArray("\xFF\xFE\0\3a", 5).repeated(100'000);
    EXPECT_TRUE(readAnimation(avi(0x47504A4D, 24, {}, {comments})).frames.isEmpty());
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 6);
    const QByteArray svg = R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>)";
    EXPECT_TRUE(readAnimation(avi(0x47504A4D, 24, {}, {svg})).frames.isEmpty());
}

TEST(Animation, ADamagedFileHasNoFramesOrFewer) {
    const QByteArray whole =
        avi(1, 8, {black, red}, {QByteArray("\0\xFF\1\1\1", 5), QByteArray("\xFF\1\xFF", 3)});
    for (qsizetype length = 0; length <= whole.size(); ++length)
        EXPECT_LE(readAnimation(whole.left(length)).frames.size(), 2);
    EXPECT_TRUE(readAnimation("something else").frames.isEmpty());
    // Further to the right, or up, than can be counted.
    for (const char* step : {"\0\2\xFF\0", "\0\2\0\xFF"}) {
        const QByteArray far = QByteArray(step, 4).repeated(INT_MAX / 255 + 2) + QByteArray("\1\1", 2);
        EXPECT_EQ(pixels(readAnimation(avi(1, 8, {black, red}, {far})).frames.value(0)),
                  QList<QRgb>({black, black, black, black}));
    }
}
