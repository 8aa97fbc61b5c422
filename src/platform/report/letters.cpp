#include "platform/report/letters.h"

#include <algorithm>
#include <cmath>

#include "platform/values/endless_word.h"

namespace report {
namespace {

QFont fontOf(const QString& name, double points, bool bold, bool underline) {
    QFont font(name);
    font.setPixelSize(std::max(1, static_cast<int>(std::lround(points * 20))));
    font.setBold(bold);
    font.setUnderline(underline);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

}  // namespace

Letters::Letters(const QString& name, double points, bool bold, bool underline)
    : m_font(fontOf(name, points, bold, underline)),
      m_metrics(m_font),
      m_lineHeight(std::ceil(m_metrics.height() * 1.08)) {
    for (size_t sign = u' '; sign < m_advances.size(); ++sign) {
        m_advances[sign] = m_metrics.horizontalAdvance(QChar(char16_t(sign)));
    }
}

// Lists have many thousand cells, most of them short and plain: those are measured letter by letter.
double Letters::lineWidth(QStringView line) const {
    double width = 0;
    for (const QChar sign : line) {
        if (sign.unicode() >= m_advances.size()) return m_metrics.horizontalAdvance(line.toString());
        width += m_advances[sign.unicode()];
    }
    return width;
}

double Letters::width(QStringView text) const {
    double most = 0;
    for (const QStringView line : text.tokenize(u'\n')) most = std::max(most, lineWidth(line));
    return most;
}

double Letters::widestWord(QStringView text) const {
    double most = 0;
    for (qsizetype from = 0; from < text.size();) {
        qsizetype to = from;
        while (to < text.size() && !text[to].isSpace()) ++to;
        most = std::max(most, lineWidth(text.sliced(from, to - from)));
        from = to + 1;
    }
    return most;
}

int Letters::lineCount(const QString& text, double width) const {
    if (!text.contains(u'\n') && lineWidth(text) <= width) return 1;
    QTextLayout layout;
    lay(layout, text, width, Align::Left);
    return layout.lineCount();
}

void Letters::lay(QTextLayout& layout, const QString& text, double width, Align align) const {
    const bool oneLine = !text.contains(u'\n') && lineWidth(text) <= width;
    QTextOption option;
    option.setWrapMode(oneLine                        ? QTextOption::NoWrap
                       : values::hasEndlessWord(text) ? QTextOption::WrapAnywhere
                                                      : QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setAlignment(Qt::AlignAbsolute | (align == Align::Right    ? Qt::AlignRight
                                             : align == Align::Centre ? Qt::AlignHCenter
                                                                      : Qt::AlignLeft));
    layout.setTextOption(option);
    layout.setFont(m_font);
    layout.setText(QString(text).replace(u'\n', QChar::LineSeparator));
    layout.beginLayout();
    double y = 0;
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        line.setPosition({0, y});
        y += m_lineHeight;
    }
    layout.endLayout();
}

const Letters& LetterCase::get(double points, bool bold, bool underline) {
    const int size = static_cast<int>(std::lround(points * 20));
    std::unique_ptr<Letters>& letters = m_letters[{size, bold, underline}];
    if (!letters) letters = std::make_unique<Letters>(m_fontName, points, bold, underline);
    return *letters;
}

}  // namespace report
