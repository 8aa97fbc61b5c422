#include <gtest/gtest.h>

#include "platform/drawing/shown.h"
#include "platform/drawing/text/wrapped.h"

namespace {

QByteArray utf16(const QString& text, bool reversed) {
    QByteArray bytes;
    for (const QChar letter : QChar(0xFEFF) + text)
        for (const int half : {reversed, !reversed}) bytes.append(char(letter.unicode() >> (half ? 8 : 0)));
    return bytes;
}

}  // namespace

TEST(Texts, AreWrappedWithTabsAndWithoutControls) {
    EXPECT_EQ(drawing::wrapped("a\tb\r\n\r\nc\x1B\rabcdefg hij klm\nabcdefghijklmnopqrstu", 10),
              (QStringList{"a       b", "", "c", "abcdefg", "hij klm", "abcdefghij", "klmnopqrst", "u"}));
    // A sign of two letters is never torn.
    const QString smile = QString::fromUtf8("\xF0\x9F\x99\x82");
    EXPECT_EQ(drawing::wrapped("abc" + smile + smile, 4), (QStringList{"abc", smile + smile}));
    // Chinese letters are as wide as two others: half of each line would lie beside the sheet.
    const QString beam = QString::fromUtf8("梁高六百毫米");
    EXPECT_EQ(drawing::wrapped("B1" + beam, 8), (QStringList{"B1" + beam.first(3), beam.last(3)}));
}

TEST(Texts, LookTheSameHoweverTheyAreWritten) {
    const QString text = QString::fromUtf8("Länge 5 m – Größe €\n");
    const QImage expected = Shown(text.toUtf8(), ".TXT").draw();
    EXPECT_NE(expected, Shown("", ".TXT").draw());
    const QByteArray all[] = {"\xEF\xBB\xBF" + text.toUtf8(), utf16(text, false), utf16(text, true),
                              "L\xE4nge 5 m \x96 Gr\xF6\xDF"
                              "e \x80\n"};
    for (const QByteArray& bytes : all)
        EXPECT_EQ(Shown(bytes, ".TXT").draw(), expected) << bytes.toHex().data();
}

TEST(Texts, HavePagesLikePaper) {
    const Shown shown(QByteArray("line\n").repeated(150), "");
    EXPECT_EQ(shown.name, "Text");
    EXPECT_EQ(shown.document->pages(), 3);
    EXPECT_EQ(shown.document->page(2).size, QSizeF(595, 842));
    EXPECT_NE(shown.draw({100, 100}, {}, 2), QImage(shown.draw({100, 100}, {}, 0)));
}

TEST(Texts, OpenAtOnceHoweverLargeTheyAre) {
    // Holes take no room on the disk: this is a text that goes on as nothing for 3 GB.
    const QByteArray lines = QByteArray("12:00:00 pump on\n").repeated(4000);
    const Shown small(lines, ".LOG");
    const QString path = small.path("large.log");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(lines);
    ASSERT_TRUE(file.resize(qint64(3) << 30));
    file.seek(file.size() - lines.size());
    file.write(lines);
    file.close();

    const auto document = drawing::formatOf(path, ".LOG")->open(path, {});
    const int pages = document->pages();
    EXPECT_GT(pages, 100'000);
    // Each line is on one page, and whole: the first pages together are as long as their lines.
    double height = 0;
    for (int page = 0; page < 5; ++page) height += document->page(page).size.height() - 84;
    EXPECT_NEAR(height / 11, 5.0 * 6144 / 17, 2);
    QImage last(100, 100, QImage::Format_RGB32);
    last.fill(Qt::white);
    const QImage blank = last;
    document->draw(pages - 1, {0, 0, 595, 842}, {}, last, {});
    EXPECT_NE(last, blank);
}

TEST(Texts, AreNotWhatOnlyHasTheirName) {
    EXPECT_EQ(said([] { Shown(QByteArray("MZ\0\1\2\3", 6), ".TXT"); }), "The file is no text.");
    EXPECT_EQ(Shown(QByteArray("MZ\0\1\2\3", 6), ".EXE").document, nullptr);
    EXPECT_EQ(Shown("{\\rtf1\\ansi Notes}", ".RTF").document, nullptr) << "commands between the words";
}
