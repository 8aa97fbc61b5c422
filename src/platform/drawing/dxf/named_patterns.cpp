#include "platform/drawing/dxf/named_patterns.h"

#include <QByteArray>
#include <QHash>
#include <QtMath>

#include "platform/drawing/dxf/geometry.h"

namespace drawing::dxf {

namespace {

/// Millimetres and degrees. Each line begins so far along the one before it.
struct Lines {
    double angle, x, y, shift, apart;
    std::vector<float> dashes = {};
};

constexpr double eighth = 25.4 / 8;         // of an inch, between the lines of a section
constexpr double aside = eighth * M_SQRT2;  // the same, measured across slanting lines

/// Small triangles in rows that are set off against one another, and grains between them.
std::vector<Lines> concrete() {
    constexpr double period = 12, side = 3;
    const double row = period * std::sqrt(0.75);
    const std::vector<float> edge{float(side), float(side - period)};
    return {{0, 0, 0, period / 2, row, edge},
            {60, 0, 0, -period / 2, row, edge},
            {120, side, 0, period / 2, row, edge},
            {0, 5, 4, period / 2, row, {0, -5, 0, -7}},
            {0, 7, 7.5, period / 2, row, {0, -12}}};
}

const QHash<QByteArray, std::vector<Lines>>& patterns() {
    constexpr float dash = float(eighth), gap = float(eighth / 2), longDash = 5 * gap;
    static const QHash<QByteArray, std::vector<Lines>> all = {
        {"ansi31", {{45, 0, 0, 0, eighth}}},
        {"ansi32", {{45, 0, 0, 0, 3 * eighth}, {45, aside, 0, 0, 3 * eighth}}},
        {"ansi33", {{45, 0, 0, 0, 2 * eighth}, {45, aside, 0, 0, 2 * eighth, {dash, -gap}}}},
        {"ansi34",
         {{45, 0, 0, 0, 6 * eighth},
          {45, aside, 0, 0, 6 * eighth},
          {45, 2 * aside, 0, 0, 6 * eighth},
          {45, 3 * aside, 0, 0, 6 * eighth}}},
        {"ansi35", {{45, 0, 0, 0, 2 * eighth}, {45, aside, 0, 0, 2 * eighth, {longDash, -gap, 0, -gap}}}},
        {"ansi36", {{45, 0, 0, 1.75 * eighth, eighth, {longDash, -gap, 0, -gap}}}},
        {"ansi37", {{45, 0, 0, 0, eighth}, {135, 0, 0, 0, eighth}}},
        {"ansi38", {{45, 0, 0, 0, eighth}, {135, 0, 0, 2 * eighth, eighth, {longDash, -3 * gap}}}},
        {"zigzag",
         {{0, 0, 0, eighth, eighth, {dash, -dash}}, {90, eighth, 0, eighth, eighth, {dash, -dash}}}},
        {"concrete", concrete()},
        {"kerpele", {{45, 0, 0, 4.5, 4, {6, -3}}}},
        {"plastic", {{45, 0, 0, 0, 6}, {45, 2, 0, 0, 6}}},
        {"gost_non-metal", {{45, 0, 0, 0, 4}, {135, 0, 0, 0, 4}}},
    };
    return all;
}

}  // namespace

double PatternLines::ink() const {
    double drawn = 0, period = 0;
    for (const float part : dashes) {
        period += std::abs(double(part));
        drawn += qMax(0.0, double(part));
    }
    constexpr double dot = 0.05;  // of its period: it has no length of its own
    return (period > 0 ? qMax(dot, drawn / period) : 1) / std::abs(cross(along, step));
}

std::vector<PatternLines> namedPattern(std::string_view name, double unit, double radians) {
    const QByteArray known = QByteArray(name.data(), qsizetype(name.size())).trimmed().toLower();
    std::vector<PatternLines> all;
    for (const Lines& lines : patterns().value(known)) {
        const Affine turned = Affine::turned(radians).after(Affine::scaled(unit, unit));
        const Affine along = Affine::turned(radians + qDegreesToRadians(lines.angle));
        PatternLines& one = all.emplace_back();
        one.base = turned({lines.x, lines.y});
        one.along = along({1, 0});
        one.step = along({lines.shift * unit, lines.apart * unit});
        for (const float part : lines.dashes) one.dashes.push_back(float(double(part) * unit));
    }
    return all;
}

}  // namespace drawing::dxf
