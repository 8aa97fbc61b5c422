#include <QBuffer>
#include <QHash>
#include <QRegularExpression>

#include "platform/report/look.h"
#include "platform/report/save.h"
#include "platform/report/widths.h"

namespace report {
namespace {

constexpr char styles[] = R"(
* { box-sizing: border-box; -webkit-print-color-adjust: exact; print-color-adjust: exact }
body { margin: 0; color: var(--ink); background: #fff }
main { margin: 24pt auto; padding: 0 9pt; line-height: 1.25 }
header, footer { font-size: 8pt; color: var(--faint); margin: 0 0 12pt }
footer { margin-top: 12pt }
header { border-bottom: .5pt solid var(--rule); padding-bottom: 3pt }
p { margin: 0; min-height: 1.25em; white-space: pre-wrap; overflow-wrap: anywhere }
p:not(:empty) { margin-bottom: .4em }
table { border-collapse: collapse; table-layout: fixed }
th, td { padding: 2.25pt 4.5pt; vertical-align: top; text-align: left; white-space: pre-wrap; overflow-wrap: anywhere }
th { background: var(--shade) }
tr { break-inside: avoid }
.rows td, .rows th, .frame td, .frame th { border-bottom: .5pt solid var(--rule) }
.rows thead tr:last-child th, .frame thead tr:last-child th { border-bottom: .75pt solid var(--strong) }
.frame { border: .5pt solid var(--strong) }
.cells td, .cells th { border: .5pt solid var(--strong) }
i { display: inline-block; vertical-align: middle; background: center/contain no-repeat }
i.before { margin-right: 3.5pt }
.break { break-before: page; border-top: .5pt dashed var(--rule); margin: 18pt 0 }
@media print {
  main { margin: 0; padding: 0 .5pt; max-width: none }
  .break { border: 0; margin: 0 }
}
)";

/// A browser's letters are a little wider on the screen than on paper.
constexpr double roomOnScreen = 1.12;

QByteArray escaped(const QString& text) {
    return printable(text).toHtmlEscaped().toUtf8();
}

QByteArray number(double value) {
    return QByteArray::number(value, 'g', 6);
}

QByteArray points(double twips) {
    return number(twips / 20) + "pt";
}

QByteArray name(const QColor& colour) {
    return colour.name().toLatin1();
}

QByteArray alignWord(Align align) {
    return align == Align::Right ? "right" : align == Align::Centre ? "center" : "left";
}

QByteArray rulesWord(Rules rules) {
    switch (rules) {
        case Rules::None:
            return "none";
        case Rules::Rows:
            return "rows";
        case Rules::Frame:
            return "frame";
        case Rules::Cells:
            break;
    }
    return "cells";
}

class Writer {
public:
    explicit Writer(const Document& document) : m_document(document), m_letters(document.font()) {}

    QByteArray write() {
        for (const Block& block : m_document.blocks()) {
            std::visit([this](const auto& content) { add(content); }, block);
        }
        if (!m_document.footer.isEmpty()) m_body += "<footer>" + escaped(m_document.footer) + "</footer>\n";
        return head() + m_body + "</main>\n</body>\n</html>\n";
    }

private:
    QByteArray head() const {
        QByteArray made =
            "<!DOCTYPE html>\n<html lang=\"en\">\n<head>\n<meta charset=\"utf-8\">\n"
            "<meta name=\"viewport\" content=\"width=device-width\">\n<title>" +
            escaped(m_document.title) + "</title>\n<style>\n" + pageStyles() + styles + m_pictures +
            "</style>\n</head>\n<body>\n<main>\n";
        if (!m_document.header.isEmpty()) made += "<header>" + escaped(m_document.header) + "</header>\n";
        return made;
    }

    QByteArray pageStyles() const {
        const QPageLayout& page = m_document.page();
        const QSizeF paper = page.fullRect(QPageLayout::Point).size();
        const QMarginsF margins = page.margins(QPageLayout::Point);
        static const QRegularExpression unsafe(QStringLiteral("[^\\w .-]"));
        const QByteArray font =
            '"' + QString(m_document.font()).remove(unsafe).toUtf8() + "\", Arial, Helvetica, sans-serif";
        return ":root { --ink: " + name(ink) + "; --faint: " + name(faintInk) + "; --rule: " + name(rule) +
               "; --strong: " + name(strongRule) + "; --shade: " + name(headingBack) +
               " }\n@page { size: " + number(paper.width()) + "pt " + number(paper.height()) +
               "pt; margin: " + number(margins.top()) + "pt " + number(margins.right()) + "pt " +
               number(margins.bottom()) + "pt " + number(margins.left()) +
               "pt;\n  @bottom-right { content: \"Page \" counter(page) \" of \" " +
               "counter(pages); font: 8pt " + font + "; color: " + name(faintInk) +
               " } }\nmain { max-width: " +
               number((paper.width() - margins.left() - margins.right()) * roomOnScreen) +
               "pt; font-family: " + font + " }";
    }

    void add(const Paragraph& paragraph) {
        m_body += "<p style=\"font-size:" + number(paragraph.fontSize) + "pt";
        if (paragraph.bold) m_body += ";font-weight:bold";
        if (paragraph.align != Align::Left) m_body += ";text-align:" + alignWord(paragraph.align);
        m_body += "\">" + escaped(paragraph.text) + "</p>\n";
    }

    void add(const PageBreak&) { m_body += "<div class=\"break\"></div>\n"; }

    void add(const Table& table) {
        const double available = m_document.printableWidth();
        const Fit columns = fit(table, available, m_letters);
        double width = 0;
        QByteArray widths;
        for (const double column : columns.widths) {
            widths += "<col style=\"width:" + number(100 * column / available) + "%\">";
            width += 100 * column / available;
        }
        m_body += "<table class=\"" + rulesWord(table.rules) + "\" style=\"width:" + number(width) +
                  "%;font-size:" + number(table.fontSize * columns.scale) + "pt\">\n<colgroup>" + widths +
                  "</colgroup>\n";
        if (!table.headings.isEmpty()) {
            m_body += "<thead>\n";
            for (const Row& row : table.headings) add(table, row, Part::Heading);
            m_body += "</thead>\n";
        }
        m_body += "<tbody>\n";
        for (const Row& row : table.rows) add(table, row, Part::Body);
        m_body += "</tbody>\n</table>\n";
    }

    void add(const Table& table, const Row& row, Part part) {
        const QByteArray tag = part == Part::Heading ? "th" : "td";
        m_body += "<tr";
        if (row.height > 0) m_body += " style=\"height:" + points(row.height) + '"';
        m_body += '>';
        for (int column = 0; column < table.columns.size(); ++column) {
            const Cell cell = column < row.cells.size() ? row.cells[column] : Cell();
            m_body += '<' + tag + cellStyle(table, look(table, row, column, part), part) + '>' +
                      picture(cell) + escaped(cell.text) + "</" + tag + '>';
        }
        m_body += "</tr>\n";
    }

    /// Only what differs from the table's own look, so that long lists stay small.
    static QByteArray cellStyle(const Table& table, const Look& style, Part part) {
        const bool heading = part == Part::Heading;
        QByteArray made;
        if (style.bold != heading) made += style.bold ? "font-weight:bold;" : "font-weight:normal;";
        if (style.underline) made += "text-decoration:underline;";
        if (style.align != Align::Left) made += "text-align:" + alignWord(style.align) + ';';
        if (style.fontSize != table.fontSize)
            made += "font-size:" + number(style.fontSize / table.fontSize) + "em;";
        if (style.colour.rgb() != ink) made += "color:" + name(style.colour) + ';';
        if (style.back.isValid() && !(heading && style.back.rgb() == headingBack)) {
            made += "background:" + name(style.back) + ';';
        }
        if (style.indent > 0) made += "padding-left:" + points(style.indent + cellMarginX) + ';';
        return made.isEmpty() ? made : " style=\"" + made + '"';
    }

    /// A picture is stored once, however many cells show it.
    QByteArray picture(const Cell& cell) {
        if (cell.picture.isNull()) return {};
        QByteArray& pictureName = m_pictureNames[cell.picture.cacheKey()];
        if (pictureName.isEmpty()) {
            pictureName = 'p' + QByteArray::number(m_pictureNames.size());
            QByteArray data;
            QBuffer buffer(&data);
            cell.picture.save(&buffer, "PNG");
            const QSizeF size = pictureSize(cell.picture, m_document.printableWidth(), 240);
            const auto length = [&cell](double twips) {
                return isSymbol(cell.picture) ? number(twips / 200) + "em" : points(twips);
            };
            m_pictures += '.' + pictureName + " { width: " + length(size.width()) +
                          "; height: " + length(size.height()) +
                          "; background-image: url(data:image/png;base64," + data.toBase64() + ") }\n";
        }
        return "<i class=\"" + pictureName + (cell.text.isEmpty() ? "" : " before") + "\"></i>";
    }

    const Document& m_document;
    LetterCase m_letters;
    QByteArray m_body;
    QByteArray m_pictures;
    QHash<qint64, QByteArray> m_pictureNames;
};

}  // namespace

QByteArray toHtml(const Document& document) {
    return Writer(document).write();
}

}  // namespace report
