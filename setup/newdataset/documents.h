#pragma once

#include "newdataset/data_set.h"
#include "register/doc_record.h"

/// Documents that a new data set already holds.
namespace documents {

/// The name of a document's file, without folder and extension: number, sheet and revision.
[[nodiscard]] QString fileName(const DocRecord& document);
/// Gives a record what a registered document always has: its file's place, its dates, its marks.
void complete(DocRecord& document, const DataSet& set, const QString& projectFolder);
/// Stores it in the register that it names.
void insert(Databases& databases, const DocRecord& document);

}  // namespace documents
