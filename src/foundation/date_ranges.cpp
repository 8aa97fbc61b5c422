#include "foundation/date_ranges.h"

#include "foundation/wrong_entry.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"

namespace {

struct Span {
    QStringView word;
    int days;
};
constexpr Span past[] = {
    {u"IN THE LAST 2 DAYS", 2},     {u"IN THE LAST 7 DAYS", 7},   {u"IN THE LAST 2 WEEKS", 14},
    {u"IN THE LAST MONTH", 31},     {u"IN THE LAST 1 MONTH", 31}, {u"IN THE LAST 3 MONTHS", 92},
    {u"IN THE LAST 6 MONTHS", 186}, {u"IN THE LAST YEAR", 365},   {u"IN THE LAST 12 MONTHS", 365}};
constexpr Span future[] = {{u"IN THE NEXT 2 DAYS", 2},     {u"IN THE NEXT 7 DAYS", 7},
                           {u"IN THE NEXT WEEK", 7},       {u"IN THE NEXT 2 WEEKS", 14},
                           {u"IN THE NEXT MONTH", 31},     {u"IN THE NEXT 3 MONTHS", 92},
                           {u"IN THE NEXT 6 MONTHS", 186}, {u"IN THE NEXT YEAR", 365}};

const QString noLimit = QStringLiteral("Do Not include");

}  // namespace

QStringList LoadDateDefaults() {
    return {noLimit,
            "Today",
            "In the last 2 Days",
            "In the last 7 Days",
            "In the last 2 Weeks",
            "In the last 1 Month",
            "In the last 3 Months",
            "In the last 6 Months",
            "In the last 12 Months"};
}

QStringList LoadDateRangeChoices(DateDirection direction) {
    if (direction == DateDirection::Back)
        return {"Today",
                "In the Last 2 Days",
                "In The Last 7 Days",
                "In the Last 2 Weeks",
                "In the Last Month",
                "In the Last 3 Months",
                "In the Last 6 Months",
                "In the Last Year",
                "Any time in the past"};
    return {"Today",
            "In the Next 2 Days",
            "In The Next 7 Days",
            "In the Next 2 Weeks",
            "In the Next Month",
            "In the Next 3 Months",
            "In the Next 6 Months",
            "In the Next Year",
            "Any time in the future"};
}

DateRange BuildDateRangeSQL(const QString& word, const QString& criterion) {
    const QDateTime now = clocks::now();
    // Where summer time begins at midnight, that day begins later than those that are counted from it.
    const auto begin = [&](int days) { return now.date().addDays(days).startOfDay(); };
    const QDateTime today = begin(0);
    // Other workstations' clocks may be ahead: a document dated tomorrow is still a recent one.
    const QDateTime recent = begin(5);
    const auto between = [](const QDateTime& from, const QDateTime& to) {
        return DateRange{"BETWEEN ? AND ?", {from, to}};
    };

    // Soon after midnight, last evening's work still counts as today's.
    if (values::same(word, u"TODAY"))
        return between(now.addSecs(-12 * 3600).date().startOfDay(), begin(1).addSecs(-1));
    for (const auto& [name, days] : past)
        if (values::same(word, name)) return between(begin(-days), recent);
    for (const auto& [name, days] : future)
        if (values::same(word, name)) return between(today, begin(days));
    if (values::same(word, u"ANY TIME IN THE PAST")) return {"< ?", {recent}};
    if (values::same(word, u"ANY TIME IN THE FUTURE")) return {">= ?", {today}};
    if (word.isEmpty() || values::same(word, noLimit)) return {};
    throw WrongEntry('"' + word + "\" can't be read as a time for \"" + criterion +
                     "\".\r\nChoose one from its list, such as Today");
}
