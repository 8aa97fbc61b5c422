#pragma once

#include <functional>

#include "detail/parts_list/nested_list.h"
#include "register/doc_record.h"

/// What people change in a sheet's parts list by hand. A change that isn't allowed, or can't be stored, is a
/// Failure.

/// Lets a part be chosen, asks for the label and the quantity, and adds the row. Without a part nothing
/// happens.
void AddSelectedPartToList(const DocRecord& sheet, const std::function<QString()>& choose);
/// For a part that has yet to be created: asks for the quantity only.
void AddNewPartToList(const DocRecord& sheet, const std::function<QString()>& create);

/// Stores a typed quantity, which has to be a whole number; anything less than one is passed over.
void changeQuantity(const DocRecord& sheet, const NestedPartsList::Row& row, const QString& typed);
/// Asks first. A row of a nested list stays.
void DeletePartFromList(const DocRecord& sheet, const NestedPartsList::Row& row);
