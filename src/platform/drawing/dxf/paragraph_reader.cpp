#include "platform/drawing/dxf/paragraph_reader.h"

#include <QRegularExpression>

namespace drawing::dxf {

namespace {

constexpr double usualStop = 4;  // heights between one and the next

class Reader {
public:
    Reader(const Paragraphs& text, Pen& pen) : m_text(text), m_pen(pen), m_raw(text.raw) {
        m_margins.step = usualStop * text.height;
        m_hand = {text.height, text.style.width, text.style.slant, 0, pen.style().colour, text.style.face};
        m_lines.emplace_back();
    }

    std::vector<TextLine> read() {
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
                if (next == 'I') addTab();
                if (next == ' ') m_word += '^';
            } else if (c == '\n') {
                newLine();
            } else if (c == '\t') {
                addTab();
            } else {
                m_word += m_raw[m_at];
                if (c == ' ') flush();
            }
        }
        flush();
        endLine();
        return std::move(m_lines);
    }

private:
    void code(char16_t letter) {
        switch (letter) {
            case 'P':
            case 'X':
                return newLine();
            case 'N':
                newLine();
                m_lines.back().startsColumn = true;
                return;
            case '~':
                m_word += QChar::Nbsp;
                return;
            case 'U':
            case 'M':
                m_word += '\\';  // a letter by its number, like in other texts
                m_word += QChar(letter);
                return;
            case 'L':
            case 'l':
            case 'O':
            case 'o':
            case 'K':
            case 'k':
                flush();
                (letter == 'L' || letter == 'l'   ? m_hand.underlined
                 : letter == 'O' || letter == 'o' ? m_hand.overlined
                                                  : m_hand.struck) = letter < 'a';
                return;
            case 'S':
                return stack(argument());
            case 'p':
                return setMargins(argument());
            case 'F':
            case 'f':
                flush();
                return change(letter, argument());
            case 'A':
            case 'C':
            case 'c':
            case 'H':
            case 'Q':
            case 'T':
            case 'W':
                flush();
                return change(letter, number(letter));
            default:
                m_word += QChar(letter);
        }
    }

    /// What stands up to a semicolon.
    QString argument() {
        const qsizetype end = m_raw.indexOf(';', m_at);
        const QString value = m_raw.mid(m_at + 1, (end < 0 ? m_raw.size() : end) - m_at - 1);
        m_at = end < 0 ? m_raw.size() : end;
        return value;
    }

    /// A number ends by itself: not every program writes the semicolon behind it.
    QString number(char16_t letter) {
        static const QRegularExpression whole(QStringLiteral("([0-9]*);?")),
            length(QStringLiteral(R"(([-+]?[0-9]*\.?[0-9]*(?:[eE][-+]?[0-9]+)?x?);?)"));
        const bool counts = letter == 'A' || letter == 'C' || letter == 'c';
        constexpr qsizetype longest = 64;  // all of a long text would be looked at each time
        const QRegularExpressionMatch found =
            (counts ? whole : length)
                .match(m_raw.mid(m_at + 1, longest), 0, QRegularExpression::NormalMatch,
                       QRegularExpression::AnchorAtOffsetMatchOption);
        m_at += found.capturedLength();
        return found.captured(1);
    }

    void change(char16_t letter, const QString& value) {
        const bool relative = value.endsWith('x');
        const double number = relative ? value.chopped(1).toDouble() : value.toDouble();
        if (letter == 'H' && number > 0) m_hand.height = relative ? m_hand.height * number : number;
        if (letter == 'W' && number > 0) m_hand.wide = relative ? m_hand.wide * number : number;
        if (letter == 'Q') m_hand.slant = number;
        if (letter == 'A') m_level = Level(qBound(0, int(number), 2));
        if (letter == 'C') m_hand.colour = Tables::colour(int(qBound(0.0, number, 256.0)));
        if (letter == 'c') {
            const QRgb mirrored = value.toUInt();  // blue comes first
            m_hand.colour = qRgb(qBlue(mirrored), qGreen(mirrored), qRed(mirrored));
        }
        if (letter == 'f' || letter == 'F')
            m_hand.face = m_pen.tables().face(value.section('|', 0, 0), value.contains(QLatin1String("|b1")),
                                              value.contains(QLatin1String("|i1")));
    }

    /// Letters with measures: "xi-3,l3,t3,10". Those behind a t are all stops; a star is what is usual.
    void setMargins(const QString& value) {
        constexpr std::size_t most = 32;
        char16_t what = 0;
        for (QString part : value.split(',')) {
            if (part.startsWith('x')) part.remove(0, 1);
            if (what != 't' && !part.isEmpty() && part[0].isLetter()) {
                what = part[0].unicode();
                part.remove(0, 1);
                if (what == 't') m_margins.stops.clear();
            }
            if (what == 'q')
                m_align = int(qMax<qsizetype>(0, 1 + QStringLiteral("lcr").indexOf(part.left(1))));
            while (!part.isEmpty() && part[0].isLetter()) part.remove(0, 1);  // on which side of a stop
            bool told = false;
            const double measure = part.toDouble(&told) * m_text.height;
            if (what == 'i') m_margins.first = measure;
            if (what == 'l') m_margins.left = measure;
            if (what == 'r') m_margins.right = measure;
            if (what == 't' && told && m_margins.stops.size() < most) m_margins.stops.push_back(measure);
        }
    }

    void addTab() {
        flush();
        Word tab{.hand = m_hand};
        tab.stacked = tab.tab = true;
        m_lines.back().words.push_back(tab);
        m_mayBreak = true;
    }

    /// One text above the other, as in a fraction or a tolerance.
    void stack(const QString& value) {
        flush();
        const qsizetype middle = value.indexOf(QRegularExpression(QStringLiteral("[/#^]")));
        const QString upper = value.left(middle).trimmed(), lower = value.mid(middle + 1).trimmed();
        if (middle < 0) {
            m_word = value;
            return flush();
        }
        std::vector<Word>& line = m_lines.back().words;
        const bool slanting = value[middle] == '#', ruled = value[middle] == '/';
        const double height = m_hand.height, step = height * (slanting ? 0.9 : 1.4), deep = step + height;
        const double beside = line.empty() ? m_text.height : line.back().hand.height;
        const double foot = m_level == Level::Foot ? 0 : (beside - deep) / (m_level == Level::Middle ? 2 : 1);
        constexpr double raised = 0.6, lowered = -0.2;  // of a small text with none beside it
        if (lower.isEmpty()) return void(addStacked(upper, beside * raised));
        if (upper.isEmpty()) return void(addStacked(lower, beside * lowered));
        const double over = addStacked(upper, foot + step);
        if (slanting) {
            m_hand.height = deep;
            m_hand.wide /= 2;
            addStacked(QStringLiteral("/"), foot);
            m_hand.height = height;
            m_hand.wide *= 2;
        }
        const double under = addStacked(lower, foot);
        if (slanting) return;
        Word &one = *(line.end() - 2), &other = line.back();
        one.noAdvance = true;
        other.width = qMax(over, under);
        if (!ruled) return;
        one.indent = (other.width - over) / 2;
        other.indent = (other.width - under) / 2;
        (over > under ? one.hand.underlined : other.hand.overlined) = true;  // the fraction's line
    }

    /// How wide it is.
    double addStacked(const QString& text, double raised) {
        if (text.isEmpty()) return 0;
        m_hand.raised = raised;
        m_word = text;
        addWord(plainText(std::exchange(m_word, {})));
        m_hand.raised = 0;
        m_lines.back().words.back().stacked = true;
        return m_lines.back().words.back().width;
    }

    void flush() {
        if (m_word.isEmpty()) return;
        const bool blank = m_word.endsWith(' ');
        const QString text = plainText(std::exchange(m_word, {}));
        // Scripts without blanks break between any two letters.
        const auto eastern = [&](qsizetype at) {
            const char16_t c = text[at].unicode();
            return c >= 0x2E80 && c < 0xA000 && text[at].isLetter();
        };
        qsizetype from = 0;
        for (qsizetype at = 1; at < text.size(); ++at) {
            if (!eastern(at) && !(eastern(at - 1) && text[at].isLetterOrNumber())) continue;
            addWord(text.mid(from, at - from));
            m_mayBreak = true;
            from = at;
        }
        addWord(text.mid(from));
        m_mayBreak = blank || (!text.isEmpty() && eastern(text.size() - 1));
    }

    void addWord(const QString& text) {
        m_lines.back().words.push_back({text, m_hand, widthOf(text, m_hand, m_pen), m_mayBreak});
        m_mayBreak = false;
    }

    void newLine() {
        flush();
        endLine();
        m_lines.emplace_back();
        m_mayBreak = false;
    }

    void endLine() {
        m_lines.back().align = m_align;
        m_lines.back().margins = m_margins;
    }

    const Paragraphs& m_text;
    Pen& m_pen;
    const QString& m_raw;
    qsizetype m_at = 0;
    Hand m_hand;
    QString m_word;
    bool m_mayBreak = false;
    int m_align = 0;
    Margins m_margins;
    enum class Level { Foot, Middle, Head } m_level = Level::Foot;  ///< at which stacks stand beside words
    std::vector<TextLine> m_lines;
};

}  // namespace

double widthOf(const QString& text, const Hand& hand, Pen& pen) {
    Lettering lettering{text, hand.face};
    measure(lettering, pen.tables().shared().faces[std::size_t(hand.face)]);
    return double(lettering.width) * hand.height * hand.wide;
}

std::vector<TextLine> readParagraphs(const Paragraphs& text, Pen& pen) {
    return Reader(text, pen).read();
}

}  // namespace drawing::dxf
