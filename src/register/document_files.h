#pragma once

#include <functional>

#include "register/doc_record.h"

/// The files of a document, which share one base name: the drawing, people's markups, side files.

/// When the document's own file was stored; invalid when it has none.
[[nodiscard]] QDateTime storedAt(const DocRecord& document);
/// Tells the file from another one that is stored in its place. Some portals give all that they pack one
/// date.
[[nodiscard]] QString markOfFile(const DocRecord& document);
/// Why nobody who saw the file with that mark should replace, issue or delete it: a colleague has stored
/// another one. Empty if it is the same.
[[nodiscard]] QString objectionToStoredSince(const DocRecord& document, const QString& seen);

/// Whether a file was written later than the other, or the other is missing. Two seconds make no difference:
/// portable drives keep times no more exactly.
[[nodiscard]] bool isNewerCopy(const QString& file, const QString& other);

/// Which of them fnMoveFile copies.
struct FilesToCopy {
    bool onlyRedlines = false;  ///< nothing but people's markups
    bool keepExisting = false;  ///< a drawing that is there already stays, markups are replaced
    QStringList redlineExts{};  ///< of LoadRedlineExts()
    /// Decides about each file that is left, such as isNewerCopy().
    std::function<bool(const QString& file, const QString& other)> only{};
};
/// Copies a document's files to another base name, in a folder that is made when it is missing. Reports what
/// went wrong and answers False.
[[nodiscard]] bool fnMoveFile(const QString& source, const QString& target, const FilesToCopy& which);

/// Says that work on a document's files lacks one of their names, and how to save what was drawn.
void reportMissingFileName(const QString& source, const QString& target);

/// Remembers that a document's file has another name now. Both are paths without extension. A row that
/// can't be stored is a Failure.
void AddFileDescAlias(const QString& before, const QString& now);
