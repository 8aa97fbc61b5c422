#pragma once

#include <QStringList>
#include <functional>

/// What can be chosen for the fields of a part, in order. A list that can't be read has been reported.

[[nodiscard]] QStringList LoadPartGroups();
[[nodiscard]] QStringList LoadPartColours();
[[nodiscard]] QStringList LoadPartMaterials();
[[nodiscard]] QStringList LoadPartSuppliers();
[[nodiscard]] QStringList LoadPartUnitCodes();
/// The loader for a column of the catalogue; nothing for one without a list.
[[nodiscard]] std::function<QStringList()> partChoices(const QString& column);
