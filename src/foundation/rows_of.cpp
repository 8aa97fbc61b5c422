#include "foundation/rows_of.h"

namespace {

constexpr qsizetype atOnce = 1000;  ///< servers take about two thousand values in one statement

}  // namespace

void rowsOf(const BorrowedTable& table, const QString& columns, const QString& column, QStringList values,
            const std::function<void(const database::Reader&)>& visit) {
    values.removeDuplicates();
    for (qsizetype from = 0; from < values.size(); from += atOnce) {
        const QStringList some = values.mid(from, atOnce);
        const QString marks = QStringList(some.size(), "?").join(',');
        auto rows = table->read("SELECT " + columns + " FROM " + table.quoted() + " WHERE " +
                                    database::Connection::quoted(column) + " IN (" + marks + ")",
                                QVariantList(some.begin(), some.end()));
        while (rows.next()) visit(rows);
    }
}

QString matchKey(const QString& name, const QString& sheet) {
    return QString(name.trimmed() + '\n' + sheet.trimmed()).toCaseFolded();
}
