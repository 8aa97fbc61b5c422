#include "platform/drawing/dxf/dimension_style.h"

#include <algorithm>

namespace drawing::dxf {

namespace {

using Style = DimensionStyle;

/// The code and the variable by which a value is told.
template <class Value>
struct Entry {
    int code;
    std::string_view variable;
    Value Style::*value;
};

constexpr Entry<double> lengths[] = {
    {40, "$DIMSCALE", &Style::scale},
    {41, "$DIMASZ", &Style::arrow},
    {42, "$DIMEXO", &Style::extensionOffset},
    {44, "$DIMEXE", &Style::extensionBeyond},
    {45, "$DIMRND", &Style::rounding},
    {46, "$DIMDLE", &Style::lineBeyond},
    {47, "$DIMTP", &Style::plus},
    {48, "$DIMTM", &Style::minus},
    {49, "$DIMFXL", &Style::extensionLength},
    {140, "$DIMTXT", &Style::text},
    {141, "$DIMCEN", &Style::centre},
    {142, "$DIMTSZ", &Style::tick},
    {143, "$DIMALTF", &Style::alternateFactor},
    {144, "$DIMLFAC", &Style::factor},
    {145, "$DIMTVP", &Style::raised},
    {146, "$DIMTFAC", &Style::stacked},
    {147, "$DIMGAP", &Style::gap},
    {148, "$DIMALTRND", &Style::alternateRounding},
};

constexpr Entry<int> choices[] = {
    {71, "$DIMTOL", &Style::tolerance},
    {72, "$DIMLIM", &Style::limits},
    {73, "$DIMTIH", &Style::levelInside},
    {74, "$DIMTOH", &Style::levelOutside},
    {75, "$DIMSE1", &Style::noExtension1},
    {76, "$DIMSE2", &Style::noExtension2},
    {77, "$DIMTAD", &Style::above},
    {78, "$DIMZIN", &Style::zeros},
    {79, "$DIMAZIN", &Style::angleZeros},
    {170, "$DIMALT", &Style::alternate},
    {171, "$DIMALTD", &Style::alternateDecimals},
    {172, "$DIMTOFL", &Style::lineInside},
    {173, "$DIMSAH", &Style::twoArrows},
    {174, "$DIMTIX", &Style::forcedInside},
    {176, "$DIMCLRD", &Style::lineColour},
    {177, "$DIMCLRE", &Style::extensionColour},
    {178, "$DIMCLRT", &Style::textColour},
    {179, "$DIMADEC", &Style::angleDecimals},
    {271, "$DIMDEC", &Style::decimals},
    {272, "$DIMTDEC", &Style::toleranceDecimals},
    {274, "$DIMALTTD", &Style::alternateToleranceDecimals},
    {275, "$DIMAUNIT", &Style::angleUnits},
    {277, "$DIMLUNIT", &Style::units},
    {278, "$DIMDSEP", &Style::separator},
    {279, "$DIMTMOVE", &Style::moved},
    {280, "$DIMJUST", &Style::justified},
    {281, "$DIMSD1", &Style::noLine1},
    {282, "$DIMSD2", &Style::noLine2},
    {284, "$DIMTZIN", &Style::toleranceZeros},
    {285, "$DIMALTZ", &Style::alternateZeros},
    {286, "$DIMALTTZ", &Style::alternateToleranceZeros},
    {289, "$DIMATFIT", &Style::fit},
    {290, "$DIMFXLON", &Style::fixedExtension},
    {371, "$DIMLWD", &Style::lineWeight},
    {372, "$DIMLWE", &Style::extensionWeight},
};

constexpr Entry<std::string> texts[] = {{3, "$DIMPOST", &Style::around},
                                        {4, "$DIMAPOST", &Style::alternateAround}};

// Files tell the names of blocks, or later their handles.
constexpr Entry<Style::Named> names[] = {
    {5, "$DIMBLK", &Style::arrows},        {342, {}, &Style::arrows},
    {6, "$DIMBLK1", &Style::arrow1},       {343, {}, &Style::arrow1},
    {7, "$DIMBLK2", &Style::arrow2},       {344, {}, &Style::arrow2},
    {340, "$DIMTXSTY", &Style::textStyle}, {341, "$DIMLDRBLK", &Style::leaderArrow},
};
constexpr int firstHandle = 340, handleInChange = 1005;

// Older files, and alternate units, have other numbers for the same units.
constexpr Entry<int> olderUnits[] = {{270, "$DIMUNIT", &Style::units},
                                     {273, "$DIMALTU", &Style::alternateUnits}};

int unitsOf(int older) {
    static constexpr int all[] = {2, 1, 2, 3, 4, 5, 4, 5, 2};
    return older > 0 && older < int(std::size(all)) ? all[older] : 2;
}

/// Sets the value of an entry, if there is one, to what is made of it.
template <class Value, std::size_t size, class Make>
void take(Style& style, const Entry<Value> (&entries)[size], int code, const Make& make) {
    const auto* entry = std::ranges::find(entries, code, &Entry<Value>::code);
    if (entry != std::end(entries)) style.*entry->value = make();
}

template <class Value, std::size_t size>
int codeOf(const Entry<Value> (&entries)[size], std::string_view variable) {
    const auto* entry = std::ranges::find(entries, variable, &Entry<Value>::variable);
    return entry == std::end(entries) ? 0 : entry->code;
}

}  // namespace

void DimensionStyle::set(int code, const Records& record, const Records::Value& value) {
    take(*this, lengths, code, [&] { return record.real(value); });
    take(*this, choices, code, [&] { return record.whole(value); });
    take(*this, olderUnits, code, [&] { return unitsOf(record.whole(value)); });
    take(*this, texts, code, [&] { return std::string(record.text(value)); });
    take(*this, names, code, [&] {
        const bool byHandle = value.code == handleInChange || (value.code == code && code >= firstHandle);
        return Named{std::string(record.text(value)), byHandle};
    });
}

void DimensionStyle::set(std::string_view variable, const Records& record, const Records::Value& value) {
    if (!variable.starts_with("$DIM")) return;
    for (const int code : {codeOf(lengths, variable), codeOf(choices, variable), codeOf(olderUnits, variable),
                           codeOf(texts, variable), codeOf(names, variable)})
        if (code != 0) set(code, record, value);
}

void DimensionStyle::change(const Records& entity) {
    // Each change is the code that a value has in a style, and then the value.
    bool inside = false;
    int changed = 0;
    constexpr int textHeight = 140;
    for (const Records::Value& value : entity.values()) {
        if (value.code == 1001) inside = false;
        if (!inside) {
            inside = value.code == 1000 && entity.text(value) == "DSTYLE";
            changed = 0;
        } else if (value.code == 1002) {
            inside = entity.text(value) != "}";
        } else if (changed != 0) {
            set(changed, entity, value);
            sized |= changed == textHeight;
            changed = 0;
        } else if (value.code == 1070) {
            changed = entity.whole(value);
        }
    }
}

}  // namespace drawing::dxf
