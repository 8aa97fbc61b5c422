#include <QRegularExpression>
#include <QtMath>

#include "platform/drawing/dxf/lettering.h"

namespace drawing::dxf {

namespace {

/// How the letters look at some place of a text.
struct Hand {
    double height = 1, wide = 1, slant = 0, raised = 0;
    quint32 colour = Style::byLayer;
    int face = 0;
    bool underlined = false, overlined = false;
    bool operator==(const Hand&) const = default;
};

/// A word with the blanks behind it.
struct Word {
    QString text;
    Hand hand;
    double width = 0;
    bool mayBreak = false;   ///< before it
    bool noAdvance = false;  ///< the next one stands above or below it
};

struct Line {
    std::vector<Word> words;
    double width = 0, height = 0;
    int align = 0;  ///< 1 left, 2 middle, 3 right; 0 like the whole text
};

class Layout {
public:
    Layout(const Paragraphs& text, Pen& pen) : m_text(text), m_pen(pen), m_raw(text.raw) {
        m_hand = {text.height, text.style.width, text.style.slant, 0, pen.style().colour, text.style.face};
        m_lines.emplace_back();
    }

    void draw() {
        read();
        place();
    }

private:
    void read() {
        std::vector<Hand> outer;
        for (; m_at < m_raw.size(); ++m_at) {
            const char16_t c = m_raw[m_at].unicode();
            if (c == '\\' && m_at + 1 < m_raw.size()) {
                ++m_at;
                code(m_raw[m_at].unicode());
            } else if (c == '{') {
                constexpr std::size_t deepest = 64;
                flush();
                if (outer.size() < deepest) outer.push_back(m_hand);
            } else if (c == '}') {
                flush();
                if (outer.empty()) continue;
                m_hand = outer.back();
                outer.pop_back();
            } else if (c == '^' && m_at + 1 < m_raw.size()) {
                const char16_t next = m_raw[++m_at].unicode();
                if (next == 'J') newLine();
                if (next == 'I') m_word += QLatin1String("    ");
                if (next == ' ') m_word += '^';
            } else if (c == '\n') {
                newLine();
            } else {
                m_word += m_raw[m_at];
                if (c == ' ') flush();
            }
        }
        flush();
    }

    void code(char16_t letter) {
        switch (letter) {
            case 'P':
            case 'N':
            case 'X':
                return newLine();
            case '~':
                m_word += QChar::Nbsp;
                return;
            case 'U':
                m_word += QLatin1String("\\U");  // a sign by its number, like in other texts
                return;
            case 'L':
            case 'l':
            case 'O':
            case 'o':
                flush();
                (letter == 'L' || letter == 'l' ? m_hand.underlined : m_hand.overlined) = letter < 'a';
                return;
            case 'K':
            case 'k':
                return;
            case 'S':
                return stack(argument());
            case 'A':
            case 'C':
            case 'c':
            case 'F':
            case 'f':
            case 'H':
            case 'Q':
            case 'T':
            case 'W':
            case 'p':
                flush();
                return change(letter, argument());
            default:
                m_word += QChar(letter);
        }
    }

    QString argument() {
        const qsizetype end = m_raw.indexOf(';', m_at);
        const QString value = m_raw.mid(m_at + 1, (end < 0 ? m_raw.size() : end) - m_at - 1);
        m_at = end < 0 ? m_raw.size() : end;
        return value;
    }

    void change(char16_t letter, const QString& value) {
        const double number = value.endsWith('x') ? value.chopped(1).toDouble() : value.toDouble();
        if (letter == 'H' && number > 0)
            m_hand.height = value.endsWith('x') ? m_hand.height * number : number;
        if (letter == 'W' && number > 0) m_hand.wide = number;
        if (letter == 'Q') m_hand.slant = qBound(-80.0, number, 80.0);
        if (letter == 'C') m_hand.colour = Tables::colour(int(qBound(0.0, number, 256.0)));
        if (letter == 'c') {
            const QRgb mirrored = value.toUInt();  // blue comes first
            m_hand.colour = qRgb(qBlue(mirrored), qGreen(mirrored), qRed(mirrored));
        }
        if (letter == 'f' || letter == 'F')
            m_hand.face = m_pen.tables().face(value.section('|', 0, 0), value.contains(QLatin1String("|b1")),
                                              value.contains(QLatin1String("|i1")));
        if (const qsizetype at = value.indexOf('q'); letter == 'p' && at >= 0)
            m_align = int(qMax<qsizetype>(0, 1 + QStringLiteral("lcr").indexOf(value.mid(at + 1, 1))));
    }

    /// One text above the other, as in a fraction or a tolerance.
    void stack(const QString& value) {
        flush();
        const qsizetype middle = value.indexOf(QRegularExpression(QStringLiteral("[/#^]")));
        const Hand whole = m_hand;
        constexpr double smaller = 0.6, above = 0.65;
        m_hand.height *= smaller;
        m_hand.raised = whole.height * above;
        m_word = value.left(middle).trimmed();
        flush();
        if (middle >= 0 && !m_lines.back().words.empty()) {
            Word& upper = m_lines.back().words.back();
            const double width = upper.width;
            m_hand.raised = -whole.height * 0.2;
            m_word = value.mid(middle + 1).trimmed();
            const std::size_t before = m_lines.back().words.size();
            upper.noAdvance = !m_word.isEmpty();
            flush();
            if (m_lines.back().words.size() > before)
                m_lines.back().words.back().width = qMax(width, m_lines.back().words.back().width);
        }
        m_hand = whole;
    }

    void flush() {
        if (m_word.isEmpty()) return;
        Word word{plainText(m_word).text, m_hand, 0, m_mayBreak, false};
        m_mayBreak = m_word.endsWith(' ');
        m_word.clear();
        word.width = width(word.text, m_hand);
        m_lines.back().words.push_back(word);
    }

    double width(const QString& text, const Hand& hand) {
        Lettering lettering{text, hand.face};
        measure(lettering, m_pen.tables().shared().faces[std::size_t(hand.face)]);
        return double(lettering.width) * hand.height * hand.wide;
    }

    void newLine() {
        flush();
        m_lines.back().align = m_align;
        m_lines.emplace_back();
        m_mayBreak = false;
    }

    /// Lines that are too long go on in the next one.
    std::vector<Line> broken() {
        std::vector<Line> lines;
        for (Line& whole : m_lines) {
            Line line{{}, 0, 0, whole.align};
            double x = 0;
            for (Word& word : whole.words) {
                const double ink =
                    word.text.endsWith(' ') ? width(word.text.trimmed(), word.hand) : word.width;
                constexpr double rounding = 1.001;  // widths of letters differ a little from face to face
                if (m_text.width > 0 && word.mayBreak && x + ink > m_text.width * rounding &&
                    !line.words.empty()) {
                    lines.push_back(std::move(line));
                    line = {{}, 0, 0, whole.align};
                    x = 0;
                }
                line.width = qMax(line.width, x + ink);
                line.height = qMax(line.height, word.hand.height);
                if (!word.noAdvance) x += word.width;
                line.words.push_back(std::move(word));
            }
            if (line.words.empty()) line.height = m_text.height;
            lines.push_back(std::move(line));
        }
        return lines;
    }

    void place() {
        m_lines.back().align = m_align;
        const std::vector<Line> lines = broken();
        constexpr double apart = 5.0 / 3;
        const double leading = apart * (m_text.spacing > 0 ? m_text.spacing : 1);
        double deep = lines.front().height, wide = m_text.width;
        for (std::size_t n = 1; n < lines.size(); ++n) deep += lines[n].height * leading;
        if (!(wide > 0))
            for (const Line& line : lines) wide = qMax(wide, line.width);
        const int corner = qBound(1, m_text.corner, 9) - 1, column = corner % 3, row = corner / 3;
        const double from = -wide * column / 2, top = deep * row / 2;
        if (m_text.hidesGround) hide(from, top, wide, deep);
        double y = top;
        for (std::size_t n = 0; n < lines.size(); ++n) {
            const Line& line = lines[n];
            y -= n == 0 ? line.height : line.height * leading;
            const int align = line.align > 0 ? line.align - 1 : column;
            set(line, from + (wide - line.width) * align / 2, y);
        }
    }

    void hide(double from, double top, double wide, double deep) {
        const double edge = m_text.height / 4;
        const QPointF corners[] = {at(from - edge, top + edge), at(from + wide + edge, top + edge),
                                   at(from + wide + edge, top - deep - edge),
                                   at(from - edge, top - deep - edge)};
        m_pen.add(Kind::Mask, corners);
    }

    void set(const Line& line, double x, double y) {
        const Style own = m_pen.style();
        for (std::size_t n = 0; n < line.words.size();) {
            const Word& first = line.words[n];
            Lettering lettering{first.text, first.hand.face};
            double next = x + (first.noAdvance ? 0 : first.width);
            // Words that look alike are one text.
            for (++n; n < line.words.size() && !first.noAdvance && line.words[n].hand == first.hand; ++n) {
                lettering.text += line.words[n].text;
                next += line.words[n].width;
            }
            const Hand& hand = first.hand;
            measure(lettering, m_pen.tables().shared().faces[std::size_t(hand.face)]);
            lettering.underlined = hand.underlined;
            lettering.overlined = hand.overlined;
            Style style = own;
            style.colour = hand.colour;
            m_pen.setStyle(style);
            const QPointF up = left(m_text.along) + m_text.along * std::tan(qDegreesToRadians(hand.slant));
            m_pen.text(lettering, at(x, y + hand.raised), m_text.along * hand.height * hand.wide,
                       up * hand.height);
            x = next;
        }
        m_pen.setStyle(own);
    }

    [[nodiscard]] QPointF at(double x, double y) const {
        return m_text.at + m_text.along * x + left(m_text.along) * y;
    }

    const Paragraphs& m_text;
    Pen& m_pen;
    const QString& m_raw;
    qsizetype m_at = 0;
    Hand m_hand;
    QString m_word;
    bool m_mayBreak = false;
    int m_align = 0;
    std::vector<Line> m_lines;
};

}  // namespace

void drawParagraphs(const Paragraphs& text, Pen& pen) {
    if (!text.raw.isEmpty()) Layout(text, pen).draw();
}

}  // namespace drawing::dxf
