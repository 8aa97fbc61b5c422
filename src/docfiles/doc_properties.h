#pragma once

#include "config/doc_details.h"
#include "config/property_sheet.h"

/// A document's fields for a property grid, with the site's labels and pick lists. Nothing is locked: which
/// values may be changed is the window's business.
[[nodiscard]] PropertySheet documentProperties(const DocRecord& document, DetailFields fields);
