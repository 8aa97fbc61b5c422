#include <QBuffer>
#include <cmath>

#include "platform/report/look.h"
#include "platform/report/save.h"
#include "platform/report/widths.h"

namespace report {
namespace {

QByteArray word(const char* name, int value) {
    return QByteArray(name) + QByteArray::number(value);
}

QByteArray escaped(const QString& text) {
    QByteArray made;
    for (const QChar sign : printable(text)) {
        const char16_t unit = sign.unicode();
        if (unit == u'\n') {
            made += "\\line ";
        } else if (unit == u'\\' || unit == u'{' || unit == u'}') {
            made += '\\';
            made += static_cast<char>(unit);
        } else if (unit < 128) {
            made += static_cast<char>(unit);
        } else {
            made += word("\\u", static_cast<qint16>(unit)) + '?';
        }
    }
    return made;
}

const char* alignWord(Align align) {
    return align == Align::Right ? "\\qr" : align == Align::Centre ? "\\qc" : "\\ql";
}

class Writer {
public:
    explicit Writer(const Document& document) : m_document(document), m_letters(document.font()) {}

    QByteArray write() {
        for (const Block& block : m_document.blocks()) {
            std::visit([this](const auto& content) { add(content); }, block);
        }
        if (m_afterTable) addSeparator();
        const QByteArray edges = this->edges();
        return head() + edges + m_body + "}\n";
    }

private:
    QByteArray head() const {
        const QPageLayout& page = m_document.page();
        const QSizeF paper = page.fullRect(QPageLayout::Point).size() * 20;
        const QMarginsF margins = page.margins(QPageLayout::Point) * 20;
        QByteArray made = "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1\n{\\fonttbl{\\f0\\fswiss " +
                          escaped(m_document.font()) + ";}{\\f1\\fswiss " + escaped(m_document.headerFont()) +
                          ";}}\n{\\colortbl;";
        for (const QRgb colour : m_colours) {
            made += word("\\red", qRed(colour)) + word("\\green", qGreen(colour)) +
                    word("\\blue", qBlue(colour)) + ';';
        }
        made += "}\n{\\info{\\title " + escaped(m_document.title) + "}}\n";
        made += word("\\paperw", qRound(paper.width())) + word("\\paperh", qRound(paper.height())) +
                word("\\margl", qRound(margins.left())) + word("\\margr", qRound(margins.right())) +
                word("\\margt", qRound(margins.top())) + word("\\margb", qRound(margins.bottom()));
        if (page.orientation() == QPageLayout::Landscape) made += "\\landscape\\lndscpsxn";
        return made + "\n";
    }

    QByteArray edges() {
        const QByteArray line = word("\\brdrs\\brdrw", ruleWidth) + word("\\brdrcf", colour(QColor(rule)));
        const QByteArray type = "\\plain\\f1" + word("\\fs", halfPoints(m_document.headerFontSize())) +
                                word("\\cf", colour(QColor(faintInk))) + ' ';
        const QByteArray number =
            "Page {\\field{\\*\\fldinst PAGE}{\\fldrslt 1}} of {\\field{\\*\\fldinst NUMPAGES}{\\fldrslt 1}}";
        QByteArray made;
        if (!m_document.header.isEmpty()) {
            made =
                "{\\header\\pard\\brdrb" + line + "\\brsp40" + type + escaped(m_document.header) + "\\par}\n";
        }
        return made + "{\\footer\\pard" + word("\\tqr\\tx", m_document.printableWidth()) + type +
               escaped(m_document.footer) + "\\tab " + number + "\\par}\n";
    }

    static int halfPoints(double points) { return static_cast<int>(std::lround(points * 2)); }

    int colour(const QColor& wanted) {
        const QRgb rgb = wanted.rgb();
        if (!m_colours.contains(rgb)) m_colours.append(rgb);
        return static_cast<int>(m_colours.indexOf(rgb)) + 1;
    }

    /// Between two tables, which would grow together, and after the last.
    void addSeparator() { m_body += "\\pard\\plain\\f0\\fs2\\sl-20 \\par\n"; }

    void add(const Paragraph& paragraph) {
        m_body += QByteArray("\\pard\\plain") + alignWord(paragraph.align) + "\\f0" +
                  word("\\fs", halfPoints(paragraph.fontSize)) + word("\\cf", colour(QColor(ink)));
        if (!paragraph.text.isEmpty()) m_body += "\\sa80";
        if (paragraph.bold) m_body += "\\b";
        m_body += ' ' + escaped(paragraph.text) + "\\par\n";
        m_afterTable = false;
    }

    void add(const PageBreak&) {
        m_body += "\\pard\\plain\\f0\\fs2\\page\\par\n";
        m_afterTable = false;
    }

    void add(const Table& table) {
        if (m_afterTable) addSeparator();
        const Fit columns = fit(table, m_document.printableWidth(), m_letters);
        for (qsizetype at = 0; at < table.headings.size(); ++at) {
            const bool last = at == table.headings.size() - 1 && !table.rows.isEmpty();
            add(table, columns, table.headings[at], Part::Heading, last);
        }
        for (const Row& row : table.rows) add(table, columns, row, Part::Body, false);
        m_afterTable = true;
    }

    QByteArray borders(const Table& table, bool first, bool last, bool strong) {
        const auto line = [this](const char* side, QRgb rgb, int width) {
            return QByteArray(side) + "\\brdrs" + word("\\brdrw", width) +
                   word("\\brdrcf", colour(QColor(rgb)));
        };
        if (table.rules == Rules::None) return {};
        QByteArray made;
        const bool cells = table.rules == Rules::Cells;
        const bool frame = table.rules == Rules::Frame;
        if (cells) made += line("\\clbrdrt", strongRule, ruleWidth);
        if (cells || (frame && first)) made += line("\\clbrdrl", strongRule, ruleWidth);
        made += line("\\clbrdrb", cells || strong ? strongRule : rule, strong ? strongRuleWidth : ruleWidth);
        if (cells || (frame && last)) made += line("\\clbrdrr", strongRule, ruleWidth);
        return made;
    }

    void add(const Table& table, const Fit& columns, const Row& row, Part part, bool lastHeading) {
        QByteArray cells;
        QByteArray texts;
        double right = 0;
        const int count = static_cast<int>(table.columns.size());
        for (int column = 0; column < count; ++column) {
            const Look style = look(table, row, column, part);
            right += columns.widths[column];
            cells += borders(table, column == 0, column == count - 1, lastHeading);
            if (style.back.isValid()) cells += word("\\clcbpat", colour(style.back));
            cells += word("\\cellx", static_cast<int>(std::lround(right)));

            const Cell cell = column < row.cells.size() ? row.cells[column] : Cell();
            texts += QByteArray("\\pard\\plain\\intbl") + alignWord(style.align) + word("\\sb", cellMarginY) +
                     word("\\sa", cellMarginY) + "\\f0" +
                     word("\\fs", halfPoints(style.fontSize * columns.scale)) +
                     word("\\cf", colour(style.colour));
            // Word processors disagree on where a table with gaps between its cells begins; indents are
            // plain.
            texts += word("\\li", cellMarginX + style.indent) + word("\\ri", cellMarginX);
            if (part == Part::Heading) texts += "\\keepn";
            if (style.bold) texts += "\\b";
            if (style.underline) texts += "\\ul";
            texts += ' ' + picture(cell.picture, columns.widths[column], style.fontSize * columns.scale) +
                     escaped(cell.text) + "\\cell\n";
        }
        m_body += "\\trowd\\trkeep\\trgaph0\\trleft0";
        if (part == Part::Heading) m_body += "\\trhdr";
        if (row.height > 0) m_body += word("\\trrh", row.height);
        m_body += cells + '\n' + texts + "\\row\n";
    }

    /// It stands on the line like a letter, so a symbol is no higher than one.
    static QByteArray picture(const QImage& image, double columnWidth, double fontSize) {
        if (image.isNull()) return {};
        const QSize size = pictureSize(image, columnWidth, fontSize * 16).toSize();
        QByteArray data;
        QBuffer buffer(&data);
        image.save(&buffer, "PNG");
        return "{\\pict\\pngblip" + word("\\picw", image.width()) + word("\\pich", image.height()) +
               word("\\picwgoal", size.width()) + word("\\pichgoal", size.height()) + ' ' + data.toHex() +
               "} ";
    }

    const Document& m_document;
    LetterCase m_letters;
    QByteArray m_body;
    QList<QRgb> m_colours;
    bool m_afterTable = false;
};

}  // namespace

QByteArray toRtf(const Document& document) {
    return Writer(document).write();
}

}  // namespace report
