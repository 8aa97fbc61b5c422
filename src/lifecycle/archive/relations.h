#pragma once

#include "foundation/doc_key.h"
#include "foundation/text.h"
#include "register/doc_record.h"

/// The rows that hang off a document, on their way to the archive or to another number. Failures go to the
/// caller.

/// Gives the number of its groups that the archive had already.
[[nodiscard]] int ArchiveTreeGroup(const QString& number, const QString& sheet);
/// False when it is there already.
[[nodiscard]] bool AddArchiveTreeGroup(const QString& number, const QString& sheet, const QString& container);
/// The folders and references of every register that name a document, and what is kept about publishing it,
/// lead to where it is now.
void linksFollow(const DocKey& from, const DocKey& to);
/// The same for one that goes to the archive. Most documents are named by few others, and that is asked
/// first.
void linksFollowToArchive(const QString& number, const QString& sheet);
/// Gives a document's rows of one table to the number and the register that it has now. The table's columns
/// may begin with a prefix.
void rowsFollow(const QString& name, const QString& prefix, const DocKey& from, const DocKey& to);
/// Lists a folder, if the document is one, under the project that it has now.
void folderFollows(const DocKey& folder, const QString& project);
/// Puts another revision into the groups of a document of the main register or the archive.
void CopyTreeGroups(const DocKey& document, const DocKey& successor);

/// Whether a scan has the number and sheet of another document, or the other way round. What is kept by these
/// alone, such as trustees and a parts list, is that one's, too.
[[nodiscard]] bool sharesNumber(const DocKey& document);

/// Makes everything that names a document follow it to another number or register: trustees, histories,
/// distribution, tree groups, workflow notes, and the folders and references of every register. With another
/// number its parts list, which may lie in another database, is copied.
void relationsFollow(const DocKey& before, const DocKey& now);
/// Transmittals that haven't gone yet name the document by the number, register and revision that it has now.
void transmittalsFollow(const DocRecord& before, const DocRecord& now);
/// Once the new number is stored: deletes the parts list under the old one, and takes the backups along,
/// unless another document shares it.
void leaveOldNumber(const DocKey& before, const DocKey& now);
