#include "foundation/rows_of.h"

#include "foundation/connections.h"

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

void addRows(const BorrowedTable& table, const QString& columns, const QList<database::Values>& rows) {
    if (rows.isEmpty()) return;
    const QString marks = '(' + QStringList(rows.first().size(), "?").join(',') + ')';
    const qsizetype each = std::max<qsizetype>(atOnce / rows.first().size(), 1);
    for (qsizetype from = 0; from < rows.size(); from += each) {
        const auto some = rows.mid(from, each);
        database::Values values;
        for (const database::Values& row : some) values += row;
        table->execute("INSERT INTO " + table.quoted() + " (" + columns + ") VALUES " +
                           QStringList(some.size(), marks).join(','),
                       values);
    }
}

QString matchKey(const QString& name, const QString& sheet) {
    // Long lists make several keys a document, so each is made in one piece.
    const QStringView first = QStringView(name).trimmed(), second = QStringView(sheet).trimmed();
    QString key(first.size() + 1 + second.size(), Qt::Uninitialized);
    QChar* end = std::copy(first.begin(), first.end(), key.data());
    *end++ = u'\n';
    std::copy(second.begin(), second.end(), end);
    for (QChar& sign : key) {
        // Database files take "Süd" and "SÜD" for two names.
        if (sign.unicode() >= 0x80 && singleDatabase()) return key.toCaseFolded();
        if (sign >= u'A' && sign <= u'Z') sign = QChar(sign.unicode() + ('a' - 'A'));
    }
    return key;
}
