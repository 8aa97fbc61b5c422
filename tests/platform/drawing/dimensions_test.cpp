#include <gtest/gtest.h>

#include "platform/drawing/dxf/pen.h"
#include "platform/drawing/dxf/reading.h"
#include "platform/drawing/dxf_file.h"

using namespace drawing::dxf;
using dxf_file::Parts;

namespace {

std::unique_ptr<Drawing> read(Parts parts) {
    parts.entities.append("POINT|10 0|20 0");  // a drawing is never empty
    const QTemporaryDir folder;
    QFile file(folder.filePath("drawing.dxf"));
    if (!file.open(QFile::WriteOnly) || file.write(dxf_file::text(parts)) < 0) qFatal("can't write");
    file.close();
    return Reading(file.fileName(), {}).read();
}

/// What an entity changes of its style: "271 1|78 8".
QByteArray changed(const QByteArray& values) {
    QByteArray all = "|1000 DSTYLE|1002 {";
    for (const QByteArray& value : values.split('|')) {
        const qsizetype blank = value.indexOf(' ');
        const QByteArray code = value.left(blank), rest = value.mid(blank + 1);
        bool number = false, whole = false;
        (void)rest.toDouble(&number);
        (void)rest.toInt(&whole);
        all += "|1070 " + code + (!number ? "|1000 " : whole ? "|1070 " : "|1040 ") + rest;
    }
    return all + "|1002 }";
}

QStringList texts(const Drawing& drawing) {
    QStringList all;
    for (const Shape& shape : drawing.model.shapes)
        if (shape.kind == Kind::Text) all.append(drawing.shared.letterings[shape.count].text);
    return all;
}

// 50 units wide and 20 high, measured 20 above it.
const QByteArray level = "DIMENSION|70 0|10 60|20 60|13 10|23 20|14 60|24 40";
const QByteArray upright = level + "|50 90";
const QByteArray metric = "DIMSTYLE|2 ISO|41 2.5|42 1|44 1|73 0|74 0|77 1|78 8|140 2.5|147 0.5|271 2|278 44";

}  // namespace

TEST(Dimensions, WriteWhatTheyMeasure) {
    const QByteArray corner = "|13 10|23 0|14 40|24 0|15 0|25 10|10 0|20 40|16 20|26 20";
    const QByteArray precise = "DIMENSION|70 0|10 0|20 9|13 0|23 0|24 0|14 ";
    struct Case {
        QByteArray entity;
        const char* text;
    };
    const Case cases[] = {
        {level, "50.0000"},
        {upright, "20.0000"},
        {"DIMENSION|70 1|10 30|20 40|13 0|23 0|14 30|24 40", "50.0000"},
        {"DIMENSION|70 2" + corner, "90°"},
        {"DIMENSION|70 2|13 10|23 0|14 40|24 0|15 10|25 10|10 40|20 40|16 -20|26 10", "135°"},
        {"DIMENSION|70 5|13 10|23 0|14 0|24 10|15 0|25 0|10 -9|20 -9", "270°"},
        {"DIMENSION|70 4|10 0|20 0|15 3|25 4", "R5.0000"},
        {"DIMENSION|70 4|10 0|20 0|15 3|25 4|1 R<>", "R5.0000"},
        {"DIMENSION|70 3|10 0|20 0|15 3|25 4", "Ø5.0000"},
        {"DIMENSION|70 6|10 5|20 5|13 10|23 20|14 30|24 20", "15.0000"},
        {"DIMENSION|70 70|10 5|20 5|13 10|23 20|14 10|24 40", "5.0000"},
        {"DIMENSION|100 AlignedDimension|10 30|20 40|13 0|23 0|14 30|24 40", "50.0000"},
        // A text of its own, and a measure in it.
        {level + "|1 about 2 m", "about 2 m"},
        {level + "|1 4x <> TYP" + changed("271 0"), "4x 50 TYP"},
        {level + "|1  ", ""},
        // Factors, rounding and the form of numbers.
        {level + changed("144 2.5|271 1"), "125.0"},
        {level + changed("144 -2.5|271 1"), "50.0"},
        {level + changed("45 15.5|78 8"), "46.5"},
        {precise + "0.125" + changed("271 2|278 44"), "0,13"},
        {precise + "2.675" + changed("271 2|78 4"), "2.68"},
        {precise + "0.5" + changed("271 2|78 12"), ".5"},
        {precise + "100" + changed("271 0|78 8"), "100"},
        {precise + "1550" + changed("277 1|271 2"), "1.55E+03"},
        {precise + "45.5" + changed("277 3|271 2"), "3'-9.50\""},
        {precise + "45.5" + changed("277 4"), "3'-9 1/2\""},
        {precise + "48.25" + changed("277 4"), "4'-0 1/4\""},
        {precise + "48" + changed("277 4"), "4'"},
        {precise + "48" + changed("277 4|78 3"), "4'-0\""},
        {precise + "0.75" + changed("277 4|78 1"), "0'-0 3/4\""},
        {precise + "11.99" + changed("277 4"), "1'"},
        {precise + "6" + changed("277 4"), "6\""},
        {precise + "14.625" + changed("277 5|271 3"), "14 5/8"},
        {precise + "14.625" + changed("270 5|271 2"), "14 3/4"},
        // What stands around it.
        {level + changed("3 <> mm|271 0"), "50 mm"},
        {level + changed("3 mm|271 0"), "50mm"},
        {"DIMENSION|70 4|10 0|20 0|15 3|25 4" + changed("3 r=<>|271 0"), "r=5"},
        {level + changed("71 1|47 0.1|48 0.1|271 0|272 1"), "50±0.1"},
        {level + changed("71 1|47 0.1|48 0.2|271 0|272 1"), "50 +0.1 -0.2"},
        {level + changed("72 1|47 0.1|48 0.2|271 0|272 1"), "50.1 49.8"},
        {level + changed("170 1|143 0.1|171 1|271 0"), "50 [5.0]"},
        // Angles.
        {"DIMENSION|70 5|13 8|23 6|14 10|24 0|15 0|25 0|10 9|20 3" + changed("179 2"), "36.87°"},
        {"DIMENSION|70 5|13 8|23 6|14 10|24 0|15 0|25 0|10 9|20 3" + changed("179 4|275 1"), "36°52'12\""},
        {"DIMENSION|70 5|13 8|23 6|14 10|24 0|15 0|25 0|10 9|20 3" + changed("179 2|275 2"), "40.97g"},
    };
    for (const auto& [entity, expected] : cases)
        EXPECT_EQ(texts(*read({{entity}})).join(' ').toStdString(), expected) << entity.toStdString();
}

TEST(Dimensions, TakeTheirStyle) {
    const auto written = [](const Parts& parts) { return texts(*read(parts)).join(' ').toStdString(); };
    const QList<QByteArray> styles = {metric, "DIMSTYLE|2 STANDARD|271 1"};
    EXPECT_EQ(written({{level + "|3 Iso" + changed("144 0.505")}, styles}), "25,25");
    EXPECT_EQ(written({{level}, styles}), "50.0");
    EXPECT_EQ(written({{level + "|3 Iso"}, {}, {}, {}, "9 $VERSION|1 AC1015|9 $DIMDEC|70 0"}), "50")
        << "one that the file doesn't have";
    EXPECT_EQ(written({{level}, styles, {}, {}, "9 $VERSION|1 AC1009|9 $DIMLFAC|40 2|9 $LUNITS|70 4"}),
              "8'-4\"")
        << "older files have units for the whole drawing";

    EXPECT_EQ(written({{level + "|3 ISO"}, {metric}, {}, {}, "9 $DIMLFAC|40 3|9 $DIMSTYLE|2 iso"}), "150")
        << "the header adds to the style that it names";

    // Without any style a text is as large as its line needs it.
    const auto heightOf = [](const Parts& parts) {
        const auto drawing = read(parts);
        for (const Shape& shape : drawing->model.shapes)
            if (const QPointF* points = &drawing->model.points[shape.first]; shape.kind == Kind::Text)
                return length(points[2] - points[0]);
        return 0.0;
    };
    EXPECT_NEAR(heightOf({{level + "|3 ISO"}, {metric}}), 2.5, 0.01);
    EXPECT_NEAR(heightOf({{level + "|3 ISO" + changed("40 2")}, {metric}}), 5, 0.01);
    EXPECT_NEAR(heightOf({{level + "|3 ISO" + changed("40 2|340 NOTES")}, {metric, "STYLE|2 NOTES|40 3"}}), 3,
                0.01)
        << "a text style with a height of its own";
    EXPECT_GT(heightOf({{"DIMENSION|70 0|10 60000|20 60|13 10|23 20|14 60000|24 40"}}), 1000);
}

namespace {

/// Whether a line or an arc passes a point, or a filled area or a text covers it.
bool passes(const Drawing& drawing, QPointF point, bool text) {
    const Sheet& sheet = drawing.model;
    point = {point.x() - sheet.corner.x(), sheet.corner.y() - point.y()};
    for (const Shape& shape : sheet.shapes) {
        const QPointF* points = &sheet.points[shape.first];
        std::vector<QPointF> line(points, points + pointsOf(shape));
        if (text != (shape.kind == Kind::Text)) continue;
        if (text) {
            const double wide = double(drawing.shared.letterings[shape.count].width);
            const QPointF along = points[1] - points[0], up = points[2] - points[0], at = point - points[0];
            const double x = QPointF::dotProduct(at, along) / QPointF::dotProduct(along, along),
                         y = QPointF::dotProduct(at, up) / QPointF::dotProduct(up, up);
            if (x > 0 && x < wide && y > 0 && y < 1) return true;
            continue;
        }
        if (shape.kind == Kind::Arc) {
            line.clear();
            addArc(line, points[0], points[1] - points[0], points[2] - points[0], 0, turnOf(points));
        }
        for (std::size_t n = 1; n < line.size(); ++n) {
            const QPointF way = line[n] - line[n - 1], at = point - line[n - 1];
            const double part = QPointF::dotProduct(at, way) / QPointF::dotProduct(way, way);
            if (length(at - way * qBound(0.0, part, 1.0)) < 0.05) return true;
        }
    }
    return false;
}

}  // namespace

TEST(Dimensions, DrawLinesArrowsAndTextsInTheirPlaces) {
    const QByteArray iso = "|3 ISO", centred = changed("77 0");
    struct Case {
        const char* name;
        QByteArray entity;
        QList<QPointF> lines, free, text;
    };
    const Case cases[] = {
        {"text above its line",
         level + iso,
         {{10, 22}, {10, 61}, {60, 42}, {30, 60}, {35, 60}, {12.5, 60.4}},
         {{10, 20.5}, {10, 61.5}},
         {{35, 61.75}}},
        {"text in its line", level + iso + centred, {{30, 60}, {40, 60}}, {{35, 60}}, {{35, 60}}},
        {"upright, read from the right",
         "DIMENSION|70 0|50 90|10 80|20 60|13 10|23 20|14 60|24 60" + iso,
         {{40, 20}, {80, 30}},
         {{70, 40}},
         {{78.25, 38.2}, {78.25, 41.8}}},
        {"a level text beside an upright line",
         upright + iso + changed("73 1"),
         {{60, 25}},
         {{60, 30}},
         {{58.2, 30}, {61.8, 30}}},
        {"aligned",
         "DIMENSION|70 1|10 62|20 56|13 40|23 10|14 70|24 50" + iso,
         {{36, 13}, {38, 24}},
         {{55, 30}},
         {{45.6, 37}}},
        {"little room: arrows and text outside",
         "DIMENSION|70 0|10 12|20 60|13 10|23 20|14 12|24 20" + iso,
         {{6, 60}, {16, 60}, {9, 60.167}},
         {{11, 60}},
         {{19, 61.75}}},
        {"a text that was moved, with a line to it",
         QByteArray(level).replace("70 0", "70 128") + "|11 75|21 90" + iso + changed("279 1"),
         {{55, 75}},
         {},
         {{75, 90}}},
        {"one extension line and half a line",
         level + iso + changed("75 1|282 1"),
         {{20, 60}, {60, 50}},
         {{10, 40}, {50, 60}},
         {}},
        {"ticks", level + iso + changed("142 2"), {{8.5, 58.5}, {11.5, 61.5}, {58.5, 58.5}}, {}, {}},
        {"dots of a usual kind", level + iso + changed("5 _DOT"), {{10, 61.25}, {8.75, 60}}, {}, {}},
        {"arrows of the drawing's own", level + iso + changed("5 MINE"), {{10, 65}, {60, 55}}, {}, {}},
        {"a slanting arc between lines",
         "DIMENSION|70 2|13 20|23 10|14 60|24 10|15 10|25 20|10 10|20 60|16 45.355|26 45.355" + iso,
         {{10 + 50 * std::cos(0.3), 10 + 50 * std::sin(0.3)}},
         {{30, 30}},
         {{46.6, 46.6}}},
        {"a radius to a text outside",
         "DIMENSION|70 4|10 50|20 50|15 60|25 50|11 80|21 51.75" + iso,
         {{70, 50}, {80, 50}},
         {},
         {{80, 51.75}}},
        {"an ordinate and its bent line",
         "DIMENSION|70 6|10 0|20 0|13 20|23 30|14 60|24 40" + iso,
         {{30, 30}, {52.5, 35}, {57, 40}, {62, 40}},
         {{20.5, 30}},
         {{62, 41.75}}},
        {"seen from below",
         "DIMENSION|70 0|10 60|20 60|13 10|23 20|14 60|24 40|230 -1" + iso,
         {{10, 22}, {30, 60}},
         {},
         {{35, 61.75}}},
    };
    for (const Case& one : cases) {
        const auto drawing =
            read({{one.entity}, {metric}, {"BLOCK|2 MINE", "LINE|10 0|20 -2|11 0|21 2", "ENDBLK"}});
        EXPECT_EQ(drawing->model.omissions.line(), "") << one.name;
        for (const QPointF point : one.lines)
            EXPECT_TRUE(passes(*drawing, point, false)) << one.name << ' ' << point.x() << ' ' << point.y();
        for (const QPointF point : one.free)
            EXPECT_FALSE(passes(*drawing, point, false)) << one.name << ' ' << point.x() << ' ' << point.y();
        for (const QPointF point : one.text)
            EXPECT_TRUE(passes(*drawing, point, true)) << one.name << ' ' << point.x() << ' ' << point.y();
    }
}

/// A missing number is told; a wrong one would be built from.
TEST(Dimensions, TellWhatTheyCantMeasure) {
    const QPair<QByteArray, const char*> cases[] = {
        {level + "|42 50", "50.0000"},
        {level + "|42 1270", ""},
        {level + "|1 1270|42 1270", "1270"},
        {level + "|42 0.5|1 ", "50.0000"},  // the angle of the text
        {level + "|42 1270" + changed("144 25.4"), "1270.0000"},
        {"DIMENSION|70 0|13 10|23 20|14 60|24 40", ""},
        {"DIMENSION|70 1|10 0|20 5|13 10|23 20|14 10|24 20", ""},
        {"DIMENSION|70 2|13 0|23 0|14 9|24 0|15 0|25 5|10 9|20 5|16 4|26 2", ""},
        {level + "|52 45", ""},
        {level + "|210 1|220 0|230 1", ""},
        {"ARC_DIMENSION|70 5|10 9|20 9|13 10|23 0|14 0|24 10|15 0|25 0", ""},
    };
    for (const auto& [entity, text] : cases) {
        const auto drawing = read({{entity}});
        EXPECT_EQ(texts(*drawing).join(' ').toStdString(), text) << entity.toStdString();
        EXPECT_EQ(drawing->model.omissions.line(), *text ? "" : "Not shown: 1 dimension.")
            << entity.toStdString();
    }
}

TEST(Dimensions, AreDrawnAsTheirBlockHasThem) {
    const QList<QByteArray> blocks = {"BLOCK|2 PLAN", level + "|2 *D1", "ENDBLK",      "BLOCK|2 *D1",
                                      "TEXT|1 drawn", "ENDBLK",         "BLOCK|2 *D2", "ENDBLK"};
    const auto written = [&](const QByteArray& entity) {
        return texts(*read({{entity}, {}, blocks})).join(' ').toStdString();
    };
    EXPECT_EQ(written(level + "|2 *D1"), "drawn");
    EXPECT_EQ(written("INSERT|2 PLAN"), "drawn") << "the block comes after the dimension";
    EXPECT_EQ(written(level + "|2 *D2"), "50.0000") << "an empty one";
    EXPECT_EQ(written(level + "|2 *D3"), "50.0000") << "one that isn't there";
    EXPECT_EQ(written(level + "|2 *D2|8 *CAD_CONSTRAINTS|1 d1=d2/2"), "") << "it is never plotted";
}
