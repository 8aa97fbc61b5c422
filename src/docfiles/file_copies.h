#pragma once

#include <functional>

#include "register/doc_record.h"

/// Copies of a document's files that never take the place of anybody else's.

/// Whether both files are there, with the same content.
[[nodiscard]] bool isCopyOf(const QString& file, const QString& original);
/// Whether the files of one base name can be copied to another without anything being lost: nothing lies
/// there but identical copies, as an interrupted run leaves them.
[[nodiscard]] bool holdsOnlyCopies(const QString& target, const QString& source);
/// The same for files that were listed just now.
[[nodiscard]] bool areCopies(const QStringList& files, const QString& source);

/// A read-only copy on this workstation, for a program that is only to show the document.
[[nodiscard]] QString copyToLookAt(const QString& file);

/// The base name, or the first with a number behind it, at which no files lie and which no other document
/// has.
[[nodiscard]] QString unusedBase(const DocRecord& document, const QString& base);

/// Copies the files to a base name that holds only copies, then calls store. When that answers False, the
/// copies go again, unless a row may name them all the same (database::Doubt). Reports its own failure, such
/// as a source folder that is out of reach.
[[nodiscard]] bool copyThenStore(const QString& source, const QString& target,
                                 const std::function<bool()>& store);

/// The same as a move. Files that another document shares stay where they are, too.
[[nodiscard]] bool moveThenStore(const DocRecord& document, const QString& target,
                                 const std::function<bool()>& store);

void setFileBase(DocRecord& document, const QString& base);
