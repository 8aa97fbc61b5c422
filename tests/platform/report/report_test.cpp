#include <gtest/gtest.h>

#include <QImage>
#include <QPainter>
#include <QRegularExpression>
#include <QTextDocument>
#include <QTextTable>
#include <ctime>

#include "platform/files/files.h"
#include "platform/report/pages.h"
#include "platform/report/save.h"
#include "platform/values/failure.h"
#include "support/pdf_reader.h"

using namespace report;

namespace {

QString pdfText(const Document& document) {
    return outsideView("pdftotext", {"-layout"}, toPdf(Pages(document)));
}

/// The text of an RTF, its rows ended by "\n" and its cells by "|".
QString rtfText(const QByteArray& rtf) {
    static const QRegularExpression token(R"(\\u(-?\d+)\?|\\([\\{}])|\\([a-z]+)(-?\d+)? ?|([^\\{}\r\n]))");
    QString text;
    for (auto found = token.globalMatch(QString::fromLatin1(rtf)); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        if (match.hasCaptured(1)) text += QChar(static_cast<char16_t>(match.captured(1).toInt()));
        text += match.captured(2) + match.captured(5);
        if (match.captured(3) == "cell") text += '|';
        if (match.captured(3) == "row" || match.captured(3) == "par") text += '\n';
    }
    return text;
}

Table numbered(int rows) {
    Table table;
    table.columns = columns(u"<20%|<60%|>20%;");
    table.headings = {{"Item", "Description", "Qty"}};
    for (int row = 1; row <= rows; ++row) table.rows.append({QString("R%1.").arg(row), "Bolt", "2"});
    return table;
}

QImage painted(const Document& document) {
    const Pages pages(document);
    QImage image(pages.paper() / 15, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.scale(1 / 15.0, 1 / 15.0);
    pages.paint(painter, 0);
    return image;
}

int pixelsOf(const QImage& image, QRgb colour) {
    int count = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) count += image.pixel(x, y) == colour;
    }
    return count;
}

}  // namespace

TEST(Report, ReadsColumnFormats) {
    const QList<Column> made = columns(u"<+20%|^1440|>|30%;");
    ASSERT_EQ(made.size(), 4);
    EXPECT_EQ(made[0].width.kind, Width::Kind::Percent);
    EXPECT_EQ(made[0].width.value, 20);
    EXPECT_EQ(made[1].align, Align::Centre);
    EXPECT_EQ(made[1].width.kind, Width::Kind::Twips);
    EXPECT_EQ(made[2].align, Align::Right);
    EXPECT_EQ(made[2].width.kind, Width::Kind::Fitted);
    EXPECT_EQ(made[3].align, Align::Left);
    for (const char* wrong : {"<20%x", "<-5%", "<%"}) {
        EXPECT_THROW((void)columns(QString(wrong)), Failure) << wrong;
    }
}

// Every format has signs of its own, and the reports' first notation used "|" and ";".
TEST(Report, KeepsAnyTextInEveryFormat) {
    const QString odd = QStringLiteral("A|B; \"<b>\" & {x}\\par 'q' Größe ≥5 µm Ωž");
    Document document(odd);
    document.footer = odd;
    document.paragraph(odd);
    document.table("<80%|<20%;", {odd, "Next"}, {{odd, "next"}});

    const QString pdf = pdfText(document);
    EXPECT_EQ(pdf.count(odd), 5) << pdf.toStdString();

    QTextDocument html;
    html.setHtml(QString::fromUtf8(toHtml(document)));
    EXPECT_EQ(html.metaInformation(QTextDocument::DocumentTitle), odd);
    EXPECT_EQ(html.toPlainText().count(odd), 5);
    const auto* table = qobject_cast<QTextTable*>(html.rootFrame()->childFrames().value(0));
    ASSERT_TRUE(table);
    EXPECT_EQ(table->columns(), 2);
    EXPECT_EQ(table->cellAt(1, 1).firstCursorPosition().block().text(), "next");

    const QString rtf = rtfText(toRtf(document));
    EXPECT_EQ(rtf.count(odd), 6) << rtf.toStdString();
    EXPECT_TRUE(rtf.contains(odd + "|next|\n"));
}

TEST(Report, PdfHasItsTitleAndFontsAndPaper) {
    Document document("Parts List of HW-2041");
    document.setPaper(QPageSize::A3, QPageLayout::Landscape);
    document.paragraph("first");
    document.newPage();
    document.paragraph("second");
    const QByteArray pdf = toPdf(Pages(document));
    const QString about = outsideView("pdfinfo", {}, pdf);
    EXPECT_TRUE(about.contains(QRegularExpression("Title: +Parts List of HW-2041\n"))) << about.toStdString();
    EXPECT_TRUE(about.contains(QRegularExpression("Page size: +119[01]\\S* x 84[12]")))
        << about.toStdString();
    const QStringList pages = pdfText(document).split('\f', Qt::SkipEmptyParts);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_TRUE(pages[0].contains("first") && pages[0].contains("Page 1 of 2"));
    EXPECT_TRUE(pages[1].contains("second") && pages[1].contains("Page 2 of 2"));
    const QStringList fonts = outsideView("pdffonts", {}, pdf).split('\n', Qt::SkipEmptyParts).mid(2);
    ASSERT_FALSE(fonts.isEmpty());
    for (const QString& font : fonts) EXPECT_TRUE(font.contains(QRegularExpression(" yes +\\S+ +yes ")));
}

TEST(Report, TableOverSeveralPagesRepeatsItsHeadingAndLosesNoRow) {
    Document document("List");
    Table table = numbered(150);
    table.rows.append({"Totals:", "", "300"});
    document.table(table);
    const QStringList pages = pdfText(document).split('\f', Qt::SkipEmptyParts);
    ASSERT_GT(pages.size(), 2);
    int next = 1;
    for (const QString& page : pages) {
        EXPECT_EQ(page.count("Description"), 1);
        for (; page.contains(QString("R%1.").arg(next)); ++next) {
        }
    }
    EXPECT_EQ(next, 151);
    EXPECT_TRUE(pages.last().contains("300"));
}

// Whatever stands above, a page ends neither with a heading nor begins with the totals alone.
TEST(Report, BreaksPagesWhereAReaderWould) {
    for (int lines = 0; lines < 70; ++lines) {
        Document document("List");
        for (int line = 0; line < lines; ++line) document.paragraph();
        document.table("^100%;", {"Documents Effected"});
        Table table = numbered(20);
        table.rows.append({"Totals:", "", "40"});
        document.table(table);
        const Pages pages(document);
        for (int page = 0; page < pages.count(); ++page) {
            const QString text = pages.text(page);
            EXPECT_FALSE(text.endsWith("Documents Effected") || text.endsWith("Qty")) << lines;
            EXPECT_FALSE(text.startsWith("Item\tDescription\tQty\nTotals:")) << lines;
        }
    }
}

// Some reports write each row of a list as a table of its own.
TEST(Report, IsMadeOfATableWithoutColumns) {
    Table table;
    table.headings = {{}};
    table.rows = {{}, {"hidden"}};
    Document document("Parts");
    document.paragraph("Parts of the pump");
    document.table(table);
    EXPECT_TRUE(pdfText(document).contains("Parts of the pump"));
    EXPECT_TRUE(toHtml(document).contains("Parts of the pump"));
    EXPECT_TRUE(rtfText(toRtf(document)).contains("Parts of the pump"));
}

TEST(Report, FillsPagesWithHeadingsAlone) {
    Document document("History");
    document.paragraph("History");
    for (int row = 0; row < 100; ++row) document.table("<50%|<50%;", {"Date", "Pass"});
    const Pages pages(document);
    EXPECT_GT(pages.text(0).count("Date"), 40);
    EXPECT_LE(pages.count(), 3);
}

TEST(Report, ContinuesARowThatNoPageHolds) {
    QStringList words;
    for (int word = 1; word <= 4000; ++word) words.append(QString("w%1.").arg(word));
    Document document("Notes");
    document.paragraph("Above");
    document.table("<30%|<70%;", {"Item", "Details"},
                   {{"short", "one"}, {"long", words.join(' ')}, {"last", "end"}});
    const QString text = outsideView("pdftotext", {}, toPdf(Pages(document)));
    qsizetype at = 0;
    for (const QString& word : words) {
        at = text.indexOf(word, at);
        ASSERT_GE(at, 0) << word.toStdString();
    }
    EXPECT_GT(text.indexOf("last", at), 0);
}

TEST(Report, SetsALongTextOnceForAllPages) {
    Document document;
    document.table("<", {"Notes"}, {Row({QString("w\n").repeated(400'000)})});
    const auto timeFor = [](const auto& work) {
        const std::clock_t before = std::clock();
        work();
        return double(std::clock() - before);
    };
    std::optional<Pages> pages;
    const double setting = timeFor([&] { pages.emplace(document); });
    QImage paper(100, 100, QImage::Format_RGB32);
    QPainter painter(&paper);
    pages->paint(painter, 0);
    const auto paintSome = [&] {
        for (int page = 1; page <= 200; ++page) pages->paint(painter, page);
    };
    EXPECT_LT(timeFor(paintSome), setting / 3) << "it has thousands";
}

TEST(Report, CrowdedListCutsNoWord) {
    Document document("Activity");
    Table table;
    table.elastic = true;
    table.columns = columns(u"<4%|<4%|<4%|<8%|<10%|<40%|<10%|<10%|<10%;");
    table.headings = {
        {"A.No.", "Dwg No.", "Sht.", "Part No.", "User", "Time & Date", "Reason", "Operation", "Time"}};
    table.rows = {
        {"10441", "HW-2041-B", "12", "HW-2041", "M.OKONKWO", "12/03/2024 14:02:11", "", "CHECKOUT", "n/a"}};
    document.table(table);
    const QString text = pdfText(document);
    for (const char* cell : {"10441", "HW-2041-B", "M.OKONKWO", "12/03/2024 14:02:11", "CHECKOUT"}) {
        EXPECT_TRUE(text.contains(cell)) << text.toStdString();
    }
}

TEST(Report, ShowsColoursAndPictures) {
    QImage symbol(16, 16, QImage::Format_RGB32);
    symbol.fill(Qt::magenta);
    Table table = numbered(3);
    table.rows[0].back = QColor(255, 240, 190);
    table.rows[1].back = QColor(10, 20, 60);
    table.rows[2].cells[1].picture = symbol;
    Document document("Grid");
    document.table(table);
    const QImage page = painted(document);
    EXPECT_GT(pixelsOf(page, qRgb(255, 240, 190)), 5000);
    EXPECT_GT(pixelsOf(page, qRgb(10, 20, 60)), 5000);
    EXPECT_GT(pixelsOf(page, qRgb(255, 0, 255)), 100);
    EXPECT_TRUE(toHtml(document).contains("color:#ffffff"));  // light letters on the dark row
    EXPECT_TRUE(toRtf(document).contains("\\pngblip"));
}

TEST(Report, SavesInTheFormatThatTheSettingNames) {
    Document document("Note");
    document.paragraph("text");
    for (const auto& [name, start] :
         {std::pair{"HTML", "<!DOCTYPE"}, {"htm", "<!DOCTYPE"}, {"RTF", "{\\rtf1"}, {"Pdf", "%PDF"}}) {
        const std::optional<Format> format = formatNamed(QString(name));
        ASSERT_TRUE(format) << name;
        save(document, "C:\\TEMPPRINT", *format);
        EXPECT_TRUE(files::read("C:\\TEMPPRINT").startsWith(start)) << name;
    }
    EXPECT_FALSE(formatNamed(u"4"));
}
