#include "reader/svg_colours.h"

#include <QRegularExpression>
#include <cmath>

namespace {

/// From 0 to 1, of what a number or 100 % stand for.
std::optional<double> share(const QString& text, double whole) {
    if (text == QLatin1String("none")) return 0;
    const bool percent = text.endsWith('%');
    bool sound = false;
    const double number = text.chopped(percent ? 1 : 0).toDouble(&sound);
    if (!sound || !std::isfinite(number)) return {};
    return qBound(0.0, number / (percent ? 100 : whole), 1.0);
}

/// As a part of a full turn.
std::optional<double> hue(const QString& text) {
    static const QRegularExpression form(QStringLiteral("^([-+0-9.e]+?)(deg|grad|rad|turn|)$"));
    const QRegularExpressionMatch match = form.match(text);
    bool sound = false;
    const double number = match.captured(1).toDouble(&sound);
    if (!sound || !std::isfinite(number)) return {};
    const QString unit = match.captured(2);
    const double turns = number / (unit == "grad"   ? 400
                                   : unit == "rad"  ? 2 * M_PI
                                   : unit == "turn" ? 1
                                                    : 360);
    return turns - std::floor(turns);
}

std::optional<QColor> fromDigits(const QString& digits) {
    bool sound = false;
    const uint code = digits.toUInt(&sound, 16);
    if (!sound) return {};
    const auto part = [&](int place, int size) {
        const uint value = code >> (digits.size() - (place + 1) * size) * 4 & (size == 1 ? 0xf : 0xff);
        return int(size == 1 ? value * 17 : value);
    };
    const int size = digits.size() < 6 ? 1 : 2;
    if (digits.size() == 3 * size) return QColor(part(0, size), part(1, size), part(2, size));
    if (digits.size() == 4 * size) return QColor(part(0, size), part(1, size), part(2, size), part(3, size));
    return {};
}

std::optional<QColor> fromNumbers(const QString& model, const QString& written) {
    static const QRegularExpression between(QStringLiteral("[\\s,/]+"));
    const QStringList parts = written.split(between, Qt::SkipEmptyParts);
    if (parts.size() != 3 && parts.size() != 4) return {};
    const bool mixed = model.startsWith(QLatin1String("rgb"));
    const auto first = mixed ? share(parts[0], 255) : hue(parts[0]),
               second = share(parts[1], mixed ? 255 : 100), third = share(parts[2], mixed ? 255 : 100),
               alpha = share(parts.value(3, "1"), 1);
    if (!first || !second || !third || !alpha) return {};
    const auto make = mixed ? &QColor::fromRgbF : &QColor::fromHslF;
    return make(float(*first), float(*second), float(*third), float(*alpha));
}

}  // namespace

QStringList svg::partsOf(const QString& text, QChar separator) {
    QStringList parts{{}};
    int depth = 0;
    QChar quote;
    for (const QChar letter : text) {
        if (!quote.isNull())
            quote = letter == quote ? QChar() : quote;
        else if (letter == '"' || letter == '\'')
            quote = letter;
        else if (letter == '(')
            ++depth;
        else if (letter == ')')
            depth = qMax(0, depth - 1);
        else if (letter == separator && depth == 0) {
            parts.append(QString());
            continue;
        }
        parts.back() += letter;
    }
    return parts;
}

std::optional<QColor> svg::colour(const QString& text) {
    static const QRegularExpression function(QStringLiteral("^([a-z-]+)\\((.*)\\)$")),
        hex(QStringLiteral("^#([0-9a-f]+)(\\s+icc-color\\(.*)?$"));
    QString written = text.trimmed().toLower();
    // A choice: the colour for light screens, or what stands in for one that is set elsewhere.
    for (int within = 0; within < 9; ++within) {
        const QRegularExpressionMatch match = function.match(written);
        const QString name = match.captured(1), content = match.captured(2);
        if (name == QLatin1String("light-dark"))
            written = partsOf(content, ',').front().trimmed();
        else if (name == QLatin1String("var"))
            written = content.section(',', 1).trimmed();
        else if (name == QLatin1String("rgb") || name == QLatin1String("rgba") ||
                 name == QLatin1String("hsl") || name == QLatin1String("hsla"))
            return fromNumbers(name, content);
        else
            break;
    }
    if (const QRegularExpressionMatch match = hex.match(written); match.hasMatch())
        return fromDigits(match.captured(1));
    static const QRegularExpression word(QStringLiteral("^[a-z]+$"));
    if (!word.match(written).hasMatch() || !QColor::isValidColor(written)) return {};
    return QColor(written);
}
