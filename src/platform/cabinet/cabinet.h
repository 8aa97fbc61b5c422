#pragma once

#include <QStringList>
#include <chrono>

/// Cabinet (.CAB) archives. Paths are system paths.
namespace cabinets {

/// Puts every file of the cabinet directly into the folder, whatever path it was packed with, and gives their
/// paths. A file of the same name is replaced once the new one is whole. A damaged cabinet is a Failure, and
/// so is one that takes longer than the limit.
QStringList unpack(const QString& cabinet, const QString& folder, std::chrono::milliseconds limit);

}  // namespace cabinets
