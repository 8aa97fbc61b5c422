#pragma once

#include "transmittals/remote/run.h"

/// What is left to do once documents have gone to a portable data set.
namespace remote {

/// Files there what has gone along: a document may follow its folder. Any other number that a folder names
/// here, as anybody on the share can write it, may be that of a person's own document there, which would come
/// back with the folder.
void fillFolders(Portable& portable, const QString& session);
/// Of copies that have been there for longer: otherwise two revisions would be in force there.
void archiveWhatIsArchivedHere(Portable& portable);
/// Trustees don't travel. The manager can give himself any right here, too.
void noteWhoSeesMore(Portable& portable, const QList<DocRecord>& sent, Run& run);

}  // namespace remote
