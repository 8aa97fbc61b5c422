#pragma once

#include <QStringList>
#include <map>

namespace drawing::dxf {

/// What a file may hold that isn't drawn, the gravest first.
enum class Omission : quint8 {
    End,
    Damage,
    Strays,
    Reference,
    Block,
    Viewport,
    Outline,
    Solid,
    Mesh,
    Dimension,
    Hatch,
    Signs,
    Letters,
    Picture,
    Embedded,
    Foreign,
};

class Omissions {
public:
    void add(Omission what) { ++m_counts[what]; }
    void add(const Omissions& others) {
        for (const auto& [what, count] : others.m_counts) m_counts[what] += count;
    }

    /// "Not shown: 2 solids, 1 mesh."; empty when there are none.
    [[nodiscard]] QString line() const {
        static constexpr std::pair<const char*, const char*> names[] = {
            {"the rest of the file (it is cut off)", ""},
            {"1 damaged part of the file", "damaged parts of the file"},
            {"what lies far away from the rest", ""},
            {"1 referenced drawing", "referenced drawings"},
            {"1 block", "blocks"},
            {"1 viewport", "viewports"},
            {"the outline of 1 viewport", "outlines of viewports"},
            {"1 solid", "solids"},
            {"1 mesh", "meshes"},
            {"1 dimension", "dimensions"},
            {"1 hatch", "hatches"},
            {"the signs in 1 line", "lines' signs"},
            {"the letters of 1 text (this computer has none like them)",
             "texts with letters that this computer lacks"},
            {"1 linked picture", "linked pictures"},
            {"1 embedded document", "embedded documents"},
            {"1 object of another kind", "objects of other kinds"}};
        static_assert(std::size(names) == std::size_t(Omission::Foreign) + 1);
        QStringList parts;
        for (const auto& [what, count] : m_counts) {
            const auto& [one, many] = names[std::size_t(what)];
            parts.append(count == 1 ? QString(one) : QString::number(count) + ' ' + many);
        }
        return parts.isEmpty() ? QString() : "Not shown: " + parts.join(", ") + '.';
    }

private:
    std::map<Omission, qint64> m_counts;
};

}  // namespace drawing::dxf
