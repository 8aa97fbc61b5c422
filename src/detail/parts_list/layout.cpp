#include "detail/parts_list/layout.h"

#include <QHash>

#include "foundation/db_access.h"

PartsListLayout LoadPartsListLayout(const QString& name) {
    PartsListLayout layout;
    const BorrowedTable table("PLDEF", "PARTSDB");
    auto row = table->read("SELECT [COL],[FIELD],[WIDTH],[TYPE],[JUSTIFY],[LABEL],[TOTAL],[EQUATION] FROM " +
                               table.quoted() + " WHERE [NAME] = ? ORDER BY [COL]",
                           {name});
    const auto text = [&](int column) { return row.text(column).trimmed(); };
    while (row.next())
        if (const qint64 column = row.integer(0); column >= 1 && column <= std::ssize(layout))
            layout[size_t(column - 1)] = {text(1), int(row.integer(2)), text(3), text(4),
                                          text(5), row.boolean(6),      text(7)};
    return layout;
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
