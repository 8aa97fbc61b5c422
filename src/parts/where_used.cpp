#include "parts/where_used.h"

#include <QHash>

#include "foundation/rows_of.h"
#include "register/read.h"
#include "startup/result_security.h"

namespace {

struct User {
    DocKey document;  ///< without a register it is looked for in all of them
    QString partNo{};
    bool found = false;
};

void lookUp(QList<User>& users) {
    for (const QString source : {"MAIN", "ARCH", "SCAN"}) {
        const auto isSought = [&](const User& user) {
            return !user.found && (user.document.DBSOURCE.isEmpty() || user.document.DBSOURCE == source);
        };
        QStringList numbers;
        for (const User& user : std::as_const(users))
            if (isSought(user)) numbers.append(user.document.DWGNO);
        if (numbers.isEmpty()) continue;
        QHash<QString, QString> partNos;
        rowsOf(BorrowedTable("NEWMAIN", source), "[DWGNO],[SHEETNO],[PARTNO]", "DWGNO", numbers,
               [&](const database::Reader& row) {
                   partNos.insert(matchKey(row.text(0), row.text(1)), fnSafeTrim(row.text(2)));
               });
        for (User& user : users) {
            if (!isSought(user)) continue;
            const auto partNo = partNos.constFind(matchKey(user.document.DWGNO, user.document.SHEETNO));
            if (partNo == partNos.constEnd()) continue;
            user = {{user.document.DWGNO, user.document.SHEETNO, source}, *partNo, true};
        }
    }
}

/// Whoever is gone from the registers stays in the list.
QList<QStringList> rowsFor(QList<User> users) {
    lookUp(users);
    QList<DocKey> documents;
    for (User& user : users) {
        user.document.DBSOURCE = registerKey(user.document.DBSOURCE);
        documents.append(user.document);
    }
    const QList<bool> known = mayKnowOf(documents);
    QList<QStringList> rows;
    for (qsizetype at = 0; at < users.size(); ++at)
        if (known[at]) rows.append({documents[at].DWGNO, documents[at].SHEETNO, users[at].partNo});
    return rows;
}

}  // namespace

QList<QStringList> whereUsed(const QString& partNo) {
    QList<User> users;
    {
        const BorrowedTable lists("PARTSLISTBL", "PARTSDB");
        auto row = lists->read("SELECT [Dwgno],[Sheetno] FROM " + lists.quoted() + " WHERE [PartNo] = ?",
                               {fnSafeTrim(partNo)});
        // Archived and scanned documents keep their lists in the same table.
        while (row.next()) users.append(User{{fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), {}}});
    }
    return rowsFor(users);
}

QList<QStringList> whereReferenced(const QString& number, const QString& sheet) {
    QList<User> users;
    {
        const BorrowedTable references("REFERENCE", "MAIN");
        auto row = references->read("SELECT [DWGNO],[SHEETNO],[dbSource] FROM " + references.quoted() +
                                        " WHERE [REFDWGNO] = ? AND [REFSHEETNO] = ? ORDER BY [DWGNO]",
                                    {fnSafeTrim(number), fnSafeTrim(sheet)});
        while (row.next())
            users.append(User{
                {fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), registerKey(fnSafeTrim(row.text(2)))}});
    }
    return rowsFor(users);
}
