#include "parts/where_used.h"

#include "foundation/db_access.h"
#include "register/read.h"
#include "startup/result_security.h"

namespace {

/// What names a document that is gone stays in the list.
QList<QStringList> rowsFor(const QList<DocKey>& documents, const QList<std::optional<DocRecord>>& found) {
    const QList<bool> known = mayKnowOf(documents);
    QList<QStringList> rows;
    for (qsizetype at = 0; at < documents.size(); ++at)
        if (known[at])
            rows.append({documents[at].DWGNO, documents[at].SHEETNO,
                         found[at] ? fnSafeTrim(found[at]->PARTNO) : QString()});
    return rows;
}

}  // namespace

QList<QStringList> whereUsed(const QString& partNo) {
    QList<DocKey> documents;
    {
        const BorrowedTable lists("PARTSLISTBL", "PARTSDB");
        auto row = lists->read("SELECT [Dwgno],[Sheetno] FROM " + lists.quoted() + " WHERE [PartNo] = ?",
                               {fnSafeTrim(partNo)});
        while (row.next()) documents.append({fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), "MAIN"});
    }
    // Archived and scanned documents keep their lists in the same table.
    const auto found = findInRegisters(documents);
    for (qsizetype at = 0; at < documents.size(); ++at)
        if (found[at]) documents[at].DBSOURCE = found[at]->DBSOURCE;
    return rowsFor(documents, found);
}

QList<QStringList> whereReferenced(const QString& number, const QString& sheet) {
    QList<DocKey> documents;
    {
        const BorrowedTable references("REFERENCE", "MAIN");
        auto row = references->read("SELECT [DWGNO],[SHEETNO],[dbSource] FROM " + references.quoted() +
                                        " WHERE [REFDWGNO] = ? AND [REFSHEETNO] = ? ORDER BY [DWGNO]",
                                    {fnSafeTrim(number), fnSafeTrim(sheet)});
        while (row.next())
            documents.append(
                {fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), registerKey(fnSafeTrim(row.text(2)))});
    }
    return rowsFor(documents, findDocuments(documents));
}
