#include "platform/drawing/dxf/text_columns.h"

namespace drawing::dxf {

namespace {

enum Kind { None, Fixed, AsNeeded };

struct Told {
    int kind = None, count = 1;
    double width = 0, gap = 0, depth = 0;
    std::vector<double> depths;
};

Told fromObject(const Records& record) {
    Told told;
    bool inside = false;
    for (const Records::Value& value : record.values()) {
        if (value.code == 101) inside = true;
        if (!inside) continue;
        if (value.code == 71) told.kind = record.whole(value);
        if (value.code == 72) told.count = record.whole(value);
        if (value.code == 41) told.depth = record.real(value);
        if (value.code == 44) told.width = record.real(value);
        if (value.code == 45) told.gap = record.real(value);
        if (value.code == 46) told.depths.push_back(record.real(value));
    }
    return told;
}

/// Pairs of a code and its value; that of the depths is followed by their number and by each.
Told fromData(const Records& record, std::vector<quint64>& others) {
    Told told;
    told.depth = record.real(46);
    constexpr int text = 1000, handle = 1005, real = 1040, whole = 1070, depths = 50;
    int code = 0;
    bool inside = false;
    for (const Records::Value& value : record.values()) {
        if (value.code == text) {
            const std::string_view mark = record.text(value);
            inside = mark.starts_with("ACAD_MTEXT_COLUMN") && mark.ends_with("_BEGIN");
            code = 0;
        } else if (!inside) {
            continue;
        } else if (value.code == handle) {
            others.push_back(
                QByteArray::fromStdString(std::string(record.text(value))).toULongLong(nullptr, 16));
        } else if (value.code == real) {
            const double number = record.real(value);
            if (code == 48) told.width = number;
            if (code == 49) told.gap = number;
            if (code == depths) told.depths.push_back(number);
            if (code != depths) code = 0;
        } else if (value.code == whole && code == 0) {
            code = record.whole(value);
        } else if (value.code == whole && code != depths) {
            if (code == 75) told.kind = record.whole(value);
            if (code == 76) told.count = record.whole(value);
            code = 0;
        }
    }
    return told;
}

}  // namespace

void readColumns(const Records& record, Tables& tables, Paragraphs& text) {
    const bool behind = record.has(101);
    std::vector<quint64> others;
    Told told = behind ? fromObject(record) : fromData(record, others);
    if (const double width = tables.columnWidth(record.handle(5)); width > 0) text.width = width;
    if (told.kind == None || !(told.width > 0)) return;
    text.width = told.width;
    for (const quint64 other : others) tables.setColumnWidth(other, told.width);
    if (!behind && told.kind == Fixed) return;  // each column has its own text
    const auto depthOf = [](double depth) { return depth > 0 ? depth : HUGE_VAL; };
    constexpr int most = 100;
    if (told.kind == Fixed) told.depths.assign(std::size_t(qBound(1, told.count, most)), told.depth);
    const bool alike = told.depths.empty();
    if (alike) told.depths = {told.depth};
    std::ranges::transform(told.depths, told.depths.begin(), depthOf);
    if (!alike) told.depths.back() = HUGE_VAL;  // it takes the rest
    text.columns = {told.depths, told.gap, told.kind == Fixed};
}

}  // namespace drawing::dxf
