#pragma once

#include <QList>
#include <QString>

struct DocRecord;

/// A program of the site's own, for a companion file of the selected document: a sheet of calculations beside
/// each drawing, for example.
struct Addition {
    QString caption;
    QString suffix;  ///< of the companion file, with its dot
    QString program;
    bool isAdministrators = false;  ///< nobody else could have written it into the list
};

/// The additions that the data set lists, in order.
[[nodiscard]] QList<Addition> readAdditions();
/// Opens the document's companion file in the addition's program and waits for its end. A missing file is
/// made from the site's blank one.
void runAddition(const Addition& addition, const DocRecord& document);
