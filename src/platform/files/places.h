#pragma once

#include <QStringList>

namespace places {

/// A system path taken apart: the machine's folder that it starts from and the names below it.
struct Place {
    QString root;         ///< empty: the current folder
    QStringList names;    ///< without "." and ".."
    qsizetype fixed = 0;  ///< names that belong to the root: the server and its share
};

[[nodiscard]] Place find(const QString& path);

}  // namespace places
