#pragma once

#include <QColor>
#include <QStringList>
#include <optional>

/// The applications and utilities that this workstation has for files: the user's own database lists them. A
/// list that can't be read has been reported.

/// Names of the applications of a type: "EDIT" or "VIEW".
[[nodiscard]] QStringList LoadAppList(const QString& type);
/// Every extension that has an application of a type, or of either with "BOTH".
[[nodiscard]] QStringList LoadAppExtList(const QString& type);
/// What can be chosen for converting files, and for packing them: "INTERNAL" comes first.
[[nodiscard]] QStringList LoadUtilityList();
[[nodiscard]] QStringList LoadCompressUtilityList();

/// Nothing for an application that isn't listed.
[[nodiscard]] std::optional<QString> GetAppExt(const QString& application);
[[nodiscard]] std::optional<QString> GetAppCompressType(const QString& application);
/// The colour behind drawings of an application or, without its name, of an extension. White unless set.
[[nodiscard]] QColor GetAppBackColour(const QString& application, const QString& extension);

/// The files of each application, for a file choice: "PDF(*.PDF)|*.PDF|...".
[[nodiscard]] QString BuildAppFileFilter();
