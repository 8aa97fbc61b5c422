#pragma once

#include "newdataset/data_set.h"

/// A first layout in which lists and drawings can be read on a small screen. A workstation's own stays.
void writeFirstLayout(const DataSet& set);
/// A Failure when no data set lies there, of whatever version.
void requireDataSet(Databases& databases, const DataSet& set);
/// Offers a data set that is there at this workstation's log-on.
void joinDataSet(Databases& databases, const DataSet& set);
