#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

namespace database {
class Connection;
}

enum class SaveMode { New, Old, Delete };

struct [[nodiscard]] SaveResult {
    bool saved = true;
    QString error;  ///< why not, for the person
    explicit operator bool() const { return saved; }
};

/// Adds, replaces or deletes the whole register row of a document; change.h changes some of its fields. Empty
/// members get their defaults, and the record comes back as it was stored. The key says which row; without a
/// number it is the record's own, so a record with another number than the key moves its row.
SaveResult fnSaveDoc(DocRecord& record, SaveMode mode, DocKey row = {});

/// The same in another data set, on a connection to the register's database; New and Old both write the row
/// that is there, or add one. What lies in an archive is not deleted.
SaveResult fnRW_WriteToMain(DocRecord& record, SaveMode mode, database::Connection& portable,
                            DocKey row = {});
