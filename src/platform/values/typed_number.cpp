#include "platform/values/typed_number.h"

#include <QRegularExpression>
#include <cmath>

#include "platform/values/failure.h"
#include "platform/values/values.h"

namespace {

struct Start {
    double number = 0;
    qsizetype length = 0;  ///< 0 when the text begins with no number
};

Start startOf(const QString& text) {
    static const QRegularExpression form(
        QStringLiteral("^([+-]?)\\p{Sc}?((?:[1-9][0-9]{0,2}(?:,[0-9]{3})+|[0-9]+)(?:\\.[0-9]*)?|\\.[0-9]+)"
                       "(E[+-]?[0-9]+)?"),
        QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(text);
    if (!match.hasMatch()) return {};
    const QString digits = match.captured(1) + match.captured(2).remove(',') + match.captured(3);
    return {digits.toDouble(), match.capturedLength()};
}

double typed(QStringView text, double most) {
    const QString all = text.trimmed().toString();
    if (all.isEmpty()) return 0;
    const Start start = startOf(all);
    if (start.length != all.size()) throw Failure('"' + all + "\" is not a number", failures::typeMismatch);
    if (!(std::abs(start.number) <= most))
        throw Failure('"' + all + "\" is too large a number", failures::overflow);
    return start.number;
}

}  // namespace

std::optional<double> values::amount(QStringView text) {
    const QString plain = text.toString().remove(' ').remove('\t');
    const Start start = startOf(plain);
    static const QRegularExpression goesOn(QStringLiteral("^[.,]?[0-9]"));
    if (goesOn.match(plain.mid(start.length)).hasMatch() || !std::isfinite(start.number)) return {};
    return start.number;
}

double values::typedAmount(QStringView text) {
    return typed(text, 999'999'999'999'999);
}

qint32 values::typedWhole(QStringView text) {
    const double number = typed(text, std::numeric_limits<qint32>::max());
    if (number != std::trunc(number))
        throw Failure('"' + text.trimmed().toString() + "\" is not a whole number", failures::typeMismatch);
    return qint32(number);
}
