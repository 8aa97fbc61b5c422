#pragma once

#include "register/doc_record.h"

/// A document as a sheet of properties: one row for each field that the site has switched on, in the site's
/// order.
struct DetailRow {
    QString label, value, type, field;
    QString table;  ///< where the field's options stand
    bool required = false;
    int length = 0;
};

/// Which fields: all, those of the quick search, or those of one group: the document's properties (MAIN) or
/// its file's.
enum class DetailFields { Full, Query, Main, File };
[[nodiscard]] QList<DetailRow> docDetails(const DocRecord& document, DetailFields fields);
