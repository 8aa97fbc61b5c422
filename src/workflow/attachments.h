#pragma once

#include <QHash>
#include <optional>

#include "register/doc_key_list.h"
#include "register/doc_record.h"
#include "workflow/records.h"

/// The documents that a note concerns.
namespace workflow {

/// Marks of the attached documents' files (register/document_files.h), by their keys as the note has them: a
/// drawing and its scan may have one number.
using SeenFiles = QHash<QString, QString>;

/// Nothing for a key that no register has.
[[nodiscard]] std::optional<DocRecord> readAttached(const DocKey& key);
/// Nor for one that the person may not know of: anybody can open any note.
[[nodiscard]] std::optional<DocRecord> readIfKnown(const DocKey& key);
/// The same for looking at it: what has been replaced since lies in the archive.
[[nodiscard]] std::optional<DocRecord> findToShow(const DocKey& key);

/// The note's list with those documents of the desk that suit its type: an issue note collects what isn't
/// issued, a change request what is. The person is told of each that is refused.
[[nodiscard]] DocKeyList withDeskDocuments(const WorkflowDocRecord& doc, const QList<DocKey>& documents);
/// The note's list with all of the documents that are in a register, whatever their status. An issue note
/// takes only those that the person may edit, here too.
[[nodiscard]] DocKeyList withDocuments(const WorkflowDocRecord& doc, const QList<DocKey>& documents);

/// The note's list without a document. Nobody takes one off a colleague's note that he may not change.
[[nodiscard]] DocKeyList withoutDocument(const WorkflowDocRecord& doc, const DocKey& key);

/// Puts a document into the tray that is shown; into the first one while parts or equipment are.
void sendToDesktop(const DocKey& key);

}  // namespace workflow
