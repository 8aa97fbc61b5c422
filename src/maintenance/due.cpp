#include "maintenance/due.h"

#include <cmath>

#include "platform/database/connection.h"

namespace {

const QDate firstSetDay(1901, 2, 2);
const QDate lastUnsetDay(1900, 1, 1);  ///< what new schedules begin with
const QString notOverdue = QStringLiteral("Not Overdue");

struct Horizon {
    const char* word;
    int days;
};
constexpr Horizon horizons[] = {{"Overdue", 0},
                                {"Overdue within 7 Days", 7},
                                {"Overdue within 14 Days", 14},
                                {"Overdue within 1 Month", 31},
                                {"Overdue within 3 Months", 92},
                                {"Overdue within 1 year", 365}};

Condition compared(const QString& column, const QString& sign, const QDate& day) {
    return {database::Connection::quoted(column) + ' ' + sign + " ?", {day.startOfDay()}, {column}};
}

Condition dateIsUnset(const QString& column) {
    return Condition{database::Connection::quoted(column) + " IS NULL"} ||
           compared(column, "<=", lastUnsetDay);
}

/// The same as lacksDate. Any letter sorts behind the blanks of an empty code.
Condition dateIsLacking(const QString& column) {
    const QString code = QString(column).replace("NEXT", "CODE");
    return Condition{database::Connection::quoted(code) + " > ?", {QString(32, ' ')}, {code}} &&
           columnWithin(column, lastUnsetDay.addDays(1), firstSetDay);
}

QStringList nextColumns(const QString& schedule) {
    const QStringList columns = {"NEXT1", "NEXT2", "NEXT3"}, choices = scheduleChoices();
    if (schedule.isEmpty() || values::same(schedule, choices.first())) return columns;
    for (qsizetype n = 0; n < columns.size(); ++n)
        if (values::same(schedule, choices[n + 1])) return {columns[n]};
    return {};
}

}  // namespace

bool isSetDay(const QDate& day) {
    static const QDate bound(1910, 1, 1);
    return day > bound;
}

bool lacksDate(const Schedule& schedule) {
    return !schedule.CODE.isEmpty() && schedule.NEXT > lastUnsetDay && !isSetDay(schedule.NEXT);
}

QString nextText(const Schedule& schedule) {
    return lacksDate(schedule) ? QString("No date") : dayText(schedule.NEXT);
}

std::optional<DueInspection> GetNextMaint(const EquipmentRecord& item) {
    const Schedule* first = nullptr;
    for (const Schedule& schedule : item.schedules)
        if ((isSetDay(schedule.NEXT) || lacksDate(schedule)) && (!first || schedule.NEXT < first->NEXT))
            first = &schedule;
    if (!first) return {};
    return DueInspection{nextText(*first), first->CODE.leftJustified(3)};
}

bool IsMaintOverdue(const EquipmentRecord& item, const QDate& today) {
    static const QDate bound(1901, 1, 1);
    return std::ranges::any_of(item.schedules, [&](const Schedule& one) {
        return lacksDate(one) || (one.NEXT > bound && one.NEXT < today);
    });
}

QDate weeksAfter(const QDate& day, double weeks) {
    // A seventh of a week, as people type it, is still a day.
    return day.addDays(qint64(std::floor(std::clamp(weeks * 7, -1e6, 1e6) + 1e-3)));
}

bool isOutdated(const QDate& inspected, const Schedule& schedule, const QDate& today) {
    // Nobody has inspected anything tomorrow: such a date was mistyped, and must not count for good.
    return inspected < schedule.LAST && schedule.LAST <= today;
}

QStringList scheduleChoices() {
    return {"All Schedules", "Schedule 1", "Schedule 2", "Schedule 3"};
}

QStringList overdueChoices() {
    QStringList words;
    for (const Horizon& horizon : horizons) words.append(horizon.word);
    words.insert(1, notOverdue);
    return words;
}

Condition BuildOverdueSQL(const QString& schedule, const QString& overdue, const QDate& today) {
    const QStringList columns = nextColumns(schedule);
    QList<Condition> each;
    if (values::same(overdue, notOverdue)) {
        for (const QString& column : columns) {
            const Condition later = compared(column, ">=", today.addDays(1));
            each.append(columns.size() == 1 ? later : later || dateIsUnset(column));
        }
        return allOf(each);
    }
    for (const Horizon& horizon : horizons)
        if (values::same(overdue, QString(horizon.word)))
            for (const QString& column : columns)
                each.append(columnWithin(column, firstSetDay, today.addDays(horizon.days)) ||
                            dateIsLacking(column));
    return anyOf(each);
}

Condition dateIsSet(const QString& column) {
    return compared(column, ">=", firstSetDay);
}
