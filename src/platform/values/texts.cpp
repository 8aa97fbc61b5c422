#include "platform/values/failure.h"
#include "platform/values/values.h"

QString values::text(bool value) {
    return value ? QStringLiteral("True") : QStringLiteral("False");
}

bool values::boolean(QStringView text) {
    const QStringView word = text.trimmed();
    if (same(word, u"True")) return true;
    if (same(word, u"False")) return false;
    bool number = false;
    const double value = word.toDouble(&number);
    if (!number) throw Failure("Type mismatch", failures::typeMismatch);
    return value != 0;
}

QString values::text(const QVariant& value) {
    switch (value.typeId()) {
        case QMetaType::Bool:
            return text(value.toBool());
        case QMetaType::Float:
            return QString::number(value.toFloat(), 'g', 7).toUpper();
        case QMetaType::Double:
            return QString::number(value.toDouble(), 'g', 15).toUpper();
        case QMetaType::QDate:
        case QMetaType::QDateTime: {
            const QDateTime when = value.toDateTime();
            return format(when,
                          when.time().msecsSinceStartOfDay() < 1000 ? u"dd/mm/yyyy" : u"dd/mm/yyyy hh:nn:ss");
        }
        default:
            return value.toString();
    }
}

QString values::trimmed(QStringView text) {
    if (text.contains(QChar(0))) return {};
    qsizetype first = 0, last = text.size();
    while (first < last && text[first] == ' ') ++first;
    while (last > first && text[last - 1] == ' ') --last;
    return text.mid(first, last - first).toString();
}
