#pragma once

#include <QString>

/// An office on a share keeps its documents there. Whoever can write to that can also make a row or a link
/// that names any file of this computer, and would have the person send or replace it. He is asked once for
/// each folder that only he has. A Failure when he keeps none of the office's documents there. The path is
/// that of a file or a base name, or of a folder with its last backslash.
void requireOfficePlace(const QString& path);
