// Two people who keep the schedules of one item, each with the item as he read it last, and with dates as
// people mistype them. Whatever they do, a schedule has a next date, and neither replaces what he hasn't
// seen.

#include <random>

#include "maintenance/due.h"
#include "maintenance/item_changes.h"
#include "maintenance/plant.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

namespace {

const QDate today = Plant::today;

struct State {
    std::array<Schedule, 3> schedules = existingItem("1").schedules;
    qsizetype inspections = inspectionsOf("1").size();
    bool operator==(const State&) const = default;
};

class Keepers {
public:
    explicit Keepers(unsigned seed) : m_chance(seed) {}

    void act() {
        EquipmentRecord& seen = m_seen[size_t(below(2))];
        if (below(3) == 0) seen = existingItem("1");
        const int number = 1 + below(3);
        const Schedule shown = seen.schedule(number);
        const State before;
        const QDate day = today.addDays(below(60) - 50);
        const QString typed = below(8) == 0 ? "01-01-1900" : dayText(day);
        enum { Inspect, Save, Delete, Deeds };
        const int deed = below(Deeds);
        if (deed == Inspect && shown.CODE.isEmpty()) return;  // it isn't listed
        const bool done = deed == Inspect ? RecordInspection(seen, {number, "NP-101", typed}, today)
                          : deed == Save  ? SaveMaintSchedule(seen, {number, "PM", "4", typed})
                                          : deleteMaintSchedule(seen, number);
        const State after;
        SCOPED_TRACE(QString("%1 of schedule %2, %3").arg(deed).arg(number).arg(typed).toStdString());
        if (!done) {
            EXPECT_EQ(before, after);
            return;
        }
        EXPECT_EQ(before.schedules[size_t(number - 1)], shown) << "he hadn't seen what he replaced";
        EXPECT_EQ(after.inspections, before.inspections + (deed == Inspect));
        const Schedule& now = after.schedules[size_t(number - 1)];
        if (deed == Inspect) {
            EXPECT_EQ(now.NEXT, day < shown.LAST ? shown.NEXT : day.addDays(int(7 * shown.FREQ)));
        }
        for (const Schedule& one : after.schedules) EXPECT_TRUE(one.CODE.isEmpty() || isSetDay(one.NEXT));
        seen = existingItem("1");
    }

private:
    int below(int count) { return int(m_chance() % unsigned(count)); }

    std::mt19937 m_chance;
    std::array<EquipmentRecord, 2> m_seen = {existingItem("1"), existingItem("1")};
};

TEST(Schedules, KeepANextDateWhoeverChangesThemInWhichOrder) {
    const TestDataSet data;
    const ScriptedPerson person;
    const Plant plant;
    Keepers keepers(unsigned(qEnvironmentVariableIntValue("VELLUMARK_SEED")));
    for (int step = 0; step < 200 && !testing::Test::HasFailure(); ++step) keepers.act();
}

}  // namespace
