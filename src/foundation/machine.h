#pragma once

#include <QVariant>
#include <optional>

/// What this computer is called and has, and who uses it.

[[nodiscard]] QString fnComputerName();
/// Whose account this program runs under, as the operating system knows it: no setting can change it.
[[nodiscard]] QString accountName();
/// A text or a number of the shared settings; an empty text when there is none.
[[nodiscard]] QVariant fnRegQueryValue(const QString& key, const QString& name);
/// The name of the mail profile that this user sends with.
[[nodiscard]] QString fnGetDefaultMailProfile();

/// The user's folder "My Documents"; any other word gives the desktop's.
[[nodiscard]] QString fnGetSpecialFolder(const QString& word);

/// Whether the root of a drive ("D:\") belongs to a medium that can be taken out.
[[nodiscard]] bool fnIsRemovableDrive(const QString& root);
/// The last drive for discs, and the name of the disc in it.
struct CdromDrive {
    QString letter, label;
};
[[nodiscard]] std::optional<CdromDrive> FindCdromDrive();
