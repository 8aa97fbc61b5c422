#pragma once

#include <QString>
#include <QStringList>

/// The files that share one base name: a document, its markups and its side files. A member's name less its
/// last extension is the base name, so X_01_1.DWG is one of X_01_1 and X_01_1.2.DWG is not.
namespace files {

/// Whether the folder is listed again. What moves or deletes files needs that, since somebody's markup may
/// just have come; for a look it is enough to list it when it has changed.
enum class Look { Again, AsKnown };

/// Paths of all members. The base is a path without extension. A folder that can't be listed is a Failure.
/// Links that lead from a share to this person's own files are no members.
[[nodiscard]] QStringList set(const QString& base, Look look = Look::Again);
/// The same, but a folder that isn't there is a Failure too: its files may only be out of reach.
[[nodiscard]] QStringList setToTransfer(const QString& base, Look look = Look::Again);
/// The members' extensions, without dots, for who only wants to know what is there: quick also where many
/// files lie in the folder or where it is far away. A folder that can't be listed has none.
[[nodiscard]] QStringList extensionsOf(const QString& base);
/// Some machines tell X.pdf from X.PDF, where others have room for one of them. Of such twins all but one:
/// the file that is named here, or the newest.
[[nodiscard]] QStringList spareTwins(const QStringList& files, const QString& kept = {});
/// Every member under the new base name. On a Failure nothing has changed on either side.
void copySet(const QString& base, const QString& newBase);
void moveSet(const QString& base, const QString& newBase);
void removeSet(const QString& base);

}  // namespace files
