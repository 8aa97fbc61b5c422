#include <sqlite3.h>

#include <QCoreApplication>

#include "bench.h"
#include "desktop/windows/desk_grid.h"
#include "maintenance/item_desk.h"
#include "maintenance/windows/item_lists.h"
#include "platform/files/files.h"
#include "support/data_set.h"

namespace {

constexpr int items = 25'000;

/// Every item has a schedule, every second one has two; the other dates are the one that stands for none.
const QString filling =
    QString(
        "INSERT INTO [EQUIPMENT] "
        "([ITEM],[DESC],[BLMA],[Serial],[Supp],[Crit],[Code1],[Next1],[Code2],[Next2],[Next3]) "
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < %1) ")
        .arg(items) +
    "SELECT i, 'Relief valve of pump set ' || i, 'NP-' || (i % 900), 'RE' || i, 'Renn', 'Y', 'VLV', "
    "datetime('2026-01-01', (i % 700) || ' days'), 'CAL', "
    "datetime(CASE i % 2 WHEN 0 THEN '2026-09-01' ELSE '1900-01-01' END), datetime('1900-01-01') FROM n";

void readBare(sqlite3* database) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(
        database,
        "SELECT d.[SELECTED], e.[ITEM], [DESC], [BLMA], [Serial], [Supp], [Crit], [Code1], [Next1], "
        "[Code2], [Next2], [Code3], [Next3] FROM [DESKMAINT] d JOIN [EQUIPMENT] e ON e.[ITEM] = d.[ITEM]",
        -1, &statement, nullptr);
    QStringList rows;
    while (sqlite3_step(statement) == SQLITE_ROW) {
        QString texts;
        for (int column = 0; column < 13; ++column)
            texts +=
                QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement, column))) +
                '\t';
        rows.append(texts);
    }
    sqlite3_finalize(statement);
    if (rows.size() != items) throw std::runtime_error("the bare statement lost items");
}

}  // namespace

BENCH("Equipment: loading an item desk of 25,000 with due dates, against the bare join", 3) {
    TestDataSet data;
    data.databases.connection("PLINTHDB").execute(filling);
    AddToDeskMaint(itemNumbers());
    glb_UserDeskSettings.Truncate = items;

    sqlite3* opened = nullptr;
    sqlite3_open(QFile::encodeName(files::native(data.set.dataPath + "\\PLINTH.MDB")).constData(), &opened);
    const std::unique_ptr<sqlite3, int (*)(sqlite3*)> bare(opened, sqlite3_close);
    sqlite3_exec(opened, "CREATE TEMP TABLE [DESKMAINT] AS SELECT [ITEM], 0 AS [SELECTED] FROM [EQUIPMENT]",
                 nullptr, nullptr, nullptr);
    const auto load = [] {
        DeskGrid grid;
        grid.resize(900, 600);
        grid.show();
        loadItemList(grid);
        QCoreApplication::processEvents();
        if (grid.lastRow() != items) throw std::runtime_error("items were lost");
    };
    return bench::ratio(load, [&] { readBare(opened); });
}
