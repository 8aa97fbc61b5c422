#pragma once

#include <QDate>
#include <QHash>
#include <QStringList>
#include <array>
#include <functional>
#include <optional>

#include "config/condition.h"
#include "foundation/doc_key.h"
#include "foundation/text.h"

/// The equipment register: items, the history of their inspections, and the tables of codes and options.
/// What can't be read or written is a Failure, unless a routine says that it reports it.

/// What an empty date column reads as.
inline const QDate noDay(1899, 12, 30);

/// A schedule is in use while it has a code.
struct Schedule {
    QString CODE;
    double FREQ = 0;  ///< in weeks
    QDate NEXT = noDay, LAST = noDay;
    bool operator==(const Schedule&) const = default;
};

/// One row of EQUIPMENT. Texts are held trimmed, and cut to the width of their column when they are written.
struct EquipmentRecord {
    QString ITEM;  ///< the number; empty when there is no item
    QString DESC;
    QString BLMA;  ///< the code of its location
    QString SIZE, SET, SUPP, SERIAL, SPEC;
    QString DOC;  ///< kept by other programs, never written here
    QDate REC = noDay, INST = noDay;
    bool INSP = false;  ///< inspection required
    QString CRIT;       ///< critical: Y or N
    std::array<Schedule, 3> schedules;
    QString DETAIL;
    QString DWGNO, SHEETNO;  ///< the drawing on which it is placed

    /// Schedules are numbered from 1.
    [[nodiscard]] Schedule& schedule(int number) { return schedules.at(size_t(number - 1)); }
    [[nodiscard]] const Schedule& schedule(int number) const { return schedules.at(size_t(number - 1)); }
    [[nodiscard]] bool isCritical() const { return values::same(CRIT, u"Y"); }
};

/// A text as a column holds it. The entries of pick lists may be longer.
[[nodiscard]] QString heldText(const QString& column, const QString& text);

/// The item that is selected on the desktop.
extern EquipmentRecord glb_CurrentItem;

/// As dd-mm-yyyy.
[[nodiscard]] QString dayText(const QDate& day);
[[nodiscard]] QString weeksText(double weeks);

// Reading items. Lists are in the order of the numbers, as numbers.

[[nodiscard]] std::optional<EquipmentRecord> findItem(const QString& number);
/// An item that isn't there is a Failure that says so.
[[nodiscard]] EquipmentRecord existingItem(const QString& number);
/// Reports its failure, and then gives nothing.
[[nodiscard]] std::optional<EquipmentRecord> ReadMaintItem(const QString& number);
/// Many items at once, in any order. Only ITEM and the columns named are read.
void readItems(const QStringList& numbers, const QStringList& columns,
               const std::function<void(const EquipmentRecord&)>& visit);
[[nodiscard]] QList<EquipmentRecord> itemsOnDrawing(const DocKey& drawing);
[[nodiscard]] QStringList itemNumbers(const Condition& wanted = {});
/// One above the highest number.
[[nodiscard]] QString nextItemNumber();
/// The lowest number that no item has.
[[nodiscard]] QString firstFreeItemNumber();

// Writing items.

/// Writes the members in which `wanted` differs from `read`, so what others have changed since then stays. An
/// item that has gone is a Failure.
void WriteMaintItem(const EquipmentRecord& read, const EquipmentRecord& wanted);
/// Where somebody else has changed the same members since then, the person decides; afterwards those count as
/// read as they are now. The labels are by column.
[[nodiscard]] bool mayReplaceOthersChanges(EquipmentRecord& read, const EquipmentRecord& wanted,
                                           const QHash<QString, QString>& labels);
/// A number that is taken is a Failure.
void addMaintItem(const EquipmentRecord& item);
void moveItemsOfDrawing(const DocKey& from, const DocKey& to);

/// An inspection, or something else that happened to an item.
struct InspectionHistory {
    QString ITEM, Code, BLMA;
    QDate I_Date;
    QString Name, pass, Comment;
};
void AddMaintHistory(const InspectionHistory& row);
/// Oldest first.
[[nodiscard]] QList<InspectionHistory> inspectionsOf(const QString& item);

struct InspectCode {
    QString DESC;  ///< what the inspector has to do
    QString FREQ;  ///< the usual interval in weeks; may be empty
};
[[nodiscard]] std::optional<InspectCode> GetInspectCodeInfo(const QString& code);
/// Empty for an unknown code.
[[nodiscard]] QString GetInspectDesc(const QString& code);
[[nodiscard]] QStringList LoadInspectCodes();
/// The options in a table of the equipment database; none when there is no such table.
[[nodiscard]] QStringList LoadSelectOptions(const QString& table);
[[nodiscard]] QStringList LoadSupplierOptions();

/// Lists the items of a drawing in FOLIANT.ITL of the working set; without items there is no such file.
void WriteItemListFile(const DocKey& drawing);
