#pragma once

#include <QFileDevice>
#include <QString>

/// What lies at a person's home or on his drive C, and on no drive that he shares with others. Whoever can
/// write to a share may put a link there that leads to it, and would have private files sent to him, or
/// replaced by what he wrote. Paths here are paths of the machine.
namespace own_places {

/// A folder's path without links, also of one that isn't there yet.
[[nodiscard]] QString folderWithoutLinks(const QString& folder);
/// The name by which a person knows a place at his home or on his drive C. Homes are often mounted twice, as
/// on the computer that shows them to others: in both places it is the same folder of the same disk.
[[nodiscard]] QString asKnownHere(const QString& place);
/// Whether a place, as known here, lies in a folder.
[[nodiscard]] bool liesIn(const QString& folder, const QString& place);
/// Whether it lies at the person's home, on his drive C, or on no drive at all.
[[nodiscard]] bool isOnOwnDisk(const QString& place);

/// Whether a folder is one in which the system shows what programs have opened.
[[nodiscard]] bool isOfPrograms(const QString& folder);

/// Whether a file, or a place for one, is the person's own, wherever links lead.
[[nodiscard]] bool isOnlyHere(const QString& path);

/// A Failure when a path has led to such a place through a link that somebody else may have made or moved.
void refuseDetour(const QString& path, const QString& place);
/// The same of what has been opened there.
void refuseDetour(const QString& path, int opened, const QString& place);
/// The same of a file that has been opened, or one of another name in its folder.
void refuseDetour(const QString& path, const QFileDevice& opened, const QString& name = {});

}  // namespace own_places
