#include "foundation/doc_key.h"

#include "platform/values/failure.h"

QList<DocKey> ParseDocList(const QString& list) {
    QList<DocKey> keys;
    for (const QString& item : list.split(';', Qt::SkipEmptyParts)) {
        const qsizetype first = item.indexOf(','), second = item.indexOf(',', first + 1);
        if (first < 0 || second < 0)
            throw Failure("\"" + item + "\" is no document", failures::invalidArgument);
        keys.append({item.left(first), item.mid(first + 1, second - first - 1), item.mid(second + 1)});
    }
    return keys;
}
