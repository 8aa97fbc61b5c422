#include "platform/drawing/dxf/measures.h"

#include <QtMath>

#include "platform/drawing/dxf/tables.h"

namespace drawing::dxf {

namespace {

constexpr int inchesInFoot = 12;

/// How numbers are written.
struct Form {
    enum { Scientific = 1, Decimal, Engineering, Architectural, Fractional };
    int units = Decimal, decimals = 0, zeros = 0;
    QChar separator = '.';
};

/// To the nearest step; halves go up, also those that a computer can't write as they are.
double nearest(double value, double step) {
    constexpr double justBelow = 1e-7;
    const double rounded = std::floor(value / step + 0.5 + justBelow) * step;
    return std::isfinite(rounded) ? rounded : value;
}

QString decimal(double value, const Form& form) {
    enum { NoLeading = 4, NoTrailing = 8 };
    QString text = QString::number(nearest(value, std::pow(10, -form.decimals)), 'f', form.decimals);
    if (form.zeros & NoTrailing && text.contains('.')) {
        while (text.endsWith('0')) text.chop(1);
        if (text.endsWith('.')) text.chop(1);
    }
    if (form.zeros & NoLeading && text.startsWith(QLatin1String("0."))) text.remove(0, 1);
    return text.replace('.', form.separator);
}

/// A whole number and a fraction with a power of two below it. The number may be left out if it is 0.
QString fractional(qint64 parts, int decimals, bool evenZero) {
    qint64 of = qint64(1) << decimals;
    const qint64 whole = parts / of;
    parts %= of;
    if (parts == 0) return QString::number(whole);
    while (parts % 2 == 0) {
        parts /= 2;
        of /= 2;
    }
    const QString fraction = QString::number(parts) + '/' + QString::number(of);
    return whole > 0 || evenZero ? QString::number(whole) + ' ' + fraction : fraction;
}

QString feetAndInches(double value, const Form& form) {
    enum { AllZeros = 1, ZeroFeet = 2, ZeroInches = 3 };
    const int zeros = form.zeros & 3;
    const bool fractions = form.units == Form::Architectural;
    const double step = fractions ? std::pow(2, -form.decimals) : std::pow(10, -form.decimals);
    const double rounded = nearest(value, step);
    const qint64 feet = qint64((rounded + step / 2) / inchesInFoot);
    const double inches = qMax(0.0, rounded - double(feet * inchesInFoot));
    const bool anyInches = inches > step / 2;
    const bool showFeet = feet > 0 || zeros == AllZeros || zeros == ZeroFeet;
    const bool showInches = anyInches || !showFeet || zeros == AllZeros || zeros == ZeroInches;
    QString text;
    if (showFeet) text = QString::number(feet) + '\'';
    if (showFeet && showInches) text += '-';
    if (showInches)
        text += (fractions ? fractional(qRound64(inches / step), form.decimals, showFeet)
                           : decimal(inches, form)) +
                '"';
    return text;
}

QString length(double value, const Form& form) {
    constexpr double countable = 1e13;
    if (!(std::abs(value) < countable)) return QString::number(value);
    switch (form.units) {
        case Form::Scientific:
            return QString::number(value, 'E', form.decimals).replace('.', form.separator);
        case Form::Engineering:
        case Form::Architectural:
            return feetAndInches(value, form);
        case Form::Fractional:
            return fractional(qint64(nearest(value * std::pow(2, form.decimals), 1)), form.decimals, false);
        default:
            return decimal(value, form);
    }
}

QString degreesAndMinutes(double degrees, const Form& form) {
    // One or two decimals ask for minutes, further two for seconds, and only the others are decimals.
    const int parts = form.decimals == 0 ? 0 : form.decimals <= 2 ? 1 : 2;
    Form last = form;
    last.decimals = qMax(0, form.decimals - 4);
    const double step = parts == 0 ? 1 : parts == 1 ? 1.0 / 60 : std::pow(10, -last.decimals) / 3600;
    double rest = nearest(degrees, step) + step / 4;
    QString text = QString::number(int(rest)) + QChar(0x00B0);
    if (parts == 0) return text;
    rest = (rest - std::floor(rest)) * 60;
    text += QString::number(int(rest)) + '\'';
    if (parts == 1) return text;
    rest = (rest - std::floor(rest)) * 60 - step * 3600 / 4;
    return text + decimal(qMax(0.0, rest), last) + '"';
}

QString angle(double radians, int units, const Form& form) {
    enum { Degrees, Minutes, Grads, Radians, Surveyor };
    if (units == Minutes || units == Surveyor) return degreesAndMinutes(qRadiansToDegrees(radians), form);
    if (units == Grads) return decimal(radians / M_PI * 200, form) + 'g';
    if (units == Radians) return decimal(radians, form) + 'r';
    return decimal(qRadiansToDegrees(radians), form) + QChar(0x00B0);
}

Form form(int units, int decimals, int zeros, int separator) {
    constexpr int mostDecimals = 8;
    return {units, qBound(0, decimals, mostDecimals), zeros,
            separator > 0 ? QChar(char16_t(separator)) : QChar('.')};
}

/// What stands before and after a measure. Without a mark for the measure it is all behind it.
struct Around {
    Around(const QString& raw, const QString& mark, const QString& usual = {}) {
        const qsizetype at = raw.indexOf(mark);
        before = at > 0 ? raw.left(at) : usual;
        after = at < 0 ? raw : raw.mid(at + mark.size());
    }
    QString before, after;
};

/// A measure with its tolerance, or its limits in its place.
template <class Write, class WriteTolerance>
QString withTolerance(double value, const DimensionStyle& style, double factor, const Around& around,
                      const Write& write, const WriteTolerance& writeTolerance) {
    const double plus = style.plus * factor, minus = style.minus * factor;
    const auto stacked = [&](const QString& upper, const QString& lower) {
        return "{\\H" + QString::number(style.stacked) + "x;\\S" + upper + "^ " + lower + ";}";
    };
    const auto signedly = [&](double part, QChar sign, QChar other) {
        return (part == 0 ? QString() : QString(part > 0 ? sign : other)) + writeTolerance(std::abs(part)) +
               around.after;
    };
    if (style.limits && !style.tolerance)
        return around.before + stacked(writeTolerance(value + plus) + around.after,
                                       writeTolerance(value - minus) + around.after);
    const QString text = around.before + write(value) + around.after;
    if (!style.tolerance) return text;
    if (plus == minus) return text + QChar(0x00B1) + writeTolerance(plus) + around.after;
    return text + stacked(signedly(plus, '+', '-'), signedly(minus, '-', '+'));
}

QString writtenAngle(double radians, const DimensionStyle& style) {
    constexpr int noLeading = 4;  // what is 1 for angles
    const auto write = [&](int decimals, int zeros) {
        const Form written = form(Form::Decimal, decimals, zeros * noLeading, style.separator);
        return [=, units = style.angleUnits](double value) { return angle(value, units, written); };
    };
    // Tolerances are in the units of the text.
    static constexpr double units[] = {M_PI / 180, M_PI / 180, M_PI / 200, 1};
    return withTolerance(
        radians, style, units[qBound(0, style.angleUnits, 3)], Around({}, {}),
        write(style.angleDecimals < 0 ? style.decimals : style.angleDecimals, style.angleZeros),
        write(style.toleranceDecimals, style.angleZeros));
}

QString writtenLength(double value, const DimensionStyle& style, const Around& around) {
    const auto write = [&](int decimals, int zeros) {
        return [written = form(style.units, decimals, zeros, style.separator)](double one) {
            return length(one, written);
        };
    };
    return withTolerance(style.rounding > 0 ? nearest(value, style.rounding) : value, style, 1, around,
                         write(style.decimals, style.zeros),
                         write(style.toleranceDecimals, style.toleranceZeros));
}

/// The same measure in other units.
DimensionStyle alternateOf(const DimensionStyle& style) {
    DimensionStyle other = style;
    other.rounding = style.alternateRounding;
    other.units = style.alternateUnits;
    other.decimals = style.alternateDecimals;
    other.zeros = style.alternateZeros;
    other.toleranceDecimals = style.alternateToleranceDecimals;
    other.toleranceZeros = style.alternateToleranceZeros;
    other.plus *= style.alternateFactor;
    other.minus *= style.alternateFactor;
    return other;
}

}  // namespace

QString measureText(Measure kind, double measured, const DimensionStyle& style, Tables& tables) {
    if (kind == Measure::Angle) return writtenAngle(measured, style);
    const QString sign = kind == Measure::Radius     ? QStringLiteral("R")
                         : kind == Measure::Diameter ? QString(QChar(0x00D8))
                                                     : QString();
    const QString main = writtenLength(measured, style, Around(tables.decoded(style.around), "<>", sign));
    if (!style.alternate) return main;
    return main + " [" +
           writtenLength(measured * style.alternateFactor, alternateOf(style),
                         Around(tables.decoded(style.alternateAround), "[]")) +
           ']';
}

}  // namespace drawing::dxf
