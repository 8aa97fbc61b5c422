#pragma once

#include "parts/side_files.h"

/// Bringing the parts list of a CAD program into a sheet's own.

enum class Merge { IntoList, InPlaceOfList };  ///< rows added by hand stay either way
/// Asks once about all parts that the catalogue lacks and once about all labels that hold another part, and
/// then changes the list as a whole or, on a Failure and when the person cancels, not at all.
void SyncPartsList(const DocRecord& document, StagedParts staged, Merge how);

// Without a side file these leave the list as it is. They report their failure and answer False, and they
// ask questions: not for use inside a transaction.

/// A drawing's list file after an edit.
enum class ListFile {
    Untouched,
    WrittenAgain,  ///< says the same as before
    New
};
/// After a check-in: the list of a drawing (.DWG) or an assembly (.ASM) takes the place of the sheet's. A
/// drawing's that lay there before the edit doesn't: people may have changed the sheet's since it was taken
/// over. One that was written again does if the sheet's lacks some of it: it may never have been taken over.
/// With what the drawing listed before the edit, the person is told which of the rows that had to give way
/// weren't from there.
[[nodiscard]] bool takeOverPartsList(const DocRecord& document, ListFile file = ListFile::New,
                                     const std::optional<StagedParts>& drawnBefore = {});
/// What a drawing lists now. Nothing for other documents, and for a list that can't be read.
[[nodiscard]] std::optional<StagedParts> drawnParts(const DocRecord& document);
/// Of some rows of a document's list, those that people have entered: its CAD program's list lacks their
/// parts. Of one that can't be read, only those with the label for that.
[[nodiscard]] QList<PartsListRow> enteredRows(const DocRecord& document, QList<PartsListRow> rows);
/// After a check-in that leaves the sheet's list alone: tells the person if a drawing's new one has other
/// parts or quantities. Later check-ins don't take over what lay there before.
void tellOfPartsListLeft(const DocRecord& document);
/// At the user's command: whatever list lies beside the document is merged into the sheet's.
[[nodiscard]] bool ExtractPartsList(const DocRecord& document);
