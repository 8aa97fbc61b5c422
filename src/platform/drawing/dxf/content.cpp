#include "platform/drawing/dxf/content.h"

namespace drawing::dxf {

std::size_t Styles::Hash::operator()(const Style& style) const {
    return qHashMulti(0, style.colour, style.layer, style.dashes, style.weight, style.dashScale,
                      style.opacity, style.dashesByPiece);
}

quint32 Styles::add(const Style& style) {
    // Neighbours mostly look alike.
    if (m_last < m_all.size() && m_all[m_last] == style) return m_last;
    const auto [found, added] = m_numbers.try_emplace(style, quint32(m_all.size()));
    if (added) m_all.push_back(style);
    return m_last = found->second;
}

}  // namespace drawing::dxf
