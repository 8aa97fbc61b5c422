#pragma once

#include <QString>

/// The programs that this workstation edits and views files with: the rows of AppsTable.

/// The application that files of an extension (".DWG") are edited with, or at least viewed; empty when there
/// is none.
[[nodiscard]] QString GetAppNameForExt(const QString& extension);
