#include <future>
#include <thread>

#include "desktop/desk_documents.h"
#include "maintenance/due.h"
#include "maintenance/inspection_note.h"
#include "maintenance/item_changes.h"
#include "maintenance/item_desk.h"
#include "maintenance/item_properties.h"
#include "maintenance/plant.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/report/save.h"
#include "support/both_kinds.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

using ask::Answer;
const QDate today = Plant::today;

TEST(Due, TakesTheEarliestSetDateAndIsOverdueFromTheDayAfter) {
    const QDate unset(1900, 1, 1);
    const struct {
        std::array<QDate, 3> next;
        QString due;
        bool overdue;
    } cases[] = {{{unset, noDay, unset}, "", false},
                 {{unset, today, QDate(1900, 1, 28)}, "No date C  ", true},
                 {{QDate(1910, 1, 1), unset, unset}, "No date A  ", true},
                 {{unset, QDate(2030, 3, 5), QDate(2030, 3, 5)}, "05-03-2030 B  ", false},
                 {{QDate(2040, 1, 1), unset, unset}, "01-01-2040 A  ", false},
                 {{today, unset, unset}, "10-03-2026 A  ", false},
                 {{today, unset, today.addDays(-1)}, "09-03-2026 C  ", true}};
    for (const auto& one : cases) {
        const EquipmentRecord item{
            .schedules = {{{"A", 1, one.next[0]}, {"B", 1, one.next[1]}, {"C", 1, one.next[2]}}}};
        const auto due = GetNextMaint(item);
        EXPECT_EQ(due ? QString(due->date + ' ' + due->code) : QString(), one.due);
        EXPECT_EQ(IsMaintOverdue(item, today), one.overdue) << one.due.toStdString();
    }
}

class Equipment : public OnBothKinds {
protected:
    /// The items that lie on the desk afterwards.
    static QString search(const QMap<QString, QString>& wanted) {
        QList<Criterion> criteria = itemCriteria().fields();
        for (Criterion& one : criteria) one.value = wanted.value(one.field);
        QuerySearchMaint(criteria, today);
        QStringList numbers;
        LoadDeskMaint(subLoadMaintGridCols(), today, [&](const QStringList& rows) {
            for (const QString& row : rows) numbers.append(row.section('\t', 5, 5));
        });
        return numbers.join(' ');
    }
    static void setField(ItemPage& page, const QString& name, const QString& value) {
        std::ranges::find(page.fields, name, &ItemField::name)->value = value;
    }
    [[nodiscard]] QString told() {
        return person.messages.isEmpty() ? QString() : std::exchange(person.messages, {}).last().text;
    }

    ScriptedPerson person;
    Plant plant;
};

TEST_P(Equipment, IsFoundByEachKindOfCriterion) {
    const std::pair<QMap<QString, QString>, QString> cases[] = {
        {{{"OVERDUE", "Overdue"}}, "1"},
        {{{"OVERDUE", "Overdue within 7 Days"}}, "1"},
        {{{"OVERDUE", "Overdue within 14 Days"}}, "1 2"},
        {{{"OVERDUE", "Not Overdue"}}, "2 10"},
        {{{"OVERDUE", "Not Overdue"}, {"OVERDUESCHED", "Schedule 3"}}, "1"},
        {{{"OVERDUE", "Overdue"}, {"OVERDUESCHED", "Schedule 2"}}, ""},
        {{{"ITEM", "1"}}, "1 10"},
        {{{"DESC", "d*PUMP"}, {"SUPP", "O'Hara"}}, "1"},
        {{{"DESC", "' OR 1=1 --"}}, ""},
        {{{"CODE", "ELE"}}, "1"},
        {{{"FREQ", "2"}}, "2"},
        {{{"CRIT", "No"}}, "2 10"},
        {{{"INSP", "Yes"}}, "1"},
        {{{"LAST", "Any time in the past"}}, "1 2"},
        {{{"NEXT", "In the Next 2 Weeks"}}, "2"},
        {{{"CODE", "ELE"}, {"OVERDUE", "Overdue"}}, ""},  // what is overdue is its other inspection
        {{{"CODE", "PM"}, {"OVERDUE", "Overdue"}, {"FREQ", "26"}}, "1"},
        {{{"CODE", "PM"}, {"OVERDUE", "Overdue"}, {"OVERDUESCHED", "Schedule 3"}}, ""},
        {{{"CODE", "VIS"}, {"NEXT", "In the Next 2 Weeks"}, {"OVERDUESCHED", "Schedule 1"}}, "2"}};
    for (const auto& [wanted, found] : cases)
        EXPECT_EQ(search(wanted), found) << wanted.values().join(',').toStdString();
    EXPECT_EQ(told(), "");

    // Earlier versions counted four weeks from an installation that had no date.
    Plant::change("10", [](EquipmentRecord& tank) { tank.schedule(2) = {"VIS", 4, {1900, 1, 28}}; });
    EXPECT_EQ(search({{"OVERDUE", "Overdue"}}), "1 10");
    EXPECT_EQ(search({{"OVERDUE", "Not Overdue"}}), "2");

    const QString longName = "Hydrostatic Pumps Ltd";  // of a pick list, whose entries may be longer
    Plant::change("2", [&](EquipmentRecord& valve) { valve.SUPP = longName; });
    EXPECT_EQ(search({{"SUPP", longName}}), "2");

    EXPECT_EQ(search({{"OVERDUESCHED", "Schedule 1"}}), "2");
    EXPECT_EQ(told(), "You must enter some search criteria");
    EXPECT_EQ(search({{"FREQ", "often"}}), "2");
    EXPECT_EQ(told(), "Insp.Freq must be a number of weeks");
    for (const char* field : {"OVERDUE", "OVERDUESCHED", "REC", "NEXT"}) {
        EXPECT_EQ(search({{field, "soon"}, {"ITEM", "1"}}), "2") << "a criterion was left out";
        EXPECT_TRUE(told().contains("\"soon\"")) << field;
    }
}

TEST_P(Equipment, KeepsWhatOthersChangedWhileItWasOpen) {
    EquipmentRecord read = existingItem(" 1 ");
    person.answers = {Answer::Yes};
    ASSERT_TRUE(moveToStores("1", today));
    ASSERT_TRUE(RecordInspection(read, {1, read.BLMA, "08-03-2026", "Ann", true, "Fine"}, today));
    ItemPage page = pageOf(read, itemFields());
    page.notes.remove('\r');
    setField(page, "SERIAL", "X9");
    ASSERT_EQ(SaveItemProperties(read, page), "1");

    EquipmentRecord now = existingItem("1");
    EXPECT_EQ(QStringList({now.BLMA, now.DWGNO, now.SERIAL, now.DETAIL, dayText(now.REC)}),
              QStringList({"STORES", "", "X9", read.DETAIL, "01-02-2024"}));
    EXPECT_EQ(dayText(now.schedule(1).NEXT), "06-09-2026");
    EXPECT_EQ(dayText(now.schedule(1).LAST), "08-03-2026");
    QStringList history;
    for (const InspectionHistory& row : inspectionsOf("1"))
        history.append(
            QStringList{dayText(row.I_Date), row.Code, row.BLMA, row.Name, row.pass, row.Comment}.join('|'));
    EXPECT_EQ(history, QStringList({"08-03-2026|PM|STORES|Ann|Y|Fine",
                                    "10-03-2026|N/A|STORES|MANAGER|N|Moved to stores"}));

    // An empty field that nobody touched is no entry; one that both have changed is asked about.
    const EquipmentRecord empty = existingItem("10");
    page = pageOf(empty, itemFields());
    page.description = "Water tank";
    Plant::execute("UPDATE %1 SET [SPEC] = 'S7', [SIZE] = '200', [DESC] = 'Oil tank' WHERE [ITEM] = '10'");
    (void)told();
    EXPECT_FALSE(SaveItemProperties(empty, page));
    EXPECT_TRUE(told().contains("is now \"Oil tank\""));
    person.answers = {Answer::Yes};
    ASSERT_TRUE(SaveItemProperties(empty, page));
    EXPECT_EQ(existingItem("10").SPEC + existingItem("10").SIZE + existingItem("10").DESC, "S7200Water tank");

    ASSERT_TRUE(SaveMaintSchedule(now, {2, "LONGER", "1", "01-04-2026"}));
    EXPECT_FALSE(SaveMaintSchedule(read, {2, "VIS", "4", "01-05-2026"}));
    EXPECT_TRUE(told().startsWith("Schedule 2 of item 1 has been changed meanwhile"));
    EXPECT_EQ(existingItem("1").schedule(2).CODE, "LON");
    now = existingItem("1");
    ASSERT_TRUE(deleteMaintSchedule(now, 1));
    EXPECT_EQ(freeSchedule(existingItem("1")), 1);
    EXPECT_EQ(dayText(existingItem("1").schedule(1).LAST), "08-03-2026");

    // Another kind in its place has never been done, and what is done for it counts.
    now = existingItem("1");
    ASSERT_TRUE(SaveMaintSchedule(now, {1, "VIS", "4", "01-03-2026"}));
    now = existingItem("1");
    EXPECT_EQ(dayText(now.schedule(1).LAST), "01-01-1900");
    ASSERT_TRUE(RecordInspection(now, {1, now.BLMA, "01-03-2026", "Ann", true}, today));
    now = existingItem("1");
    EXPECT_EQ(dayText(now.schedule(1).NEXT), "29-03-2026");
    ASSERT_TRUE(SaveMaintSchedule(now, {1, "pm", "26", "06-09-2026"}));
    EXPECT_EQ(dayText(existingItem("1").schedule(1).LAST), "08-03-2026");
}

TEST_P(Equipment, FallsDueAgainWhateverIsRecordedInWhichOrder) {
    EquipmentRecord read = existingItem("1"), colleagues = read;
    const auto inspect = [](EquipmentRecord& item, const QString& date, const QString& blma) {
        return RecordInspection(item, {1, blma, date, "Ann", true}, today);
    };
    const auto schedule = [] {
        const EquipmentRecord now = existingItem("1");
        return QStringList{dayText(now.schedule(1).LAST), dayText(now.schedule(1).NEXT), now.BLMA}.join(' ');
    };
    ASSERT_TRUE(inspect(colleagues, "08-03-2026", read.BLMA));
    const QString moved = "08-03-2026 06-09-2026 NP-101";
    EXPECT_FALSE(inspect(read, "09-03-2026", read.BLMA));
    EXPECT_TRUE(told().contains("due on 06-09-2026"));
    EXPECT_EQ(schedule(), moved);
    EXPECT_EQ(inspectionsOf("1").size(), 1);
    EXPECT_EQ(read.schedule(1), existingItem("1").schedule(1)) << "so it can be shown, and saved again";

    ASSERT_TRUE(inspect(read, "01-02-2026", "OLD PLACE"));
    EXPECT_EQ(schedule(), moved) << "an older inspection only enters the history";
    EXPECT_EQ(inspectionsOf("1").first().BLMA, "OLD PLACE");

    Plant::change("1", [](EquipmentRecord& item) { item.schedule(1).LAST = {2062, 3, 8}; });
    read = existingItem("1");
    ASSERT_TRUE(inspect(read, "09-03-2026", read.BLMA));
    EXPECT_EQ(schedule(), "09-03-2026 07-09-2026 NP-101");
}

TEST_P(Equipment, RefusesWhatItCannotStoreAndChangesNothing) {
    EquipmentRecord read = existingItem("1");
    const auto inspect = [&](const QString& date, const QString& blma = "B") {
        return RecordInspection(read, {1, blma, date}, today);
    };
    const auto save = [&](const QString& number, const QString& received = "01-02-2024",
                          const QString& blma = "B") {
        ItemPage page = pageOf(read, itemFields());
        page.number = number;
        page.blma = blma;
        setField(page, "REC", received);
        return SaveItemProperties(read, page).has_value();
    };
    const auto refused = [&](bool done, const char* why) {
        const QString text = told();
        EXPECT_TRUE(!done && text.contains(why)) << why << ": " << text.toStdString();
        Plant::grantRights();
    };
    refused(inspect("31-02-2026"), "dd-mm-yyyy");
    refused(inspect(""), "dd-mm-yyyy");
    refused(inspect("11-03-2026"), "future");
    refused(inspect("01-01-1900"), "stands for no date");
    refused(inspect("01-03-2026", " "), "You must have a BLMA");
    for (const char* weeks : {"often", "-1", "1,5", "1/2", "6 months"})
        refused(SaveMaintSchedule(read, {1, "PM", weeks, "01-04-2026"}), "frequency");
    refused(SaveMaintSchedule(read, {1, "PM", "1", "04-13-2026"}), "dd-mm-yyyy");
    refused(SaveMaintSchedule(read, {1, "PM", "1", "01-01-1900"}), "Next Inspection");
    refused(SaveMaintSchedule(read, {1, "PM", "1", "15.06.30"}), "all digits of the year");
    refused(SaveMaintSchedule(read, {1, " ", "1", "01-04-2026"}), "kind of inspection");
    refused(save("1", "soon"), "Received");
    refused(save("1", "01-02-2024", ""), "You must have a valid BLMA code");
    refused(save("02"), "Item no. 2 already exists");
    refused(save("3x"), "whole number");
    glb_blnSecUser3 = false;
    refused(save("1"), "security rights");
    glb_blnSecUser3 = false;
    refused(moveToStores("1", today), "security rights");
    const auto removed = [] {
        RemoveItemFromDrawing("1", {"BR-100-B", "01"});
        return existingItem("1").DWGNO.isEmpty();
    };
    const auto added = [] {
        AddToDeskMaint({"10"});
        SaveDeskItemMark("10", true);
        AddSelectedItemsToDrawing({"BR-100-B", "01"});
        return !existingItem("10").DWGNO.isEmpty();
    };
    person.answers = {Answer::Yes, Answer::Yes};
    glb_blnSecUser3 = false;
    refused(placeOnDrawing("10", {"BR-100-B", "01"}), "security rights");
    glb_blnSecUser3 = false;
    refused(removed(), "security rights");
    glb_blnSecUser3 = false;
    refused(added(), "security rights");
    person.answers.clear();
    glb_blnSecUser4 = false;
    refused(save("3"), "rights to create new items");
    glb_blnSecUser5 = false;
    refused(inspect("01-03-2026"), "rights to update inspections");
    glb_blnSecUser6 = false;
    refused(deleteMaintSchedule(read, 1), "rights to edit inspection schedules");
    Plant::execute("DROP TABLE %1", "HISTORY");
    refused(inspect("01-03-2026"), "");
    EXPECT_EQ(itemDetails(existingItem("1")), itemDetails(read));

    Plant::execute("DELETE FROM %1 WHERE [ITEM] = '1'");
    person.answers = {Answer::Yes};
    refused(moveToStores("1", today), "Item no. 1 does not exist");
    refused(inspect("01-03-2026"), "Item no. 1 does not exist");
    refused(save("1"), "Item no. 1 does not exist");
    EXPECT_EQ(itemNumbers(), QStringList({"2", "10"}));
}

TEST_P(Equipment, NumbersAndStoresANewItem) {
    EXPECT_EQ(nextItemNumber(), "11");
    EXPECT_EQ(firstFreeItemNumber(), "3");
    ItemPage page = pageOf({.ITEM = "3", .BLMA = "B", .REC = today}, itemFields());
    page.notes = "One\nTwo.";
    setField(page, "INST", "");
    ASSERT_EQ(SaveItemProperties({}, page), "3");
    const EquipmentRecord made = existingItem("3");
    EXPECT_EQ(QStringList({made.SIZE, made.SERIAL, made.DETAIL, dayText(made.INST), made.CRIT}),
              QStringList({"N/A", "", "One\r\nTwo.", "31-12-1899", "Y"}));

    Plant::execute("INSERT INTO %1 ([CODE],[OPTION]) VALUES ('2','Abel'),('1','Zorn')", "MAINT5");
    EXPECT_EQ(LoadSupplierOptions(), QStringList({"Zorn", "Abel"}));
    for (const char* table : {"MAINT9", "MAINT5]; DROP TABLE [INSPECT"})
        EXPECT_EQ(LoadSelectOptions(table), QStringList());
}

TEST_P(Equipment, GivesANewNumberToOneOfTwoWorkstations) {
    const BorrowedTable items("EQUIPMENT", "PLINTH"), map("EQUIPMAP", "PLINTH");
    const auto other = items->another();
    std::promise<void> begun;
    auto first = std::async(std::launch::async, [&] {
        other->open();
        database::Transaction whole(*other);
        other->execute("UPDATE " + map.quoted() + " SET [SEARCH] = [SEARCH]");
        other->execute("INSERT INTO " + items.quoted() + " ([ITEM]) VALUES ('3')");
        begun.set_value();
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        whole.commit();
    });
    ASSERT_EQ(begun.get_future().wait_for(std::chrono::minutes(1)), std::future_status::ready);
    EXPECT_FALSE(SaveItemProperties({}, pageOf({.ITEM = "3", .BLMA = "B"}, itemFields())));
    first.get();
    EXPECT_EQ(told(), "Item no. 3 already exists");
    EXPECT_EQ(itemNumbers(), QStringList({"1", "2", "3", "10"}));
}

TEST_P(Equipment, IsListedOnTheDeskAndInTheWorkingSet) {
    AddToDeskMaint({"2", "1", "77", "2", "10"});
    SaveDeskItemMark("1", true);
    glb_UserDeskSettings.Truncate = 3;
    person.answers = {Answer::Yes};
    QStringList rows;
    const ItemColumns columns({"", "", "DESC", "CRIT", "ODD", "NEXTMAINT", "NONE", "BLMA"}, {});
    LoadDeskMaint(columns, today, [&](const QStringList& some) { rows += some; });
    EXPECT_EQ(rows.replaceInStrings("\t", "|"),
              QStringList({"|False|0|0||2|Relief valve|No||20-03-2026 - VIS",
                           "|True|1|0||1|Duty pump|Yes||01-03-2026 - PM ", "|False|0|0||77"}));

    const QString list = data.set.localPath + "\\FOLIANT.ITL";
    ASSERT_TRUE(placeOnDrawing("10", {"BR-100-B", "01"}));
    WriteItemListFile({"BR-100-B", "01"});
    EXPECT_EQ(files::readLines(list),
              QStringList({"Vellumark Item List", "1.,Duty pump,NP-101,101,NP-101", "2.,Tank,Y1,Y1,Y1"}));
    WriteItemListFile({"BR-100-B", "02"});
    EXPECT_FALSE(files::exists(list));
}

ON_FILES_AND_SERVER(Equipment);

TEST(InspectionNote, HoldsNotesAndInstructionsWhole) {
    const TestDataSet data;
    const Plant plant;
    QStringList steps(5);  // the second piece is blank, and shares its row with others
    steps[0] = "a";
    steps += QStringList(5);
    for (int n = 0; n < 300; ++n) steps.append(QString("Step %1 | of; many").arg(n));
    const BorrowedTable codes("INSPECT", "PLINTH");
    codes->execute("UPDATE [INSPECT] SET [DESC] = ?", {steps.join("\r\n")});

    const QString whole = report::toHtml(inspectionNote(existingItem("1"), 1, true));
    for (const QString& text :
         steps.mid(10) + QStringList{"Key | ring; 2", "PM/26", "01-03-2026", "BR-100-B sht. 01"})
        EXPECT_EQ(whole.count(text), 1) << text.toStdString();
    EXPECT_FALSE(report::toHtml(inspectionNote(existingItem("1"), 1, false)).contains("Step"));
}

}  // namespace
