#pragma once

#include <optional>

#include "register/doc_record.h"

class BorrowedTable;

/// What is known of a document beside its own row.

/// The extensions of people's markup files, without dots, each once.
[[nodiscard]] QStringList LoadRedlineExts();
/// The same from a table of people at hand, which may be another data set's.
[[nodiscard]] QStringList redlineExtsOf(const BorrowedTable& people);
/// Whether anybody has drawn markup on it: each person's lies beside the document, under an extension of its
/// own.
[[nodiscard]] bool fnDocHasRedline(const DocRecord& document);

/// The workflow that its changes go through: that of its project, else of its drawing register, its type or
/// its customer. Empty when there is none.
[[nodiscard]] QString fnGetDocWorkFlowName(const DocRecord& document);
/// The change note by which a document took the place of its previous version.
struct ChangeNote {
    QString DocId, ComApply;
};
[[nodiscard]] std::optional<ChangeNote> FindDocEcnWorkflow(const DocRecord& document);
