#pragma once

#include "detail/parts_list/nested_list.h"

/// What people change in a sheet's parts list by hand. A change that isn't allowed, or can't be stored, is a
/// Failure.

/// It takes the right to edit parts lists, and the list of an archived document stays as it was.
[[nodiscard]] bool mayEditPartsList(const DocKey& sheet);

/// Asks for the label and the quantity, and adds the row.
void AddSelectedPartToList(const DocKey& sheet, const QString& partNo);
/// For a part that has just been created: asks for the quantity only.
void AddNewPartToList(const DocKey& sheet, const QString& partNo);

/// Stores a typed quantity as a whole number; anything less than one is passed over.
void changeQuantity(const DocKey& sheet, const NestedPartsList::Row& row, const QString& typed);
/// Asks first. A row of a nested list stays.
void DeletePartFromList(const DocKey& sheet, const NestedPartsList::Row& row);
