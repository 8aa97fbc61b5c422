#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// The files that share a document's base name.
struct FileCheck {
    QList<QStringList> rows;  ///< extension, comment, size; the main file first
    QString path;             ///< the base name, for supervisors only
};
/// A file that can't be looked at is reported, and the others are listed.
[[nodiscard]] FileCheck checkFiles(const DocRecord& document);
