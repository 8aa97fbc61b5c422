#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <QBuffer>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QPainter>
#include <QPdfWriter>
#include <QPicture>
#include <QRandomGenerator>
#include <csignal>
#include <thread>

#include "platform/drawing/apart/pdf_file.h"
#include "platform/drawing/shown.h"
#include "platform/files/files.h"
#include "platform/files/held.h"

namespace {

const QByteArray square = "0 0 1 rg 20 50 30 30 re f";

QByteArray svg(const QByteArray& content, const QByteArray& size = "width=\"200pt\" height=\"100pt\"") {
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" " + size +
           " viewBox=\"0 0 200 100\">" + content + "</svg>";
}

const QByteArray svgSquare = "<rect x=\"20\" y=\"20\" width=\"30\" height=\"30\" fill=\"blue\"/>";

/// A page that takes longer than anybody waits: a form that shows another one ten times, and so on.
QByteArray endless() {
    QList<QByteArray> forms;
    const QByteArray box = "/Type/XObject/Subtype/Form/BBox[0 0 200 100]";
    for (int n = 6; n < 16; ++n)
        forms.append(pdfStream(QByteArray("/F Do\n").repeated(10),
                               box + "/Resources<</XObject<</F " + QByteArray::number(n) + " 0 R>>>>"));
    return pdfPage("/F Do", "/XObject<</F 5 0 R>>",
                   forms + QList<QByteArray>{pdfStream("0 0 9 9 re f", box)});
}
}  // namespace

TEST(Apart, DrawsAnyPartOfAPageAtAnyScale) {
    const QList<QPair<QByteArray, QString>> files{{pdfPage(square), "PDF document"},
                                                  {svg(svgSquare), "SVG drawing"}};
    for (const auto& [content, name] : files) {
        const Shown shown(content, ".X");
        ASSERT_EQ(shown.name, name);
        const drawing::Page page = shown.document->page(0);
        EXPECT_NEAR(page.size.width() / page.perInch, 200 / 72.0, 0.01);
        const double unit = page.size.width() / 200;
        const auto colourAt = [&](QPointF at, double dots, const drawing::Look& look = {}) {
            const double side = 10 / dots;  // ten dots around the point
            const QRectF part((at - QPointF(side, side) / 2) * unit, QSizeF(side, side) * unit);
            return shown.draw({10, 10}, part, 0, look).pixelColor(5, 5);
        };
        for (const double scale : {1.0, 0.7, 300.0, 20000.0}) {
            EXPECT_EQ(colourAt({35, 35}, scale), QColor(Qt::blue)) << scale;
            EXPECT_EQ(colourAt({70, 35}, scale), QColor(Qt::white)) << scale;
        }
        EXPECT_EQ(colourAt({70, 35}, 1, {Qt::yellow}), QColor(Qt::yellow));
        EXPECT_EQ(colourAt({35, 35}, 1, {Qt::yellow, true}), QColor(Qt::black));
        EXPECT_EQ(colourAt({70, 35}, 1, {Qt::yellow, true}), QColor(Qt::yellow));
    }
}

/// Its lines would hold what lies beside the part, too.
TEST(Apart, OnlyAWholeSvgDrawingIsGivenAsLines) {
    const Shown shown(svg(svgSquare), ".SVG");
    const QSizeF size = shown.document->page(0).size;
    for (const double part : {1.0, 0.5}) {
        QPicture lines;
        lines.setBoundingRect({0, 0, 200, 100});
        EXPECT_EQ(shown.document->record(0, {{}, size * part}, {}, lines), part == 1);
    }
}

/// Or the wait for an outside viewer would last for as long as the desktop shows the same file.
TEST(Apart, AShownFileIsNotOneThatAnotherProgramHasOpen) {
    const Shown shown(pdfPage(square), ".PDF");
    ASSERT_EQ(shown.document->pages(), 1);
    EXPECT_EQ(files::held({files::system(shown.path("file.PDF"))}), "");
}

/// A colleague may let its name lead to a private file just then.
TEST(Apart, ReadsNoOtherFileThanTheOneThatWasLookedAt) {
    const QTemporaryDir share;
    ASSERT_TRUE(QFile::setPermissions(share.path(), QFile::Permissions(0x7777)));
    for (const auto& [extension, content] : {QPair(".PDF", pdfPage(square)), QPair(".SVG", svg(svgSquare))}) {
        const Shown own(content, extension);
        const QString name = share.filePath("file") + extension;
        ASSERT_TRUE(QFile::copy(own.path("file") + extension, name));
        const drawing::Format* format = drawing::formatOf(name, extension);
        ASSERT_TRUE(QFile::remove(name) && QFile::link(own.path("file") + extension, name));
        const QString refusal = said([&] { (void)format->open(name, {}); });
        EXPECT_TRUE(refusal.startsWith("A link leads to this computer alone")) << extension;
    }
}

TEST(Apart, ShowsAllPagesOfADocument) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QPdfWriter writer(&buffer);
    QPainter painter(&writer);
    for (const auto size : {QPageSize::A4, QPageSize::A3, QPageSize::A0}) {
        writer.setPageSize(QPageSize(size));
        writer.newPage();
    }
    painter.end();
    const Shown shown(buffer.data(), ".PDF");
    ASSERT_EQ(shown.document->pages(), 4);
    EXPECT_EQ(shown.document->page(3).size.toSize(), QPageSize(QPageSize::A0).sizePoints());
    EXPECT_EQ(shown.document->page(1).size.toSize(), QPageSize(QPageSize::A4).sizePoints());
    EXPECT_EQ(said([&] { (void)shown.document->page(4); }), "Page 5 has no size in which it can be shown.");
}

/// People measure on what is drawn: the far corner of a page that isn't whole points wide is where it
/// belongs.
TEST(Apart, DrawsAPageInItsExactSize) {
    const Shown shown(pdfPage("190 0 20 10.9 re f").replace("[0 0 200 100]", "[0 0 200.9 100.9]"), ".PDF");
    EXPECT_NEAR(shown.document->page(0).size.width(), 200.9, 1e-3);
    const QImage corner = shown.draw({100, 100}, {185, 85, 10, 10});
    EXPECT_EQ(corner.pixelColor(51, 51), QColor(Qt::black));
    EXPECT_EQ(corner.pixelColor(48, 55), QColor(Qt::white));
    EXPECT_EQ(corner.pixelColor(55, 48), QColor(Qt::white));
}

TEST(Apart, DrawsTheValuesAndSignaturesOfAForm) {
    struct Case {
        QByteArray field;
        const char* ink;
        QByteArray form = {}, page = {};
        QRect place{20, 60, 60, 30};
    };
    const Case cases[] = {
        {"/FT/Sig/AP<</N 5 0 R>>", "red"},
        {"/FT/Tx/V(HH)/AP<</N 5 0 R>>", "red"},
        {"/FT/Btn/V/Yes/AS/Yes/AP<</N<</Yes 5 0 R>>>>", "red"},
        {"/FT/Btn/V/Off/AS/Off/AP<</N<</Yes 5 0 R>>>>", ""},
        {"/FT/Tx/V(HH)/F 2/AP<</N 5 0 R>>", ""},
        {"/FT/Tx/V(HH)", "black"},
        {"/FT/Tx/V(HH)/Ff 8192", ""},
        {"/FT/Tx/V(HH)/AP<</N 5 0 R>>", "black", "/NeedAppearances true"},
        {"/FT/Tx/V(HH)", "black", {}, "/Rotate 90", {10, 20, 30, 60}},
        // Whose form was left behind when somebody took out this page.
        {"/FT/Sig/AP<</N 5 0 R>>", "red", "/Gone true"},
        {"/FT/Tx/V(HH)", "black", "/Gone true"},
    };
    for (const Case& one : cases) {
        QByteArray file =
            pdfOf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/F 20 Tf)" + one.form + ">>>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Annots[4 0 R]" + one.page + ">>",
                   "<</Type/Annot/Subtype/Widget/T(a)/Rect[20 10 80 40]" + one.field + ">>",
                   pdfStream("1 0 0 rg 0 0 60 30 re f", "/Subtype/Form/BBox[0 0 60 30]")});
        if (one.form == "/Gone true") file.replace("/AcroForm", "/WasForm ");
        if (&one == cases) file.replace("startxref\n", "startxref\n1");  // damaged, but it can be mended
        const Shown shown(file, ".PDF");
        const QImage page = shown.draw({100, 100});
        std::string ink;
        for (int y = 0; y < page.height(); ++y)
            for (int x = 0; x < page.width(); ++x)
                if (qGreen(page.pixel(x, y)) < 100) {
                    ASSERT_TRUE(one.place.contains(x, y)) << one.field.constData();
                    ink = qRed(page.pixel(x, y)) > 200 ? "red" : "black";
                }
        EXPECT_EQ(ink, one.ink) << one.field.constData() << one.form.constData();
        EXPECT_EQ(shown.document->page(0).leftOut, "");
    }
}

/// Some programs leave it to readers how the lines and notes look that people put on a page.
TEST(Apart, DrawsRemarksThatDontSayHowTheyLook) {
    struct Case {
        QByteArray remark;
        QPoint ink;  ///< counted from above
        QByteArray page = {};
    };
    const Case cases[] = {
        {"/Line/Rect[0 0 0 0]/L[20 50 80 50]", {60, 50}},
        {"/Line/Rect[0 0 0 0]/L[20 50 80 50]/LE[/None/OpenArrow]", {74, 47}},
        {"/PolyLine/Vertices[20 50 80 50 80 90]", {80, 30}},
        {"/Polygon/Vertices[20 50 80 50 80 90 20 90]", {20, 30}},
        {"/FreeText/Rect[20 50 80 90]/DA(/F 40 Tf)/Contents(HHH)", {20, 30}},
        {"/FreeText/Rect[20 50 80 90]/CL[190 20 150 20]", {170, 80}},
        {"/Stamp/Rect[20 50 80 90]/Name/NotApproved", {50, 50}, "/Rotate 90"},
    };
    for (const Case& one : cases) {
        QByteArray file =
            pdfOf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[4 0 R]" + one.page + ">>",
                   "<</Type/Annot/C[1 0 0]/Subtype" + one.remark + ">>"});
        if (&one == cases) file.replace("startxref\n", "startxref\n1");  // damaged, but it can be mended
        const Shown shown(file, ".PDF");
        const QImage page = shown.draw(shown.document->page(0).size.toSize());
        const QRect around(one.ink - QPoint(1, 1), QSize(3, 3));
        int light = 255;
        for (int y = around.top(); y <= around.bottom(); ++y)
            for (int x = around.left(); x <= around.right(); ++x)
                light = qMin(light, qBlue(page.pixel(x, y)));
        EXPECT_LT(light, 170) << one.remark.constData();
        EXPECT_EQ(page.pixelColor(page.width() - 3, page.height() - 3), QColor(Qt::white));
    }
}

TEST(Apart, SaysWhatItLeavesOut) {
    const QByteArray form = pdfPage(square).replace("/Catalog", "/Catalog/NeedsRendering true/AcroForm<<>>");
    EXPECT_EQ(Shown(form, ".PDF").document->page(0).leftOut,
              "Not shown: the form, which has no fixed pages.");
    QByteArray newer = pdfPage(square);  // ends as newer programs write it
    newer.replace("trailer\n<<", "9 0 obj\n<</Type/XRef/W[1 2 1]/Length 0")
        .replace("startxref\n", "stream\n\nendstream\nendobj\nstartxref\n1");
    EXPECT_EQ(Shown(newer, ".PDF").document->page(0).beside,
              "Not shown: remarks and a form's values, if there are any (the file is damaged).");
    const QByteArray portfolio =
        pdfOf({"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(A-101.pdf)4 0 R]>>>>>>",
               "<</Type/Pages/Kids[3 0 R]/Count 1>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>",
               "<</Type/Filespec/F(A-101.pdf)/EF<</F 5 0 R>>>>", pdfStream("A drawing")});
    const drawing::Page cover = Shown(portfolio, ".PDF").document->page(0);
    EXPECT_EQ(cover.beside, "Not shown: 1 attached file.");
    EXPECT_EQ(cover.leftOut, "") << "which would be printed on the page";
    EXPECT_EQ(Shown(svg(svgSquare + "<image xlink:href=\"site.png\"/>"), ".SVG").document->page(0).leftOut,
              "Not shown: linked pictures.");
    EXPECT_EQ(Shown(svg(svgSquare + "<use href='title.svg#frame'/>"), ".SVG").document->page(0).leftOut,
              "Not shown: linked pictures.");
    const QByteArray sheets =
        svg("<n:view xmlns:n='http://www.inkscape.org/namespaces/inkscape'><n:page width='200' height='100'/>"
            "<n:page x='210' width='200' height='100'/></n:view>");
    EXPECT_EQ(Shown(sheets, ".SVG").document->page(0).leftOut, "Not shown: further pages.");
    EXPECT_EQ(Shown(svg("<text text-decoration='underline'>m<tspan "
                        "dy='-3'>2</tspan></text><text><textPath>A</textPath></text>"),
                    ".SVG")
                  .document->page(0)
                  .leftOut,
              "Not shown: lines under texts, how high some letters stand, texts along lines.");
    EXPECT_EQ(Shown(svg("<style>@import 'a.css';g:nth-child(2){fill:red}</style><path fill='lab(9 9 9)'/>"
                        "<rect width='min(9px, 1em)'/>"),
                    ".SVG")
                  .document->page(0)
                  .leftOut,
              "Not shown: linked styles, some styles, some colours, some sizes.");
    // Browsers show something else of each of these.
    for (const auto& [drawing, leftOut] :
         {std::pair("<style>@supports (fill:red) {rect {fill:red}}</style>", "some styles"),
          {"<style>@media (min-width:1px) {rect {fill:red}}</style>", "some styles"},
          {"<style>g {rect {fill:red}}</style>", "some styles"},
          {"<?xml-stylesheet href='a.css'?>", "linked styles"},
          {"<script>draw()</script>", "what changes by itself"},
          {"<g text-decoration='line-through'><text>900</text></g>", "which texts are struck out"},
          {"<rect><set attributeName='display' to='none'/></rect>", "what changes by itself"}})
        EXPECT_EQ(Shown(svg(drawing), ".SVG").document->page(0).leftOut,
                  QString("Not shown: %1.").arg(leftOut));
    EXPECT_EQ(Shown(svg("<g stroke='red' letter-spacing='0'><text style='letter-spacing:3px'>A</text></g>"
                        "<g style='stroke:none;filter:url(#soft)'><text>B</text></g>"),
                    ".SVG")
                  .document->page(0)
                  .leftOut,
              "Not shown: the outlines of letters, the spacing of letters, shadows and blurs.");

    const auto notes = [](const QByteArray& entries, const QByteArray& kind = "/Square/Contents(Too low)") {
        const QByteArray note = "<</Type/Annot/Rect[9 9 50 50]/Subtype" + kind + entries + ">>";
        return pdfOf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[" + note + note + "]>>"});
    };
    EXPECT_EQ(Shown(notes(""), ".PDF").document->page(0).leftOut, "Not shown: the texts of 2 notes.");
    EXPECT_EQ(Shown(notes("", "/3D"), ".PDF").document->page(0).leftOut,
              "Not shown: models that can be turned, or films.");
    // What a CAD program says of its own letters, which are drawn.
    EXPECT_EQ(Shown(notes("/T(SHX Text)"), ".PDF").document->page(0).leftOut, "");

    // Letters that are known by their places in a font alone.
    const QByteArray letters =
                         "<</Type/Font/BaseFont/Gothic/Subtype/Type0/Encoding/Identity-H/DescendantFonts"
                         "[<</Type/Font/Subtype/CIDFontType2/BaseFont/Gothic/CIDSystemInfo"
                         "<</Registry(Adobe)/Ordering(Identity)>>/FontDescriptor<<%>>>>]>>",
                     signs = "<</Type/Font/BaseFont/Gothic/Subtype/TrueType/FontDescriptor<</Flags 4%>>>>",
                     // A name like Gothic may lead to a font of this computer, which has them all.
        numbered = "<</Type/Font/BaseFont/Zzyx/Subtype/Type1/Encoding%>>",
                     lacking = "Letters may be wrong or missing: the file lacks the font Gothic.",
                     missing = QByteArray(lacking).replace("Gothic", "Zzyx");
    const QPair<QByteArray, QByteArray> fonts[] = {
        {QByteArray(letters).replace('%', ""), lacking},
        {QByteArray(letters).replace('%', "/FontFile2 4 0 R"), ""},
        {QByteArray(signs).replace('%', ""), lacking},
        {QByteArray(signs).replace('%', "/FontFile2 4 0 R"), ""},
        {QByteArray(signs).replace("/Flags 4%", "/Flags 32"), ""},
        {QByteArray(signs).replace('%', "").replace("Gothic",
                                                    QByteArray(100'000, 'x')),  // for windows to lay out
         QByteArray(lacking).replace("Gothic", QByteArray(60, 'x'))},
        {QByteArray(signs).replace('%', "").replace("Gothic", "This#C2#A0was_approved"),  // a sender's words
         QByteArray(lacking).replace("Gothic", "This")},
        // Those of western Europe are always there.
        {QByteArray(numbered).replace('%', "<</Differences[39/greaterequal]>>"), missing},
        {QByteArray(numbered).replace('%', "<</Differences[39/ccaron]>>/FontDescriptor<</Flags 32>>"),
         missing},
        {QByteArray(numbered).replace('%', "<</Differences[39/Zcaron 178/bullet/greaterequal]>>"), ""},
        {QByteArray(numbered).replace('%', "/MacRomanEncoding"), missing},
        {QByteArray(numbered).replace('%', "/WinAnsiEncoding"), ""},
        {QByteArray(numbered).replace("Zzyx", "Symbol").replace('%', "<</Differences[39/greaterequal]>>"),
         ""},
    };
    for (const auto& [font, leftOut] : fonts) {
        const Shown page(pdfPage("BT /F 20 Tf <0027B2> Tj 3 Tr <B3> Tj ET", "/Font<</F 5 0 R>>", {font}),
                         ".PDF");
        (void)page.draw();
        EXPECT_EQ(page.document->page(0).leftOut, QString(leftOut)) << font.constData();
    }

    // Packed with a sum at the end, which only a damaged one doesn't have; or never ended, as forms are that
    // somebody has filled in.
    const QByteArray whole = qCompress(square + QByteArray("\n0 0 m 9 9 l S").repeated(50)).mid(4);
    QByteArray damaged = whole;
    damaged[whole.size() / 2] = char(whole[whole.size() / 2] ^ 1);
    const char size = char(square.size());
    const QByteArray block = QByteArray("\x78\x01\0", 3) + size + '\0' + char(~size) + '\xff' + square;
    const QPair<QByteArray, const char*> streams[] = {
        {whole, ""},
        {block, ""},
        {damaged, "Not shown: a part of the page (it is damaged, or too long a scan)."},
        {block.chopped(9), "Not shown: a part of the page (it is damaged, or too long a scan)."}};
    for (const auto& [packed, leftOut] : streams) {
        const Shown page(pdfPage("/F Do", "/XObject<</F 5 0 R>>",
                                 {pdfStream(packed, "/Subtype/Form/BBox[0 0 200 100]/Filter/FlateDecode")}),
                         ".PDF");
        (void)page.draw();
        EXPECT_EQ(page.document->page(0).leftOut, leftOut);
    }
}

/// Many older documents lack them: readers have always had them.
TEST(Apart, DrawsTheSignsOfWindowsThatAPdfDocumentLacks) {
    const auto shown = [](const QByteArray& font) {
        const Shown page(pdfPage("BT /F 60 Tf 20 20 Td (Wm) Tj ET", "/Font<</F 5 0 R>>",
                                 {"<</Type/Font/Subtype" + font + ">>"}),
                         ".PDF");
        const QImage drawn = page.draw();
        EXPECT_EQ(page.document->page(0).leftOut, "") << font.constData();
        return drawn;
    };
    const QImage signs = shown("/Type1/BaseFont/Symbol");
    EXPECT_NE(signs, shown("/Type1/BaseFont/Helvetica"));
    for (const QByteArray font :
         {"/TrueType/BaseFont/SymbolMT/FontDescriptor<</Flags 4/FontName/SymbolMT>>",
          "/TrueType/BaseFont/SymbolMT/Encoding/WinAnsiEncoding/FontDescriptor<</Flags 4>>",
          "/TrueType/BaseFont/Symbol,Bold/Encoding/MacRomanEncoding", "/Type1/BaseFont/SymbolMT"})
        EXPECT_EQ(shown(font), signs) << font.constData();
}

TEST(Apart, SaysThatTheScanOfALongSectionIsLeftOut) {
    const QByteArray scan =
        "/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 1/Width 8/Height %"
        "/Filter/CCITTFaxDecode/DecodeParms<</K -1/Columns 8>>";
    for (const char* rows : {"65535", "65536"}) {
        const Shown shown(
            pdfPage("200 0 0 100 0 0 cm /I Do", "/XObject<</I 5 0 R>>",
                    {pdfStream(QByteArray(70'000 / 8, '\xff'), QByteArray(scan).replace('%', rows))}),
            ".PDF");
        (void)shown.draw();
        EXPECT_EQ(shown.document->page(0).leftOut.isEmpty(), rows == QByteArray("65535")) << rows;
    }
}

/// Scanners and cameras put the profile of a screen into grey pictures, too.
TEST(Apart, DrawsGreyPicturesWithTheProfileOfAScreen) {
    QByteArray profile(3144, 0);
    profile.replace(16, 4, "RGB ").replace(400, 17, "sRGB IEC61966-2.1");
    const QByteArray picture =
        "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace[/ICCBased 6 0 R]";
    const Shown shown(pdfPage("200 0 0 100 0 0 cm /I Do", "/XObject<</I 5 0 R>>",
                              {pdfStream("\x60", picture), pdfStream(profile, "/N 1")}),
                      ".PDF");
    EXPECT_EQ(shown.draw().pixelColor(90, 90), QColor(0x60, 0x60, 0x60));
}

TEST(Apart, PrintsTheLayersThatAreMeantForPrints) {
    const QByteArray layer = "<</Type/OCG/Name(L)/Usage<</View<</ViewState/%1>>/Print<</PrintState/%2>>>>>>",
                     layers =
                         "/OCProperties<</OCGs[5 0 R 6 0 R]/D<</AS[<</Event/View/Category[/View]"
                         "/OCGs[5 0 R 6 0 R]>><</Event/Print/Category[/Print]/OCGs[5 0 R 6 0 R]>>]>>>>";
    const auto shownOn = [&](const char* screen, const char* print) {
        return QByteArray(layer).replace("%1", screen).replace("%2", print);
    };
    const QByteArray half = "/Subtype/Form/BBox[0 0 100 100]",
                     stamps =
                         "/Annots[<</Type/Annot/Subtype/Stamp/F 4/OC 5 0 R/Rect[0 0 100 100]/AP<</N 7 0 R>>>>"
                         "<</Type/Annot/Subtype/Stamp/F 4/OC 6 0 R/Rect[100 0 200 100]/AP<</N 8 0 R>>>>]";
    for (const bool stamped : {false, true}) {
        const Shown shown(
            pdfPage(stamped
                        ? ""
                        : "/OC/A BDC 1 0 0 rg 0 0 100 100 re f EMC /OC/B BDC 0 0 1 rg 100 0 100 100 re f EMC",
                    "/Properties<</A 5 0 R/B 6 0 R>>",
                    {shownOn("ON", "OFF"), shownOn("OFF", "ON"), pdfStream("1 0 0 rg 0 0 100 100 re f", half),
                     pdfStream("0 0 1 rg 0 0 100 100 re f", half)})
                .replace("<</Type/Catalog", "<</Type/Catalog" + layers)
                .replace("/Contents", (stamped ? stamps : QByteArray()) + "/Contents"),
            ".PDF");
        for (const bool printed : {false, true}) {
            const QImage picture = shown.draw({200, 100}, {}, 0, {.printed = printed});
            EXPECT_EQ(picture.pixelColor(50, 50), QColor(printed ? Qt::white : Qt::red)) << stamped;
            EXPECT_EQ(picture.pixelColor(150, 50), QColor(printed ? Qt::blue : Qt::white)) << stamped;
        }
    }
}

TEST(Apart, PrintsStampsThatAreMeantForPrints) {
    for (const char* kind : {"/Stamp", "/Widget/FT/Tx/T(a)"}) {
        const Shown shown(
            pdfPage("", "", {pdfStream("1 0 0 rg 0 0 200 100 re f", "/Subtype/Form/BBox[0 0 200 100]")})
                .replace("/Contents",
                         QByteArray("/Annots[<</Type/Annot/Rect[0 0 200 100]/F 36/AP<</N 5 0 R>>/Subtype") +
                             kind + ">>]/Contents"),
            ".PDF");
        for (const bool printed : {false, true})
            EXPECT_EQ(shown.draw({200, 100}, {}, 0, {.printed = printed}).pixelColor(50, 50),
                      QColor(printed ? Qt::red : Qt::white))
                << kind;
    }
}

TEST(Apart, ShowsNoRemarksOnLayersThatAreOff) {
    // The second layer is off.
    const std::pair<const char*, bool> layers[] = {
        {"5 0 R", true},
        {"6 0 R", false},
        {"<</Type/OCMD/OCGs[5 0 R 6 0 R]>>", true},
        {"<</Type/OCMD/OCGs[5 0 R 6 0 R]/P/AllOn>>", false},
        {"<</Type/OCMD/OCGs 6 0 R/P/AllOff>>", true},
    };
    for (const char* kind : {"/Stamp", "/Widget/FT/Tx/T(a)"})
        for (const auto& [layer, isShown] : layers) {
            const QByteArray remark =
                QByteArray("/Annots[<</Type/Annot/Rect[0 0 200 100]/AP<</N 7 0 R>>/Subtype") + kind + "/OC " +
                layer + ">>]";
            const Shown shown(
                pdfPage("", "",
                        {"<</Type/OCG/Name(A)>>", "<</Type/OCG/Name(B)>>",
                         pdfStream("1 0 0 rg 0 0 200 100 re f", "/Subtype/Form/BBox[0 0 200 100]")})
                    .replace(
                        "<</Type/Catalog",
                        "<</Type/Catalog/AcroForm<<>>/OCProperties<</OCGs[5 0 R 6 0 R]/D<</OFF[6 0 R]>>>>")
                    .replace("/Contents", remark + "/Contents"),
                ".PDF");
            EXPECT_EQ(shown.draw({200, 100}).pixelColor(50, 50), QColor(isShown ? Qt::red : Qt::white))
                << kind << ' ' << layer;
        }
}

TEST(Apart, KnowsHowLargeTheUnitsOfAPageAre) {
    EXPECT_EQ(Shown(pdfPage(square), ".PDF").document->page(0).perInch, 72);
    const QByteArray large =
        pdfPage(square).replace("/MediaBox[0 0 200 100]", "/MediaBox[0 0 20 10]/UserUnit 2.5");
    EXPECT_EQ(Shown(large, ".PDF").document->page(0).perInch, 28.8);
}

TEST(Apart, TurnsAndCutsPagesAsADocumentSays) {
    QByteArray content = pdfPage("1 0 0 rg 110 10 40 20 re f 0 0 1 rg 150 10 40 20 re f");
    content.replace("/MediaBox[0 0 200 100]", "/MediaBox[0 0 200 100]/CropBox[100 0 200 50]/Rotate 90");
    const Shown shown(content, ".PDF");
    ASSERT_EQ(shown.document->page(0).size, QSizeF(50, 100));
    // Turned clockwise, what was at the left is at the top, and what was at the bottom at the left.
    const QImage all = shown.draw({50, 100}), part = shown.draw({50, 100}, {10, 40, 25, 50});
    EXPECT_EQ(all.pixelColor(20, 30), QColor(Qt::red));
    EXPECT_EQ(all.pixelColor(20, 70), QColor(Qt::blue));
    EXPECT_EQ(all.pixelColor(40, 70), QColor(Qt::white));
    EXPECT_EQ(part.pixelColor(20, 10), QColor(Qt::red));
    EXPECT_EQ(part.pixelColor(20, 60), QColor(Qt::blue));
    EXPECT_EQ(part.pixelColor(47, 60), QColor(Qt::white));
}

TEST(Apart, KnowsHowLargeAnSvgDrawingIsOnPaper) {
    const struct {
        const char* size;
        double width, perInch;
    } cases[] = {{"width='25.4mm' height='1in'", 96, 96},
                 {"width='2.54cm' height='72pt'", 96, 96},
                 {"width='300' height='20px'", 300, 96},
                 {"", 200, 0},
                 {"width='100%' height='100%'", 200, 0}};
    for (const auto& [size, width, perInch] : cases) {
        const Shown shown(svg(svgSquare, size), ".SVG");
        const drawing::Page page = shown.document->page(0);
        EXPECT_NEAR(page.size.width(), width, 0.001) << size;
        EXPECT_EQ(page.perInch, perInch) << size;
    }
}

/// Each drawing looks like the other, which is made of nothing but plain shapes.
TEST(Apart, DrawsAllThatSvgDrawingsAreMadeOf) {
    const struct {
        const char *what, *drawing, *same;
    } cases[] = {
        {"letters that came from a PDF document",
         "<defs><g><symbol overflow='visible' id='a'><path d='M0 0h10v-10z'/></symbol></g></defs>"
         "<g fill='red'><use xlink:href='#a' x='20' y='50'/><use href='#a' x='40' y='50'/></g>",
         "<path fill='red' d='M20 50h10v-10z M40 50h10v-10z'/>"},
        {"symbols in any size, defined later",
         "<use xlink:href='#a' x='20' y='20' width='40' height='40'/>"
         "<symbol id='a' viewBox='5 5 10 10'><rect x='5' y='5' width='5' height='10'/></symbol>",
         "<rect x='20' y='20' width='20' height='40'/>"},
        {"arrowheads",
         "<marker id='a' orient='auto-start-reverse' refX='4' refY='2' markerWidth='4' markerHeight='4'>"
         "<path d='M0 0h4v4h-4z' fill='context-stroke'/></marker>"
         "<path d='M50 50h60' stroke='blue' stroke-width='2' marker-start='url(#a)'"
         " style='marker-end:url(#a)'/>",
         "<path d='M50 46h60v8h-60z' fill='blue'/><path d='M58 46h44v3h-44zM58 51h44v3h-44z' fill='white'/>"},
        {"a mark on a corner, between both lines",
         "<marker id='a' orient='auto' markerUnits='userSpaceOnUse' markerWidth='30' markerHeight='30'>"
         "<rect width='20' height='10'/></marker>"
         "<path d='M20 60L60 20L100 60' fill='none' stroke='white' marker-mid='url(#a)'/>",
         "<rect x='60' y='20' width='20' height='10'/>"},
        {"hatches",
         "<pattern id='a' patternUnits='userSpaceOnUse' width='5' height='10'>"
         "<path d='M0 0h1' marker-end='url(#m)'/><rect width='5' height='5' fill='red'/></pattern>"
         "<pattern id='b' xlink:href='#a' patternTransform='scale(2)'/>"
         "<marker id='m'><rect width='9' height='9'/></marker>"
         "<rect x='20' y='20' width='50' height='40' fill='url(#b)'/>",
         "<path d='M20 20h50v10h-50z M20 40h50v10h-50z' fill='red'/>"},
        {"hatches whose lines are as wide as those around them",
         "<g stroke-width='10'><pattern id='a' patternUnits='userSpaceOnUse' width='5' height='20'>"
         "<path d='M0 5h5' stroke='red'/></pattern></g>"
         "<rect x='20' y='20' width='50' height='40' fill='url(#a)' stroke-width='1'/>",
         "<path d='M20 20h50v10h-50z M20 40h50v10h-50z' fill='red'/>"},
        {"hatches of which a part is clipped, and another masked",
         "<clipPath id='c'><path d='M0 0h10v10h-10z'/></clipPath>"
         "<mask id='m'><path d='M20 0h10v10h-10z' fill='white'/></mask>"
         "<pattern id='a' patternUnits='userSpaceOnUse' width='40' height='20'>"
         "<g clip-path='url(#c)'><rect width='20' height='20' fill='red'/></g>"
         "<g mask='url(#m)'><rect width='40' height='20' fill='blue'/></g></pattern>"
         "<rect width='80' height='20' fill='url(#a)'/>",
         "<path d='M0 0h10v10h-10z M40 0h10v10h-10z' fill='red'/>"
         "<path d='M20 0h10v10h-10z M60 0h10v10h-10z' fill='blue'/>"},
        {"clipped parts, with and without an outline",
         "<style>.a{clip-path:url(#a)} .b{clip-path:url(#none);fill:red}</style>"
         "<clipPath id='a'><path d='M20 20h30v20h-30z'/><path d='M20 30h30v20h-30z'/></clipPath>"
         "<g class='a'><circle cx='40' cy='40' r='90'/></g><rect class='b' x='90' width='9' height='9'/>",
         "<rect x='20' y='20' width='30' height='30'/><rect x='90' width='9' height='9' fill='red'/>"},
        {"areas within open lines",
         "<clipPath id='a'><polyline points='100,20 130,20 130,50 100,50'/></clipPath>"
         "<circle cx='120' cy='40' r='90' clip-path='url(#a)'/>"
         "<polyline points='20,20 60,20 60,50 20,50' fill='blue' fill-opacity='.2' stroke='red'/>",
         "<rect x='100' y='20' width='30' height='30'/>"
         "<path d='M20 20h40v30h-40' fill='blue' fill-opacity='.2' stroke='red'/>"},
        {"masks",
         "<mask id='a'><path d='M20 20h30v30h-30z' fill='white'/></mask>"
         "<mask id='b'><g filter='url(#f)'><path d='M90 20h30v30h-30z'/></g></mask>"
         "<mask id='c' style='mask-type:alpha'><path d='M140 20h30v30h-30z'/></mask>"
         "<g mask='url(#a)'><circle cx='40' cy='40' r='90'/></g>"
         "<circle cx='100' cy='40' r='90' mask='url(#b)'/><circle cx='150' cy='40' r='90' mask='url(#c)'/>",
         "<path d='M20 20h30v30h-30z M90 20h30v30h-30z M140 20h30v30h-30z'/>"},
        {"what leads somewhere, moved and coloured as a whole",
         "<a id='a' transform='translate(20 20)' fill='red' xlink:href='b.pdf'><rect width='9' "
         "height='9'/></a>"
         "<use xlink:href='#a' x='30'/>",
         "<path d='M20 20h9v9h-9z M50 20h9v9h-9z' fill='red'/>"},
        {"drawings in the drawing",
         "<svg x='20' y='20' width='30' height='30' viewBox='0 0 3 3'><circle r='9'/></svg>",
         "<rect x='20' y='20' width='30' height='30'/>"},
        {"pictures that are cut at their frame",
         "<image x='20' y='20' width='20' height='20' preserveAspectRatio='xMinYMin slice' "
         "xlink:href='data:image/svg+xml,&lt;svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 4 1\">"
         "&lt;path d=\"M0 0h4v1h-4z\" fill=\"red\"/>&lt;path d=\"M2 0h2v1h-2z\"/>&lt;/svg>'/>",
         "<rect x='20' y='20' width='20' height='20' fill='red'/>"},
        {"shapes that a style moves and turns",
         "<style>.a{transform:translate(10px, .25in) scaleX(2)}</style><rect class='a' width='10' "
         "height='10'/>"
         "<rect x='60' y='20' width='10' height='10' style='transform:rotate(90deg);transform-origin:50% "
         "50px'/>",
         "<path d='M10 24h20v10h-20z M120 10h10v10h-10z'/>"},
        {"a text that is placed by its middle",
         "<g font-size='10' font-family='Arial'><text x='20' y='20' dominant-baseline='central'>A</text></g>",
         "<g font-size='10' font-family='Arial'><text x='20' y='23.5'>A</text></g>"},
        {"shades around a middle",
         "<linearGradient id='b'><stop stop-color='red'/><stop offset='1'/></linearGradient>"
         "<radialGradient id='a' xlink:href='#b'/><radialGradient id='c' r='50%' xlink:href='#b'/>"
         "<rect width='50' height='50' fill='url(#a)'/><rect x='60' width='50' height='50' fill='url(#c)'/>",
         "<radialGradient id='a' cx='.5' cy='.5' r='.5'><stop stop-color='red'/><stop offset='1'/>"
         "</radialGradient><path d='M0 0h50v50h-50z' fill='url(#a)'/>"
         "<path d='M60 0h50v50h-50z' fill='url(#a)'/>"},
        {"lines without gaps, and dots",
         "<g stroke='red' stroke-width='4'><path d='M20 20h60' stroke-dasharray='0'/>"
         "<path d='M20 40h60' style='stroke-dasharray:0px, 0px'/>"
         "<path d='M50 60h30' stroke-dasharray='0 90' stroke-linecap='square'/></g>",
         "<g stroke='red' stroke-width='4'><path d='M20 20h60M20 40h60'/>"
         "<path d='M50 60h30' stroke-dasharray='.01 90' stroke-linecap='square'/></g>"},
        {"lines that only a scale makes thin",
         "<path transform='scale(.0001)' stroke='red' stroke-width='40000' d='M200000 200000h600000'/>",
         "<path stroke='red' stroke-width='4' d='M20 20h60'/>"},
        {"lines of a text",
         "<style>.a{font-size:10px;font-family:Arial}</style><text class='a' x='20' "
         "y='20'><title>tip</title>one"
         "<tspan x='30' dy='1.5em'>two</tspan><tspan x='40 60' y='60' fill='red'>34</tspan>"
         "<tspan><tspan x='100' y='70' text-anchor='end'><tspan fill='red'>5</tspan></tspan>"
         "</tspan></text>",
         "<g font-size='10' font-family='Arial'><text x='20' y='20'>one</text><text x='30' y='35'>two</text>"
         "<text x='40' y='60' fill='red'>3</text><text x='60' y='60' fill='red'>4</text>"
         "<text x='100' y='70' text-anchor='end' fill='red'>5</text></g>"},
        {"lengths with units",
         "<g font-size='7.5pt'><circle cx='1in' cy='50%' r='1em' stroke='red' stroke-width='.75pt'/>"
         "<rect x='25.4mm' y='1.5pc' width='10%' height='calc((5mm + 1.35mm) * 2 / 2)'"
         " style='fill:blue'/>"
         "<line x1='10%' y1='1in' x2='3in' y2='1in' stroke='red' style='stroke-width:4px'/>"
         "<text x='.25in' y='1em' style='font:italic bold 150%/2 Arial, sans-serif'>A</text></g>",
         "<circle cx='96' cy='50' r='10' stroke='red' stroke-width='1'/>"
         "<rect x='96' y='24' width='20' height='24' fill='blue'/>"
         "<path d='M20 96H288' stroke='red' stroke-width='4'/>"
         "<text x='24' y='15' font-size='15' font-family='Arial' font-style='italic' "
         "font-weight='bold'>A</text>"},
        {"colours in every form",
         "<g stroke='none' fill='#00f8'><path d='M0 0h9v9z'/><path d='M10 0h9v9z' fill='hsl(0 100% "
         "50%)'/></g>"
         "<path d='M20 0h9v9z' fill='rgba(255,0,0,.2)'/><path d='M30 0h9v9z' fill='url(#none) "
         "rgb(0%,0%,100%)'/>"
         "<path d='M40 0h9v9z' fill='light-dark(var(--a, red), blue)'/><path d='M50 0h9v9z' fill='#f7a300'/>"
         "<path d='M60 0h9v9z' style='fill:red;fill:color(display-p3 0 1 0)'/><marker id='composed'/>",
         "<path d='M0 0h9v9z' fill='blue' fill-opacity='.533333'/><path d='M10 0h9v9z M60 0h9v9z' "
         "fill='red'/>"
         "<path d='M20 0h9v9z' fill='red' fill-opacity='.2'/><path d='M30 0h9v9z' fill='blue'/>"
         "<path d='M40 0h9v9z' fill='red'/><path d='M50 0h9v9z' fill='#f7a320'/>"},
        {"what stands in for formatted texts",
         "<switch><foreignObject width='9' height='9'><p>A</p></foreignObject><text x='20' y='20'>A<tspan "
         "x='20' y='40'>B</tspan></text></switch>"
         "<switch><rect systemLanguage='none' width='9' height='9'/><rect width='9' height='5'/></switch>",
         "<text x='20' y='20'>A</text><text x='20' y='40'>B</text><rect width='9' height='5'/>"},
        {"dots",
         "<line transform='scale(4)' stroke='red' stroke-width='2' stroke-linecap='square' x1='12' y1='12' "
         "x2='12' y2='12'/>",
         "<rect x='44' y='44' width='8' height='8' fill='red'/>"},
        {"style sheets",
         "<style>/* } */ *[layerid=\"1\"], #b {stroke:red} line{stroke:blue!important;stroke-width:3}"
         "@media print{line{stroke:none}} g.a > * + path{fill:red} g path:not(g){fill:blue}</style>"
         "<path layerid='1' d='M0 9h90'/><line id='b' y1='20' x2='90' y2='20' style='stroke:red'/>"
         "<g class='b a'><path/><path d='M0 50h9v9z'/><g><path d='M20 50h9v9z'/></g></g>",
         "<path stroke='red' d='M0 9h90'/><path stroke='blue' stroke-width='3' d='M0 20h90'/>"
         "<path d='M0 50h9v9z' fill='red'/><path d='M20 50h9v9z' fill='blue'/>"},
    };
    for (const auto& [what, drawing, same] : cases) {
        const Shown shown(svg(drawing), ".SVG"), plain(svg(same), ".SVG");
        EXPECT_EQ(shown.draw({200, 100}), plain.draw({200, 100})) << what;
        EXPECT_NE(shown.draw({200, 100}), Shown(svg(""), ".SVG").draw({200, 100})) << what;
        EXPECT_EQ(shown.document->page(0).leftOut, "") << what;
    }
    // A sheet that was scanned and drawn on; and one that nobody has room for.
    const auto scan = [](QSize size, const QRect& ink) {
        QImage paper(size, QImage::Format_Mono);
        paper.fill(1);
        QPainter(&paper).fillRect(ink, Qt::black);
        QBuffer png;
        paper.save(&png, "PNG");
        return Shown(svg("<image width='200' height='100' preserveAspectRatio='none' "
                         "xlink:href='data:image/png;base64," +
                         png.data().toBase64() + "'/>" + svgSquare),
                     ".SVG");
    };
    const QImage sheet = scan({9920, 7016}, {0, 0, 4960, 3508}).draw({200, 100});
    EXPECT_EQ(sheet.pixelColor(90, 40), QColor(Qt::black));
    EXPECT_EQ(sheet.pixelColor(110, 40), QColor(Qt::white));
    EXPECT_EQ(sheet.pixelColor(30, 30), QColor(Qt::blue));
    EXPECT_EQ(scan({20000, 20000}, {}).document->page(0).leftOut, "Not shown: some pictures.");
    const QImage wall = scan({2000, 1000}, {1000, 0, 2, 1000}).draw({200, 100});
    EXPECT_LT(qGray(wall.pixel(100, 50)), 220) << "a thin line turns grey, but is there";
    // Without a view box, lengths count from the corner of the page.
    const QByteArray sized = svg(svgSquare, "width='200' height='100'").replace("viewBox", "class");
    EXPECT_EQ(Shown(sized, ".SVG").draw({200, 100}), Shown(svg(svgSquare), ".SVG").draw({200, 100}));
    // A drawing need not be in the middle of its page.
    const Shown aside(svg(svgSquare, "width='400' height='100' preserveAspectRatio='xMinYMin'"), ".SVG");
    EXPECT_EQ(aside.draw({200, 100}, {0, 0, 200, 100}), Shown(svg(svgSquare), ".SVG").draw({200, 100}));
    // Hatches have the same size in letters and in shapes.
    const QImage letters =
        Shown(svg("<pattern id='a' patternUnits='userSpaceOnUse' width='200' height='100'>"
                  "<rect width='100' height='100' fill='red'/><rect x='100' width='100' height='100' "
                  "fill='blue'/></pattern><text x='20' y='90' font-size='90' fill='url(#a)'>MMM</text>"),
              ".SVG")
            .draw({200, 100});
    for (int x = 0; x < 200; ++x) {
        const QColor ink = letters.pixelColor(x, 60);
        EXPECT_TRUE(x < 99 ? ink.red() == 255 : x < 101 || ink.blue() == 255) << x;
    }
}

/// Letters that are drawn with strokes have such points.
TEST(Apart, DrawsTheDotsOfAnSvgDrawing) {
    const char* const dots[] = {"<path d='M0 0h9M50 50L50 50M190 0v9'/>",
                                "<path d='M50,50 50,50'/>",
                                "<path d='m50 50l0 0m90-50v9'/>",
                                "<path d='M 50 50 H 50'/>",
                                "<path d='M5e1 50.0h0.0'/>",
                                "<path d='M50 50z'/>",
                                "<polyline points='50,50 50,50'/>",
                                "<line x1='50' y1='50' x2='50' y2='50'/>"};
    for (const QByteArray dot : dots) {
        const QImage page =
            Shown(svg("<g fill='none' stroke='red' stroke-width='20' stroke-linecap='round'>" + dot + "</g>"),
                  ".SVG")
                .draw({200, 100});
        EXPECT_EQ(page.pixelColor(50, 50), QColor(Qt::red)) << dot.constData();
        EXPECT_EQ(page.pixelColor(80, 50), QColor(Qt::white)) << dot.constData();
    }
    const Shown lines(svg("<path d='M50 50L50 500M5 0L50 0 0 0' stroke='red' stroke-width='20'/>"), ".SVG");
    EXPECT_EQ(lines.draw({200, 100}).pixelColor(50, 90), QColor(Qt::red)) << "this is no dot";
    const Shown moves(svg("<path d='M50 5m100 0m0 10v500' stroke='red' stroke-width='20'/>"), ".SVG");
    EXPECT_EQ(moves.draw({200, 100}).pixelColor(150, 50), QColor(Qt::red)) << "nor is this";
}

TEST(Apart, HidesWhatAnSvgDrawingHidesOfATextAlone) {
    for (const QByteArray hidden : {"display='none'", "visibility='hidden'", "fill-opacity='0'"}) {
        const QImage page =
            Shown(svg("<text y='90' font-size='90'>.<tspan " + hidden + ">HH</tspan></text>"), ".SVG")
                .draw({200, 100});
        for (int x = 40; x < 200; ++x)
            ASSERT_EQ(page.pixelColor(x, 60), QColor(Qt::white)) << hidden.constData();
    }
}

/// Programs of Windows write letters by their places in a face: F057 is an ohm.
TEST(Apart, DrawsTheSignsOfWindowsInAnSvgDrawing) {
    const auto text = [](const QByteArray& face, const QByteArray& letters) {
        return svg("<g font-size='40' font-family=\"" + face + "\"><text x='9' y='60'><tspan>" + letters +
                   "</tspan></text></g>");
    };
    const QImage signs = Shown(text("Symbol", "&#x3A9;&#x3BC;&#x2265;"), ".SVG").draw({200, 100});
    EXPECT_NE(signs, Shown(text("Symbol", ""), ".SVG").draw({200, 100}));
    for (const QByteArray face : {"Symbol", "'symbol', serif", "Standard Symbols PS"}) {
        for (const QByteArray letters : {"&#xF057;&#xF06D;&#xF0B3;", "Wm&#xB3;"}) {
            const Shown page(text(face, letters), ".SVG");
            EXPECT_EQ(page.draw({200, 100}), signs) << face.constData();
            EXPECT_EQ(page.document->page(0).leftOut, "");
        }
    }
    EXPECT_EQ(Shown(text("Zzyx", "&#xF0FC;"), ".SVG").document->page(0).leftOut, "Not shown: some signs.");
    EXPECT_EQ(Shown(text("Zzyxdings", "\xC3\xBC"), ".SVG").document->page(0).leftOut,
              "Not shown: some signs.")
        << "a tick";
}

/// Plots of circuit boards count in millionths of a millimetre.
TEST(Apart, SvgDrawingsLookTheSameInAnyUnit) {
    const auto drawnIn = [](double unit) {
        const auto sized = [unit](QByteArray text) {
            for (const int length : {4, 5, 8, 10, 20, 30, 60, 100, 200})
                text.replace('<' + QByteArray::number(length) + '>',
                             QByteArray::number(length * unit, 'f', 0));
            return text;
        };
        return Shown(svg(sized("<marker id='a'><path d='M0 0h3v3z'/></marker><clipPath id='b'>"
                               "<path d='M0 0H<100>V<100>H0z'/></clipPath>"
                               "<g fill='none' stroke='red' stroke-width='<4>'><path d='M<10> <10>H<60>'/>"
                               "<path d='M<10> <20>H<200>' stroke-dasharray='<8> <5>' "
                               "marker-start='url(#a)'/></g>"
                               "<g font-size='<20>' font-family='Arial'><text x='<10>' y='<60>'>A"
                               "<tspan font-size='<30>'>B</tspan><tspan x='<100>' dy='1em'>C</tspan></text>"
                               "<text transform='translate(<60> <30>)' clip-path='url(#b)' "
                               "y='<20>'>DEFG</text></g>"))
                         .replace("0 0 200 100", sized("0 0 <200> <100>")),
                     ".SVG")
            .draw({400, 200});
    };
    const QImage usual = drawnIn(1);
    for (const double unit : {1e3, 1e6}) {
        const QImage fine = drawnIn(unit);
        int differ = 0;
        for (int y = 0; y < usual.height(); ++y)
            for (int x = 0; x < usual.width(); ++x)
                differ += std::abs(qGray(usual.pixel(x, y)) - qGray(fine.pixel(x, y))) > 40;
        EXPECT_EQ(differ, 0) << unit;
    }
}

TEST(Apart, LoadsNothingFromOutsideAFile) {
    const Shown picture(svg(svgSquare), ".SVG");
    const QString red = picture.path("red.png"), style = picture.path("style.css");
    QImage all(20, 20, QImage::Format_RGB32);
    all.fill(Qt::red);
    ASSERT_TRUE(all.save(red));
    QFile css(style);
    ASSERT_TRUE(css.open(QFile::WriteOnly) && css.write("rect { fill: red }") > 0);
    css.close();
    QBuffer within;
    all.save(&within, "PNG");

    const auto image = [](const QByteArray& link) {
        return svg("<image width=\"200\" height=\"100\" xlink:href=\"" + link + "\"/>");
    };
    const QRgb white = qRgb(255, 255, 255);
    EXPECT_EQ(Shown(image(red.toUtf8()), ".SVG").draw().pixel(90, 90), white);
    EXPECT_EQ(Shown(image("file://" + red.toUtf8()), ".SVG").draw().pixel(90, 90), white);
    EXPECT_EQ(Shown(image("data:image/png;base64," + within.data().toBase64()), ".SVG").draw().pixel(90, 90),
              qRgb(255, 0, 0));
    // The same of a drawing that stands in the file as a picture, whatever it is called.
    const QByteArray drawing =
        svg("<rect width='50' height='100'/><image x='50' width='150' height='100' "
            "preserveAspectRatio='none' xlink:href='" +
            red.toUtf8() + "'/>");
    for (const char* type : {"svg+xml", "png"}) {
        const Shown shown(image("data:image/" + QByteArray(type) + ";base64," + drawing.toBase64()), ".SVG");
        EXPECT_EQ(shown.document->page(0).leftOut, "Not shown: linked pictures.") << type;
        EXPECT_EQ(shown.draw().pixel(20, 90), qRgb(0, 0, 0)) << type;
        EXPECT_EQ(shown.draw().pixel(150, 90), white) << type;
    }
    const QByteArray sheet = "<?xml-stylesheet type=\"text/css\" href=\"" + style.toUtf8() + "\"?>";
    EXPECT_EQ(Shown(sheet + svg("<rect width=\"200\" height=\"100\"/>"), ".SVG").draw().pixel(90, 90),
              qRgb(0, 0, 0));
}

TEST(Apart, SaysWhatIsWrongWithAFile) {
    QByteArray copies = "<g id=\"n0\"><path/></g>";
    for (int n = 1; n < 12; ++n)
        copies += "<g id=\"n" + QByteArray::number(n) + "\">" +
                  QByteArray("<use xlink:href=\"#n" + QByteArray::number(n - 1) + "\"/>").repeated(10) +
                  "</g>";
    QByteArray laughs = "<!DOCTYPE svg [<!ENTITY l0 \"ha\">";
    for (int n = 1; n < 12; ++n)
        laughs += "<!ENTITY l" + QByteArray::number(n) + " \"" +
                  QByteArray("&l" + QByteArray::number(n - 1) + ";").repeated(10) + "\">";
    const QByteArray locked = "/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<" +
                              QByteArray("5a").repeated(32) + ">/U<" + QByteArray("a5").repeated(32) + ">>>";

    const struct {
        QByteArray content;
        const char *extension, *message;
    } cases[] = {
        {"", ".PDF", "The PDF document is damaged."},
        {"%PDF-1.4\nand no more", ".PDF", "The PDF document is damaged."},
        {pdfPage(square, {}, {}, locked), ".PDF",
         "The PDF document is protected: it can only be read with its password."},
        {pdfOf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[2 0 R 2 0 R]/Count 2000000000>>"}),
         ".PDF", "The PDF document is damaged."},
        {"", ".SVG", "The SVG drawing is damaged in line 1."},
        {svg(svgSquare).left(150), ".SVG", "The SVG drawing is damaged in line 1."},
        {svg(copies), ".SVG", "The SVG drawing repeats itself too often."},
        {svg("<g id=\"a\"><use xlink:href=\"#a\"/></g>"), ".SVG", "The SVG drawing contains itself."},
        {svg(QByteArray("<g>").repeated(100'000)), ".SVG", "The SVG drawing is nested too deeply."},
        {svg(svgSquare, "width='1e300mm' height='5'"), ".SVG",
         "Page 1 has no size in which it can be shown."},
        {laughs + "]>" + svg("<text>&l11;</text>"), ".SVG", "The SVG drawing is damaged in line 1."},
    };
    for (const auto& [content, extension, message] : cases)
        EXPECT_EQ(said([&, extension = extension, content = content] { Shown(content, extension); }),
                  message);

    const QTemporaryDir folder;
    for (const QString extension : {".PDF", ".SVG"}) {
        const QString pipe = folder.filePath("pipe" + extension);
        ASSERT_EQ(::mkfifo(QFile::encodeName(pipe).constData(), 0600), 0);
        EXPECT_EQ(said([&] { (void)drawing::formatOf(pipe, extension)->open(pipe, {}); }),
                  "The file can't be read: It is no ordinary file")
            << "nothing ever comes from it";
    }
}

TEST(Apart, EndsOverAPageThatTakesTooLongAndGoesOnWithTheNext) {
    const Shown shown(endless(), ".PDF");
    QElapsedTimer waited;
    waited.start();
    EXPECT_EQ(said([&] { (void)shown.draw(); }), "The file is damaged, or too large to be shown.");
    EXPECT_GT(waited.elapsed(), 8'000) << "small files may hold large scans, and maps full of hatches";
    EXPECT_LT(waited.elapsed(), 40'000) << "with a busy machine in mind: alone it takes ten seconds";
    EXPECT_EQ(shown.document->page(0).size, QSizeF(200, 100));
    EXPECT_EQ(Shown(pdfPage(square), ".PDF").draw({200, 100}).pixel(35, 35), qRgb(0, 0, 255));
}

/// As the system does where memory is short.
TEST(Apart, GoesOnWhenItsReaderWasEndedMeanwhile) {
    const auto endReaders = [] {
        for (QDirIterator threads("/proc/self/task", QDir::Dirs | QDir::NoDotAndDotDot); threads.hasNext();) {
            QFile children(threads.next() + "/children");
            if (!children.open(QFile::ReadOnly)) continue;
            for (const QByteArray& child : children.readAll().simplified().split(' ')) {
                const QString program = "/proc/" + child + "/exe";
                if (!QFile::symLinkTarget(program).endsWith("/vlmarkreader")) continue;
                ::kill(child.toInt(), SIGKILL);
                EXPECT_EQ(::waitid(P_PID, id_t(child.toInt()), nullptr, WEXITED | WNOWAIT), 0);
            }
        }
    };
    const auto colour = [](const Shown& shown) { return shown.draw({200, 100}).pixel(35, 35); };
    const QRgb blue = qRgb(0, 0, 255);
    const Shown shown(pdfPage(square), ".PDF");
    EXPECT_EQ(colour(shown), blue);
    endReaders();
    EXPECT_EQ(colour(shown), blue);
    EXPECT_EQ(colour(Shown(pdfPage(square), ".PDF")), blue);
    endReaders();  // also the one that waits for the next file
    EXPECT_EQ(colour(Shown(pdfPage(square), ".PDF")), blue);
}

TEST(Apart, StopsWhenNobodyWaitsAnyMore) {
    const Shown shown(endless(), ".PDF");
    drawing::Stop stop;
    std::thread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        stop.ask();
    });
    QElapsedTimer waited;
    waited.start();
    (void)shown.draw({200, 100}, {}, 0, {}, stop);  // would be a Failure, had the page taken its full time
    EXPECT_LT(waited.elapsed(), 10'000);
    user.join();
    EXPECT_EQ(shown.document->page(0).size, QSizeF(200, 100));
}

/// Files with a few wrong bytes, or cut off: they are drawn, or a Failure says why not.
TEST(Apart, OutlivesDamagedFiles) {
    const QByteArray sound[] = {
        pdfPage(square + " /F Do", "/XObject<</F 5 0 R>>",
                {pdfStream("9 w 0 0 m 50 50 l S", "/Subtype/Form/BBox[0 0 200 100]")}),
        svg("<g id=\"a\">" + svgSquare +
            "<path d=\"M0 0 C9 9 8 7 60 3 A 9 9 0 1 1 50 50z\"/>"
            "<text x=\"9\" y=\"9\">a</text></g><use xlink:href=\"#a\" x=\"50\"/>"),
        "Site diary\n\tMonday\tdry, 14 \xB0"
        "C\n"};
    QRandomGenerator dice(20);
    int drawn = 0, refused = 0;
    for (const QByteArray& content : sound)
        for (int n = 0; n < 40; ++n) {
            QByteArray damaged = content;
            for (int wrong = dice.bounded(1, 6); wrong > 0; --wrong)
                damaged[dice.bounded(int(damaged.size()))] = char(dice.bounded(256));
            if (dice.bounded(4) == 0) damaged.truncate(dice.bounded(int(damaged.size())));
            const QString failure = said([&] {
                const Shown shown(damaged, n % 2 ? ".PDF" : ".SVG");
                if (shown.document) (void)shown.draw();
            });
            ++(failure.isEmpty() ? drawn : refused);
        }
    EXPECT_GT(drawn, 20);
    EXPECT_GT(refused, 20);
}
