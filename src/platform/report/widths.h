#pragma once

#include "platform/report/letters.h"

namespace report {

/// The columns of a table on a page: their widths in twips, and what its letters are scaled by to fit.
struct Fit {
    QList<double> widths;
    double scale = 1;
};
[[nodiscard]] Fit fit(const Table& table, double available, LetterCase& letters);

}  // namespace report
