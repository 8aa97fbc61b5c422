#pragma once

#include "detail/parts_list/layout.h"
#include "foundation/doc_key.h"

/// A sheet's parts list as the detail panel shows it, with the lists of its sub-assemblies nested in it.
struct NestedPartsList {
    enum Picture { Assembly, Part, Totals };
    struct Row {
        int level = 1;  ///< 1 for the sheet's own rows, deeper for nested ones, 0 for the totals
        Picture picture = Part;
        QStringList cells;  ///< one for each column of the layout

        // As the row is stored, whatever the layout shows of it.
        QString partNo, label;
        qint32 quantity = 0;
    };

    QList<Row> rows;
    QStringList problems;  ///< with the layout, each once
};

/// How many levels are shown at a chosen depth, where the user's setting PartsDeep is a second limit.
[[nodiscard]] int partsListLevels(int depth, int partsDeep);

/// Reads the list a level at a time, in a few statements for each. A list that holds itself is not opened
/// again. A table that can't be read is a Failure.
[[nodiscard]] NestedPartsList loadNestedPartsList(const DocKey& sheet, const PartsListLayout& layout,
                                                  int levels);
