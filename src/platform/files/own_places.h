#pragma once

#include <QFileDevice>
#include <QString>

/// What no drive leads to but C. An office has its documents on the other drives. Whoever can write to a
/// share may put a link there that leads to a colleague's own computer, and would have private files sent to
/// him, or replaced by what he wrote. Paths here are paths of the machine.
namespace own_places {

/// A folder's path without links, also of one that isn't there yet. What lies at the person's home or on his
/// drive C is named as he knows it: homes are often mounted twice, as on the computer that shows them to
/// others.
[[nodiscard]] QString folderWithoutLinks(const QString& folder);
/// Where a drive lies. Its own link is the person's, but may lead to a folder on a share: whoever can write
/// there could put a link to private files in that one's place. Then this is empty.
[[nodiscard]] QString placeOfDrive(const QString& drive);
/// Whether a place without links lies in a folder.
[[nodiscard]] bool liesIn(const QString& folder, const QString& place);
/// Whether a place without links lies on the person's own computer: where no drive leads but C.
[[nodiscard]] bool isOwn(const QString& place);

/// Whether a folder is one in which the system shows what programs have opened.
[[nodiscard]] bool isOfPrograms(const QString& folder);

/// Whether a file, or a place for one, is on this computer alone, wherever links lead. A memory stick, which
/// has no drive either, goes from one to the next.
[[nodiscard]] bool isOnlyHere(const QString& path);

/// Why a folder's path is not followed, if a link that somebody else may have made leads it to the person's
/// own computer; else empty.
[[nodiscard]] QString objectionToDetour(const QString& folder);
/// The same of a file that lies at a place, as a Failure.
void refuseDetour(const QString& path, const QString& place);
/// The same of what has been opened there.
void refuseDetour(const QString& path, int opened, const QString& place);
/// The same of a file that has been opened, or one of another name in its folder.
void refuseDetour(const QString& path, const QFileDevice& opened, const QString& name = {});

}  // namespace own_places
