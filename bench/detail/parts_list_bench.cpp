#include "bench.h"
#include "detail/parts_list/nested_list.h"
#include "support/data_set.h"

namespace {

QString upTo(int count) {
    return QString("WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < %1) ")
        .arg(count - 1);
}

/// A plant of 100 assemblies, each with 99 rows out of a catalogue of 2,000 parts.
void addPlant() {
    const BorrowedTable parts("PARTS", "PARTSDB");
    parts->execute("INSERT INTO [PARTS] ([PARTNO],[DESC],[MATERIAL],[USER1],[USER2]) " + upTo(2'100) +
                   "SELECT printf('P-%05d', i), 'Flanged bend number ' || i, 'Iron', i / 8.0, i % 70 FROM n");
    const QString addRows = "INSERT INTO [PARTSLISTBL] ([DWGNO],[SHEETNO],[PARTNO],[DWLABEL],[QUANTITY]) ";
    parts->execute(addRows + upTo(100) + "SELECT 'PLANT', '01', printf('P-%05d', i), i, 2 FROM n");
    parts->execute(
        addRows + upTo(9'900) +
        "SELECT 'ASSY-' || (i / 99), '01', printf('P-%05d', 100 + i * 7 % 2000), i % 99, 1 + i % 9 FROM n");
    BorrowedTable("NEWMAIN")->execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[PARTNO]) " + upTo(100) +
                                      "SELECT 'ASSY-' || i, '01', printf('P-%05d', i) FROM n");
}

}  // namespace

BENCH("Parts list: 10,000 nested rows with formulas and totals, against one query", 3) {
    const TestDataSet data;
    addPlant();
    const PartsListLayout layout = {{{.Field = "LABEL"},
                                     {.Field = "PARTNO"},
                                     {.Field = "DESC"},
                                     {.Field = "MATERIAL"},
                                     {.Field = "NOFF", .Total = true},
                                     {.Field = "CALC", .Total = true, .Equation = "NOFF * USER1"},
                                     {.Field = "CALC", .Total = true, .Equation = "NOFF * USER2 / 1000"}}};
    const BorrowedTable parts("PARTS", "PARTSDB");
    return bench::ratio(
        [&] {
            if (loadNestedPartsList({"PLANT", "01", "MAIN"}, layout, 2).rows.size() != 10'001)
                throw std::runtime_error("The list is not whole");
        },
        [&] {
            auto row = parts->read(
                "SELECT l.[DWLABEL], l.[PARTNO], l.[QUANTITY], p.[DESC], p.[MATERIAL], p.[USER1], p.[USER2] "
                "FROM [PARTSLISTBL] AS l JOIN [PARTS] AS p ON p.[PARTNO] = l.[PARTNO] ORDER BY l.[DWGNO], "
                "l.[DWLABEL]");
            QList<QStringList> rows;
            while (row.next()) {
                rows.emplace_back().reserve(7);
                for (int column = 0; column < 7; ++column) rows.last().append(row.text(column));
            }
        });
}
