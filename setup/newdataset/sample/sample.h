#pragma once

#include "newdataset/data_set.h"

/// Fills an empty data set with an engineering office for people to try. Everybody's password is "sample".
/// With a project's name, only that one's documents.
void fillSample(Databases& databases, const DataSet& set, const QString& project = {});
