#pragma once

#include "foundation/db_access.h"
#include "foundation/user.h"
#include "maintenance/equipment.h"
#include "platform/clock/clock.h"

/// A few items on a day that stands still. Item 1 is overdue, 2 is due later, 10 has no schedule.
struct Plant {
    static inline const QDate today{2026, 3, 10};

    Plant() {
        clocks::hold(QDateTime(today, QTime(15, 0)));
        grantRights();
        const Schedule unset{{}, 0, {1900, 1, 1}, {1900, 1, 1}};
        addMaintItem(
            {.ITEM = "10", .DESC = "Tank", .BLMA = "Y1", .CRIT = "N", .schedules = {unset, unset, unset}});
        addMaintItem(
            {.ITEM = "1",
             .DESC = "Duty pump",
             .BLMA = "NP-101",
             .SIZE = "150",
             .SUPP = "O'Hara",
             .SPEC = "S1",
             .REC = {2024, 2, 1},
             .INST = {2024, 3, 1},
             .INSP = true,
             .CRIT = "Y",
             .schedules = {{{"PM", 26, {2026, 3, 1}, {2025, 8, 31}}, unset, {"ELE", 52, {2026, 12, 1}}}},
             .DETAIL = "Isolate first.\r\nKey | ring; 2",
             .DWGNO = "BR-100-B",
             .SHEETNO = "01"});
        addMaintItem({.ITEM = "2",
                      .DESC = "Relief\tvalve",
                      .BLMA = "NP-102",
                      .CRIT = "N",
                      .schedules = {{unset, {"VIS", 2, {2026, 3, 20}, {2026, 3, 6}}, {}}}});
        const BorrowedTable codes("INSPECT", "PLINTH");
        codes->execute("INSERT INTO " + codes.quoted() + " ([CODE],[DESC],[FREQ]) VALUES (?,?,?)",
                       {"PM", "Grease", 26.0});
    }
    ~Plant() {
        clocks::hold({});
        glb_CurrentItem = {};
    }
    Plant(const Plant&) = delete;
    Plant& operator=(const Plant&) = delete;

    static void grantRights() {
        glb_blnSecUser3 = glb_blnSecUser4 = glb_blnSecUser5 = glb_blnSecUser6 = true;
    }

    /// As somebody at another workstation would.
    static void change(const QString& number, const std::function<void(EquipmentRecord&)>& work) {
        const EquipmentRecord read = existingItem(number);
        EquipmentRecord wanted = read;
        work(wanted);
        WriteMaintItem(read, wanted);
    }
    static void execute(const QString& statement, const QString& table = "EQUIPMENT") {
        const BorrowedTable borrowed(table, "PLINTH");
        borrowed->execute(statement.arg(borrowed.quoted()));
    }
};
