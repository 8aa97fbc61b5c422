#pragma once

#include <QVariant>
#include <optional>

/// What this computer is called and has.

[[nodiscard]] QString fnComputerName();
/// The user's folder "My Documents"; any other word gives the desktop's.
[[nodiscard]] QString fnGetSpecialFolder(const QString& word);

/// Whether the root of a drive ("D:\") belongs to a medium that can be taken out.
[[nodiscard]] bool fnIsRemovableDrive(const QString& root);
/// The last drive for discs, and the name of the disc in it.
struct CdromDrive {
    QString letter, label;
};
[[nodiscard]] std::optional<CdromDrive> FindCdromDrive();
