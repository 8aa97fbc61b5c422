#pragma once

#include <QString>
#include <functional>

namespace ask {

/// Says which files people can't choose to save something else to, whatever they have answered to the
/// dialog's own question: a document has no other copy.
void keepFromSaving(std::function<bool(const QString& path)> isKept);
/// Why nothing else may be saved there; else empty.
[[nodiscard]] QString objectionToSaving(const QString& path);

}  // namespace ask
