#pragma once

#include "newdataset/data_set.h"

/// What lies in the central folder beside the documents: sheets to begin a drawing on and the applications'
/// icons.
void writeCentralFiles(const DataSet& set);
