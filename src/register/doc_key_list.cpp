#include "register/doc_key_list.h"
#include "foundation/doc_key.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/like_text.h"

#include <algorithm>

namespace {

DocKey normalised(const DocKey& key) {
    const QString source = fnSafeTrim(key.DBSOURCE);
    return {fnSafeTrim(key.DWGNO), fnSafeTrim(key.SHEETNO),
            source.isEmpty() ? QStringLiteral("MAIN") : source};
}

bool sameSheet(const DocKey& one, const DocKey& other) {
    return values::same(one.DWGNO, other.DWGNO) && values::same(one.SHEETNO, other.SHEETNO);
}

auto isKey(const DocKey& key) {
    return [wanted = normalised(key)](const DocKey& one) {
        return sameSheet(one, wanted) && values::same(one.DBSOURCE, wanted.DBSOURCE);
    };
}

bool canBeListed(const DocKey& key) {
    const QString parts = key.DWGNO + key.SHEETNO + key.DBSOURCE;
    return !key.DWGNO.isEmpty() && key.DWGNO != u"...." && !parts.contains(',') && !parts.contains(';');
}

}  // namespace

DocKeyList::DocKeyList(const QList<DocKey>& keys) {
    for (const DocKey& key : keys) add(key);
}

DocKeyList ParseDocList(const QString& text) {
    DocKeyList list;
    for (const QString& item : text.split(';', Qt::SkipEmptyParts)) {
        const QStringList parts = item.split(',');
        if (parts.size() != 3) continue;
        const DocKey key = normalised({parts[0], parts[1], parts[2]});
        if (canBeListed(key)) list.m_keys.append(key);
    }
    return list;
}

QString DocKeyList::text() const {
    QStringList items;
    for (const DocKey& key : m_keys) items.append(key.DWGNO + ',' + key.SHEETNO + ',' + key.DBSOURCE);
    return items.join(';');
}

bool DocKeyList::contains(const DocKey& key) const {
    return std::any_of(begin(), end(), isKey(key));
}

bool DocKeyList::containsSheet(const QString& number, const QString& sheet) const {
    const DocKey wanted = normalised({number, sheet, {}});
    return std::any_of(begin(), end(), [&](const DocKey& one) { return sameSheet(one, wanted); });
}

bool DocKeyList::add(const DocKey& key) {
    const DocKey added = normalised(key);
    if (!canBeListed(added) || contains(added)) return false;
    m_keys.append(added);
    return true;
}

bool DocKeyList::remove(const DocKey& key) {
    return m_keys.removeIf(isKey(key)) > 0;
}

QString DocKeyList::likePattern(const QString& number, const QString& sheet) {
    return '%' + likeText(fnSafeTrim(number) + ',' + fnSafeTrim(sheet) + ',') + '%';
}
