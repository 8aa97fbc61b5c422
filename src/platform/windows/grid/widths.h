#pragma once

#include <QFont>
#include <QStringView>
#include <array>

/// How wide texts are, quickly enough for every cell of a long list: a sum over the letters, right to a pixel
/// or two. Of several lines the widest counts.
class GridWidths {
public:
    explicit GridWidths(const QFont& font);
    [[nodiscard]] double of(QStringView text) const;

private:
    std::array<float, 0x180> m_letters{};
    float m_other;
};
