#pragma once

#include <functional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"
#include "startup/operations.h"

/// Moving a document from the main register to the archive. Rights are the caller's to test.

struct Archiving {
    /// Of its files in the archive folder; by default the one that they have (storedFileName). When it is
    /// taken, the files get a free one.
    QString fileName{};
    /// Folder links, parts list, histories and tree groups follow.
    bool relations = true;
    QString addedNote{};
    /// More work for the same transaction, in the main register or the archive. It shows nothing; a Failure
    /// undoes everything.
    std::function<void()> together{};
    /// What takes its place, and its equipment items; by default the revision that is in force.
    DocKey successor{};
};

/// The files are copied, the rows move in one transaction, and only then do the old files go. A document that
/// is in use, or has changed since it was read, stays. On False the person has been told why and nothing has
/// changed; on True the record is the archived one.
[[nodiscard]] bool archiveDocument(DocRecord& document, const Archiving& how = {});

/// The same at a person's request, with its part and its row on the desktop. False without a word for a
/// document that is archived already. The request tells which right he needs.
[[nodiscard]] bool ArchiveDocumentFull(DocRecord& document, Operation request = Operation::Archive);

/// Archiving goes on without the document's own file, but the person is told of it afterwards. Empty when the
/// archive has the file, or it lies on a medium.
[[nodiscard]] QString noteOnMissingFile(const DocRecord& document);
