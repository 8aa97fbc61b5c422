#include "docfiles/names/days.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

#include "docfiles/names/vocabulary.h"
#include "platform/clock/clock.h"

namespace {

/// The last two figures of a year that a file can be from. More would take numbers for days.
QString recentYear() {
    const int decade = clocks::now().date().year() / 10 % 10;
    return QString("[2-%1]\\d").arg(std::max(decade, 2));
}

}  // namespace

const QString& monthNames() {
    static const QString all = [] {
        QStringList names;
        for (const QLocale& language : {QLocale::c(), QLocale()})
            for (int month = 1; month <= 12; ++month)
                for (const auto length : {QLocale::LongFormat, QLocale::ShortFormat})
                    names += QRegularExpression::escape(language.monthName(month, length).remove('.'));
        static const QRegularExpression letter("\\p{L}");  // some have figures for them
        return names.filter(letter).join('|');
    }();
    return all;
}

const QString& dayMonthYear() {
    static const QString pattern =
        R"((?:[0-3]?\d(?:\.[01]?\d\.|-[01]?\d-|_[01]?\d_)20\d\d|(?<![\d.])[0-3]\d\.[01]\d\.)" + recentYear() +
        R"((?!\.)|)"
        R"((?<![^_ (])[0-3]\d-[01]\d-)" +
        recentYear() + R"((?!-|[-_ (]+(?i:)" + vocabulary::anyRevision() + R"())|[0-3]?\d[-_ ]?(?i:)" +
        monthNames() + R"()[-_ ]?(?:20)?)" + recentYear() + ')';
    return pattern;
}

const QString& sixFigures() {
    static const QString pattern =
        "(?:" + recentYear() + R"([01]\d[0-3]\d|[0-3]\d[01]\d)" + recentYear() + ')';
    return pattern;
}

QString withUsualDays(QString name) {
    static const std::pair<QRegularExpression, QString> forms[] = {
        {QRegularExpression(R"((?<![^ _(])(20\d\d)([_ ])([01]\d)\2([0-3]\d)(?!\d))"), "\\1-\\3-\\4"},
        {QRegularExpression("(?<![^ _(])(" + monthNames() + R"()[-_ ]([0-3]?\d)[-_ ](20\d\d)(?!\d))",
                            QRegularExpression::CaseInsensitiveOption),
         "\\2 \\1 \\3"},
        // The hour at which a revision was made. It is all that tells "Crane_A_20260328_0915" and
        // "Scan 2026-03-28T0915" from the next ones.
        {QRegularExpression(R"((?<=\d[-_ ][A-Z][_ ]|REV[-_ .][A-Z][_ ])(20\d\d(-?)[01]\d\2[0-3]\d))"
                            R"([T_][0-2]\d[0-5]\d([0-5]\d)?$)",
                            QRegularExpression::CaseInsensitiveOption),
         "\\1"},
    };
    for (const auto& [form, usual] : forms) name.replace(form, usual);
    return name;
}
