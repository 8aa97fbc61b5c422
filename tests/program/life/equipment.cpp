// Equipment, its inspections and their schedules, and the parts of the catalogue. Colleagues may have the
// same one open.

#include "foundation/user.h"
#include "maintenance/item_changes.h"
#include "maintenance/item_properties.h"
#include "parts/catalogue.h"
#include "parts/part_properties.h"
#include "platform/clock/clock.h"
#include "program/life/deeds.h"
#include "register/read.h"

namespace life {

namespace {

void isAboutItsDrawing(Step& step, const EquipmentRecord& item) {
    for (const char* source : {"MAIN", "ARCH"})
        if (const auto document = findDocument(item.DWGNO, item.SHEETNO, source)) step.isAbout(*document);
}

/// The item as he sees it.
std::optional<EquipmentRecord> pickItem(Step& step) {
    const auto item = findItem(step.chance.among(glb_blnPlinth ? itemNumbers() : QStringList()));
    if (item) isAboutItsDrawing(step, *item);
    return item;
}

/// A colleague may place it on a drawing meanwhile.
void think(Step& step, const EquipmentRecord& item) {
    step.think();
    if (const auto now = findItem(item.ITEM)) isAboutItsDrawing(step, *now);
}

void mayChange(Step& step, const QString& record, const QStringList& fields) {
    for (const QString& field : fields) step.changedFields.insert((record + ' ' + field).toUpper());
}

QString text(Step& step) {
    return step.words(QString("Text %1").arg(step.chance.below(30)));
}

Outcome editItem(Step& step) {
    const auto read = pickItem(step);
    if (!read || !glb_blnSecUser3) return Outcome::NotOffered;
    ItemPage page = pageOf(*read, itemFields());
    if (page.blma.isEmpty()) page.blma = "STORES";
    const bool isDescription = step.chance.oneIn(2);
    (isDescription ? page.description : page.notes) = text(step);
    mayChange(step, "item " + read->ITEM, {isDescription ? "DESC" : "DETAIL", "BLMA"});
    step.say("describes the item " + read->ITEM);
    think(step, *read);
    return outcomeOf(SaveItemProperties(read, page).has_value());
}

Outcome scheduleInspections(Step& step) {
    auto read = pickItem(step);
    if (!read || !glb_blnSecUser6) return Outcome::NotOffered;
    const int number = 1 + step.chance.below(3), weeks = 1 + step.chance.below(50);
    const QString which = QString::number(number);
    mayChange(step, "item " + read->ITEM, {"CODE" + which, "FREQ" + which, "NEXT" + which, "LAST" + which});
    const bool goes = !read->schedule(number).CODE.isEmpty() && step.chance.oneIn(4);
    step.say((goes ? "drops schedule " : "sets schedule ") + which + " of the item " + read->ITEM);
    think(step, *read);
    if (goes) return outcomeOf(deleteMaintSchedule(*read, number));
    const QString next = dayText(clocks::now().date().addDays(step.chance.below(60) - 30));
    return outcomeOf(SaveMaintSchedule(
        *read, {number, step.chance.among(QStringList{"A", "B"}), QString::number(weeks), next}));
}

Outcome inspect(Step& step) {
    auto read = pickItem(step);
    if (!read || !glb_blnSecUser5) return Outcome::NotOffered;
    const int number = step.chance.below(4);
    if (number > 0 && read->schedule(number).CODE.isEmpty()) return Outcome::NotOffered;
    const QString which = QString::number(number);
    const QDate today = clocks::now().date();
    mayChange(step, "item " + read->ITEM, {"NEXT" + which, "LAST" + which, "BLMA"});
    step.say("inspects the item " + read->ITEM + " for schedule " + which);
    think(step, *read);
    return outcomeOf(RecordInspection(*read,
                                      {.schedule = number,
                                       .blma = read->BLMA.isEmpty() ? "HALL" : read->BLMA,
                                       .date = dayText(today.addDays(-step.chance.below(9))),
                                       .by = glb_strUserName,
                                       .passed = true,
                                       .comment = text(step)},
                                      today));
}

Outcome editPart(Step& step) {
    const QString record = step.chance.among(step.before.records.keys().filter("part "));
    const auto read = ReadPartRec(record.section(' ', 1));
    if (!read) return Outcome::NotOffered;
    PartRec part = *read;
    const QString field = step.chance.among(QStringList{"DESC", "NOTES", "USER1", "USER2"});
    mayChange(step, record, {field, "GROUP"});
    step.say("changes the " + field + " of the " + record);
    if (part.Group.isEmpty()) part.Group = "General";
    if (!enterPartValue(part, field, text(step))) return Outcome::Refused;
    step.think();
    return outcomeOf(subSavePartProperties(part, &*read));
}

}  // namespace

QList<Deed> deedsOnEquipment() {
    return {{"describe an item", 3, editItem},
            {"schedule inspections", 4, scheduleInspections},
            {"inspect", 4, inspect},
            {"edit a part", 4, editPart}};
}

}  // namespace life
