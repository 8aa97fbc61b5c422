#include <gtest/gtest.h>

#include <QPainter>
#include <QPicture>
#include <cmath>

#include "platform/drawing/dxf_picture.h"
#include "platform/drawing/shown.h"
#include "platform/values/failure.h"

using namespace dxf_file;
using namespace dxf_picture;

namespace {

TEST(Dxf, KnowsHowLargeThePageIs) {
    const QPair<int, double> unitsPerInch[] = {{0, 0}, {1, 1}, {4, 25.4}, {6, 0.0254}, {99, 0}};
    for (const auto& [unit, perInch] : unitsPerInch) {
        Opened file(text({{frame}, {}, {}, {}, "9 $INSUNITS|70 " + QByteArray::number(unit)}));
        EXPECT_NEAR(file->page(0).perInch, perInch, 1e-9) << unit;
        EXPECT_EQ(file->page(0).size, QSizeF(102, 102));
    }
}

/// A sheet of paper shows the model through its window, twice as large, without a layer that it hides.
TEST(Dxf, ShowsPapersAsFurtherPages) {
    const Opened file(text(
        {{"CIRCLE|8 RED|10 500|20 500|40 10", "CIRCLE|8 BLUE|10 500|20 500|40 5"},
         {"LAYER|5 A1|2 RED|70 0|62 1", "LAYER|5 A2|2 BLUE|70 0|62 5", "BLOCK_RECORD|5 B1|2 *Model_Space",
          "BLOCK_RECORD|5 B2|2 *Paper_Space"},
         {"BLOCK|2 *Paper_Space", frame, "LWPOLYLINE|370 211|90 3|70 0|10 10|20 30|10 10|20 10|10 30|20 10",
          "VIEWPORT|10 50|20 50|40 60|41 60|68 2|69 2|12 500|22 500|45 30|331 A2", "ENDBLK"},
         {"LAYOUT|100 PlotSettings|72 1|100 Layout|1 Sheet|71 1|330 B2"}}));
    ASSERT_EQ(file->pages(), 2);
    EXPECT_DOUBLE_EQ(file->page(1).perInch, 25.4);
    const QImage paper = picture(file, 1);
    EXPECT_EQ(inkIn(paper, {70, 50}), "red");
    EXPECT_EQ(inkIn(paper, {60, 50}), "-");
    EXPECT_EQ(inkIn(paper, {9.4, 9.4}, 0.25), "black") << "the corner of lines two millimetres thick";
}

/// A sheet is as large as its paper, which lies where the layout says, as long as all that is drawn is on it.
TEST(Dxf, ShowsSheetsAsLargeAsTheirPaper) {
    const QByteArray a4 = "|40 7|41 20|42 8|43 21|44 210|45 297", inInches = "|72 0", inMillimetres = "|72 1";
    const struct {
        const char* what;
        QByteArray line, settings, layout;
        double width, height, perInch;
        QPointF origin;
    } cases[] = {
        {"upright", "LINE|10 0|20 0|11 190|21 250", a4 + inMillimetres, "", 210, 297, 25.4, {7, 277}},
        {"turned, and moved",
         "LINE|10 0|20 0|11 250|21 190",
         a4 + inMillimetres + "|73 1|46 1|47 2",
         "",
         297,
         210,
         25.4,
         {22, 201}},
        {"turned the other way",
         "LINE|10 0|20 0|11 250|21 190",
         a4 + inMillimetres + "|73 3",
         "",
         297,
         210,
         25.4,
         {21, 203}},
        {"in inches", "LINE|10 0|20 0|11 7|21 10", "|44 254|45 508" + inInches, "", 10, 20, 1, {0, 20}},
        {"where the layout itself says",
         "LINE|10 -100|20 0|11 50|21 200",
         a4 + inInches,
         "|10 -110|20 -10|11 100|21 287",
         210,
         297,
         25.4,
         {110, 287}},
        {"with a frame of its size",
         "LINE|10 0|20 0|11 210|21 297",
         a4 + inMillimetres,
         "",
         210,
         297,
         25.4,
         {0, 297}},
        {"with something beside it",
         "LINE|10 0|20 0|11 250|21 250",
         a4 + inMillimetres,
         "",
         255,
         255,
         25.4,
         {2.5, 252.5}},
        {"of an unknown size", "LINE|10 0|20 0|11 100|21 100", inMillimetres, "", 102, 102, 25.4, {1, 101}},
    };
    for (const auto& one : cases) {
        const Opened file(
            text({{},
                  {"BLOCK_RECORD|5 B2|2 *Paper_Space"},
                  {"BLOCK|2 *Paper_Space", one.line, "ENDBLK"},
                  {"LAYOUT|100 PlotSettings" + one.settings + "|100 Layout|71 1" + one.layout + "|330 B2"}}));
        const drawing::Page page = file->page(0);
        EXPECT_NEAR(page.size.width(), one.width, 1e-9) << one.what;
        EXPECT_NEAR(page.size.height(), one.height, 1e-9) << one.what;
        EXPECT_DOUBLE_EQ(page.perInch, one.perInch) << one.what;
        EXPECT_LT(QLineF(page.origin, one.origin).length(), 1e-9) << one.what;
    }
}

/// A site plan lies where it was surveyed, millions of metres from an object that somebody forgot at the
/// origin.
TEST(Dxf, ShowsADrawingThatHasStraysFarAway) {
    const auto house = [](const QByteArray& x) {
        return QList<QByteArray>{"LINE|10 " + x + "00|20 5812300|11 " + x + "40|21 5812300",
                                 "LINE|10 " + x + "00|20 5812300|11 " + x + "00|21 5812320"};
    };
    const QByteArray stray = "LINE|10 0|20 0|11 1|21 1";
    const char* const told = "Not shown: what lies far away from the rest.";
    const struct {
        const char* what;
        QList<QByteArray> entities;
        double width;
        const char* leftOut;
    } cases[] = {
        {"alone", house("35123"), 40.8, ""},
        {"with a stray", house("35123") + QList{stray}, 40.8, told},
        {"with a line that has no end",
         house("35123") + QList<QByteArray>{stray, "XLINE|10 3512300|20 5812300|11 1"}, 40.8, told},
        {"with another site", house("35123") + house("49123"), 1'400'040 * 1.02, ""},
        {"with something on the way there",
         house("35123") + QList<QByteArray>{stray, "POINT|10 2000000|20 3000000"}, 3'512'340 + 2 * 58'123.2,
         ""},
    };
    for (const auto& one : cases) {
        const Opened file(text({one.entities}));
        EXPECT_NEAR(file->page(0).size.width(), one.width, 1e-3) << one.what;
        EXPECT_EQ(file->page(0).leftOut, one.leftOut) << one.what;
    }

    // A sheet loses nothing by what the model's page is without. It has strays of its own.
    const QByteArray viewport = "VIEWPORT|10 100|20 100|40 80|41 60|68 2|69 2|12 3512320|22 5812310|45 30";
    for (const bool strays : {false, true}) {
        const Opened file(text(
            {house("35123") + QList{stray},
             {"BLOCK_RECORD|5 B2|2 *Paper_Space"},
             {"BLOCK|2 *Paper_Space", viewport, strays ? "LINE|10 4e3|20 0|11 4e3|21 1" : frame, "ENDBLK"},
             {"LAYOUT|100 PlotSettings|72 1|44 210|45 297|100 Layout|71 1|330 B2"}}));
        ASSERT_EQ(file->pages(), 2);
        EXPECT_EQ(file->page(1).size, QSizeF(210, 297)) << strays;
        EXPECT_EQ(file->page(1).leftOut, strays ? told : "") << strays;
    }
}

/// The outline is a line on the paper, which may stand behind the viewport; or an arc that was left open.
TEST(Dxf, ShowsOnlyWhatIsInsideAViewportsOutline) {
    struct Case {
        QByteArray outline;
        const char *area, *line, *leftOut = "";
    };
    const Case cases[] = {
        {"LWPOLYLINE|5 E1|8 ICE|90 3|70 1|10 20|20 20|10 80|20 20|10 20|20 80", "-", "-"},
        {"ARC|5 E1|8 ICE|10 30|20 30|40 40|50 150|51 330", "-", "-"},
        {"REGION|5 E1|8 ICE", "red", "blue", "Not shown: the outline of 1 viewport."},
    };
    for (const Case& one : cases) {
        const Opened file(text(
            {{"SOLID|62 1|10 0|20 0|11 100|21 0|12 0|22 50|13 100|23 50",
              "LINE|62 5|10 0|20 60|11 100|21 60"},
             {"LAYER|2 ICE|70 1"},
             {"BLOCK|2 *Paper_Space", frame, "LINE|62 3|10 70|20 70|11 90|21 70",
              "VIEWPORT|10 50|20 50|40 60|41 60|69 2|12 50|22 50|45 60|340 E1", one.outline, "ENDBLK"}}));
        const QImage paper = picture(file, 1);
        EXPECT_EQ(inkIn(paper, {25, 25}), "red") << one.outline.constData();
        EXPECT_EQ(inkIn(paper, {75, 40}), one.area) << one.outline.constData();
        EXPECT_EQ(inkIn(paper, {75, 60}), one.line) << one.outline.constData();
        EXPECT_EQ(inkIn(paper, {75, 70}), "green") << "the paper itself";
        EXPECT_EQ(file->page(1).leftOut, one.leftOut);

        // As it is printed.
        QPicture lines;
        lines.setBoundingRect({0, 0, paper.width(), paper.height()});
        ASSERT_TRUE(file->record(1, QRectF(1, 1, units, units), {}, lines));
        QImage printed(paper.size(), paper.format());
        printed.fill(Qt::white);
        QPainter(&printed).drawPicture(0, 0, lines);
        EXPECT_EQ(inkIn(printed, {25, 25}), "red") << one.outline.constData();
        EXPECT_EQ(inkIn(printed, {75, 40}), one.area) << one.outline.constData();
        EXPECT_EQ(inkIn(printed, {75, 60}), one.line) << one.outline.constData();
    }
}

TEST(Dxf, KeepsNoLinesThatWouldFillTheMemory) {
    QByteArray content = "0\nSECTION\n2\nENTITIES\n";
    for (int radius = 1; radius < 40'000; ++radius)
        content += "0\nCIRCLE\n10\n0\n20\n0\n40\n" + QByteArray::number(radius) + '\n';
    const Shown file(content + "0\nENDSEC\n0\nEOF\n", ".dxf");
    QPicture lines;
    lines.setBoundingRect({0, 0, 4000, 4000});
    EXPECT_FALSE(file.document->record(0, {{}, file.document->page(0).size}, {}, lines));
    EXPECT_EQ(lines.size(), 0U);
}

TEST(Dxf, ShowsTheViewportsThatAreOn) {
    struct Case {
        const char *own, *other, *ink, *leftOut = "";
    };
    const Case cases[] = {
        {"68 0|69 0", "68 0|69 0|90 32864", "red"},
        {"68 1|69 -1", "68 2|69 2|16 -6e-14|26 0|36 1", "red"},
        {"68 0|69 0", "68 0|69 0|90 163936", "-"},
        {"68 1|69 1", "68 0|69 2", "-"},
        {"68 1|69 1", "68 2|69 2|16 1|26 1|36 1", "-", "Not shown: 1 viewport."},
    };
    for (const Case& one : cases) {
        const Opened file(text(
            {{"CIRCLE|62 1|10 500|20 500|40 10", "CIRCLE|62 5|10 50|20 50|40 40"},
             {},
             {"BLOCK|2 *Paper_Space0", frame,
              QByteArray("VIEWPORT|10 50|20 50|40 100|41 100|12 50|22 50|45 100|") + one.own,
              QByteArray("VIEWPORT|10 50|20 50|40 60|41 60|12 500|22 500|45 30|") + one.other, "ENDBLK"}}));
        ASSERT_EQ(file->pages(), 2);
        EXPECT_EQ(inkIn(picture(file, 1), {70, 50}), one.ink) << one.other;
        EXPECT_EQ(inkIn(picture(file, 1), {90, 50}), "-")
            << "the sheet's own view shows no model: " << one.own;
        EXPECT_EQ(file->page(1).leftOut, one.leftOut) << one.other;
    }
}

/// Seen through a viewport that enlarges twice, dashes are as long as on the paper, if the drawing wants it.
TEST(Dxf, DrawsDashesByTheMeasureOfThePaper) {
    for (const auto& [setting, ink] : {std::pair("0", "black"), {"1", "-"}}) {
        const Opened file(text({{"LINE|6 GAPS|10 0|20 25|11 50|21 25"},
                                {"LTYPE|2 GAPS|49 10|49 -10"},
                                {"BLOCK|2 *Paper_Space", frame,
                                 "VIEWPORT|10 50|20 50|40 100|41 100|69 2|12 25|22 25|45 50", "ENDBLK"},
                                {},
                                QByteArray("9 $PSLTSCALE|70 ") + setting}));
        EXPECT_EQ(inkIn(picture(file, 1), {3, 50}), "black");
        EXPECT_EQ(inkIn(picture(file, 1), {10, 50}), ink);
    }
}

}  // namespace
