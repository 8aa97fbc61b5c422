#include "detail/parts_list/layout.h"

#include <QHash>

#include "foundation/db_access.h"
#include "platform/values/values.h"

namespace {

const QString columns =
    QStringLiteral("[COL],[FIELD],[WIDTH],[TYPE],[JUSTIFY],[LABEL],[TOTAL],[EQUATION],[NAME]");

/// Puts one row of the definitions into its layout.
void put(const database::Reader& row, PartsListLayout& layout) {
    const auto text = [&](int column) { return row.text(column).trimmed(); };
    if (const qint64 column = row.integer(0); column >= 1 && column <= std::ssize(layout))
        layout[size_t(column - 1)] = {text(1), int(row.integer(2)), text(3), text(4),
                                      text(5), row.boolean(6),      text(7)};
}

}  // namespace

PartsListLayout LoadPartsListLayout(const QString& name) {
    PartsListLayout layout;
    const BorrowedTable table("PLDEF", "PARTSDB");
    auto row = table->read(
        "SELECT " + columns + " FROM " + table.quoted() + " WHERE [NAME] = ? ORDER BY [COL]", {name});
    while (row.next()) put(row, layout);
    return layout;
}

QList<NamedPartsListLayout> LoadPartsListLayouts() {
    QList<NamedPartsListLayout> layouts;
    const BorrowedTable table("PLDEF", "PARTSDB");
    auto row = table->read("SELECT " + columns + " FROM " + table.quoted() + " ORDER BY [NAME],[COL]");
    while (row.next()) {
        const QString name = row.text(8).trimmed();
        if (name.isEmpty()) continue;
        if (layouts.isEmpty() || !values::same(layouts.last().name, name)) layouts.append({name, {}});
        put(row, layouts.last().layout);
    }
    return layouts;
}

QStringList alignmentMarks(const PartsListLayout& layout) {
    static const QHash<QString, QString> marks = {{"", "<"}, {"L", "<"}, {"C", "^"}, {"R", ">"}};
    QStringList all;
    QString mark;
    for (const PartsListColumn& column : layout) {
        mark = column.Type == "MONEY" ? ">" : marks.value(column.Justify, mark);
        all.append(mark);
    }
    return all;
}
