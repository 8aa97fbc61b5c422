#pragma once

#include <QString>

/// What only databases of the file kind have: files that somebody makes, copies and moves.
namespace database {

/// Makes an empty database at a system path; a Failure when something lies there already. On a disk of this
/// machine readers and writers don't wait for one another; a file on a network share is made to do without
/// the shared memory that this takes.
void createFile(const QString& path);

/// A file that was closed is kept at hand for some milliseconds, because callers borrow connections for one
/// look-up at a time. This lets go of all such files at once, before another program is given them. Copying,
/// moving and removing a file through files:: does so by itself.
void releaseFiles();

}  // namespace database
