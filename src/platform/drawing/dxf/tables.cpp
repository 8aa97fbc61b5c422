#include "platform/drawing/dxf/tables.h"

#include <QColor>
#include <QFontMetricsF>

#include "platform/files/lines.h"

namespace drawing::dxf {

namespace {

constexpr double millimetresPerInch = 25.4;

/// Millimetres in a drawing unit, by the number that the file has for it.
double millimetres(int unit) {
    static constexpr double all[] = {0,       25.4,  304.8, 1609344, 1,    10,  1000, 1e6, 25.4e-6,
                                     25.4e-3, 914.4, 1e-7,  1e-6,    1e-3, 100, 1e4,  1e5, 1e12};
    return unit > 0 && unit < int(std::size(all)) ? all[unit] : 0;
}

QByteArray codec(const QByteArray& page) {
    static constexpr std::pair<const char*, const char*> older[] = {
        {"gb2312", "GBK"}, {"big5", "Big5"}, {"ksc5601", "EUC-KR"}, {"mac-roman", "macintosh"}};
    for (const auto& [name, known] : older)
        if (page == name) return known;
    if (const qsizetype at = page.indexOf("8859"); at >= 0) return "ISO-8859-" + page.mid(at + 5);
    const QByteArray number = page.mid(page.indexOf('_') + 1);
    if (number == "932") return "Shift_JIS";
    if (number == "936") return "GBK";
    if (number == "949") return "EUC-KR";
    if (number == "950") return "Big5";
    if (page.startsWith("dos")) return "IBM" + page.mid(3);
    return "windows-" + number;
}

}  // namespace

Tables::Tables(Shared& shared) : m_shared(shared) {
    m_dashes = {{"continuous", 0}, {"bylayer", Style::lineByLayer}, {"byblock", Style::lineByBlock}};
    m_textStyles.insert({}, {face(QStringLiteral(".shx")), 1, 0});
    (void)layer("0");
}

void Tables::readHeader(const Records& record) {
    std::string_view variable, version;
    // Older dimensions are written in the units of the drawing.
    DimensionStyle older;
    for (const Records::Value& value : record.values()) {
        if (value.code == 9) {
            variable = record.text(value);
        } else if (value.code == 1 && record.text(value).starts_with("AC1")) {
            version = record.text(value);
            m_utf8 = version >= "AC1021";
        } else if (variable == "$DWGCODEPAGE") {
            m_codePage = key(record.text(value));
        } else if (variable == "$INSUNITS") {
            const double unit = millimetres(record.whole(value));
            m_perInch = unit > 0 ? millimetresPerInch / unit : 0;
        } else if (variable == "$MEASUREMENT") {
            m_metric = record.whole(value) != 0;
        } else if (variable == "$PDMODE") {
            m_pointMark.mode = record.whole(value);
        } else if (variable == "$FILLMODE") {
            m_fillsAreas = record.whole(value) != 0;
        } else if (variable == "$ATTMODE") {
            m_attributes = Attributes(record.whole(value));
        } else if (variable == "$PDSIZE") {
            m_pointMark.size = record.real(value);
        } else if (variable == "$PSLTSCALE") {
            m_shared.dashesOnPaper = record.whole(value) != 0;
        } else if (variable == "$LTSCALE") {
            m_lineScale = record.real(value);
        } else if (variable == "$LUNITS") {
            older.units = record.whole(value);
        } else if (variable == "$LUPREC") {
            older.decimals = older.toleranceDecimals = record.whole(value);
        } else if (variable == "$AUNITS") {
            older.angleUnits = record.whole(value);
        } else if (variable == "$AUPREC") {
            older.angleDecimals = record.whole(value);
        }
    }
    m_olderDimensions = version < "AC1012";
    if (m_olderDimensions) m_formatsDimensions = older;
    if (version == "AC1012" || version == "AC1014") m_formatsDimensions.angleDecimals = -1;
    m_dimensions = m_formatsDimensions;
    for (const Records::Value& value : record.values()) {
        if (value.code == 9)
            variable = record.text(value);
        else
            m_dimensions.set(variable, record, value);
        m_dimensions.sized |= variable == "$DIMTXT";
        if (variable == "$DIMSTYLE") m_currentDimensions = key(record.text(value));
    }
}

void Tables::readLayer(const Records& record) {
    const int number = layer(record.text(2));
    Layer& one = m_shared.layers[std::size_t(number)];
    constexpr int unknown = 257;  // any larger number, too
    const int colourNumber = qBound(-unknown, record.whole(62, 7), unknown);
    one.off = colourNumber < 0;
    one.frozen = record.whole(70) & 1;
    one.plotted = record.whole(290, 1) != 0;
    one.style.colour =
        colour(std::abs(colourNumber), record.has(420) ? std::optional(record.whole(420)) : std::nullopt);
    one.style.dashes = qMax(0, record.has(6) ? dashes(record.text(6)) : 0);
    one.style.weight = record.whole(370, Style::weightDefault);
    one.handle = key(record.text(5));
    bool transparency = false;
    for (const Records::Value& value : record.values()) {
        if (value.code == 1001) transparency = record.text(value) == "AcCmTransparency";
        if (value.code == 1071 && transparency) one.style.opacity = opacity(record.whole(value));
    }
    m_listedLayers.push_back(number);
}

void Tables::readTextStyle(const Records& record) {
    QString family = decoded(record.text(3));
    int look = 0;
    for (const Records::Value& value : record.values()) {
        if (value.code == 1000 && !record.text(value).empty()) family = decoded(record.text(value));
        if (value.code == 1071) look = record.whole(value);
    }
    const double width = record.real(41, 1);
    const QByteArray name = key(record.text(2));
    m_names.insert(key(record.text(5)), std::string(record.text(2)));
    m_faceFiles.insert(key(record.text(5)), key(record.text(3)));
    m_textStyles.insert(name, {face(family, look & 0x2000000, look & 0x1000000), width > 0 ? width : 1,
                               record.real(50), record.real(40)});
}

void Tables::readDimensionStyle(const Records& record) {
    // Some programs tell a part of a style in the header only.
    const QByteArray name = key(record.text(2));
    DimensionStyle style = name == m_currentDimensions ? m_dimensions : m_formatsDimensions;
    for (const Records::Value& value : record.values()) style.set(value.code, record, value);
    style.sized = true;
    m_dimensionStyles.insert(name, style);
}

void Tables::readBlock(const Records& record) {
    m_names.insert(key(record.text(5)), std::string(record.text(2)));
}

int Tables::layer(std::string_view name) {
    if (m_lastLayer == QByteArrayView(name.data(), qsizetype(name.size()))) return m_lastLayerNumber;
    const QByteArray known = key(name);
    auto found = m_layers.constFind(known);
    if (found == m_layers.cend()) {
        found = m_layers.insert(known, int(m_shared.layers.size()));
        m_shared.layers.push_back({});
    }
    m_lastLayer = QByteArray(name.data(), qsizetype(name.size()));
    return m_lastLayerNumber = *found;
}

int Tables::layerOfHandle(std::string_view handle) const {
    const QByteArray wanted = key(handle);
    for (std::size_t n = 0; n < m_shared.layers.size(); ++n)
        if (m_shared.layers[n].handle == wanted) return int(n);
    return -1;
}

DimensionStyle Tables::dimensionStyle(const Records& entity) const {
    // Older dimensions need not have a style.
    QByteArray name = key(entity.text(3));
    if (name.isEmpty() && !m_olderDimensions) name = "standard";
    DimensionStyle style = m_dimensionStyles.value(name, m_dimensions);
    style.change(entity);
    if (style.scale > 0) return style;
    // It follows from the scale at which the model is printed, which only sheets of paper know.
    constexpr int onPaper = 67;
    style.scale = 1;
    style.sized &= entity.whole(onPaper) != 0;
    return style;
}

std::string Tables::name(const DimensionStyle::Named& record) const {
    // Some programs write names for handles, and 0 for none.
    if (!record.byHandle) return record.text;
    return m_names.value(key(record.text), record.text == "0" ? std::string() : record.text);
}

int Tables::dashes(std::string_view name) {
    const QByteArray known = key(name);
    if (const auto found = m_dashes.constFind(known); found != m_dashes.cend()) return *found;
    m_shared.dashes.push_back({});
    return *m_dashes.insert(known, int(m_shared.dashes.size()) - 1);
}

const Tables::TextStyle& Tables::textStyle(std::string_view name) const {
    const auto found = m_textStyles.constFind(key(name));
    return found != m_textStyles.cend() ? *found : *m_textStyles.constFind({});
}

bool Tables::lacksLetters(const Lettering& lettering) const {
    if (m_shared.faces[std::size_t(lettering.face)].missing) return !lettering.text.trimmed().isEmpty();
    // Faces have what is usual in the West.
    constexpr char16_t usual = 0x2E80;
    if (std::ranges::none_of(lettering.text, [](QChar c) { return c.unicode() >= usual; })) return false;
    const QFontMetricsF metrics(m_shared.faces[std::size_t(lettering.face)].font);
    return std::ranges::any_of(lettering.text.toUcs4(), [&](uint letter) {
        return letter >= usual && (letter == QChar::ReplacementCharacter || !metrics.inFontUcs4(letter));
    });
}

QString Tables::decoded(std::string_view bytes) {
    const QByteArrayView view(bytes.data(), qsizetype(bytes.size()));
    if (std::all_of(bytes.begin(), bytes.end(), [](char c) { return uchar(c) < 128; }))
        return QString::fromLatin1(view);
    if (!m_utf8 && !m_codePage.isEmpty())
        if (QStringDecoder decoder(codec(m_codePage).constData()); decoder.isValid()) return decoder(view);
    return files::fromUnknown(view.toByteArray(), files::Letters::OfCountry);
}

double Tables::perPatternMillimetre() const {
    const bool inches = m_perInch > 0 && m_perInch <= 1;  // or feet
    return m_metric.value_or(!inches) ? 1 : 1 / millimetresPerInch;
}

int Tables::opacity(int value) {
    enum { ByLayer = 0, ByBlock = 1 };
    const int kind = value >> 24;
    return kind == ByLayer ? Style::opacityByLayer : kind == ByBlock ? Style::opacityByBlock : value & 255;
}

quint32 Tables::colour(int number, std::optional<int> exact) {
    constexpr int white = 0xFFFFFF;
    if (!exact || (number == 7 && ((*exact & white) == white || (*exact & white) == 0)))
        return colour(number);
    return trueColour(*exact);
}

quint32 Tables::colour(int number) {
    if (number == 0) return Style::byBlock;
    if (number == 7 || number < 0 || number > 256) return Style::ink;
    if (number == 256) return Style::byLayer;
    static constexpr quint32 first[] = {0,        0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF,
                                        0x0000FF, 0xFF00FF, 0xFFFFFF, 0x808080, 0xC0C0C0};
    static constexpr int greys[] = {51, 91, 132, 173, 214, 255};
    if (number < 10) return 0xFF000000u | first[number];
    if (number >= 250) return 0xFF000000u | quint32(greys[number - 250]) * 0x010101u;
    // Twenty-four hues, each in five strengths, every other one paler.
    static constexpr int strengths[] = {255, 165, 127, 76, 38};
    const int value = strengths[number % 10 / 2];
    return QColor::fromHsv((number / 10 - 1) * 15, number % 2 ? 128 : 255, value).rgb();
}

}  // namespace drawing::dxf
