#include "desktop/kept_trays.h"

#include "foundation/db_access.h"
#include "platform/values/values.h"
#include "register/trays.h"

using database::Column;
using database::Type;

namespace {

constexpr int trays = 4;
const QString rowColumns =
    QStringLiteral("[DWGNO],[SHEETNO],[PARTNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]");

void makeTables(database::Connection& db) {
    const Column dataSet{"DATASET", Type::Text, 255};
    if (!db.catalogue().table("TRAYSOF")) db.catalogue().createTable("TRAYSOF", {dataSet});
    if (db.catalogue().table("KEPTTRAYS")) return;
    db.catalogue().createTable(
        "KEPTTRAYS", db.catalogue().columns(deskTable(0)) + QList<Column>{dataSet, {"TRAY", Type::Integer}});
}

}  // namespace

void bringTraysOf(const QString& dataSet) {
    database::Connection& db = desktopDb();
    makeTables(db);
    const QVariant before = db.value("SELECT [DATASET] FROM [TRAYSOF]");
    if (before.isValid() && values::same(before.toString(), dataSet)) return;

    database::Transaction whole(db);
    for (int tray = 0; before.isValid() && tray < trays; ++tray) {
        const QString table = '[' + deskTable(tray) + ']';
        db.execute("INSERT INTO [KEPTTRAYS] (" + rowColumns + ",[DATASET],[TRAY]) SELECT " + rowColumns +
                       ",?,? FROM " + table,
                   {before, tray});
        db.execute("DELETE FROM " + table);
        db.execute("INSERT INTO " + table + " (" + rowColumns + ") SELECT " + rowColumns +
                       " FROM [KEPTTRAYS] WHERE [DATASET] = ? AND [TRAY] = ?",
                   {dataSet, tray});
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
