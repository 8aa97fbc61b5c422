#pragma once

#include <QString>

/// An office on a share keeps its documents there. Whoever can write to that can also make a row or a link
/// that names any file of this computer, and would have the person send or replace it. He is asked once for
/// each folder that only he has. Why a file can't be the office's when he keeps none of its documents there;
/// else empty. The path is that of a file or a base name, or of a folder with its last backslash.
[[nodiscard]] QString objectionToPlace(const QString& path);
/// The same as a Failure.
void requireOfficePlace(const QString& path);

/// A path in one line, without detours, for a question about it. A colleague may have written it so that it
/// reads like another place or question, or pushes what stands below out of sight.
[[nodiscard]] QString pathToShow(const QString& path);
/// The same of a folder, without the links that lead there. A program is called by its path as it stands, and
/// shown so: the link could be turned meanwhile.
[[nodiscard]] QString placeToShow(const QString& folder);

/// The path of a blank sheet or template in the folder BORDERS. The file there may be a link, but its name
/// stands in a setting, which anybody on the share can change: one that leads out of the folder is a Failure,
/// and so is one in a folder of this computer that holds no documents of the office.
[[nodiscard]] QString inBorders(const QString& name);
