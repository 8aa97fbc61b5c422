#pragma once

#include "maintenance/equipment.h"

/// When an item's inspections fall due. Only calendar days count.

/// Nothing falls due on the early dates that stand for none.
[[nodiscard]] bool isSetDay(const QDate& day);

/// Whether the schedule's next date was counted from one that stands for none, as in 28-01-1900. Nobody can
/// tell when the item has to be inspected, so it counts as overdue.
[[nodiscard]] bool lacksDate(const Schedule& schedule);
/// The next date as it is shown.
[[nodiscard]] QString nextText(const Schedule& schedule);

struct DueInspection {
    QString date;  ///< as it is shown
    QString code;  ///< padded to three characters
};
/// The earliest of the schedules' next dates; on equal dates, that of the lower schedule.
[[nodiscard]] std::optional<DueInspection> GetNextMaint(const EquipmentRecord& item);
/// What falls due today is not overdue yet.
[[nodiscard]] bool IsMaintOverdue(const EquipmentRecord& item, const QDate& today);
[[nodiscard]] QDate weeksAfter(const QDate& day, double weeks);
/// Whether a later inspection of the schedule is on record, so that one on this day moves nothing.
[[nodiscard]] bool isOutdated(const QDate& inspected, const Schedule& schedule, const QDate& today);

// The overdue criterion of the item search.

[[nodiscard]] QStringList scheduleChoices();
[[nodiscard]] QStringList overdueChoices();
/// An empty schedule choice means all schedules: one set date that is due is then enough, and "Not Overdue"
/// asks that none is. Empty for a word that is not among the choices.
[[nodiscard]] Condition BuildOverdueSQL(const QString& schedule, const QString& overdue, const QDate& today);
/// That a date column holds a real date, not one of those that stand for none.
[[nodiscard]] Condition dateIsSet(const QString& column);
