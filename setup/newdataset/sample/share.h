#pragma once

#include "newdataset/sample/planned.h"

/// The sample while it is being made: the rows of setup/sample and all documents with their files are there.
struct Sample {
    Databases& databases;
    const DataSet& set;
    const QList<Planned>& documents;
    bool small;  ///< the workstation's own data set, which has one project's documents only
};

/// What a subsystem adds to the sample by code. One object in a file of its own is all it takes:
///     const SampleShare share("workflow", [](const Sample& sample) { ... });
/// The shares are filled in the order of their names.
struct SampleShare {
    using Fill = void (*)(const Sample&);
    SampleShare(const QString& name, Fill fill);
};
