#include <gtest/gtest.h>

#include "platform/drawing/dxf_picture.h"

using namespace dxf_picture;

namespace {

/// Each text leaves ink in one place and none in another.
TEST(Dxf, SetsTextsByTheirPoints) {
    struct Case {
        const char* text;
        QPointF inked, free;
    };
    const Case cases[] = {
        {"TEXT|10 50|20 50|40 10|1 HHH", {55, 55}, {40, 55}},
        {"TEXT|10 0|20 0|11 50|21 50|40 10|72 2|1 HHH", {45, 55}, {60, 55}},
        {"TEXT|10 0|20 0|11 50|21 50|40 10|73 3|1 HHH", {55, 45}, {55, 56}},
        {"TEXT|10 50|20 50|40 10|50 90|1 HHH", {45, 55}, {55, 55}},
        {"TEXT|10 10|20 50|11 90|21 50|40 10|72 5|1 HHH", {80, 55}, {95, 55}},
        {"TEXT|10 50|20 50|40 10|71 2|1 HHH", {45, 55}, {60, 55}},
        {"TEXT|10 40|20 50|11 90|21 50|40 10|71 2|72 5|1 HHH", {80, 55}, {30, 55}},
        {"MTEXT|10 50|20 50|40 10|71 1|1 HHH", {55, 45}, {55, 56}},
        {"MTEXT|10 50|20 50|40 10|71 9|1 HHH", {45, 55}, {55, 55}},
        {"MTEXT|10 10|20 90|40 10|41 30|71 1|1 HHH HHH", {20, 68}, {60, 85}},
        {"MTEXT|10 10|20 90|40 10|41 58|71 1|1 HHH HHH", {62, 85}, {20, 68}},  // only a little too long
        {"MTEXT|10 10|20 90|40 10|41 58|71 1|1 HHH HHH", {62, 85}, {73, 85}},
        {"MTEXT|10 10|20 90|40 10|41 40|71 1|1 HH H{\\C1;HHH}", {40, 68}, {60, 85}},  // one word, two colours
        {"MTEXT|10 50|20 50|40 10|71 1|1 HHH|230 -1", {55, 55}, {55, 45}},            // seen from behind
        {"MTEXT|10 50|20 50|40 10|71 1|1 HHH|50 0|230 -1", {45, 45}, {55, 45}},
        {"MTEXT|10 10|20 90|40 10|71 1|1 H\\PH|101 Embedded Object|41 12|71 1|72 2|44 40|45 5",
         {60, 85},
         {15, 68}},
        {"MTEXT|10 10|20 90|40 10|71 1|1 H\\NH|101 Embedded Object|41 90|71 2|72 2|44 40|45 5",
         {60, 85},
         {15, 68}},
        {"MTEXT|10 10|20 90|40 10|71 1|1 {\\H20;H}\\PHHH", {15, 55}, {80, 80}},
        {"MTEXT|10 50|20 50|40 20|71 5|1 \\SH/H;", {57, 72}, {75, 50}},
        {"MTEXT|10 10|20 50|40 20|71 7|1 {\\Fgdt;v}", {35, 53}, {27, 65}},  // a counterbore
        {"TEXT|10 10|20 50|40 10|1 HHHHHHHH", {85, 55}, {95, 55}},
        {"TEXT|10 10|20 50|40 20|1 %%uH%%uH", {18, 45}, {38, 45}},
        {"MTEXT|10 10|20 50|40 20|71 7|1 {\\K\\~\\~\\~}", {20, 58}, {20, 66}},
        {"MTEXT|10 10|20 90|40 10|41 60|71 1|1 \\pi-3,l3,t3;H^IHHH HHH", {45, 68}, {15, 68}},
        {"MTEXT|10 10|20 50|40 10|41 60|71 1|1 H|90 1|63 2|45 1.5", {60, 45}, {60, 30}},
        {"MTEXT|10 10|20 50|40 10|41 60|71 1|1 H|90 16|45 1.5", {25, 45}, {60, 45}},
        {"MTEXT|5 A|10 10|20 90|40 10|41 40|71 1|1 H\\PH|1001 ACAD|1000 ACAD_MTEXT_COLUMN_INFO_BEGIN|1070 75|"
         "1070 2|1070 48|1040 40|1070 49|1040 5|1070 50|1070 2|1040 12|1040 50",
         {60, 85},
         {15, 68}},
        {"TEXT|7 SIGNS|10 10|20 50|40 20|1 v", {35, 53}, {27, 65}},
        {"ATTRIB|10 50|20 50|40 10|70 0|1 HHH", {55, 55}, {40, 55}},
        {"ATTRIB|10 0|20 0|40 1|70 0|1 |101 Embedded Object|10 50|20 50|40 10|71 1|1 H\\PH",
         {55, 28},
         {55, 56}},
        {"ATTDEF|10 50|20 50|40 10|70 0|2 HHH|1 H", {75, 55}, {40, 55}},
        {"INSERT|2 TITLE", {15, 55}, {55, 55}},
    };
    const QList<QByteArray> title = {"BLOCK|2 TITLE", "ATTDEF|10 10|20 50|40 10|70 2|2 HHHHHH|1 H",
                                     "ATTDEF|10 50|20 50|40 10|70 0|2 H|1 H", "ENDBLK"};
    for (const Case& one : cases) {
        const QImage image = framed({{one.text}, {"STYLE|2 SIGNS|3 AMGDT.SHX"}, title});
        EXPECT_NE(inkIn(image, one.inked, 4), "-") << one.text;
        EXPECT_EQ(inkIn(image, one.free, 4), "-") << one.text;
    }
}

/// Two ways to write the same text give the same picture.
TEST(Dxf, ReadsSignsInEveryWayTheyAreWritten) {
    const QByteArray start = "TEXT|10 10|20 50|40 20|1 ", paragraph = "MTEXT|10 10|20 70|40 20|71 1|1 ";
    struct Case {
        QByteArray one, other;
        QByteArray header = "9 $VERSION|1 AC1032";
    };
    const bool isTurkish = QLocale::system().language() == QLocale::Turkish;
    const Case cases[] = {
        {start + "\xDE", start + (isTurkish ? "\\U+015E" : "\\U+00DE"), "9 $VERSION|1 AC1009"},
        {start + "%%c%%D%%p%%%%%065", start + "Ø°±%A"},
        {start + "%%127%%128%%129", start + "°±Ø"},
        {start + "\\U+00C4", start + "Ä"},
        {start + "\xC4", start + "\\U+00C4", "9 $VERSION|1 AC1015|9 $DWGCODEPAGE|3 ANSI_1252"},
        {start + "\xC4", start + "\\U+0414", "9 $VERSION|1 AC1015|9 $DWGCODEPAGE|3 ANSI_1251"},
        {start + "\\M+5B9B9\\M+18D5C\\M+2BA7E\\M+3B0A1", start + "\\U+6784\\U+69CB\\U+6F22\\U+AC00",
         "9 $VERSION|1 AC1018"},
        {start + "\xB9\xB9", start + "\\U+6784", "9 $VERSION|1 AC1015|9 $DWGCODEPAGE|3 gb2312"},
        {start + "\xB3", start + "\\U+0142", "9 $VERSION|1 AC1015|9 $DWGCODEPAGE|3 8859_2"},
        {start + "\xB3", start + "\\U+0142", "9 $VERSION|1 AC1009|9 $DWGCODEPAGE|3 iso8859-2"},
        {start + "\x80", start + "\\U+00C4", "9 $VERSION|1 AC1015|9 $DWGCODEPAGE|3 mac-roman"},
        {paragraph + "{\\fArial;A\\~}\\\\%%c", paragraph + "A\\U+00A0\\\\Ø"},
        {paragraph + "A^JB", paragraph + "A\\PB"},
        {paragraph + "{\\fSymbol;a}", paragraph + "α"},
        {paragraph + "{\\fSymbol;\\U+00B3\\U+F0A3\\U+F057\\U+00C6%%c}", paragraph + "≥≤Ω∅Ø"},
        {"TEXT|10 20|20 50|40 20|51 330|1 HH", "TEXT|10 20|20 50|40 20|51 -30|1 HH"},
        {paragraph + "{\\Q345;HH}", paragraph + "{\\Q-15;HH}"},
        {paragraph + "\\C1\\A1\\H1.5xA", paragraph + "\\C1;\\A1;\\H30;A"},
    };
    for (const Case& one : cases) {
        const QImage image = framed({{one.one}, {}, {}, {}, one.header});
        EXPECT_NE(inkIn(image, {30, 60}, 18), "-") << one.one.constData();
        EXPECT_EQ(image, framed({{one.other}, {}, {}, {}, one.header})) << one.one.constData();
    }
}

}  // namespace
