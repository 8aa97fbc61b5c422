#pragma once

#include <optional>

#include "register/doc_record.h"

class BorrowedTable;

/// What is known of a document beside its own row.

/// The extension of somebody's markup files, without its dot, from what is stored for him. Initials that are
/// a type of file, such as PDF, count as none: what lies beside a drawing under that name is no markup.
[[nodiscard]] QString redlineExtOf(const QString& stored);
/// The extensions of people's markup files, without dots, each once.
[[nodiscard]] QStringList LoadRedlineExts();
/// The same from a table of people at hand, which may be another data set's.
[[nodiscard]] QStringList redlineExtsOf(const BorrowedTable& people);
/// The people who draw into the files of an extension, which has its dot. Several may share one.
[[nodiscard]] QStringList markupOwners(const QString& extension);
/// Everybody's markup lies beside the document's file, each person's under an extension of his own: those
/// that lie beside this one. The file is a path without its extension, which has its dot.
[[nodiscard]] QStringList markupExtsBeside(const QString& file, const QString& extension);
/// Whether anybody has drawn markup on it.
[[nodiscard]] bool fnDocHasRedline(const DocRecord& document);

/// The workflow that its changes go through: that of its project, else of its drawing register, its type or
/// its customer. Empty when there is none.
[[nodiscard]] QString fnGetDocWorkFlowName(const DocRecord& document);
/// The change note by which a document took the place of its previous version.
struct ChangeNote {
    QString DocId, ComApply;
};
[[nodiscard]] std::optional<ChangeNote> FindDocEcnWorkflow(const DocRecord& document);
