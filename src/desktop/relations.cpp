#include "desktop/relations.h"

#include "foundation/doc_key.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "register/references.h"

void Links::add(const Relation& relation, const QList<DocKey>& asked) {
    QStringList numbers;
    for (const DocKey& document : asked)
        if (const QString number = fnSafeTrim(document.DWGNO); !number.isEmpty()) numbers.append(number);
    if (numbers.isEmpty()) return;

    const QHash<QString, QList<DocKey>> earlier = m_found;
    const int split = int(relation.from.size()), end = split + int(relation.to.size());
    rowsOf(BorrowedTable(relation.table, relation.alias),
           '[' + (relation.from + relation.to).join("],[") + ']', relation.from[0], numbers,
           [&](const database::Reader& row) {
               const auto text = [&](int column, int limit) {
                   return column < limit ? fnSafeTrim(row.text(column)) : QString();
               };
               const DocKey to{text(split, end), text(split + 1, end), text(split + 2, end)};
               if (!to.DWGNO.isEmpty() && !isExternal(to))
                   if (const QString from = keyOf({text(0, split), text(1, split)});
                       !earlier.value(from).contains(to))
                       m_found[from].append(to);
           });
    for (QList<DocKey>& documents : m_found)
        std::stable_sort(documents.begin(), documents.end(), [&](const DocKey& one, const DocKey& other) {
            const int compared = one.DWGNO.compare(other.DWGNO, Qt::CaseInsensitive);
            return relation.order == Qt::AscendingOrder ? compared < 0 : compared > 0;
        });
}

QList<DocKey> Links::all() const {
    QList<DocKey> documents;
    for (const QList<DocKey>& some : m_found) documents += some;
    return documents;
}

QString Links::keyOf(const DocKey& document) {
    const QString sheet = fnSafeTrim(document.SHEETNO);
    return matchKey(document.DWGNO, sheet.isEmpty() ? QStringLiteral("1") : sheet);
}
