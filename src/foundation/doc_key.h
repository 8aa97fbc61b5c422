#pragma once

#include <QString>

/// What names one sheet of a document in one register.
struct DocKey {
    QString DWGNO, SHEETNO, DBSOURCE;
    bool operator==(const DocKey&) const = default;
};
