#include <QRegularExpression>
#include <algorithm>
#include <array>

#include "platform/clock/clock.h"
#include "platform/values/day_begin.h"
#include "platform/values/values.h"

namespace {

constexpr std::array monthNames = {"January", "February", "March",     "April",   "May",      "June",
                                   "July",    "August",   "September", "October", "November", "December"};
constexpr std::array dayNames = {"Monday", "Tuesday",  "Wednesday", "Thursday",
                                 "Friday", "Saturday", "Sunday"};

QString digits(int number, qsizetype least) {
    return QString::number(number).rightJustified(least, '0');
}

/// One run of a pattern letter, such as "dd" or "nn".
QString part(const QDateTime& when, QChar letter, qsizetype length) {
    const QDate day = when.date();
    const QTime time = values::writtenTime(when);
    switch (letter.unicode()) {
        case 'd':
            if (length > 2) {
                const QString name = QLatin1String(dayNames[size_t(day.dayOfWeek() - 1)]);
                return length == 3 ? name.left(3) : name;
            }
            return digits(day.day(), length);
        case 'm':
            if (length > 2) {
                const QString name = QLatin1String(monthNames[size_t(day.month() - 1)]);
                return length == 3 ? name.left(3) : name;
            }
            return digits(day.month(), length);
        case 'y':
            return length > 2 ? digits(day.year(), 4) : digits(day.year() % 100, 2);
        case 'h':
            return digits(time.hour(), length);
        case 'n':
            return digits(time.minute(), length);
        default:
            return digits(time.second(), length);
    }
}

int monthOf(QStringView text) {
    bool number = false;
    const int month = text.toInt(&number);
    if (number) return month;
    for (size_t i = 0; i < monthNames.size(); ++i) {
        const QLatin1String name(monthNames[i]);
        if (values::same(text, QString(name)) || values::same(text, QString(name.left(3)))) return int(i) + 1;
    }
    return 0;
}

/// Years of two digits belong to 1930 to 2029, and once that is over, to the hundred that end with the next.
int yearOf(QStringView text) {
    const int year = text.toInt();
    if (text.size() > 2) return year;
    const int latest = std::max(2029, clocks::now().date().year() + 1);
    return latest - (latest - year) % 100;
}

}  // namespace

QString values::format(const QDateTime& when, QStringView pattern) {
    if (!when.isValid()) return {};
    QString result;
    bool afterHours = false;
    for (qsizetype at = 0; at < pattern.size();) {
        const QChar letter = pattern[at].toLower();
        if (!QStringView(u"dmyhns").contains(letter)) {
            result += pattern[at++];
            continue;
        }
        qsizetype end = at;
        while (end < pattern.size() && pattern[end].toLower() == letter) ++end;
        const bool minutes = letter == 'm' && afterHours && end - at <= 2;
        result += part(when, minutes ? QChar('n') : letter, end - at);
        afterHours = letter == 'h';
        at = end;
    }
    return result;
}

QDateTime values::unsetDate() {
    static const QDateTime unset = QDate(1900, 1, 1).startOfDay();
    return unset;
}

bool values::isUnset(const QDateTime& when) {
    return !when.isValid() || when.date() <= QDate(1901, 1, 1);
}

QDateTime values::date(QStringView text) {
    static const QRegularExpression form(
        QStringLiteral("^ *([0-9]{1,2})([-/. ])([0-9]{1,2}|[A-Z]{3,9})\\2([0-9]{4}|[0-9]{2})"
                       "(?: +([0-9]{1,2}):([0-9]{2})(?::([0-9]{2}))?)? *$"),
        QRegularExpression::CaseInsensitiveOption);
    const auto found = form.match(text);
    if (!found.hasMatch()) return {};
    const QDate day(yearOf(found.capturedView(4)), monthOf(found.capturedView(3)),
                    found.capturedView(1).toInt());
    if (!day.isValid()) return {};
    if (found.capturedView(5).isEmpty()) return day.startOfDay();
    const QTime time(found.capturedView(5).toInt(), found.capturedView(6).toInt(),
                     found.capturedView(7).toInt());
    return time.isValid() ? values::at(day, time) : QDateTime();
}
