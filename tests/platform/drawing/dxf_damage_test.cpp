#include <gtest/gtest.h>

#include <QDataStream>
#include <QPainter>
#include <QPicture>
#include <cmath>
#include <ctime>
#include <random>
#include <span>

#include "platform/drawing/dxf_picture.h"
#include "platform/drawing/shown.h"
#include "platform/values/failure.h"

using namespace dxf_file;
using namespace dxf_picture;

namespace {

/// Opens and draws what somebody made to do harm; whether it is shown or refused, it takes no time.
void survive(const QByteArray& bytes, const char* what) {
    const std::clock_t start = std::clock();  // of this program alone: others may keep the machine busy
    try {
        const Opened file(bytes);
        for (int page = 0; page < qMin(3, file->pages()); ++page) {
            const QSizeF size = file->page(page).size;
            ASSERT_TRUE(std::isfinite(size.width()) && std::isfinite(size.height()) && !size.isEmpty())
                << what;
            (void)file.picture(page, QRectF({}, size), {300, 200});
            (void)file.picture(page, QRectF(QPointF(size.width() / 3, size.height() / 3), size / 1e4),
                               {300, 200});
        }
    } catch (const Failure& failure) {
        EXPECT_FALSE(failure.description().isEmpty()) << what;
    }
    EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC) << what;
}

TEST(Dxf, SurvivesHostileFiles) {
    QList<QByteArray> nested;
    for (int level = 0; level < 2000; ++level) {
        const QByteArray next = QByteArray::number(level + 1);
        nested += {"BLOCK|2 B" + QByteArray::number(level), "LINE|10 0|20 0|11 1|21 1",
                   "INSERT|2 B" + next + "|10 0|20 0", "INSERT|2 B" + next + "|10 1|20 0", "ENDBLK"};
    }
    const QByteArray square =
        "91 1|92 2|72 0|73 1|93 4|10 0|20 0|10 1e6|20 0|10 1e6|20 1e6|10 0|20 1e6|97 0|75 0|";
    const QList<QByteArray> block = {"BLOCK|2 A|10 0|20 0",  "LINE|10 0|20 0|11 1|21 1",
                                     "INSERT|2 A|10 1|20 1", "ENDBLK",
                                     "BLOCK|2 EMPTY",        "ENDBLK"};
    const QList<QByteArray> gaps = {"LTYPE|2 GAPS|49 2|49 -2"};
    QByteArray saw = "SPATIAL_FILTER|330 D2|10 0|20 -1";
    for (int n = 0; n < 100'000; ++n) saw += "|10 " + QByteArray::number(n) + (n % 2 ? "|20 -1" : "|20 1");
    const QPair<const char*, QByteArray> files[] = {
        {"a block within itself", text({{frame, "INSERT|2 A|10 0|20 0"}, {}, block})},
        {"a billion blocks", text({{"INSERT|2 A|10 0|20 0|70 32000|71 32000|44 1|45 1"}, {}, block})},
        {"a billion empty blocks", text({{frame, "INSERT|2 EMPTY|10 0|20 0|70 32000|71 32000"}, {}, block})},
        {"blocks in blocks without end", text({{"INSERT|2 B0|10 0|20 0"}, {}, nested})},
        {"numbers that are none",
         text({{frame, "LINE|10 nan|20 inf|11 -1e300|21 1e300", "CIRCLE|10 0|20 0|40 1e300",
                "ARC|10 0|20 0|40 1e12|50 0|51 1e-300", "TEXT|10 0|20 0|40 1e300|1 A",
                "ELLIPSE|10 0|20 0|11 0|21 0|40 0|41 1e300|42 -1e300", "POINT|10 1e12|20 1e12"}})},
        {"a pattern without a step",
         text({{"HATCH|70 0|" + square + "78 1|53 0|43 0|44 0|45 0|46 0|79 2|49 0|49 0"}})},
        {"a pattern of the finest dots",
         text({{"HATCH|70 0|" + square + "78 1|53 45|43 0|44 0|45 0|46 1e-9|79 2|49 0|49 -1e-9"}})},
        {"a line type of nothing",
         text({{frame, "LINE|6 NIL|10 0|20 0|11 1e9|21 1e9"}, {"LTYPE|2 NIL|49 0|49 0|49 nan"}})},
        {"a pattern that counts from far away",
         text({{"HATCH|70 0|91 1|92 2|72 0|73 1|93 3|10 0|20 0|10 0.01|20 0|10 0|20 0.01|97 0|75 0|"
                "78 1|53 45|43 9e12|44 0|45 0|46 0.0002|79 0"}})},
        {"dashes of an enormous weight",
         text({{frame, "LINE|6 GAPS|370 2000000000|10 0|20 0|11 100|21 70"}, gaps})},
        {"a tiny sheet of paper", text({{"LINE|67 1|6 GAPS|48 1e-10|10 0|20 0|11 1e-8|21 7e-9"},
                                        gaps + QList<QByteArray>{"BLOCK_RECORD|5 B2|2 *Paper_Space"},
                                        {},
                                        {"LAYOUT|72 1|100 Layout|71 1|330 B2"}})},
        {"a block that is clipped by a saw", text({{"INSERT|360 D1|2 A|10 0|20 0"},
                                                   {},
                                                   {"BLOCK|2 A", "LINE|10 0|20 0|11 1e5|21 0", "ENDBLK"},
                                                   {"DICTIONARY|5 D2|330 D1", saw}})},
        {"a line of very many lines side by side",
         text({{"MLINE|11 0|21 0" + QByteArray("|74 1|41 1").repeated(100'000) +
                QByteArray("|11 1").repeated(100'000)}})},
        {"counts that aren't true",
         text({{frame, "HATCH|70 1|91 2000000000|92 2|72 0|73 1|93 2000000000|10 0|20 0",
                "SPLINE|71 2000000000|72 -1|73 2000000000|40 0|10 0|20 0"}})},
        {"a leader without a place, and one whose points are all the same",
         text({{frame, "MULTILEADER|300 CONTEXT_DATA{|304 LEADER_LINE{|10 1|305 }|10 1|20 1",
                "LEADER|71 1|72 1|10 1|20 1|10 1|20 1|10 1|20 1"}})},
        {"a colour that has no positive number",
         text({{"LINE|8 A|10 0|20 0|11 1|21 1", frame}, {"LAYER|2 A|62 -2147483648"}})},
        {"one endless line", "0\nSECTION\n2\n" + QByteArray(20'000'000, 'A')},
        {"an endless polyline",
         "0\nSECTION\n2\nENTITIES\n0\nLWPOLYLINE\n" + QByteArray("10\n1\n20\n2\n").repeated(1'000'000)},
        {"a letter with very many accents",
         text({{"TEXT|10 0|20 0|40 100|41 3|1 A" + QString(300'000, QChar(0x34c)).toUtf8()}})},
        {"signs of a tolerance that never end",
         "0\nSECTION\n2\nENTITIES\n0\nTOLERANCE\n1\n" + QByteArray("{\\Fgdt").repeated(200'000) + ";}"},
    };
    for (const auto& [what, bytes] : files) survive(bytes, what);
}

/// A drawing of many kinds of things, damaged by chance.
void damageAndOpen(quint32 seed, int times) {
    const QByteArray whole = text(
        {{frame,
          "XLINE|10 5|20 5|11 1|21 2",
          "TOLERANCE|10 5|20 5|1 {\\Fgdt;j}%%v1^J2",
          "DIMENSION|70 2|13 20|23 10|14 60|24 10|15 10|25 20|10 10|20 60|16 45|26 45|1000 DSTYLE|"
          "1002 {|1070 71|1070 1|1070 47|1040 0.5|1070 277|1070 4",
          "DIMENSION|70 0|10 60|20 60|13 10|23 20|14 60|24 40|1000 DSTYLE|1002 {|1070 277|1070 4",
          proxy({{9, packed(2, 1., 1., 0., 9., 9., 0., 3, 2, 0, 1, 0x40, 1, 1)},
                 {8, packed(1, 2, 1., 1., 0., 9., 9., 0.)}}),
          "INSERT|360 D1|2 A|10 10|20 10|50 30|70 3|71 2|44 5|45 5",
          "MTEXT|10 5|20 5|40 3|41 20|71 5|1 a\\S1/2; {\\C1;b}\\Pc",
          "TEXT|10 5|20 5|40 3|72 1|73 2|11 4|21 4|1 %%c\\U+00C4",
          "SPLINE|71 2|40 0|40 0|40 0|40 1|40 1|40 1|10 10|20 20|10 50|20 80|10 90|20 20",
          "HATCH|70 0|91 2|92 2|72 1|73 1|93 3|10 10|20 10|42 0.5|10 90|20 10|42 0|10 90|20 90|42 1|97 0|"
          "92 0|93 2|72 2|10 50|20 50|40 20|50 0|51 360|73 1|72 3|10 5|20 5|11 3|21 1|40 0.5|50 0|51 90|73 "
          "0|97 0|75 0|"
          "78 1|53 45|43 1|44 1|45 -2|46 2|79 2|49 3|49 -1",
          "LWPOLYLINE|6 GAPS|90 3|70 1|43 2|10 1|20 2|42 -1|10 50|20 3|10 40|20 40",
          "ELLIPSE|10 50|20 50|11 40|21 0|40 0.5|41 0|42 3",
          "POLYLINE|70 64",
          "VERTEX|70 192|10 1|20 1",
          "VERTEX|70 192|10 9|20 1",
          "VERTEX|70 128|71 1|72 2|73 -1",
          "SEQEND",
          "POLYLINE|70 16|71 2|72 2",
          "VERTEX|10 1|20 1",
          "VERTEX|10 9|20 1",
          "VERTEX|10 1|20 9",
          "VERTEX|10 9|20 9",
          "SEQEND",
          "MLINE|71 2|11 1|21 1|13 0|23 1|74 2|41 1|41 0|11 9|21 1|13 0|23 1|74 2|41 1|41 0",
          "LEADER|71 1|10 1|20 1|10 9|20 9",
          "MULTILEADER|300 CONTEXT_DATA{|41 2|140 1|304 note|12 5|22 5|302 LEADER{|10 9|20 9|11 1|21 0|40 "
          "2|304 LEADER_LINE{|10 1|20 1|305 }|303 }|301 }",
          "WIPEOUT|10 20|20 20|11 60|21 0|12 0|22 60|13 1|23 1|91 2|14 -0.5|24 -0.5|14 0.5|24 0.5"},
         {"LTYPE|2 GAPS|49 1|49 -1", "LAYER|2 0|70 0|62 7|6 GAPS", "STYLE|2 S|3 times.ttf|41 1",
          "BLOCK_RECORD|5 B2|2 *Paper_Space"},
         {"BLOCK|2 A|10 1|20 1", "LINE|8 0|10 0|20 0|11 3|21 3", "CIRCLE|10 1|20 1|40 2|210 0.3|230 0.5",
          "ENDBLK", "BLOCK|2 *Paper_Space", "LINE|10 0|20 0|11 9|21 9",
          "VIEWPORT|10 5|20 5|40 6|41 6|68 2|69 2|12 5|22 5|45 3", "ENDBLK"},
         {"LAYOUT|100 Layout|71 1|330 B2", "DICTIONARY|5 D2|330 D1",
          "SPATIAL_FILTER|330 D2|10 0|20 0|10 9|20 1|10 2|20 9"},
         "9 $INSUNITS|70 4"});
    const QByteArray binaryForm = binary(whole);
    std::mt19937 dice(seed);
    const auto pick = [&](qsizetype below) { return qsizetype(dice() % quint32(below)); };
    const QByteArray splinters[] = {"1e300",   "-1", "0",           "nan", "2147483647",
                                    "-1e-300", "\n", "0\nENDSEC\n", "1e9", QByteArray(1, '\0')};
    for (int n = 0; n < times; ++n) {
        QByteArray bytes = n % 4 == 0 ? binaryForm : whole;
        for (qsizetype change = 1 + pick(6); change > 0 && !bytes.isEmpty(); --change) {
            const qsizetype at = pick(bytes.size());
            switch (pick(5)) {
                case 0:
                    bytes[at] = char(pick(256));
                    break;
                case 1:
                    bytes.remove(at, 1 + pick(40));
                    break;
                case 2:
                    bytes.insert(at, bytes.mid(pick(bytes.size()), pick(400)));
                    break;
                case 3: {
                    // Another value in place of the one that stands there.
                    const qsizetype line = bytes.indexOf('\n', at) + 1, end = bytes.indexOf('\n', line);
                    if (line > 0 && end > line)
                        bytes.replace(line, end - line, splinters[pick(std::size(splinters))]);
                    break;
                }
                default:
                    if (pick(10) == 0) bytes.truncate(at + 1);
            }
        }
        survive(bytes, qPrintable(QString("seed %1, file %2").arg(seed).arg(n)));
        if (testing::Test::HasFailure()) return;
    }
}

TEST(Dxf, SurvivesFilesLargerThanTheMemory) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("huge.dxf"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text({{frame}})) > 0 &&
                file.resize(qint64(3) << 30));
    EXPECT_THROW((void)drawing::formatOf(file.fileName(), ".DXF")->open(file.fileName(), {}), Failure);
}

TEST(Dxf, SurvivesDamagedFiles) {
    damageAndOpen(7, 400);
}

}  // namespace
