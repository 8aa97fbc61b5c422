#pragma once

#include "newdataset/data_set.h"

/// A first layout in which lists and drawings can be read on a small screen. A workstation's own stays.
void writeFirstLayout(const DataSet& set);
/// Gives this workstation what it needs of its own to work with a data set that is there already, and offers
/// the data set at its log-on.
void joinDataSet(const DataSet& set);
