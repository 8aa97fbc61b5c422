#pragma once

#include "maintenance/equipment.h"

/// When an item's inspections fall due. Only calendar days count.

/// Nothing falls due on the early dates that stand for none.
[[nodiscard]] bool isSetDay(const QDate& day);

struct DueInspection {
    QDate date;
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
