#include "parts/where_used.h"

#include "foundation/db_access.h"
#include "foundation/user.h"
#include "register/read.h"
#include "startup/result_security.h"

namespace {

bool mayBeListed(const DocRecord& document) {
    static const QStringList issued = {"ISSUED", "ISSUED_", "IN-WORKFLOW"};
    return !glb_blnSecIssuedDocOnly || issued.contains(fnSafeTrim(document.ISSUE));
}

QList<QStringList> rowsFor(const QList<DocKey>& documents) {
    const QList<bool> known = mayKnowOf(documents);
    QList<QStringList> rows;
    for (qsizetype i = 0; i < documents.size(); ++i) {
        const DocKey& key = documents[i];
        if (!known[i]) continue;
        const DocRecord document = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value_or(DocRecord());
        if (mayBeListed(document)) rows.append({key.DWGNO, key.SHEETNO, fnSafeTrim(document.PARTNO)});
    }
    return rows;
}

}  // namespace

QList<QStringList> whereUsed(const QString& partNo) {
    QList<DocKey> documents;
    {
        const BorrowedTable lists("PARTSLISTBL", "PARTSDB");
        auto row = lists->read("SELECT [Dwgno],[Sheetno] FROM " + lists.quoted() + " WHERE [PartNo] = ?",
                               {fnSafeTrim(partNo)});
        while (row.next()) documents.append({fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), {}});
    }
    // Scanned documents keep their lists in the same table.
    for (DocKey& key : documents) key.DBSOURCE = registerKey(FindDocRegister(key.DWGNO, key.SHEETNO));
    return rowsFor(documents);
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
    return rowsFor(documents);
}
