#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_fields.h"

namespace database {
class Reader;
}
class BorrowedTable;

/// Reading documents from the registers: MAIN, ARCH (archived) and SCAN (scanned and indexed).

/// MAIN, ARCH or SCAN for each word that names a register; an empty one and "IMPORT" mean MAIN.
[[nodiscard]] QString registerKey(const QString& word);
[[nodiscard]] bool namesRegister(const QString& word);

/// The document as its register has it; nothing when it isn't there. Failures are reported here and give
/// nothing, too: who must tell them apart asks findDocument.
[[nodiscard]] std::optional<DocRecord> ReadRdb(const QString& number, const QString& sheet,
                                               const QString& source);
/// The same, but a register that can't be read is a Failure.
[[nodiscard]] std::optional<DocRecord> findDocument(const QString& number, const QString& sheet,
                                                    const QString& source);
/// The same in a register at hand, which may be another data set's.
[[nodiscard]] std::optional<DocRecord> findDocument(const BorrowedTable& documents, const QString& number,
                                                    const QString& sheet, const QString& source);
/// Many documents, in the order of their keys, with a few statements however many there are.
[[nodiscard]] QList<std::optional<DocRecord>> findDocuments(const QList<DocKey>& keys);
/// The current row of a reader that has the register's columns, or some of them. For many rows, ask once
/// which members the columns fill.
using DocMembers = QList<const DocField*>;
[[nodiscard]] DocMembers membersOf(const database::Reader& row);
[[nodiscard]] DocRecord documentOf(const database::Reader& row, const QString& source,
                                   const DocMembers& members);
[[nodiscard]] DocRecord documentOf(const database::Reader& row, const QString& source);
/// Gives a record the form in which documents are read, once its members are filled.
void completeRead(DocRecord& document, bool hasApproved = true);

/// What names a document, trimmed. Without a number while none is selected ("....").
[[nodiscard]] DocKey GetDocKey(const DocRecord& document);

/// The first register that has the document, in the order MAIN, ARCH, SCAN; empty when none has.
[[nodiscard]] QString FindDocRegister(const QString& number, const QString& sheet);
[[nodiscard]] std::optional<DocRecord> FindDocInRegisters(const QString& number, const QString& sheet);
/// Empty when the register has no such document.
[[nodiscard]] QString GetDocProject(const QString& number, const QString& sheet, const QString& source);

[[nodiscard]] bool CheckDocExists(const QString& number, const QString& sheet);
[[nodiscard]] bool CheckDwgNoInScan(const QString& number);
[[nodiscard]] std::optional<QString> GetDocTitle(const QString& number, const QString& sheet,
                                                 const QString& source);

// Documents by other things than their number. What is found has an empty number when there is nothing.

[[nodiscard]] DocKey GetMainDocByPartNo(const QString& partNo);
[[nodiscard]] DocKey FindDocByPartNo(const QString& partNo);
[[nodiscard]] DocKey FindDocByFileDesc(const QString& fileDesc, bool archived);
struct PartNoAndTitle {
    QString partNo, title;
};
[[nodiscard]] std::optional<PartNoAndTitle> GetDocPartNoAndTitle(const QString& number, const QString& sheet);

struct RevisionFound {
    DocKey document;
    QString legend;
};
/// The latest revision of a document whose number ends in its revision legend: on the same sheet, a number of
/// the same stem that has the same length, or ends in its own legend.
[[nodiscard]] std::optional<RevisionFound> FindLatestRevisionDoc(const QString& number, const QString& sheet,
                                                                 const QString& legend);

/// The different values that a field has in a register, in order, among the documents that meet a condition.
/// Reports its own failure.
[[nodiscard]] QStringList errLoadExistNewMainValues(const QString& column, const QString& source,
                                                    const QString& condition = {},
                                                    const QVariantList& values = {});

/// The folder in which the project's files lie; nothing for an unknown project.
[[nodiscard]] std::optional<QString> fnGetProjectPath(const QString& project);
struct ProjectInfo {
    QString DESCRIPTION, PATH, CODE, REGISTER, CUSTOMER, DELIVERYDATE, WORKFLOW;
    bool ENABLED = false;
    QString MANAGER;
};
/// Reports its own failures.
[[nodiscard]] std::optional<ProjectInfo> GetProjectInfo(const QString& project);
