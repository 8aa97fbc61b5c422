#pragma once

#include "register/doc_record.h"

/// The files from which other programs learn about a document. Failures go to the caller.

enum class TitleForm {
    Cad,   ///< for a title block: with the revisions and sign-offs, and "." for what is empty
    Plain  ///< for a document that leaves the system
};
/// Lines of keys and values. Without a path the file is the one that the start switch asks for: FOLIANT.DAT,
/// FOLMERGE.DAT or none.
void WriteTitleFile(const DocRecord& document, TitleForm form = TitleForm::Cad, const QString& path = {});

/// Whether a file with the ending of title files is another program's: surveys come with such files, too.
[[nodiscard]] bool isOthersData(const QString& path);

/// FOLIANT.DHF: one line for each revision; no file when there is none.
void WriteHistoryExport(const DocRecord& document);
/// FOLIANT.MDB: the table Titles with the document's one row.
void CreateLinkDatabase(const DocRecord& document);
/// All three beside the working copy, but none that would take the place of the document itself.
void CreateWorkingFiles(const DocRecord& document);

/// How the site calls an issue level; the word itself when it has no label.
[[nodiscard]] QString GetIssueLabel(const QString& issue);
