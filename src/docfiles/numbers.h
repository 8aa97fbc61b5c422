#pragma once

#include <QString>

/// Running numbers, and the names of documents' files.

/// The next number of a kind: DNO, CHANGEREQ, CHANGENOTE, INTRANSID, TRANSID, MAILREF, ISSUENO, INTRANS,
/// SCANDNO or TREE. No two workstations get the same. A failure goes to the error log and gives an empty
/// text.
[[nodiscard]] QString GetNumber(const QString& kind);

/// The name of a sheet's file where files are named after their documents: "ABC-100_02_B". The short number
/// stands for the document's when there is one.
[[nodiscard]] QString MakeRealFileName(const QString& shortNumber, const QString& number,
                                       const QString& sheet, const QString& revision);
