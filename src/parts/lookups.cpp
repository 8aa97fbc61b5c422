#include "parts/lookups.h"

#include "foundation/rows_of.h"
#include "parts/catalogue.h"
#include "startup/result_security.h"

QHash<QString, QStringList> partColumns(const QStringList& partNos, const QStringList& columns) {
    QString selected = "[PARTNO]";
    for (const QString& column : columns) selected += ',' + database::Connection::quoted(column);
    QHash<QString, QStringList> parts;
    const auto take = [&](const database::Reader& row) {
        QStringList texts;
        texts.reserve(columns.size());
        for (int column = 1; column <= columns.size(); ++column) texts.append(row.text(column).trimmed());
        parts.insert(matchKey(row.text(0)), texts);
    };
    rowsOf(BorrowedTable("PARTS", "PARTSDB"), selected, "PARTNO", partNos, take);
    if (parts.size() == partNos.size()) return parts;

    QStringList missing = partNos;
    missing.removeIf([&](const QString& partNo) { return parts.contains(matchKey(partNo)); });
    if (!missing.isEmpty() && archiveHasParts())
        rowsOf(BorrowedTable("PARTS", "ARCHDB"), selected, "PARTNO", missing, take);
    return parts;
}

QHash<QString, PartDocument> documentsOfParts(const QStringList& partNos, Among among) {
    QStringList parts, statuses;
    QList<DocKey> documents;
    rowsOf(BorrowedTable("NEWMAIN", "MAIN"), "[PARTNO],[DWGNO],[SHEETNO],[ISSUE]", "PARTNO", partNos,
           [&](const database::Reader& row) {
               parts.append(matchKey(row.text(0)));
               documents.append({row.text(1).trimmed(), row.text(2).trimmed(), QStringLiteral("MAIN")});
               statuses.append(row.text(3).trimmed());
           });
    const QList<bool> counts =
        among == Among::KnownToUser ? mayKnowOf(documents) : QList<bool>(documents.size(), true);
    QHash<QString, PartDocument> lowest;
    for (qsizetype i = 0; i < documents.size(); ++i) {
        if (!counts[i]) continue;
        PartDocument& first = lowest[parts[i]];
        if (first.document.DWGNO.isEmpty() ||
            documents[i].SHEETNO.compare(first.document.SHEETNO, Qt::CaseInsensitive) < 0)
            first = {documents[i], statuses[i]};
    }
    return lowest;
}
