#pragma once

#include "register/doc_record.h"

/// What a new document takes over from the one that it is made from. Every command that makes one begins with
/// this, and then says only what is new: its number, its file, its status.
enum class MadeAs {
    Revision,  ///< the next revision of the same drawing
    Sheet,     ///< another sheet, a draft, a report or an addition: whoever makes it begins it today
    Received   ///< by somebody else's system; the original is what that says about it
};
[[nodiscard]] DocRecord madeFrom(const DocRecord& original, MadeAs how);

/// For whoever registers a document. By the mark, its UI, it is told from the next one of its number,
/// whatever people change. Rows of other programs and earlier versions have none.
void markAsNew(DocRecord& made);

/// The status with which a document arrives here that had another one elsewhere: nobody here has signed it or
/// makes its next revision.
[[nodiscard]] QString statusOnArrival(const QString& elsewhere);
