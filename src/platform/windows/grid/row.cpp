#include "platform/windows/grid/row.h"

#include <algorithm>

void GridRow::setTexts(const QString& tabbedTexts) {
    m_texts = tabbedTexts;
    m_ends.clear();
    m_ends.reserve(static_cast<std::size_t>(tabbedTexts.count(u'\t')) + 1);
    for (qsizetype tab = -1; (tab = tabbedTexts.indexOf(u'\t', tab + 1)) >= 0;)
        m_ends.push_back(static_cast<int>(tab));
    m_ends.push_back(static_cast<int>(tabbedTexts.size()));
}

void GridRow::setTexts(const QStringList& cells) {
    m_texts = cells.join(u'\t');
    m_ends.clear();
    m_ends.reserve(static_cast<std::size_t>(cells.size()) + 1);
    int end = -1;
    for (const QString& cell : cells) m_ends.push_back(end += static_cast<int>(cell.size()) + 1);
    if (cells.isEmpty()) m_ends.push_back(0);
}

QStringView GridRow::text(int column) const {
    const auto cell = static_cast<std::size_t>(column);
    if (column < 0 || cell >= m_ends.size()) return {};
    const int begin = cell == 0 ? 0 : m_ends[cell - 1] + 1;
    return QStringView(m_texts).mid(begin, m_ends[cell] - begin);
}

void GridRow::setText(int column, QStringView text) {
    const auto cell = static_cast<std::size_t>(column);
    while (m_ends.size() <= cell) {
        m_texts += u'\t';
        m_ends.push_back(static_cast<int>(m_texts.size()));
    }
    const int begin = cell == 0 ? 0 : m_ends[cell - 1] + 1;
    const int more = static_cast<int>(text.size()) - (m_ends[cell] - begin);
    m_texts.replace(begin, m_ends[cell] - begin, text.data(), text.size());
    for (auto after = cell; after < m_ends.size(); ++after) m_ends[after] += more;
}

const GridLook* GridRow::look(int column) const {
    for (const Place& place : m_looks)
        if (place.column == column) return &place.look;
    return nullptr;
}

GridLook& GridRow::changeLook(int column) {
    for (Place& place : m_looks)
        if (place.column == column) return place.look;
    return m_looks.emplace_back(Place{column, {}}).look;
}

GridLook GridRow::wholeLook(int column) const {
    if (m_looks.empty()) return {};
    const GridLook* cell = look(column);
    const GridLook* row = look(-1);
    GridLook whole = cell ? *cell : GridLook();
    if (!row) return whole;
    if (whole.back == 0) whole.back = row->back;
    if (whole.ink == 0) whole.ink = row->ink;
    if (whole.bold == GridLook::unset) whole.bold = row->bold;
    if (whole.underline == GridLook::unset) whole.underline = row->underline;
    return whole;
}
