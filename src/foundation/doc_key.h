#pragma once

#include <QList>
#include <QString>

/// What names one sheet of a document in one register.
struct DocKey {
    QString DWGNO, SHEETNO, DBSOURCE;
    bool operator==(const DocKey&) const = default;
};
/// Reads "number,sheet,register;number,sheet,register". An item that is no key is a Failure.
[[nodiscard]] QList<DocKey> ParseDocList(const QString& list);
