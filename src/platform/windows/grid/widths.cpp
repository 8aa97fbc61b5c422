#include "platform/windows/grid/widths.h"

#include <QFontMetricsF>
#include <algorithm>

GridWidths::GridWidths(const QFont& font) {
    const QFontMetricsF metrics(font);
    for (std::size_t letter = 0x20; letter < m_letters.size(); ++letter)
        m_letters[letter] =
            static_cast<float>(metrics.horizontalAdvance(QChar(static_cast<char16_t>(letter))));
    m_other = static_cast<float>(metrics.horizontalAdvance(QChar(0x4e00)));
}

double GridWidths::of(QStringView text) const {
    float widest = 0;
    float width = 0;
    for (const QChar letter : text) {
        if (letter == u'\n') width = 0;
        width += letter.unicode() < m_letters.size() ? m_letters[letter.unicode()] : m_other;
        widest = std::max(widest, width);
    }
    return widest;
}
