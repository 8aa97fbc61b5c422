#include "desktop/kept_trays.h"

#include "foundation/db_access.h"
#include "foundation/schema_upkeep.h"
#include "platform/values/values.h"
#include "register/trays.h"

using database::Column;
using database::Type;

namespace {

/// What the table of a desk has, and where it is kept.
struct Columns {
    QString ofDesk, kept;
};

Columns columnsOf(int desk) {
    if (desk == partsDesk) return {"[PARTNO],[DBSOURCE],[SELECTED]", "[PARTNO],[DBSOURCE],[SELECTED]"};
    if (desk == itemsDesk) return {"[ITEM],[SELECTED]", "[PARTNO],[SELECTED]"};
    const QString all = "[DWGNO],[SHEETNO],[PARTNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]";
    return {all, all};
}

void makeTables(database::Connection& db) {
    const Column dataSet{"DATASET", Type::Text, 255};
    if (!db.catalogue().table("TRAYSOF")) db.catalogue().createTable("TRAYSOF", {dataSet});
    if (!db.catalogue().table("KEPTTRAYS"))
        db.catalogue().createTable("KEPTTRAYS", db.catalogue().columns(deskTable(0)) +
                                                    QList<Column>{dataSet, {"TRAY", Type::Integer}});
    // It keeps the numbers of items, too, which are longer.
    fnDoesFieldExist("DESKTOP", "KEPTTRAYS", {"PARTNO", Type::Text, 50}, true);
}

}  // namespace

void bringTraysOf(const QString& dataSet) {
    database::Connection& db = desktopDb();
    makeTables(db);
    const QVariant before = db.value("SELECT [DATASET] FROM [TRAYSOF]");
    if (before.isValid() && values::same(before.toString(), dataSet)) return;

    database::Transaction whole(db);
    for (int desk = 0; before.isValid() && desk <= itemsDesk; ++desk) {
        if (!db.catalogue().table(deskTable(desk))) continue;
        const auto& [ofDesk, kept] = columnsOf(desk);
        const QString table = '[' + deskTable(desk) + ']';
        db.execute(
            "INSERT INTO [KEPTTRAYS] (" + kept + ",[DATASET],[TRAY]) SELECT " + ofDesk + ",?,? FROM " + table,
            {before, desk});
        db.execute("DELETE FROM " + table);
        db.execute("INSERT INTO " + table + " (" + ofDesk + ") SELECT " + kept +
                       " FROM [KEPTTRAYS] WHERE [DATASET] = ? AND [TRAY] = ?",
                   {dataSet, desk});
    }
    db.execute("DELETE FROM [KEPTTRAYS] WHERE [DATASET] = ?", {dataSet});
    db.execute("DELETE FROM [TRAYSOF]");
    db.execute("INSERT INTO [TRAYSOF] ([DATASET]) VALUES (?)", {dataSet});
    whole.commit();
}

void moveTrays(database::Connection& desktop, const QString& from, const QString& to) {
    for (const QString table : {"TRAYSOF", "KEPTTRAYS"})
        if (desktop.catalogue().table(table))
            desktop.execute("UPDATE [" + table + "] SET [DATASET] = ? WHERE [DATASET] = ?", {to, from});
}
