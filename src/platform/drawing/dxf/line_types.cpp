#include <QtMath>

#include "platform/drawing/dxf/lettering.h"

namespace drawing::dxf {

namespace {

/// The signs of one widespread file, by the names and numbers that they have there. Each begins at the line.
std::vector<QPointF> linesOf(const QString& name, int number) {
    const auto is = [&](const char* known, int knownNumber) {
        return name.isEmpty() ? number == knownNumber : name == QLatin1String(known);
    };
    if (is("TRACK1", 130)) return {{0, 1}, {0, -1}};
    if (is("ZIG", 131)) return {{0, 0}, {1, 1}, {2, 0}};
    if (is("BOX", 132)) return {{0, 0}, {0, 1}, {2, 1}, {2, -1}, {0, -1}, {0, 0}};
    std::vector<QPointF> points;
    if (is("CIRC1", 133)) addArc(points, {1, 0}, {-1, 0}, {0, 1}, 0, 2 * M_PI);
    if (is("BAT", 134)) {
        points.push_back({0, 0});
        addArc(points, {1, 2}, {-2, 0}, {0, 2}, 0, M_PI);
        points.push_back({2, 0});
    }
    return points;
}

}  // namespace

void Tables::readLineType(const Records& record) {
    const int number = dashes(record.text(2));
    if (number >= 0) m_listedDashes.push_back(number);
    if (number <= 0) return;
    constexpr std::size_t most = 64;
    const double scale = m_lineScale > 0 ? m_lineScale : 1;
    std::vector<float> lengths;
    std::erase_if(m_signs, [&](const RawSign& sign) { return sign.dashes == number; });
    bool open = false;  // a sign is being described
    for (const Records::Value& value : record.values()) {
        if (value.code == 49) {
            if (lengths.size() == most) break;
            lengths.push_back(float(record.real(value) * scale));
            open = false;
        } else if (value.code == 74 && !lengths.empty() && record.whole(value) != 0) {
            m_signs.push_back(
                {.dashes = number, .dash = lengths.size() - 1, .kind = record.whole(value), .size = scale});
            open = true;
        }
        if (!open) continue;
        RawSign& sign = m_signs.back();
        if (value.code == 75) sign.number = record.whole(value);
        if (value.code == 340) sign.style = key(record.text(value));
        if (value.code == 9) sign.text = plainText(decoded(record.text(value)));
        if (value.code == 44) sign.at.setX(record.real(value) * scale);
        if (value.code == 45) sign.at.setY(record.real(value) * scale);
        if (value.code == 46) sign.size = record.real(value) * scale;
        if (value.code == 50) sign.turn = qDegreesToRadians(record.real(value));
    }
    m_shared.dashes[std::size_t(number)] = lengths;
}

void Tables::settleSigns() {
    std::vector<int>& unknown = m_shared.dashesWithSigns;
    for (const RawSign& raw : m_signs) {
        if (auto sign = signOf(raw))
            m_shared.signs[raw.dashes].push_back(std::move(*sign));
        else
            unknown.push_back(raw.dashes);
    }
    std::ranges::sort(unknown);
}

std::optional<Sign> Tables::signOf(const RawSign& raw) {
    enum { Upright = 1, Text = 2 };
    Sign sign{.dash = raw.dash, .at = raw.at, .upright = bool(raw.kind & Upright)};
    const QByteArray file = m_faceFiles.value(raw.style);
    // Some programs write the names of signs like texts.
    if (!(raw.kind & Text) || file.endsWith("shp.shx")) {
        constexpr char known[] = "ltypeshp.shx";
        if (file.endsWith(known)) sign.points = linesOf(raw.kind & Text ? raw.text : QString(), raw.number);
        if (sign.points.empty()) return {};
        for (QPointF& point : sign.points) point = Affine::turned(raw.turn)(point * raw.size);
    } else {
        const TextStyle style = textStyle(name({raw.style.toStdString(), true}));
        const double height = raw.size * (style.height > 0 ? style.height : 1);
        sign.text = Lettering{.text = raw.text, .face = style.face};
        measure(*sign.text, m_shared.faces[std::size_t(style.face)]);
        const QPointF along(std::cos(raw.turn), std::sin(raw.turn));
        sign.points = {along * height * style.width, left(along) * height};
        sign.reach = length(sign.points[0]) * double(sign.text->width);
    }
    for (const QPointF& point : sign.points) sign.reach = qMax(sign.reach, length(point));
    sign.reach += length(sign.at);
    return sign;
}

}  // namespace drawing::dxf
