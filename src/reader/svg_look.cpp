#include "reader/svg_look.h"

#include <QRegularExpression>
#include <cmath>

#include "reader/svg_colours.h"
#include "reader/svg_commands.h"
#include "reader/svg_values.h"

using svg::length;

namespace {

/// What counts as a part of the look, whether an attribute or a style says it.
bool isProperty(const QString& name) {
    static const QSet<QString> all{"alignment-baseline",
                                   "baseline-shift",
                                   "clip-path",
                                   "clip-rule",
                                   "color",
                                   "comp-op",
                                   "display",
                                   "dominant-baseline",
                                   "fill",
                                   "fill-opacity",
                                   "fill-rule",
                                   "font",
                                   "font-family",
                                   "font-size",
                                   "font-style",
                                   "font-variant",
                                   "font-weight",
                                   "marker",
                                   "marker-end",
                                   "marker-mid",
                                   "marker-start",
                                   "mask",
                                   "opacity",
                                   "overflow",
                                   "stop-color",
                                   "stop-opacity",
                                   "stroke",
                                   "stroke-dasharray",
                                   "stroke-dashoffset",
                                   "stroke-linecap",
                                   "stroke-linejoin",
                                   "stroke-miterlimit",
                                   "stroke-opacity",
                                   "stroke-width",
                                   "text-anchor",
                                   "text-decoration",
                                   "text-decoration-line",
                                   "transform-origin",
                                   "vector-effect",
                                   "visibility"};
    return all.contains(name);
}

/// What the library knows nothing of, in words for people.
const QMap<QString, QString>& effects() {
    static const QMap<QString, QString> all{{"filter", "shadows and blurs"},
                                            {"letter-spacing", "the spacing of letters"},
                                            {"mix-blend-mode", "mixed colours"},
                                            {"word-spacing", "the spacing of letters"},
                                            {"writing-mode", "the direction of some texts"}};
    return all;
}

bool isColour(const QString& property) {
    return property == QLatin1String("fill") || property == QLatin1String("stroke") ||
           property == QLatin1String("color") || property == QLatin1String("stop-color");
}

/// What 100 % of a place or a size are.
std::optional<double> wholeOf(const QString& name, const QSizeF& viewport) {
    static const QSet<QString> across{"x", "x1", "x2", "cx", "fx", "rx", "width"},
        down{"y", "y1", "y2", "cy", "fy", "ry", "height"},
        both{"r", "stroke-width", "stroke-dasharray", "stroke-dashoffset"};
    if (across.contains(name)) return viewport.width();
    if (down.contains(name)) return viewport.height();
    if (both.contains(name)) return std::hypot(viewport.width(), viewport.height()) / M_SQRT2;
    return {};
}

/// Whether the places and sizes of an element are lengths that nothing else here works out.
bool isMeasured(const SvgStyles::Element& element) {
    static const QSet<QString> shapes{"rect", "circle", "ellipse", "line", "image", "use"};
    return shapes.contains(element.name) || element.name.endsWith(QLatin1String("Gradient"));
}

/// What they are measured in. Shadings count in parts of the shape unless they say otherwise.
QSizeF roomOf(const SvgStyles::Element& element, const QSizeF& viewport) {
    const bool isOfShape =
        element.name.endsWith(QLatin1String("Gradient")) &&
        svg::valueOf(element.attributes, "gradientUnits") != QLatin1String("userSpaceOnUse");
    return isOfShape ? QSizeF(1, 1) : viewport;
}

std::optional<double> fontSize(const QString& text, double outer) {
    static const QHash<QString, double> names{{"xx-small", 9}, {"x-small", 10}, {"small", 13},
                                              {"medium", 16},  {"large", 18},   {"x-large", 24},
                                              {"xx-large", 32}};
    if (const auto found = names.constFind(text); found != names.cend()) return *found;
    if (text == QLatin1String("smaller")) return outer / 1.2;
    if (text == QLatin1String("larger")) return outer * 1.2;
    const double size = length(text, outer, outer, -1);
    return size < 0 ? std::nullopt : std::optional(size);
}

/// The library draws nothing where a dash has no length: dots are such, and lines that have no gaps either.
QString drawable(QStringList dashes) {
    const auto isNothing = [](const QString& length) { return length.toDouble() == 0; };
    if (std::ranges::all_of(dashes, isNothing)) return QStringLiteral("none");
    for (qsizetype n = 0; n < dashes.size(); ++n)
        if (isNothing(dashes[n])) dashes[n] = QStringLiteral("0.01");
    return dashes.join(',');
}

/// The properties in a "font" like: italic bold 12px/1.5 Arial, sans-serif.
QList<SvgStyles::Declaration> partsOfFont(const SvgStyles::Declaration& font) {
    static const QRegularExpression between(QStringLiteral("\\s+(?![^(]*\\))")),
        weight(QStringLiteral("^(bold|bolder|lighter|[1-9]00)$"));
    const QStringList words =
        QString(font.value).replace(QRegularExpression("\\s*/\\s*"), "/").split(between);
    QString style = "normal", variant = "normal", weightOf = "normal";
    for (qsizetype n = 0; n < words.size(); ++n) {
        const QString& word = words[n];
        if (word == QLatin1String("italic") || word == QLatin1String("oblique")) style = word;
        if (word == QLatin1String("small-caps")) variant = word;
        if (weight.match(word).hasMatch()) {
            weightOf = word;
            continue;
        }
        const QString size = word.section('/', 0, 0), family = words.mid(n + 1).join(' ');
        if (!fontSize(size, 1) || family.isEmpty()) continue;
        return {{"font-style", style, font.important},
                {"font-variant", variant, font.important},
                {"font-weight", weightOf, font.important},
                {"font-size", size, font.important},
                {"font-family", family, font.important}};
    }
    return {};
}

}  // namespace

bool SvgLook::isUnderstood(const QString& property, const QString& value) const {
    if (isColour(property)) return paint(value, Qt::black).has_value();
    if (property == QLatin1String("font-size")) return fontSize(value, 1).has_value();
    if (property == QLatin1String("stroke-width")) return std::isfinite(length(value, 1, 1, NAN));
    return true;
}

void SvgLook::noteEffects(const QMap<QString, QString>& values) {
    static const QSet<QString> usual{"none",  "normal",        "0",  "0px",  "inherit",
                                     "unset", "horizontal-tb", "lr", "lr-tb"};
    for (const auto& [property, value] : values.asKeyValueRange())
        if (const QString effect = effects()[property];
            !usual.contains(value.toLower()) && !m_lackingEffects.contains(effect))
            m_lackingEffects.append(effect);
}

SvgLook::Properties SvgLook::declared(const std::vector<SvgStyles::Element>& path) {
    const SvgStyles::Element& element = path.back();
    const bool measured = isMeasured(element);
    const bool inMask =
        std::ranges::any_of(path, [](const auto& one) { return one.name == QLatin1String("mask"); });
    QList<SvgStyles::Declaration> all;
    for (const QXmlStreamAttribute& one : element.attributes)
        if (const QString name = one.qualifiedName().toString(); isProperty(name) || effects().contains(name))
            all.append({name, one.value().trimmed().toString()});
    all += m_definitions.styles().declarations(path);
    all += SvgStyles::declared(svg::valueOf(element.attributes, "style"));
    std::stable_partition(all.begin(), all.end(), [](const auto& one) { return !one.important; });

    Properties known;
    QSet<QString> missing;
    QMap<QString, QString> found;
    const auto take = [&](const SvgStyles::Declaration& one) {
        const bool place = measured && wholeOf(one.property, {}).has_value();
        const bool moves = one.property == QLatin1String("transform");
        // Masks are worked out here, with the filters that other programs write into them.
        if (effects().contains(one.property) && !inMask) found[one.property] = one.value;
        if (one.value.isEmpty() || !(place || moves || isProperty(one.property))) return;
        if (one.value == QLatin1String("inherit") || one.value == QLatin1String("unset")) {
            known.remove(one.property);
            missing.remove(one.property);
        } else if (isUnderstood(one.property, one.value)) {
            known[one.property] = one.value;
            missing.remove(one.property);
        } else if (!known.contains(one.property) && isColour(one.property)) {
            missing.insert(one.property);
        }
    };
    for (const SvgStyles::Declaration& one : std::as_const(all))
        if (one.property == QLatin1String("font"))
            for (const SvgStyles::Declaration& part : partsOfFont(one)) take(part);
        else
            take(one);
    m_lacksColours = m_lacksColours || !missing.isEmpty();
    noteEffects(found);
    return known;
}

std::optional<SvgLook::Paint> SvgLook::paint(const QString& value, const QColor& current) const {
    static const QRegularExpression link(
        QStringLiteral("^url\\(\\s*['\"]?#([^'\")]+)['\"]?\\s*\\)\\s*(.*)$"));
    if (const QRegularExpressionMatch match = link.match(value); match.hasMatch()) {
        const QString name = match.captured(1), instead = match.captured(2);
        if (m_definitions.isFilling(name)) return Paint{"url(#" + name + ')'};
        return paint(instead.isEmpty() ? QStringLiteral("none") : instead, current);
    }
    if (value == QLatin1String("none")) return Paint{value};
    // In a marker: the colours of its line.
    if (value.startsWith(QLatin1String("context-"))) return Paint{svg::colourOf(svg::Command::LineColour)};
    std::optional<QColor> colour = current;
    if (value.compare(QLatin1String("currentcolor"), Qt::CaseInsensitive) != 0) colour = svg::colour(value);
    if (!colour) return {};
    constexpr QRgb hardlySeen = 0x20;
    const bool taken = svg::commandOf(*colour).has_value();
    return Paint{QColor(colour->rgb() ^ (taken ? hardlySeen : 0)).name(), colour->alphaF()};
}

void SvgLook::settleColours(Properties& all, State& state) const {
    const auto opacity = [&](const QString& name, double otherwise) {
        return all.contains(name) ? qBound(0.0, length(all[name], 1, 1, otherwise), 1.0) : otherwise;
    };
    if (all.contains("color")) state.colour = svg::colour(all["color"]).value_or(state.colour);
    all.remove("color");
    const auto settle = [&](const QString& name, const QString& through, double& alpha, double& own) {
        const double before = alpha * own;
        if (all.contains(name)) {
            const Paint found = paint(all[name], state.colour).value_or(Paint{"none"});
            all[name] = found.text;
            alpha = found.alpha;
        }
        own = opacity(through, own);
        if (all.contains(through) || alpha * own != before) all[through] = QString::number(alpha * own);
    };
    settle("fill", "fill-opacity", state.fill, state.fillOpacity);
    if (all.contains("stroke")) state.outlined = all["stroke"] != QLatin1String("none");
    settle("stroke", "stroke-opacity", state.stroke, state.strokeOpacity);
    double stop = 1, stopOpacity = 1;
    settle("stop-color", "stop-opacity", stop, stopOpacity);
    if (all.contains("opacity")) all["opacity"] = QString::number(opacity("opacity", 1));
}

QString SvgLook::inPixels(const QString& text, double whole, double fontSize) {
    const double pixels = length(text, whole, fontSize, NAN);
    if (std::isfinite(pixels)) return QString::number(pixels, 'g', 12);
    m_lacksLengths |= !text.isEmpty() && text != QLatin1String("auto") && text != QLatin1String("none");
    return text;
}

QString SvgLook::settledTransform(const SvgStyles::Element& element, Properties& all, const State& state) {
    QString transform = svg::valueOf(element.attributes, "transform");
    if (const QString styled = all.take("transform"); styled == QLatin1String("none")) {
        transform.clear();
    } else if (!styled.isEmpty()) {
        const std::optional<QString> found = svg::transform(styled, state.viewport, state.fontSize);
        m_lacksLengths |= !found;
        transform = found.value_or(transform);
    }
    static const QHash<QString, QString> names{
        {"left", "0%"}, {"top", "0%"}, {"center", "50%"}, {"right", "100%"}, {"bottom", "100%"}};
    const QStringList origin = svg::listed(all.take("transform-origin"));
    if (transform.isEmpty() || origin.isEmpty()) return transform;
    const auto place = [&](const QString& text, double whole) {
        return length(names.value(text, text), whole, state.fontSize);
    };
    const double x = place(origin[0], state.viewport.width()),
                 y = place(origin.value(1, "center"), state.viewport.height());
    return QStringLiteral("translate(%1 %2) %3 translate(%4 %5)")
        .arg(x)
        .arg(y)
        .arg(transform)
        .arg(-x)
        .arg(-y);
}

void SvgLook::settleFont(Properties& all, State& state) {
    if (all.contains("font-size") || state.perFontSize != 1) {
        state.fontSize = fontSize(all["font-size"], state.fontSize).value_or(state.fontSize);
        all["font-size"] = QString::number(state.fontSize / state.perFontSize, 'g', 12);
    }
    // The library takes a list of faces for the name of one.
    if (all.contains("font-family")) {
        QString& face = all["font-family"];
        face = svg::partsOf(face, ',').front();
        state.face = QString(face).remove('"').remove('\'').trimmed();
        state.greek = state.face.compare(QLatin1String("Symbol"), Qt::CaseInsensitive) == 0 ||
                      state.face.startsWith(QLatin1String("Standard Symbols"));
        // Which has the signs in their own places, where the library finds them.
        if (state.greek) face = "Times New Roman";
    }
}

/// How they stand and whether they are seen, once their colours are settled.
void SvgLook::settleLetters(const SvgStyles::Element& element, Properties& all, State& state) {
    for (const char* name : {"text-decoration", "text-decoration-line"})
        state.struckOut = state.struckOut || all.value(name).contains(QLatin1String("line-through"));
    // The library shows all parts of a text that it shows.
    const QString visibility = all.value("visibility");
    if (element.name == QLatin1String("tspan") &&
        (visibility == QLatin1String("hidden") || visibility == QLatin1String("collapse") ||
         all.value("fill-opacity") == QLatin1String("0")))
        all["fill"] = "none";
    // As faces mostly have them.
    static const QHash<QString, double> feet{
        {"middle", 0.27},           {"central", 0.35},      {"hanging", 0.74},
        {"text-before-edge", 0.93}, {"text-top", 0.93},     {"text-after-edge", -0.24},
        {"text-bottom", -0.24},     {"ideographic", -0.24}, {"mathematical", 0.46}};
    for (const char* name : {"dominant-baseline", "alignment-baseline"})
        if (const QString baseline = all.take(name); !baseline.isEmpty()) state.below = feet.value(baseline);
}

QXmlStreamAttributes SvgLook::settled(const std::vector<SvgStyles::Element>& path, State& state) {
    const SvgStyles::Element& element = path.back();
    Properties all = declared(path);
    settleFont(all, state);
    settleColours(all, state);
    settleLetters(element, all, state);

    QXmlStreamAttributes settled;
    if (const QString transform = settledTransform(element, all, state); !transform.isEmpty())
        settled.append(QStringLiteral("transform"), transform);
    const bool measured = isMeasured(element);
    const QSizeF room = roomOf(element, state.viewport);
    for (const QXmlStreamAttribute& one : element.attributes) {
        const QString name = one.qualifiedName().toString();
        if (isProperty(name) || name == QLatin1String("style") || name == QLatin1String("class") ||
            name == QLatin1String("transform"))
            continue;
        const auto whole = measured ? wholeOf(name, room) : std::nullopt;
        if (whole && all.contains(name)) continue;  // its style says it, too
        if (whole)
            settled.append(name, inPixels(one.value().toString(), *whole, state.fontSize));
        else
            settled.append(one);
    }
    // The library takes a missing radius for none, and then leaves out the whole shape.
    if (element.name == QLatin1String("radialGradient") && !element.attributes.hasAttribute("r"))
        settled.append("r", inPixels("50%", *wholeOf("r", room), state.fontSize));
    QString style;
    for (auto one = all.cbegin(); one != all.cend(); ++one) {
        const auto whole = wholeOf(one.key(), state.viewport);
        QStringList values;
        if (whole)
            for (const QString& value : svg::listed(*one))
                values.append(inPixels(value, *whole, state.fontSize));
        const bool dashes = one.key() == QLatin1String("stroke-dasharray") && *one != QLatin1String("none");
        if (one.key() == QLatin1String("stroke-width") && values.front().toDouble() > svg::widest) {
            values.front() = QString::number(svg::writtenWidth(values.front().toDouble()), 'g', 12);
            m_hasWideLines = true;
        }
        const QString value = dashes ? drawable(values) : whole ? values.join(',') : *one;
        if (isProperty(one.key()))
            style += one.key() + ':' + value + ';';
        else
            settled.append(one.key(), value);
    }
    if (!style.isEmpty()) settled.append(QStringLiteral("style"), style);
    return settled;
}
