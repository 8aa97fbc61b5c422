#pragma once

#include <QStringList>
#include <functional>

#include "foundation/doc_key.h"
#include "foundation/text.h"
#include "register/doc_record.h"

class BorrowedTable;

/// The way to change a document that is in a register. Several people work on one register, so a command
/// writes only what it changes, and only if what it relied on is still so.

struct [[nodiscard]] ChangeResult {
    enum Outcome { Done, ChangedMeanwhile, Gone, Failed };

    Outcome outcome = Done;
    QString error;  ///< why it wasn't done, for the person
    /// The document as it is stored now, when it was done or changed meanwhile.
    DocRecord document;

    explicit operator bool() const { return outcome == Done; }
};

/// Writes the members in which the wanted record differs from the one that was read, in one statement,
/// provided that those members and the columns named as relied on still hold what was read:
///     DocRecord issued = read;
///     issued.ISSUE = "ISSUED";
///     if (const ChangeResult result = changeDocument(read, issued, {"USE"}); !result) tell(result.error);
/// The row is the one that the read record names; a new number or sheet moves it, unless that key is taken.
/// Another document that has got the number meanwhile isn't changed: the one that was read is gone.
/// Shows nothing and throws nothing, so it may be called inside a transaction.
ChangeResult changeDocument(const DocRecord& read, const DocRecord& wanted, const QStringList& reliedOn = {});
/// Reads the document, and writes what the caller makes of it as it is now. A Failure there changes nothing.
ChangeResult changeDocument(const DocKey& document,
                            const std::function<DocRecord(const DocRecord& now)>& decide,
                            const QStringList& reliedOn = {});
/// The same in a register at hand, which may be another data set's.
ChangeResult changeDocument(const BorrowedTable& documents, const DocRecord& read, const DocRecord& wanted,
                            const QStringList& reliedOn = {});
