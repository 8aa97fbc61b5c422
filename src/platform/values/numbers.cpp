#include <QRegularExpression>
#include <cmath>
#include <limits>

#include "platform/values/failure.h"
#include "platform/values/values.h"

namespace {

/// Digits after "&H" or "&O". Eight hexadecimal digits fill 32 bits with their sign, as colours do.
double prefixedNumber(QStringView digits, int base) {
    qint64 value = 0;
    for (const QChar c : digits) {
        bool ok = false;
        const int digit = QStringView(&c, 1).toInt(&ok, 16);
        if (!ok || digit >= base) break;
        value = value * base + digit;
        if (value > std::numeric_limits<quint32>::max()) throw Failure("Overflow", failures::overflow);
    }
    return qint32(quint32(value));
}

template <typename Whole>
Whole whole(double value) {
    const double rounded = values::roundHalfEven(value);
    if (!(rounded >= std::numeric_limits<Whole>::min() && rounded <= std::numeric_limits<Whole>::max()))
        throw Failure("Overflow", failures::overflow);
    return Whole(rounded);
}

struct NumberPattern {
    QString before, after;
    int leastWhole = 0, leastDecimals = 0, mostDecimals = 0;
    bool point = false, thousands = false, percent = false;
};

NumberPattern read(QStringView pattern) {
    NumberPattern result;
    bool digits = false;
    for (const QChar c : pattern) {
        if (c == '0' || c == '#') {
            digits = true;
            if (!result.point) {
                if (c == '0' || result.leastWhole > 0) ++result.leastWhole;
            } else {
                ++result.mostDecimals;
                if (c == '0') result.leastDecimals = result.mostDecimals;
            }
        } else if (c == '.' && !result.point) {
            digits = result.point = true;
        } else if (c == ',' && digits && !result.point) {
            result.thousands = true;
        } else {
            if (c == '%') result.percent = true;
            (digits ? result.after : result.before) += c;
        }
    }
    return result;
}

/// The digits of a number as people count them: 1.005 has three decimals, whatever its binary form.
/// Halves are rounded away from zero.
std::pair<QString, QString> decimalDigits(double value, int decimals) {
    const QString exact = QString::number(std::abs(value), 'e', 14);
    const qsizetype e = exact.indexOf('e');
    QString digits = exact.left(e).remove('.');
    int point = exact.mid(e + 1).toInt() + 1;
    if (point < 0) {
        digits.prepend(QString(-point, '0'));
        point = 0;
    }
    digits = digits.leftJustified(point + decimals + 1, '0');
    const bool up = digits[point + decimals] >= '5';
    digits.truncate(point + decimals);
    if (up) {
        qsizetype at = digits.size() - 1;
        for (; at >= 0 && digits[at] == '9'; --at) digits[at] = '0';
        if (at >= 0) {
            digits[at] = QChar(digits[at].unicode() + 1);
        } else {
            digits.prepend('1');
            ++point;
        }
    }
    return {digits.left(point), digits.mid(point)};
}

}  // namespace

double values::number(QStringView text) {
    QString digits;
    for (const QChar c : text)
        if (c != ' ' && c != '\t' && c != '\n') digits += c;
    if (digits.startsWith(QLatin1String("&H"), Qt::CaseInsensitive))
        return prefixedNumber(QStringView(digits).mid(2), 16);
    if (digits.startsWith(QLatin1String("&O"), Qt::CaseInsensitive))
        return prefixedNumber(QStringView(digits).mid(2), 8);

    static const QRegularExpression start(
        QStringLiteral("^[+-]?([0-9]+(\\.[0-9]*)?|\\.[0-9]+)(E[+-]?[0-9]+)?"),
        QRegularExpression::CaseInsensitiveOption);
    const double value = start.match(digits).capturedView().toDouble();
    if (!std::isfinite(value)) throw Failure("Overflow", failures::overflow);
    return value;
}

double values::roundHalfEven(double value) {
    const double down = std::floor(value);
    const double rest = value - down;
    if (rest != 0.5) return rest < 0.5 ? down : down + 1;
    return std::fmod(down, 2) == 0 ? down : down + 1;
}

qint16 values::toInt16(double value) {
    return whole<qint16>(value);
}

qint32 values::toInt32(double value) {
    return whole<qint32>(value);
}

QString values::format(double value, QStringView pattern) {
    const NumberPattern form = read(pattern);
    auto [number, decimals] = decimalDigits(form.percent ? value * 100 : value, form.mostDecimals);
    while (number.startsWith('0')) number.remove(0, 1);
    while (decimals.size() > form.leastDecimals && decimals.endsWith('0')) decimals.chop(1);
    const bool negative = value < 0 && (!number.isEmpty() || decimals.count('0') < decimals.size());
    number = number.rightJustified(form.leastWhole, '0');
    if (form.thousands)
        for (qsizetype at = number.size() - 3; at > 0; at -= 3) number.insert(at, ',');
    return (negative ? "-" : "") + form.before + number + (form.point ? "." : "") + decimals + form.after;
}
