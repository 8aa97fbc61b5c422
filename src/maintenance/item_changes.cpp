#include "maintenance/item_changes.h"

#include <QRegularExpression>

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "maintenance/due.h"
#include "maintenance/item_desk.h"
#include "platform/values/failure.h"
#include "register/read.h"

namespace {

constexpr double mostWeeks = 5200;

bool holds(bool right, const QString& refusal, const QString& title = plinth::rightsTitle) {
    if (!right) ask::message(refusal, ask::Icon::Exclamation, title);
    return right;
}

bool inOneTransaction(const std::function<void()>& steps) {
    return warnOnFailure([&] {
        const BorrowedTable items("EQUIPMENT", "PLINTHDB");
        database::Transaction whole(*items);
        steps();
        whole.commit();
    });
}

QDate typedSetDay(const QString& text, const QString& label) {
    const QDate day = typedDay(text, label);
    if (!isSetDay(day)) throw Failure(label + ": " + dayText(day) + " stands for no date. Please enter one");
    return day;
}

/// A year of two digits may count as one of the last century: "15.6.30" as 1930.
QDate typedNextDay(const QString& text) {
    const QDate day = typedSetDay(text, "Next Inspection");
    if (day.year() < 1950)
        throw Failure("Next Inspection: " + dayText(day) +
                      " is long past. Please enter all digits of the year");
    return day;
}

double typedWeeks(const QString& text) {
    // "6 months" would count as six weeks, and "1/2" as one.
    static const QRegularExpression number(QStringLiteral(R"(\A(([0-9]+\.?[0-9]*|\.[0-9]+)\s*(w\w*)?)?\z)"),
                                           QRegularExpression::CaseInsensitiveOption);
    const double weeks = values::number(text);
    if (!number.match(text.trimmed()).hasMatch() || weeks > mostWeeks)
        throw Failure("The frequency must be a number of weeks, such as 26 or 0.5");
    return weeks;
}

/// The item as it is now, which nobody else changes before the transaction has ended.
EquipmentRecord lockedItem(const QString& number) {
    const BorrowedTable items("EQUIPMENT", "PLINTHDB");
    items->execute("UPDATE " + items.quoted() + " SET [ITEM] = [ITEM] WHERE [ITEM] = ?", {number});
    return existingItem(number);
}

void requireSameSchedule(EquipmentRecord& read, const EquipmentRecord& now, int number) {
    const Schedule& current = now.schedule(number);
    const bool same = current == read.schedule(number);
    read.schedules = now.schedules;
    if (same) return;
    const QString which = QString("Schedule %1 of item %2 has been ").arg(number).arg(read.ITEM);
    const QString what = current.CODE.isEmpty() ? QString("deleted meanwhile.")
                                                : "changed meanwhile. Its next inspection is due on " +
                                                      dayText(current.NEXT) + '.';
    throw Failure(which + what + "\r\nNothing was saved.");
}

bool changeSchedule(EquipmentRecord& read, int number, const std::function<void(Schedule&)>& change) {
    return mayEditSchedules() && inOneTransaction([&] {
               const EquipmentRecord now = lockedItem(read.ITEM);
               requireSameSchedule(read, now, number);
               EquipmentRecord wanted = now;
               change(wanted.schedule(number));
               WriteMaintItem(now, wanted);
           });
}

/// When an item had this kind of inspection last, as its history has it.
QDate lastInspected(const QString& item, const QString& code) {
    QDate last = values::unsetDate().date();
    for (const InspectionHistory& one : inspectionsOf(item))
        if (values::same(one.Code, code)) last = one.I_Date;
    return last;
}

/// Somebody may have deleted it while the person was asked. The next one of that number would have the items.
void requireDrawing(const DocKey& drawing) {
    if (FindDocRegister(drawing.DWGNO, drawing.SHEETNO).isEmpty())
        throw Failure(drawing.DWGNO + " Sht. " + drawing.SHEETNO + " isn't there any more");
}

void place(const EquipmentRecord& item, const DocKey& drawing) {
    EquipmentRecord wanted = item;
    wanted.DWGNO = drawing.DWGNO;
    wanted.SHEETNO = drawing.SHEETNO;
    WriteMaintItem(item, wanted);
}

bool isOn(const DocKey& drawing, const EquipmentRecord& item) {
    return values::same(item.DWGNO, drawing.DWGNO) && values::same(item.SHEETNO, drawing.SHEETNO);
}

/// An item lies on one drawing at most: which others these leave when they are put on this one, a line each.
QString drawingsLeftFor(const DocKey& drawing, const QStringList& numbers) {
    QStringList lines;
    readItems(numbers, {"DWGNO", "SHEETNO"}, [&](const EquipmentRecord& item) {
        if (!item.DWGNO.isEmpty() && !isOn(drawing, item))
            lines.append("\r\nItem " + item.ITEM + " leaves " + item.DWGNO + " Sht. " + item.SHEETNO);
    });
    lines.sort();
    return lines.join(QString());
}

}  // namespace

bool warnOnFailure(const std::function<void()>& step) {
    return attempt({}, step, ask::Icon::Exclamation, plinth::title);
}

QDate typedDay(const QString& text, const QString& label) {
    const QDate day = values::date(text).date();
    if (!day.isValid() || day < noDay) throw Failure(label + ": please enter a date as dd-mm-yyyy");
    return day;
}

bool maySaveItems() {
    return holds(glb_blnSecUser3, "You do not have the security rights to save this information");
}

bool mayCreateItems() {
    return holds(glb_blnSecUser4, "You do not have the rights to create new items");
}

bool mayInspect() {
    return holds(glb_blnSecUser5, "You do not have the rights to update inspections");
}

bool mayEditSchedules(const QString& title) {
    return holds(glb_blnSecUser6, "You do not have the rights to edit inspection schedules", title);
}

int freeSchedule(const EquipmentRecord& item) {
    for (int number = 1; number <= 3; ++number)
        if (item.schedule(number).CODE.isEmpty()) return number;
    return 0;
}

bool confirmScheduleSettings() {
    return ask::confirmed("Are you sure you wish to save these settings", ask::Icon::Question,
                          ask::productName, 2);
}

bool SaveMaintSchedule(EquipmentRecord& read, const ScheduleEntry& entry) {
    return changeSchedule(read, entry.number, [&](Schedule& schedule) {
        const QString code = entry.code.trimmed().left(3);
        // Without one it would fall due, but stand in no list.
        if (code.isEmpty()) throw Failure("Code: please choose the kind of inspection");
        // The last date may be that of another kind, which had this place before.
        const bool sameKind = values::same(code, schedule.CODE);
        schedule = {code, typedWeeks(entry.frequency), typedNextDay(entry.next),
                    sameKind ? schedule.LAST : lastInspected(read.ITEM, code)};
    });
}

bool deleteMaintSchedule(EquipmentRecord& read, int number) {
    return changeSchedule(read, number, [](Schedule& schedule) {
        schedule = {{}, 0, values::unsetDate().date(), schedule.LAST};
    });
}

bool RecordInspection(EquipmentRecord& read, const InspectionEntry& entry, const QDate& today) {
    if (!mayInspect()) return false;
    const QString blma = entry.blma.trimmed().left(30);
    if (blma.isEmpty()) {
        ask::message("You must have a BLMA", ask::Icon::Information);
        return false;
    }
    return inOneTransaction([&] {
        const QDate day = typedSetDay(entry.date, "Date");
        if (day > today) throw Failure("Date: an inspection can't be dated in the future");
        const EquipmentRecord now = lockedItem(read.ITEM);
        EquipmentRecord wanted = now;
        if (blma != read.BLMA) wanted.BLMA = blma;
        QString code;
        bool outdated = false;
        if (entry.schedule > 0) {
            requireSameSchedule(read, now, entry.schedule);
            Schedule& schedule = wanted.schedule(entry.schedule);
            code = schedule.CODE;
            outdated = isOutdated(day, schedule, today);
            schedule.LAST = day;
            schedule.NEXT = weeksAfter(day, schedule.FREQ);
        }
        if (!outdated) WriteMaintItem(now, wanted);
        AddMaintHistory({now.ITEM, code, wanted.BLMA, day, entry.by.trimmed(), entry.passed ? "Y" : "N",
                         entry.comment.trimmed()});
    });
}

QString whyItStaysDue(const EquipmentRecord& item, const InspectionEntry& entry, const QDate& today) {
    if (entry.schedule == 0) {
        const bool isScheduled =
            std::ranges::any_of(item.schedules, [](const Schedule& one) { return !one.CODE.isEmpty(); });
        return isScheduled ? "You have chosen no schedule, so the next inspections stay due as they are."
                           : QString();
    }
    const Schedule& schedule = item.schedule(entry.schedule);
    const QDate day = values::date(entry.date).date();
    if (!day.isValid() || !isOutdated(day, schedule, today)) return {};
    return "There has been an inspection on " + dayText(schedule.LAST) + ", so the next one stays due on " +
           nextText(schedule) + '.';
}

bool moveToStores(const QString& number, const QDate& today) {
    if (!maySaveItems() || !ask::confirmed("Are you sure you wish to move this item to Stores",
                                           ask::Icon::Question, plinth::title))
        return false;
    const bool moved = inOneTransaction([&] {
        const EquipmentRecord now = existingItem(number);
        EquipmentRecord wanted = now;
        wanted.DWGNO = wanted.SHEETNO = QString();
        wanted.BLMA = "STORES";
        WriteMaintItem(now, wanted);
        AddMaintHistory(
            {now.ITEM, {}, wanted.BLMA, today, fnSafeTrim(glb_strUserName), {}, "Moved to stores"});
    });
    if (moved) ask::message("Item " + number + " moved to stores");
    return moved;
}

bool placeOnDrawing(const QString& number, const DocKey& drawing) {
    if (!maySaveItems()) return false;
    QString left;
    if (!warnOnFailure([&] { left = drawingsLeftFor(drawing, {number}); })) return false;
    if (!left.isEmpty() && !ask::confirmed("Add it to this drawing ?" + left)) return false;
    return inOneTransaction([&] {
        requireDrawing(drawing);
        place(existingItem(number), drawing);
    });
}

void AddSelectedItemsToDrawing(const DocKey& drawing) {
    if (!maySaveItems()) return;
    const QStringList ticked = tickedItems();
    if (ticked.isEmpty()) {
        ask::message("No desktop items selected", ask::Icon::Exclamation, plinth::dashedTitle);
        return;
    }
    QString left;
    if (!warnOnFailure([&] { left = drawingsLeftFor(drawing, ticked); })) return;
    if (!ask::confirmed(QString("Add  %1 items to this drawing").arg(ticked.size()) + left)) return;
    inOneTransaction([&] {
        requireDrawing(drawing);
        for (const QString& number : ticked)
            if (const auto item = findItem(number)) place(*item, drawing);
    });
}

void RemoveItemFromDrawing(const QString& number, const DocKey& drawing) {
    if (!maySaveItems() || !ReadMaintItem(number) ||
        !ask::confirmed("Are you sure you wish to remove item " + number + "\r\nFrom this drawing",
                        ask::Icon::Question, plinth::programTitle))
        return;
    inOneTransaction([&] {
        const EquipmentRecord now = existingItem(number);
        if (isOn(drawing, now)) place(now, {});
    });
}
