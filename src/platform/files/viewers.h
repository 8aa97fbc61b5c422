#pragma once

#include <QString>

namespace files {

/// Colleagues look at one file in programs of their own, which would all save into it. It is read-only until
/// the last of them has closed it: each leaves a mark beside the file, which nobody sees in a listing. Gives
/// that mark's path, or nothing for a file that is read-only anyway.
[[nodiscard]] QString beginViewing(const QString& path);
/// Takes the mark away. Whether nobody else looks at the file now.
[[nodiscard]] bool endViewing(const QString& path, const QString& mark);

}  // namespace files
