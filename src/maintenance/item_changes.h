#pragma once

#include "maintenance/equipment.h"

/// What people do to an item. Each rule tests the right that it needs, writes only what it changes, and tells
/// the person what kept it from its work; the answer is then False. None of them creates an item.

/// Titles of the register's message boxes.
namespace plinth {
inline const QString title = QStringLiteral("Vellumark PLINTH");
inline const QString dashedTitle = QStringLiteral("Vellumark - PLINTH");
inline const QString rightsTitle = QStringLiteral("PLINTH - Information");
inline const QString programTitle = QStringLiteral("Vellumark v8");
}  // namespace plinth

/// Runs a step, and shows its failure as a warning of the register.
bool warnOnFailure(const std::function<void()>& step);
/// A date that somebody has typed into the field of this label. What is no date is a Failure.
[[nodiscard]] QDate typedDay(const QString& text, const QString& label);

// Rights. A person who lacks one is told.
[[nodiscard]] bool maySaveItems();
[[nodiscard]] bool mayCreateItems();
[[nodiscard]] bool mayInspect();
[[nodiscard]] bool mayEditSchedules(const QString& title = plinth::rightsTitle);

/// A schedule as it was typed.
struct ScheduleEntry {
    int number = 0;
    QString code, frequency, next;

    bool operator==(const ScheduleEntry&) const = default;
};
/// The lowest number that is not in use; 0 when all are.
[[nodiscard]] int freeSchedule(const EquipmentRecord& item);
[[nodiscard]] bool confirmScheduleSettings();
// `read` is the item that the person saw. When somebody has changed or inspected its schedule since then,
// these store nothing: the person is told, and `read` has the schedule as it is now.

[[nodiscard]] bool SaveMaintSchedule(EquipmentRecord& read, const ScheduleEntry& entry);
/// The date of the last inspection stays.
[[nodiscard]] bool deleteMaintSchedule(EquipmentRecord& read, int number);

struct InspectionEntry {
    int schedule = 0;  ///< 0: an inspection outside the schedules
    QString blma;      ///< another one than that of `read` moves the item
    QString date, by;
    bool passed = false;
    QString comment;
};
/// Moves the schedule on from the day of the inspection and adds the history row, both or neither. An
/// inspection that is older than the last one only enters the history.
[[nodiscard]] bool RecordInspection(EquipmentRecord& read, const InspectionEntry& entry, const QDate& today);
/// Why what is due stays so after an inspection; empty when its schedule moves on.
[[nodiscard]] QString whyItStaysDue(const EquipmentRecord& item, const InspectionEntry& entry,
                                    const QDate& today);

/// Asks first. The item leaves its drawing.
[[nodiscard]] bool moveToStores(const QString& number, const QDate& today);

/// An item lies on one drawing at most: this asks before it takes it off another.
[[nodiscard]] bool placeOnDrawing(const QString& number, const DocKey& drawing);
/// Asks first, and passes over items that have gone.
void AddSelectedItemsToDrawing(const DocKey& drawing);
/// Asks first. An item that has been put on another drawing meanwhile stays there.
void RemoveItemFromDrawing(const QString& number, const DocKey& drawing);
