#pragma once

#include "docfiles/session/edit_session.h"

/// Filling the empty working set with a document, once all questions have been asked.
struct CheckOut {
    QString sourceBase;  ///< where its files lie
    bool edits = false;
    QString developmentNote;  ///< raises the internal revision
    QString logReason;
    /// The working set is prepared and nothing else: no mark, no signal, no row in the log.
    bool filesOnly = false;
};

enum class CheckedOut {
    Done,
    ChangedMeanwhile,  ///< somebody was quicker; the record comes back as it is now
    Failed             ///< the person has been told
};
/// An edit marks the document as in use before anything is copied, if it is still as it was read. Unless all
/// is done, also on a Failure, the document is free again and the working set empty. Asks first
/// when an editor may still have the last working copy of this file type.
[[nodiscard]] CheckedOut checkOut(DocRecord& document, const CheckOut& how);

/// Stores the next internal revision of a document with the reason for it, inside the caller's transaction.
void addDevelopmentRevision(DocRecord& wanted, const QString& note);
