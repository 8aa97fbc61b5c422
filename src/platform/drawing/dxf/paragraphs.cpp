#include <QtMath>

#include "platform/drawing/dxf/paragraph_reader.h"

namespace drawing::dxf {

namespace {

class Layout {
public:
    Layout(const Paragraphs& text, Pen& pen)
        : m_text(text), m_pen(pen), m_up(left(text.along) * (text.mirrored ? -1 : 1)) {}

    /// Returns how wide it is.
    double draw() {
        for (TextLine& line : readParagraphs(m_text, m_pen)) fit(line);
        stack();
        place();
        return m_wide;
    }

private:
    /// A line that is too long for the box goes on in the next one. One that is only a little too long had
    /// room in the face that the box was measured with, which this computer may lack, and is made narrower.
    void fit(TextLine& whole) {
        // A single word, which can't be broken, may be narrower still.
        const bool canBreak = std::ranges::any_of(whole.words, &Word::mayBreak);
        constexpr double rounding = 1.001, muchTooLong = 1.25, farTooLong = 1.4;
        const Margins& margins = whole.margins;
        const double most = m_text.width - margins.right, room = most * rounding;
        double x = margins.left + margins.first;
        for (Word& word : whole.words) x = put(word, x, whole, margins);
        const double full = whole.width;
        if (!(m_text.width > 0) || full <= room) return add(std::move(whole));
        if (full <= most * (canBreak ? muchTooLong : farTooLong)) {
            for (Word& word : whole.words)
                for (double* measure : {&word.hand.wide, &word.x}) *measure *= most / full;
            whole.width = most;
            return add(std::move(whole));
        }
        TextLine line{.align = whole.align, .startsColumn = whole.startsColumn};
        x = margins.left + margins.first;
        const std::vector<double> widths = unbroken(whole.words);
        for (std::size_t n = 0; n < whole.words.size(); ++n) {
            Word& word = whole.words[n];
            if (word.mayBreak && x + widths[n] > room && !line.words.empty()) {
                add(std::exchange(line, {.align = whole.align}));
                x = margins.left;
            }
            x = put(word, x, line, margins);
            line.words.push_back(std::move(word));
        }
        add(std::move(line));
    }

    /// How wide each word is with all that follows it up to where a line may end: looks change inside words,
    /// too.
    [[nodiscard]] std::vector<double> unbroken(const std::vector<Word>& words) const {
        std::vector<double> widths(words.size());
        for (std::size_t n = words.size(); n-- > 0;) {
            const bool ends = n + 1 == words.size() || words[n + 1].mayBreak || words[n + 1].tab;
            widths[n] = ends                 ? inkOf(words[n])
                        : words[n].noAdvance ? qMax(words[n].width, widths[n + 1])
                                             : words[n].width + widths[n + 1];
        }
        return widths;
    }

    /// Settles where a word of a line begins. The next one begins at what is returned.
    double put(Word& word, double x, TextLine& line, const Margins& margins) const {
        if (word.tab) {
            const auto stop = std::ranges::upper_bound(margins.stops, x);
            return stop != margins.stops.end() ? *stop : (std::floor(x / margins.step) + 1) * margins.step;
        }
        word.x = x + word.indent;
        line.width = qMax(line.width, x + inkOf(word));
        return word.noAdvance ? x : x + word.width;
    }

    void add(TextLine&& line) {
        for (const Word& word : line.words) {
            if (!word.stacked) line.height = qMax(line.height, word.hand.height);
            line.above = qMax(line.above, word.hand.raised + word.hand.height);
            line.below = qMax(line.below, -word.hand.raised);
        }
        if (!(line.height > 0)) line.height = m_text.height;
        line.above = qMax(0.0, line.above - line.height);
        m_lines.push_back(std::move(line));
    }

    /// How wide a word is without the blanks behind it.
    [[nodiscard]] double inkOf(const Word& word) const {
        return word.text.endsWith(' ') ? widthOf(word.text.trimmed(), word.hand, m_pen) : word.width;
    }

    /// Lines stand one below the other, and go on at the top of the next column where there are columns.
    void stack() {
        constexpr double apart = 5.0 / 3, rounding = 1.001;
        const double leading = apart * (m_text.spacing > 0 ? m_text.spacing : 1);
        const std::vector<double>& depths = m_text.columns.depths;
        double down = 0;
        for (std::size_t n = 0; n < m_lines.size(); ++n) {
            TextLine& line = m_lines[n];
            const double high = line.height + line.above;
            down += n == 0 ? high : line.height * leading + line.above + m_lines[n - 1].below;
            const bool mayGoOn =
                n > 0 && (m_text.columns.fixed ? m_columns < depths.size() : !depths.empty());
            if (mayGoOn &&
                (line.startsColumn || down > depths[qMin(m_columns, depths.size()) - 1] * rounding)) {
                ++m_columns;
                down = high;
            }
            line.column = m_columns - 1;
            line.down = down;
            m_deep = qMax(m_deep, down + line.below);
        }
    }

    void place() {
        double wide = m_text.width;
        if (!(wide > 0))
            for (const TextLine& line : m_lines) wide = qMax(wide, line.width);
        const double step = wide + m_text.columns.gap, all = step * double(m_columns - 1) + wide;
        const int corner = qBound(1, m_text.corner, 9) - 1, side = corner % 3, row = corner / 3;
        const double from = -all * side / 2, top = m_deep * row / 2;
        if (m_text.hidesGround) hide(from, from + all, top);
        double first = HUGE_VAL, last = -HUGE_VAL;
        for (const TextLine& line : m_lines) {
            const int align = line.align > 0 ? line.align - 1 : side;
            const double x = from + step * double(line.column) + (wide - line.width) * align / 2;
            set(line, x, top - line.down);
            first = qMin(first, x);
            last = qMax(last, x + line.width);
        }
        if (m_text.frame >= 0) surround(Kind::Line, first, last, top, m_text.frame);
        m_wide = qMax(0.0, last - first);
    }

    void hide(double from, double to, double top) {
        const double edge = m_text.height * m_text.edge;
        if (!m_text.ground) return surround(Kind::Mask, from, to, top, edge);
        const Style own = m_pen.style();
        Style filled = own;
        filled.colour = *m_text.ground;
        m_pen.setStyle(filled);
        surround(Kind::Area, from, to, top, edge);
        m_pen.setStyle(own);
    }

    void surround(Kind kind, double from, double to, double top, double edge) {
        const QPointF first = at(from - edge, top + edge);
        const QPointF corners[] = {first, at(to + edge, top + edge), at(to + edge, top - m_deep - edge),
                                   at(from - edge, top - m_deep - edge), first};
        m_pen.add(kind, corners);
    }

    void set(const TextLine& line, double from, double y) {
        const Style own = m_pen.style();
        for (std::size_t n = 0; n < line.words.size();) {
            const Word& first = line.words[n];
            const Hand& hand = first.hand;
            Lettering lettering{.text = first.text,
                                .face = hand.face,
                                .underlined = hand.underlined,
                                .overlined = hand.overlined,
                                .struck = hand.struck};
            // Words that look alike are one text.
            for (++n; n < line.words.size() && !first.stacked && !line.words[n].stacked &&
                      line.words[n].hand == first.hand;
                 ++n)
                lettering.text += line.words[n].text;
            measure(lettering, m_pen.tables().shared().faces[std::size_t(hand.face)]);
            Style style = own;
            style.colour = hand.colour;
            m_pen.setStyle(style);
            const QPointF up = m_up + m_text.along * leaning(hand.slant);
            m_pen.text(lettering, at(from + first.x, y + hand.raised), m_text.along * hand.height * hand.wide,
                       up * hand.height);
        }
        m_pen.setStyle(own);
    }

    [[nodiscard]] QPointF at(double x, double y) const { return m_text.at + m_text.along * x + m_up * y; }

    const Paragraphs& m_text;
    Pen& m_pen;
    const QPointF m_up;
    std::vector<TextLine> m_lines;
    std::size_t m_columns = 1;
    double m_deep = 0, m_wide = 0;
};

}  // namespace

double drawParagraphs(const Paragraphs& text, Pen& pen) {
    return text.raw.isEmpty() ? 0 : Layout(text, pen).draw();
}

}  // namespace drawing::dxf
