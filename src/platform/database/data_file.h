#pragma once

#include <QString>

/// What only databases of the file kind have: files that somebody makes, copies and moves.
namespace database {

/// Write-ahead logging needs memory that all programs on the file share, and nobody can tell for sure whether
/// a folder is reached from other machines. So only a file that is one workstation's own has it.
enum class Use { Shared, ThisMachine };

/// Makes an empty database at a system path; a Failure when something lies there already.
void createFile(const QString& path, Use use = Use::Shared);

/// A file that was closed is kept at hand for some milliseconds, because callers borrow connections for one
/// look-up at a time. This lets go of all such files at once, before another program is given them. Copying,
/// moving and removing a file through files:: does so by itself.
void releaseFiles();

/// Whether this program has the file open. Then only the program's own thread may copy or move it.
[[nodiscard]] bool isOpenFile(const QString& path);

}  // namespace database
