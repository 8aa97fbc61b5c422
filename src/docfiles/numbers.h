#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Running numbers, and the names of documents' files.

/// The next number of a kind: DNO, CHANGEREQ, CHANGENOTE, INTRANSID, TRANSID, MAILREF, ISSUENO, INTRANS,
/// SCANDNO or TREE. No two workstations get the same. When there is none, that is logged and a Failure.
[[nodiscard]] QString GetNumber(const QString& kind);

/// The name of a sheet's file where files are named after their documents: "ABC-100_02_B". The short number
/// stands for the document's when there is one. Whatever the texts hold, the name is fit for a file.
[[nodiscard]] QString MakeRealFileName(const QString& shortNumber, const QString& number,
                                       const QString& sheet, const QString& revision);

/// Much the same for a file that is about to be made; here the short number counts only without a number, and
/// a plus stays: "Plan +1" and "Plan -1" are two floors.
[[nodiscard]] QString nameOfNewFile(const QString& shortNumber, const QString& number, const QString& sheet,
                                    const QString& revision);

/// That name, unless another document has it: then the person is told, and the answer is empty.
[[nodiscard]] QString GetNewFileNo(const QString& shortNumber, const QString& number, const QString& sheet,
                                   const QString& revision);

/// Whether files of this base name would be taken for another document's: its own lie there, or it goes by
/// that name (DRGNO) in the main register or the archive. A document that has the name already may keep it,
/// as long as it doesn't share its files. Whoever gives files a name or a place asks this.
[[nodiscard]] bool isNamedByAnother(const DocRecord& document, const QString& base);

/// What a register may hold as DRGNO for a file of this name: a numbered one is kept with or without its "D".
[[nodiscard]] QStringList storedFormsOfFileName(const QString& name);

/// The name that a document's files keep wherever they are moved: the one that they have. Where the register
/// calls them otherwise, that counts, because files that come back are found by it.
[[nodiscard]] QString storedFileName(const DocRecord& document);

struct DocOfFile {
    DocKey document;
    QString PARTNO;
};
/// The document that a file belongs to, in the main register or else in the archive; never a draft sheet. A
/// text without a dot is taken for a part number.
[[nodiscard]] std::optional<DocOfFile> FindDocByFileName(const QString& path);

/// What the numbers of a drawing's revisions have in common.
[[nodiscard]] QString withoutLegend(const QString& number, const QString& legend);

/// A sheet as it may be written: "1", "01", "001" and "0001" are the same.
[[nodiscard]] QStringList formsOfSheet(const QString& sheet);
/// A sheet as the drawing has it already, in any revision: its "01" for "1". Unchanged when it has none.
[[nodiscard]] QString sheetAsWritten(const QString& number, const QString& legend, const QString& sheet);

/// The sheet after the highest that any revision of a drawing has, in the main register or the archive, as
/// two digits. Empty without a number.
[[nodiscard]] QString GetNextSheetNo(const QString& number, const QString& legend);
