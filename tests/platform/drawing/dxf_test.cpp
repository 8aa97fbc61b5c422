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

struct Probe {
    double x, y;
    const char* ink;
};

/// What each kind of entity looks like, and what its properties do to it.
TEST(Dxf, DrawsEntitiesInTheirPlacesAndColours) {
    const QList<QByteArray> layers = {"LTYPE|2 GAPS|49 10|49 -10", "LAYER|2 0|70 0|62 7",
                                      "LAYER|2 RED|70 0|62 1",     "LAYER|2 GREEN|70 0|62 3|6 GAPS",
                                      "LAYER|2 OFF|70 0|62 -1",    "LAYER|2 ICE|70 1|62 1",
                                      "LAYER|2 GUIDES|62 1|290 0", "BLOCK_RECORD|5 B9|2 _Dot"};
    const QList<QByteArray> door = {"BLOCK|2 DOOR|10 10|20 10",
                                    "LINE|8 0|62 0|10 10|20 10|11 20|21 10",
                                    "LINE|8 0|10 10|20 10|11 10|21 20",
                                    "LINE|8 RED|10 20|20 10|11 20|21 20",
                                    "ENDBLK",
                                    "BLOCK|2 *D1|10 0|20 0",
                                    "LINE|62 0|10 40|20 50|11 60|21 50",
                                    "ENDBLK",
                                    "BLOCK|2 PAIR|10 0|20 0",
                                    "INSERT|8 0|62 0|2 door|10 0|20 0",
                                    "INSERT|8 0|62 0|2 DOOR|10 40|20 0|41 -1",
                                    "ENDBLK"};
    struct Case {
        const char* what;
        QList<QByteArray> entities;
        QList<Probe> probes;
    };
    const Case cases[] = {
        {"line by layer", {"LINE|8 red|10 10|20 50|11 90|21 50"}, {{50, 50, "red"}, {50, 55, "-"}}},
        {"true colour", {"LINE|8 RED|62 3|420 255|10 10|20 50|11 90|21 50"}, {{50, 50, "blue"}}},
        {"layers that are off or frozen",
         {"LINE|8 OFF|10 10|20 50|11 90|21 50", "LINE|8 ICE|10 10|20 60|11 90|21 60"},
         {{50, 50, "-"}, {50, 60, "-"}}},
        {"layer that isn't plotted, on a screen",
         {"LINE|8 GUIDES|10 10|20 50|11 90|21 50"},
         {{50, 50, "red"}}},
        {"dashes of the layer, with one at each end of a line",
         {"LINE|8 GREEN|10 0|20 50|11 90|21 50"},
         {{5, 50, "green"}, {15, 50, "-"}, {25, 50, "green"}}},
        {"half a turn between two corners",
         {"LWPOLYLINE|90 2|70 0|10 30|20 50|42 1|10 70|20 50"},
         {{50, 30, "black"}, {50, 70, "-"}, {50, 50, "-"}}},
        {"wide polyline",
         {"LWPOLYLINE|90 2|70 0|43 10|10 30|20 50|10 70|20 50"},
         {{50, 54, "black"}, {50, 57, "-"}}},
        {"wide polyline with gaps, around a corner and in an arc",
         {"LWPOLYLINE|8 GREEN|90 3|70 0|43 10|10 0|20 60|10 45|20 60|10 45|20 90",
          "LWPOLYLINE|8 GREEN|90 2|70 0|43 10|10 20|20 15|42 -1|10 60|20 15"},
         {{5, 64, "green"},
          {15, 63, "-"},
          {25, 56, "green"},
          {49, 63, "green"},
          {45, 75, "-"},
          {49, 85, "green"},
          {34, 34, "green"},
          {41, 32, "-"}}},
        {"gaps that begin anew at each corner, or run on around them",
         {"LWPOLYLINE|8 GREEN|90 3|70 0|10 0|20 90|10 50|20 90|10 50|20 40",
          "LWPOLYLINE|8 GREEN|90 3|70 128|10 0|20 30|10 55|20 30|10 55|20 5"},
         {{45, 90, "green"},
          {50, 85, "green"},
          {50, 65, "green"},
          {50, 75, "-"},
          {50, 30, "-"},
          {55, 15, "-"}}},
        {"sharp corner of a wide polyline",
         {"LWPOLYLINE|90 3|70 0|43 10|10 90|20 50|10 10|20 50|10 90|20 72"},
         {{12, 47, "black"}, {50, 47, "black"}, {88, 47, "black"}, {50, 64, "black"}, {50, 43, "-"}}},
        {"ring without a hole, drawn within its own width",
         {"LWPOLYLINE|90 2|70 1|43 40|10 45|20 50|42 1|10 55|20 50|42 1"},
         {{47, 50, "black"}, {53, 52, "black"}, {70, 50, "black"}, {50, 80, "-"}}},
        {"ground that is hidden all around an outline",
         {"LINE|10 0|20 50|11 100|21 50",
          "WIPEOUT|10 10|20 20|11 80|21 0|12 0|22 60|13 1|23 1|290 1|91 5|14 -0.25|24 -0.25|14 0.25|24 -0.25|"
          "14 0.25|24 0.25|14 -0.25|24 0.25"},
         {{5, 50, "black"}, {20, 50, "-"}, {50, 50, "black"}, {80, 50, "-"}, {95, 50, "black"}}},
        {"polyline of single corners",
         {"POLYLINE|66 1|70 1|40 0|41 0", "VERTEX|10 20|20 20", "VERTEX|10 80|20 20", "VERTEX|10 80|20 80",
          "SEQEND"},
         {{50, 20, "black"}, {80, 50, "black"}, {50, 50, "black"}, {30, 60, "-"}}},
        {"arc over the start of the circle",
         {"ARC|10 50|20 50|40 30|50 315|51 45"},
         {{80, 50, "black"}, {20, 50, "-"}}},
        {"half an ellipse",
         {"ELLIPSE|10 50|20 50|11 40|21 0|40 0.5|41 0|42 3.14159265"},
         {{50, 70, "black"}, {50, 30, "-"}}},
        {"whole turns whose ends were rounded",
         {"ELLIPSE|62 1|10 50|20 50|11 40|21 0|40 0.5|41 0|42 6.28318530718",
          "ARC|62 5|10 50|20 50|40 10|50 0|51 360.0000001"},
         {{10, 50, "red"}, {50, 30, "red"}, {50, 60, "blue"}, {40, 50, "blue"}}},
        {"curve through its ends",
         {"SPLINE|71 2|40 0|40 0|40 0|40 1|40 1|40 1|10 10|20 20|10 50|20 80|10 90|20 20"},
         {{50, 50, "black"}, {50, 80, "-"}}},
        {"curve whose file tells no knots",
         {"SPLINE|71 2|10 10|20 20|10 50|20 80|10 90|20 20"},
         {{50, 50, "black"}, {50, 80, "-"}}},
        {"curve through two points, in given directions",
         {"SPLINE|71 3|11 10|21 50|11 90|21 50|12 0|22 1|13 0|23 -1"},
         {{50, 70, "black"}, {50, 50, "-"}}},
        {"lines side by side that make room for another",
         {"MLINE|11 10|21 50|13 0|23 1|74 4|41 0|41 0|41 30|41 50|74 2|41 20|41 0|11 90|21 50|13 0|23 1|74 "
          "2|41 "
          "0|41 0|74 2|41 20|41 0"},
         {{25, 50, "black"}, {50, 50, "-"}, {75, 50, "black"}, {50, 70, "black"}}},
        {"solid, whose last corners change places",
         {"SOLID|62 2|10 20|20 20|11 80|21 20|12 20|22 80|13 80|23 80"},
         {{50, 30, "yellow"}, {25, 50, "yellow"}, {75, 50, "yellow"}}},
        {"face with a hidden edge",
         {"3DFACE|70 1|10 20|20 20|11 80|21 20|12 80|22 80|13 20|23 80"},
         {{50, 20, "-"}, {80, 50, "black"}, {50, 80, "black"}}},
        {"filled area with a hole",
         {"HATCH|62 1|10 0|20 0|70 1|91 2|92 2|72 0|73 1|93 4|10 10|20 10|10 90|20 10|10 90|20 90|10 10|20 "
          "90|97 0|"
          "92 0|93 1|72 2|10 50|20 50|40 20|50 0|51 360|73 1|97 0|75 0"},
         {{20, 20, "red"}, {50, 50, "-"}, {50, 65, "-"}, {50, 75, "red"}}},
        {"area whose colour goes over into another one, in one direction or to the middle",
         {"HATCH|70 1|91 1|92 2|93 4|10 10|20 10|10 90|20 10|10 90|20 40|10 10|20 40|75 0|450 1|460 0|463 "
          "0|421 "
          "16711680|463 1|421 255|470 LINEAR",
          "HATCH|70 1|91 1|92 2|93 4|10 10|20 60|10 90|20 60|10 90|20 90|10 10|20 90|75 0|450 1|460 0|463 "
          "0|421 "
          "16711680|463 1|421 255|470 CYLINDER"},
         {{13, 25, "red"}, {87, 25, "blue"}, {13, 75, "red"}, {50, 75, "blue"}, {87, 75, "red"}}},
        {"area whose colour goes over into another one from all around",
         {"HATCH|70 1|91 1|92 2|93 4|10 10|20 10|10 90|20 10|10 90|20 90|10 10|20 90|75 0|450 1|460 0|463 "
          "0|421 16711680|463 1|421 255|470 SPHERICAL"},
         {{13, 13, "red"}, {50, 50, "blue"}, {87, 87, "red"}}},
        {"pattern of lines with gaps",
         {"HATCH|62 1|70 0|91 1|92 2|72 0|73 1|93 4|10 10|20 10|10 90|20 10|10 90|20 90|10 10|20 90|97 0|75 "
          "0|"
          "78 1|53 0|43 10|44 10|45 0|46 20|79 2|49 20|49 -20"},
         {{20, 30, "red"}, {40, 30, "-"}, {60, 50, "red"}, {20, 40, "-"}, {95, 50, "-"}}},
        {"pattern on a ground of its own",
         {"HATCH|62 1|70 0|91 1|92 2|93 4|10 10|20 10|10 90|20 10|10 90|20 90|10 10|20 90|75 0|78 1|53 0|43 "
          "10|"
          "44 10|45 0|46 40|79 0|1001 HATCHBACKGROUNDCOLOR|1071 -1040187137"},
         {{30, 30, "blue"}, {95, 50, "-"}}},
        {"pattern that counts from beyond the start of its lines",
         {"HATCH|62 1|70 0|91 1|92 2|72 0|73 1|93 4|10 10|20 10|10 90|20 10|10 90|20 90|10 10|20 90|97 0|"
          "75 0|78 1|53 0|43 80|44 10|45 0|46 20|79 2|49 20|49 -20"},
         {{15, 30, "red"}, {30, 30, "-"}, {50, 30, "red"}}},
        {"sparse dashes on lines that are close together",
         {"HATCH|62 1|70 0|91 1|92 2|93 4|10 0|20 0|10 100|20 0|10 100|20 100|10 0|20 100|75 0|"
          "78 1|53 0|43 10|44 10|45 20|46 1|79 2|49 10|49 -390"},
         {{15, 10, "red"}, {35, 11, "red"}, {55, 12, "red"}, {50, 50, "-"}, {15, 30, "red"}, {35, 9, "-"}}},
        {"holes in holes, when only the outermost ring is hatched or none is left out",
         {"HATCH|62 1|70 1|91 3|92 2|93 4|10 5|20 10|10 45|20 10|10 45|20 90|10 5|20 90|92 2|93 4|10 10|20 "
          "20|10 "
          "40|20 20|10 40|20 80|10 10|20 80|92 2|93 4|10 20|20 30|10 30|20 30|10 30|20 70|10 20|20 70|75 1",
          "HATCH|62 5|70 1|91 2|92 0|93 1|72 2|10 75|20 50|40 20|50 0|51 360|92 2|93 4|10 70|20 45|10 80|20 "
          "45|10 80|20 55|10 70|20 55|75 2"},
         {{7, 50, "red"}, {15, 50, "-"}, {25, 50, "-"}, {60, 50, "blue"}, {75, 50, "blue"}}},
        {"mirrored by its direction",
         {"CIRCLE|10 -50|20 50|40 20|230 -1"},
         {{70, 50, "black"}, {30, 50, "black"}}},
        {"block: its own, its layer's and its insert's looks",
         {"INSERT|8 GREEN|62 5|2 DOOR|10 20|20 20|41 2|42 2"},
         {{22, 20, "blue"}, {20, 22, "green"}, {40, 30, "red"}, {30, 30, "-"}}},
        {"turned blocks in rows",
         {"INSERT|2 DOOR|10 70|20 20|50 90|70 1|71 3|45 20"},
         {{30, 25, "black"}, {50, 25, "black"}, {70, 25, "black"}, {65, 30, "red"}, {75, 20, "-"}}},
        {"blocks in a block",
         {"INSERT|62 1|2 PAIR|10 20|20 20"},
         {{25, 20, "red"}, {55, 20, "red"}, {45, 20, "-"}}},
        {"dimension as it was drawn", {"DIMENSION|62 1|2 *D1|10 80|20 80"}, {{50, 50, "red"}}},
        {"table turned by its direction, whose cells have a margin",
         {"ACAD_TABLE|2 *D1|10 50|20 0|11 0|21 1|50 0|41 0.06|70 5"},
         {{0, 50, "black"}, {50, 50, "-"}}},
        {"lines without an end",
         {"XLINE|10 500|20 50|11 1|21 0", "RAY|10 50|20 70|11 0|21 1"},
         {{5, 50, "black"}, {95, 50, "black"}, {50, 95, "black"}, {50, 65, "-"}}},
        {"attributes take after their insert",
         {"INSERT|8 OFF|2 *D1|20 -40", "ATTRIB|8 0|10 10|20 20|40 20|1 H", "SEQEND",
          "INSERT|8 RED|2 *D1|20 -40", "ATTRIB|8 0|10 10|20 60|40 20|1 H", "SEQEND", "INSERT|8 ICE|2 *D1",
          "ATTRIB|8 RED|10 60|20 20|40 20|1 H"},
         {{19, 30, "-"}, {19, 70, "red"}, {69, 30, "-"}}},
        {"attributes of an insert in rows",
         {"INSERT|2 LINE|10 0|20 0|50 90|70 3|71 2|44 30|45 40", "ATTRIB|8 RED|10 60|20 10|40 20|1 H",
          "SEQEND"},
         {{69, 20, "red"},
          {69, 50, "red"},
          {69, 80, "red"},
          {29, 20, "red"},
          {29, 80, "red"},
          {90, 50, "-"}}},
        {"body of two flat faces",
         {"MESH|71 2|72 0|91 0|92 5|10 10|20 10|10 50|20 10|10 50|20 50|10 10|20 50|10 90|20 30|93 9|90 4|90 "
          "0|90 1|90 2|90 3|90 3|90 1|90 4|90 2|94 1|90 0|90 4|95 0"},
         {{10, 30, "black"}, {50, 30, "black"}, {70, 20, "black"}, {70, 40, "black"}, {30, 20, "-"}}},
        {"curved leader",
         {"LEADER|62 1|71 0|72 1|10 10|20 20|10 50|20 80|10 90|20 20"},
         {{50, 80, "red"}, {30, 50, "-"}, {27, 53, "red"}}},
        {"leader with a dot",
         {"LEADER|71 1|10 50|20 50|10 90|20 50|1001 ACAD|1000 DSTYLE|1002 {|1070 341|1005 B9|1070 41|1040 "
          "20|1002 "
          "}"},
         {{45, 55, "black"}, {80, 50, "black"}}},
        {"leader with a frame around its note",
         {"MULTILEADER|300 CONTEXT_DATA{|41 10|145 5|304 H|12 50|22 60|13 1|23 0|171 1|302 LEADER{|10 40|20 "
          "55|11 "
          "1|21 0|40 5|304 LEADER_LINE{|10 10|20 20|305 }|303 }|301 }|170 1|292 1"},
         {{45, 62, "black"}, {52, 65, "black"}, {52, 45, "black"}, {42, 55, "black"}}},
        {"area that lets through what it covers",
         {"SOLID|62 1|10 10|20 10|11 50|21 10|12 10|22 90|13 50|23 90",
          "SOLID|62 5|440 33554532|10 10|20 10|11 90|21 10|12 10|22 90|13 90|23 90"},
         {{30, 50, "red"}, {70, 50, "blue"}}},
        {"tolerance: two rows of frames, and a symbol",
         {"TOLERANCE|10 10|20 70|1 {\\Fgdt;j}%%v%%v1^J%%v{\\Fgdt;e}|1000 DSTYLE|1002 {|1070 140|1040 10"},
         {{10, 70, "black"},
          {22, 70, "black"},
          {34, 75, "black"},
          {22, 40, "black"},
          {22, 50, "-"},
          {27, 50, "black"},
          {70, 80, "-"}}},
        {"proxy: colours, layers, a frame of its own, arcs, a filled area",
         {proxy({{14, packed(5)},
                 {29, packed(2., 0., 0., 10., 0., 2., 0., 20., 0., 0., 1., 0., 0., 0., 0., 1.)},
                 {6, packed(2, 0., 0., 0., 10., 0., 0.)},
                 {31, {}},
                 {14, packed(256)},
                 {16, packed(1)},
                 {4, packed(50., 50., 0., 20., 0., 0., -1., 1., 0., 0., 1.6)},
                 {5, packed(10., 60., 0., 20., 70., 0., 30., 60., 0.)},
                 {20, packed(1)},
                 {7, packed(3, 60., 70., 0., 90., 70., 0., 90., 95., 0.)}})},
         {{28, 20, "blue"},
          {35, 20, "-"},
          {64, 36, "red"},
          {64, 64, "-"},
          {20, 70, "red"},
          {20, 50, "-"},
          {85, 75, "red"}}},
        {"proxy: a text, and faces with a hidden edge",
         {proxy({{36, packed(10., 60., 0., 0., 0., 1., 1., 0., 0., 20., 1., 0., int('H'))},
                 {9, packed(3, 10., 10., 0., 90., 10., 0., 90., 50., 0., 4, 3, 0, 1, 2, 0x40, 1, 0, 1)}})},
         {{19, 70, "black"}, {50, 10, "black"}, {90, 30, "-"}, {50, 30, "black"}}},
        {"proxy: a polyline that is packed in bits",
         {proxy({{33, packed(30) + QByteArray::fromHex(
                                       "0400902408000000000000f9000000000000012503000000000080514018")}})},
         {{50, 30, "black"}, {50, 70, "-"}, {50, 50, "black"}}},
        {"what hides the ground",
         {"SOLID|62 1|10 0|20 0|11 100|21 0|12 0|22 100|13 100|23 100",
          "WIPEOUT|10 20|20 20|11 60|21 0|12 0|22 60|13 1|23 1|71 1|91 2|14 -0.5|24 -0.5|14 0.5|24 0.5"},
         {{50, 50, "-"}, {10, 50, "red"}}},
    };
    for (const Case& one : cases) {
        const QImage image = framed({one.entities, layers, door});
        for (const Probe& probe : one.probes)
            EXPECT_EQ(inkIn(image, {probe.x, probe.y}), QString(probe.ink))
                << one.what << " at " << probe.x << ", " << probe.y;
    }
}

/// Their colours, what fills them and what closes their ends stand behind them in the file.
TEST(Dxf, DrawsLinesSideBySideInTheirStyle) {
    const Parts walls{
        {"MLINE|2 Wall|71 1|11 20|21 40|13 0|23 1|74 2|41 0|41 0|74 2|41 20|41 0|"
         "11 80|21 40|13 0|23 1|74 2|41 0|41 0|74 2|41 20|41 0"}};
    const Probe plain[] = {{50, 40, "black"}, {50, 60, "black"}, {50, 50, "-"}, {20, 50, "-"}, {90, 50, "-"}};
    const Probe styled[] = {
        {50, 40, "red"}, {50, 60, "blue"}, {20, 50, "red"}, {90, 50, "red"}, {50, 50, "-"}};
    const QByteArray style = "|62 3|71 2|49 0|62 1|6 BYLAYER|49 20|62 5|6 BYLAYER";
    const auto expect = [&](const Parts& drawing, std::span<const Probe> probes) {
        const QImage image = framed(drawing);
        for (const Probe& probe : probes)
            EXPECT_EQ(inkIn(image, {probe.x, probe.y}), QString(probe.ink)) << probe.x << ", " << probe.y;
    };
    expect(walls, plain);
    Parts with = walls;
    with.objects = {"MLINESTYLE|2 WALL|70 1040" + style};
    expect(with, styled);
    with.objects = {"MLINESTYLE|2 WALL|70 1" + style};
    expect(with, std::initializer_list<Probe>{{50, 50, "green"}, {85, 50, "-"}});
}

/// A circle by its number or by its name, and a letter.
TEST(Dxf, DrawsSignsBetweenDashes) {
    const QList<QByteArray> tables = {
        "LTYPE|2 FENCE|49 10|74 0|49 -10|74 4|75 133|340 B2|46 10|44 -10|49 -10|74 0",
        "LTYPE|2 NAMED|49 10|74 0|49 -10|74 2|75 0|340 B2|46 10|44 -10|9 CIRC1|49 -10|74 0",
        "LTYPE|2 LETTER|49 10|74 0|49 -20|74 2|340 B1|46 10|44 -15|45 -5|9 H", "STYLE|5 B1|2 Standard|3 txt",
        "STYLE|5 B2|2 |70 1|3 ltypeshp.shx"};
    for (const QByteArray type : {"FENCE", "NAMED"}) {
        const QImage image = framed(
            {{"LINE|6 " + type + "|10 0|20 50|11 100|21 50", "LINE|6 " + type + "|10 80|20 0|11 80|21 30"},
             tables});
        for (const QPointF inked : {QPointF(5, 50), {20, 60}, {20, 40}, {50, 60}, {70, 20}, {90, 20}})
            EXPECT_EQ(inkIn(image, inked), "black") << inked.x();
        EXPECT_EQ(inkIn(image, {20, 50}, 4), "-");
    }
    const QImage letters = framed({{"LINE|6 LETTER|10 0|20 50|11 100|21 50"}, tables});
    EXPECT_EQ(inkIn(letters, {19, 50}), "black");
    EXPECT_EQ(inkIn(letters, {12.5, 50}), "-");
    EXPECT_EQ(inkIn(letters, {27.5, 50}), "-");
}

/// However the file tells how large they are and how they are turned.
TEST(Dxf, DrawsHatchesThatAreOnlyNamed) {
    const std::pair<const char*, const char*> ways[] = {
        {"41 4|52 45", "9 $MEASUREMENT|70 1"},
        {"41 4|52 0.785398163397448", "9 $INSUNITS|70 4"},
        {"41 101.6|52 45", "9 $MEASUREMENT|70 0"},
    };
    for (const auto& [look, header] : ways) {
        const QByteArray hatch = QByteArray(
                                     "HATCH|2 Ansi31|70 0|91 1|92 2|93 4|10 10|20 10|10 90|20 10|10 90|"
                                     "20 90|10 10|20 90|75 0|78 0|") +
                                 look;
        const QImage image = framed({{hatch}, {}, {}, {}, header});
        for (const double y : {20, 50, 80}) {
            EXPECT_EQ(inkIn(image, {4 * 12.7, y}), "black") << look;
            EXPECT_EQ(inkIn(image, {3.5 * 12.7, y}, 4), "-") << look;
        }
    }
}

TEST(Dxf, ContrastsWithTheBackground) {
    const Parts lines{{"LINE|62 7|10 10|20 50|11 90|21 50", "LINE|62 1|10 10|20 60|11 90|21 60"}};
    EXPECT_EQ(inkIn(framed(lines, {Qt::black}), {50, 50}, 0.8, Qt::black), "white");
    EXPECT_EQ(inkIn(framed(lines, {Qt::white, true}), {50, 60}), "black");
}

TEST(Dxf, KeepsPaleLinesReadable) {
    const auto colourOf = [](const QByteArray& entity, QColor background = Qt::white) {
        const QImage image = framed(
            {{entity + "|10 10|20 49.8|11 90|21 49.8|12 50|22 10"}, {"LAYER|2 WHITE|62 7|420 16777215"}},
            {background});
        return image.pixelColor(50 * dots, 50 * dots + (entity.startsWith("SOLID") ? 5 : 0));
    };
    EXPECT_EQ(colourOf("LINE|62 7|420 16777215"), QColor(Qt::black));
    EXPECT_EQ(colourOf("LINE|8 WHITE"), QColor(Qt::black));
    for (const auto& [number, hue] : {std::pair("2", 60), {"4", 180}, {"255", -1}}) {
        const QColor colour = colourOf(QByteArray("LINE|62 ") + number);
        EXPECT_EQ(colour.hue(), hue);
        EXPECT_LT(colour.value(), 190) << number;
    }
    EXPECT_GT(colourOf("LINE|420 0", Qt::black).value(), 50);
    EXPECT_EQ(colourOf("SOLID|62 2"), QColor(Qt::yellow));
}

/// The outline is an L that begins beside its inner corner. It was drawn when the block stood elsewhere.
TEST(Dxf, ClipsBlocks) {
    const auto clipped = [](const QByteArray& on) {
        return framed({{"INSERT|360 D1|2 PLAN|10 10|20 10"},
                       {},
                       {"BLOCK|2 PLAN", "SOLID|62 1|10 -5|20 -5|11 85|21 -5|12 -5|22 85|13 85|23 85",
                        "LINE|62 5|10 -5|20 60|11 85|21 60", "CIRCLE|62 3|10 40|20 40|40 10",
                        "TEXT|10 60|20 70|40 10|1 H", "ENDBLK"},
                       {"DICTIONARY|5 D2|330 D1",
                        "SPATIAL_FILTER|330 D2|70 6|10 180|20 40|10 140|20 40|10 140|20 80|10 100|20 80|10 "
                        "100|20 0|10 180|20 0|71 " +
                            on +
                            "|40 1|40 0|40 0|40 -100|40 0|40 1|40 0|40 0|40 0|40 0|40 1|40 0"
                            "|40 1|40 0|40 0|40 0|40 0|40 1|40 0|40 0|40 0|40 0|40 1|40 0"}});
    };
    const QImage image = clipped("1");
    const Probe probes[] = {{20, 20, "red"}, {80, 40, "red"}, {20, 85, "red"}, {7, 20, "-"},
                            {60, 62, "-"},   {80, 70, "-"},   {57, 57, "-"},   {74, 85, "-"}};
    for (const Probe& probe : probes)
        EXPECT_EQ(inkIn(image, {probe.x, probe.y}), QString(probe.ink)) << probe.x << ", " << probe.y;
    const QImage whole = clipped("0");
    EXPECT_EQ(inkIn(whole, {7, 20}), "red");
    for (const QPoint dot : {QPoint(60, 59), {60, 60}, {86, 114}, {85, 113}, {86, 113}})
        EXPECT_NEAR(qRed(image.pixel(dot)), qRed(whole.pixel(dot)), 40)
            << "the line and the circle are there inside";
}

/// Only what is beside an outline is seen. Programs tell of its outer border, of the outline twice, or of one
/// line around both.
TEST(Dxf, ClipsHolesIntoBlocks) {
    for (const char* border :
         {"10 10|20 10|10 90|20 90", "10 30|20 30|10 70|20 70",
          "10 10|20 10|10 90|20 10|10 90|20 90|10 10|20 90|10 10|20 10|10 30|20 30|10 30|20 70|10 70|20 70|"
          "10 70|20 30|10 30|20 30"}) {
        const QImage image =
            framed({{"INSERT|360 D1|2 PLAN|10 0|20 0"},
                    {},
                    {"BLOCK|2 PLAN", "SOLID|62 1|10 10|20 10|11 90|21 10|12 10|22 90|13 90|23 90",
                     "LINE|62 5|10 0|20 50|11 100|21 50", "ENDBLK"},
                    {"DICTIONARY|5 D2|330 D1|3 SPATIAL|360 F1",
                     QByteArray("SPATIAL_FILTER|5 F1|330 D2|70 2|") + border + "|71 1",
                     "DICTIONARY|5 D3|330 F1|3 ACAD_INVERTEDCLIP_ROUNDTRIP|360 A1",
                     "XRECORD|5 A1|330 D3|10 30|20 30|10 70|20 70"}});
        const Probe probes[] = {{20, 20, "red"}, {50, 80, "red"}, {80, 60, "red"},
                                {20, 40, "red"}, {50, 50, "-"},   {40, 60, "-"}};
        for (const Probe& probe : probes)
            EXPECT_EQ(inkIn(image, {probe.x, probe.y}), QString(probe.ink))
                << border << " at " << probe.x << ", " << probe.y;
    }
}

TEST(Dxf, MarksPointsAsTheDrawingWantsIt) {
    const auto marked = [](const QByteArray& header) {
        return framed({{"POINT|10 50|20 50"}, {}, {}, {}, header});
    };
    EXPECT_EQ(inkIn(marked("9 $PDMODE|70 35|9 $PDSIZE|40 20"), {60, 50}), "black") << "a circle";
    EXPECT_EQ(inkIn(marked("9 $PDMODE|70 35|9 $PDSIZE|40 20"), {57, 43}), "black") << "and a cross";
    EXPECT_EQ(inkIn(marked("9 $PDMODE|70 0"), {57, 43}), "-");
    EXPECT_EQ(inkIn(marked("9 $PDMODE|70 0"), {50, 50}), "black");
}

TEST(Dxf, FillsAreasIfTheDrawingIsToShowThem) {
    const QList<QByteArray> areas = {
        "SOLID|62 1|10 10|20 10|11 50|21 10|12 10|22 90|13 50|23 90",
        "HATCH|62 1|70 1|91 1|92 2|93 4|10 60|20 10|10 90|20 10|10 90|20 90|10 60|20 90|75 0"};
    const auto drawn = [&](const QByteArray& header) { return framed({areas, {}, {}, {}, header}); };
    for (const QPoint& inside : {QPoint(30, 50), QPoint(75, 50)}) {
        EXPECT_EQ(inkIn(drawn("9 $FILLMODE|70 1"), inside), "red");
        EXPECT_EQ(inkIn(drawn("9 $FILLMODE|70 0"), inside), "-");
    }
    EXPECT_EQ(inkIn(drawn("9 $FILLMODE|70 0"), {10, 50}), "red") << "the solid's outline";
}

TEST(Dxf, ShowsTheAttributesThatTheDrawingIsToShow) {
    const auto drawn = [](const QByteArray& header) {
        return framed(
            {{"ATTRIB|10 10|20 20|40 20|1 H", "ATTRIB|70 1|10 60|20 20|40 20|1 H"}, {}, {}, {}, header});
    };
    for (const auto& [header, usual, forLists] : {std::tuple("", "black", "-"),
                                                  {"9 $ATTMODE|70 0", "-", "-"},
                                                  {"9 $ATTMODE|70 2", "black", "black"}}) {
        EXPECT_EQ(inkIn(drawn(header), {19, 30}), usual) << header;
        EXPECT_EQ(inkIn(drawn(header), {69, 30}), forLists) << header;
    }
}

/// Somebody has brought the first area to the front.
TEST(Dxf, DrawsEntitiesInTheOrderThatWasChosen) {
    const QList<QByteArray> areas = {
        "SOLID|5 A1|62 1|10 10|20 10|11 90|21 10|12 10|22 90|13 90|23 90",
        "LWPOLYLINE|5 A2|62 5|90 2|43 30|10 10|20 50|10 90|20 50",
        "SOLID|5 A3|62 3|10 40|20 10|11 60|21 10|12 40|22 90|13 60|23 90",
    };
    const QList<QByteArray> order = {"SORTENTSTABLE|5 F1|330 D1|330 B1|331 A1|5 A2|331 A2|5 A1"};
    const auto drawn = [&](const QList<QByteArray>& objects) {
        return framed({areas, {"BLOCK_RECORD|5 B1|2 *Model_Space"}, {}, objects});
    };
    EXPECT_EQ(inkIn(drawn({}), {20, 50}), "blue");
    EXPECT_EQ(inkIn(drawn(order), {20, 50}), "red");
    EXPECT_EQ(inkIn(drawn(order), {50, 50}), "green") << "this one stays in front";
}

TEST(Dxf, SaysWhatItLeavesOut) {
    const auto with = [](const QList<QByteArray>& entities) {
        return text(
            {QList<QByteArray>{frame} + entities +
                 QList<QByteArray>{"LINE|62 1|10 10|20 50|11 90|21 50", "POINT"},
             {"LTYPE|2 GAS|49 5|74 0|49 -2|74 4|75 7|49 -2|74 0", "LAYER|2 OFF|62 -1", "LAYER|2 GAS|6 GAS"},
             {"BLOCK|2 PUMP", "3DSOLID", "ENDBLK", "BLOCK|2 SITE|70 4", "ENDBLK"}});
    };
    const QByteArray whole = with({"CIRCLE|10 50|20 50|40 7"});
    const auto strayed = [&](const char* line) {
        return QByteArray(whole).replace("40\n7\n", line + QByteArray("\n40\n7\n"));
    };
    const QPair<QByteArray, const char*> cases[] = {
        {whole, ""},
        {whole + "\x1a", ""},
        {whole.chopped(6), ""},
        {with({"MESH|8 OFF|91 2", "LIGHT", "POLYLINE", "VERTEX", "SEQEND",
               proxy({{6, packed(1, 5., 5., 0.)}})}),
         ""},
        {whole.left(whole.indexOf("ENDSEC\n0\nEOF")), "Not shown: the rest of the file (it is cut off)."},
        {strayed("stray"), "Not shown: 1 damaged part of the file."},
        {strayed(""), "Not shown: 1 damaged part of the file."},
        {with({"LINE|8 GAS|10 5|20 5|11 9|21 5", "LINE|6 GAS|10 5|20 6|11 9|21 6",
               "TEXT|8 GAS|10 5|20 7|40 1|1 G"}),
         "Not shown: 2 lines' signs."},
        {with({"MTEXT|10 5|20 5|40 1|1 {\\fDoordings;\\U+00FC} ready"}),
         "Not shown: the letters of 1 text (this computer has none like them)."},
        {with({"TEXT|10 5|20 5|40 1|1 \\M+48861"}),
         "Not shown: the letters of 1 text (this computer has none like them)."},
        {with({"MESH|91 2", "INSERT|2 PUMP", "INSERT|2 PUMP"}), "Not shown: 2 solids, 1 mesh."},
        {with({"HATCH|70 1|91 0|75 1", "HATCH|70 0|91 1|92 2|93 3|10 1|20 1|10 9|20 1|10 9|20 9|75 0|78 0"}),
         "Not shown: 1 hatch."},
        {with({"INSERT|2 SITE", "INSERT|2 LOST", "DIMENSION", "IMAGE"}),
         "Not shown: 1 referenced drawing, 1 block, 1 dimension, 1 linked picture."},
        {with({"STAIR", proxy({{6, packed(2000000000, 5., 5., 0.)}})}),
         "Not shown: 2 objects of other kinds."},
    };
    for (const auto& [bytes, leftOut] : cases) {
        const Opened file(bytes);
        EXPECT_EQ(file->page(0).leftOut.toStdString(), leftOut);
        EXPECT_EQ(inkIn(picture(file), {20, 50}), "red") << "what follows is drawn: " << leftOut;
    }
    EXPECT_EQ(Opened(strayed("12"))->page(0).leftOut, "Not shown: 1 damaged part of the file.")
        << "a stray number";
}

TEST(Dxf, ReadsEachFormOfAFileAlike) {
    const QByteArray drawing =
        text({{frame, "CIRCLE|8 A|62 1|10 50|20 50|40 20", "TEXT|10 10|20 10|40 10|1 Gate",
               "HATCH|70 1|91 1|92 2|72 0|73 1|93 3|10 60|20 60|10 90|20 60|10 90|20 90|97 0|75 0"}});
    const QImage expected = picture(Opened(drawing));
    EXPECT_EQ(picture(Opened(binary(drawing))), expected);
    EXPECT_EQ(picture(Opened("\xEF\xBB\xBF" + drawing)), expected) << "as editors save it";
    const QByteArray remarks = QByteArray(drawing).replace("\n20\n60", "\n999\nacross\n20\n60");
    EXPECT_EQ(picture(Opened(remarks)), expected) << "with remarks";
}

/// A file that ends too early shows what it still has, and says so when that is nothing.
TEST(Dxf, ShowsWhatIsLeftOfAFile) {
    const QByteArray whole =
        text({{frame, "LINE|62 1|10 10|20 50|11 90|21 50", "LINE|62 3|10 10|20 60|11 90|21 60"}});
    const QImage left = picture(Opened(whole.left(whole.indexOf("0\n60"))));
    EXPECT_EQ(inkIn(left, {50, 50}), "red");
    EXPECT_EQ(inkIn(left, {50, 60}), "-");
    for (const auto& [bytes, message] :
         {std::pair(whole.left(30), "The drawing is damaged: it ends before anything is drawn."),
          {text({{"LINE|8 0|10 nan|20 0|11 1|21 1e300"}}),
           "There is nothing in this drawing that can be shown. Not shown: 1 damaged part of the file."}}) {
        try {
            const Opened file(bytes);
            ADD_FAILURE() << message;
        } catch (const Failure& failure) {
            EXPECT_EQ(failure.description(), QString(message));
        }
    }
}

}  // namespace
