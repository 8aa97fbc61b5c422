#include "detail/parts_list/lookups.h"

#include "foundation/rows_of.h"

QHash<QString, QStringList> partColumns(const QStringList& partNos, const QStringList& columns,
                                        const QString& alias) {
    QString selected = "[PARTNO]";
    for (const QString& column : columns) selected += ',' + database::Connection::quoted(column);
    QHash<QString, QStringList> parts;
    rowsOf(BorrowedTable("PARTS", alias), selected, "PARTNO", partNos, [&](const database::Reader& row) {
        QStringList texts;
        texts.reserve(columns.size());
        for (int column = 1; column <= columns.size(); ++column) texts.append(row.text(column).trimmed());
        parts.insert(partKey(row.text(0)), texts);
    });
    return parts;
}

QHash<QString, DocKey> documentsOfParts(const QStringList& partNos) {
    QHash<QString, DocKey> documents;
    rowsOf(BorrowedTable("NEWMAIN", "MAIN"), "[PARTNO],[DWGNO],[SHEETNO]", "PARTNO", partNos,
           [&](const database::Reader& row) {
               const DocKey found{row.text(1).trimmed(), row.text(2).trimmed(), "MAIN"};
               DocKey& first = documents[partKey(row.text(0))];
               if (first.DWGNO.isEmpty() || found.SHEETNO.compare(first.SHEETNO, Qt::CaseInsensitive) < 0)
                   first = found;
           });
    return documents;
}
