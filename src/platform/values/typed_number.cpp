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
        QStringLiteral("^([+-]?)\\p{Sc}?((?:[0-9]{1,3}(?:,[0-9]{3})+|[0-9]+)(?:\\.[0-9]*)?|\\.[0-9]+)"
                       "(E[+-]?[0-9]+)?"),
        QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(text);
    if (!match.hasMatch()) return {};
    const QString digits = match.captured(1) + match.captured(2).remove(',') + match.captured(3);
    return {digits.toDouble(), match.capturedLength()};
}

}  // namespace

std::optional<double> values::amount(QStringView text) {
    const QString plain = text.toString().remove(' ').remove('\t');
    const Start start = startOf(plain);
    static const QRegularExpression goesOn(QStringLiteral("^[.,]?[0-9]"));
    if (goesOn.match(plain.mid(start.length)).hasMatch() || !std::isfinite(start.number)) return {};
    return start.number;
}

qint32 values::typedWhole(QStringView text) {
    const QString typed = text.trimmed().toString();
    if (typed.isEmpty()) return 0;
    const Start start = startOf(typed);
    if (start.length != typed.size())
        throw Failure('"' + typed + "\" is not a number", failures::typeMismatch);
    const double rounded = roundHalfEven(start.number);
    if (!(std::abs(rounded) <= std::numeric_limits<qint32>::max()))
        throw Failure('"' + typed + "\" is too large a number", failures::overflow);
    return qint32(rounded);
}
