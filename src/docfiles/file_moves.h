#pragma once

#include <functional>

#include "platform/files/files.h"

/// Copying, moving and deleting the files that share a base name (a path without extension). Everything here
/// reports its own failure and answers False.

/// Makes every viewer let go of the files of a base name, and empties both large viewer windows.
void DropView(const QString& base);

enum class MoveMode {
    Copy,
    Redlines,  ///< copies all but the extension to skip: markups come to a document, which stays as it is
    Clear,     ///< moves: the sources go when all copies have been verified
    Clear2     ///< copies nothing, and deletes the sources that have a counterpart at the target
};
/// All files or none. A .V_I file is never copied, and a set that is moved onto itself stays as it is. While
/// another program holds a file, the person may close it and try again.
[[nodiscard]] bool MoveFile(const QString& source, const QString& target, MoveMode mode,
                            const QString& skipExtension = {});

/// Moves a document's files so that its row never names a missing file: copies them, calls store, and only
/// then deletes the sources. When store answers False the copies go instead; while nobody knows whether the
/// row was stored (database::Doubt), both stay. Files that lie at the target already are never replaced: the
/// move is refused, unless they are identical copies, as an interrupted move leaves them. That no other row
/// names those is the caller's to know.
[[nodiscard]] bool relocateSet(const QString& source, const QString& target,
                               const std::function<bool()>& store);
/// The same as a copy: the sources stay.
[[nodiscard]] bool duplicateSet(const QString& source, const QString& target,
                                const std::function<bool()>& store);
/// The base name itself when no file has it, else the first free one of BASE_2, BASE_3, ...
[[nodiscard]] QString freeBase(const QString& base);

/// Copies or moves files as one step, in the background when they are large, so that windows go on painting.
/// What another program holds is not taken while people may still be saving it (mustBeFree, and every move).
struct Transfer {
    QList<files::Step> steps;
    bool move = false, mustBeFree = false, isFromOutside = false;
};
[[nodiscard]] bool transferFiles(const Transfer& transfer);
/// The same for whoever tells of a failure himself.
void transferOrThrow(const Transfer& transfer);

/// The word "FOLIANT" stands for the working set. Read-only files go too.
[[nodiscard]] bool DeleteFileSet(const QString& base);
/// Deletes everybody's markups of a document, but never its own file. The caller may look at each first, and
/// leave it there. False, without a message, when one couldn't be deleted.
bool DeleteMarkupFiles(const QString& base, const QString& ownExtension,
                       const std::function<bool(const QString& file)>& mayGo = {});
/// Offers to delete the boundary representation that a modeller has left beside a document.
void TidyBoundaryRep(const QString& base);

/// The path less its extension; empty when it has none. One that is too short to name a file is reported.
[[nodiscard]] QString GetFileBase(const QString& path);
/// False when the first file is missing, else True when the other is.
[[nodiscard]] bool fnIsFileNewer(const QString& path, const QString& other);
