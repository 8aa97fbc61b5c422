#pragma once

#include <functional>

#include "register/doc_record.h"

/// A document's files go to the archive, to another project or to the recycle folder, and its rows follow.
/// Each of these reports its failure and answers False; files, rows and record are then as they were. Rights
/// are the caller's to test.

/// Whether the document should have a file at hand, and hasn't. It may come back: somebody has renamed its
/// folder, or tidied it away.
[[nodiscard]] bool isFileMissing(const DocRecord& document);

/// The record as the archive keeps it, with its files under this base name.
[[nodiscard]] DocRecord asArchived(DocRecord document, const QString& base);

/// Moves the files into the archive folder, by default under the record's file name, and adds the record,
/// which comes back changed, to the archive register. A document whose file is missing goes on leading to
/// where that was. The row of the main register is left to the caller. Who moves more rows with it passes
/// store, which writes them all and reports its own failure.
[[nodiscard]] bool ArchiveDocumentRec(DocRecord& document, const QString& fileName = {},
                                      const std::function<bool(DocRecord& archived)>& store = {});

/// Whether a project's folder has gone though documents lie in it: somebody has renamed it, or its share is
/// away. What is stored in a new one would be lost from sight when the old one comes back.
[[nodiscard]] bool isFolderAway(const QString& folder);
/// Makes a project's folder for its first document. A Failure while it is away, or is no
/// place of the office.
void makeProjectFolder(const QString& folder);

/// Moves the files into the folder of the project that the first record names, and gives that record its new
/// FILEDESC. Store is called between copying and deleting the old files: the place to write the row. False
/// without a message when the document has no file.
[[nodiscard]] bool MoveDocToProject(DocRecord& document, const DocRecord& before,
                                    const std::function<bool()>& store = {});

/// Moves the files into the recycle folder with a title file beside them, and deletes the document's row and
/// what hangs off it, on the desktop too. Refused when the document's status, in-use mark or file is no
/// longer what the record says. Files that another document shares are copied. More work for the transaction
/// comes before the rows go, shows nothing, and a Failure of it undoes everything.
[[nodiscard]] bool SendToRecycle(const DocRecord& document, const std::function<void()>& together = {});

/// Deletes the row and what hangs off it in its register, and leaves the files alone. A Failure where
/// SendToRecycle refuses. Gives whether the number is free now in all registers.
bool deleteFromRegister(DocRecord document, const std::function<void()>& together = {});

/// Copies one of a document's files into the recycle folder before another takes its place. Gives the copy.
[[nodiscard]] QString keepInRecycle(const QString& file, const DocRecord& document);
