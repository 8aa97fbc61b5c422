#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"
#include "register/like_text.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

/// The first document of a register that meets a condition on fixed columns.
std::optional<DocKey> first(const QString& source, const QString& condition, const QVariantList& values) {
    const BorrowedTable documents("NEWMAIN", source);
    auto row = documents->read("SELECT [DWGNO],[SHEETNO] FROM " + documents.quoted() + " WHERE " + condition,
                               values);
    if (!row.next()) return {};
    return DocKey{fnSafeTrim(row.text(0)), row.text(1), registerKey(source)};
}

}  // namespace

bool CheckDocExists(const QString& number, const QString& sheet) {
    const struct Message {
        Message() { Displaymes("Checking For Pre Existence", "SEARCH"); }
        ~Message() { Displaymes({}); }
    } message;
    waits::paint();
    const QString dwgno = number.trimmed(), sheetno = sheet.trimmed();
    if (dwgno.isEmpty() || sheetno.isEmpty()) return false;
    return first("CRVDB", "[DWGNO] = ? AND [SHEETNO] = ?", {dwgno, sheetno}).has_value();
}

bool CheckDwgNoInScan(const QString& number) {
    const QString dwgno = number.trimmed();
    return !dwgno.isEmpty() && first("SCANDB", "[DWGNO] = ?", {dwgno}).has_value();
}

DocKey GetMainDocByPartNo(const QString& partNo) {
    const QString wanted = fnSafeTrim(partNo);
    if (wanted.isEmpty()) return {};
    return first("CRVDB", "[PARTNO] = ? ORDER BY [SHEETNO]", {wanted}).value_or(DocKey{});
}

DocKey FindDocByPartNo(const QString& partNo) {
    if (partNo.trimmed().isEmpty()) return {};
    for (const char* source : {"CRVDB", "ARCHDB"})
        if (const auto found = first(source, "[PARTNO] = ?", {partNo})) return *found;
    return {};
}

DocKey FindDocByFileDesc(const QString& fileDesc, bool archived) {
    const auto found = first(archived ? "ARCHDB" : "CRVDB", "[FILEDESC] = ?", {fileDesc.trimmed()});
    return found ? DocKey{found->DWGNO, found->SHEETNO.trimmed(), found->DBSOURCE} : DocKey{};
}

std::optional<PartNoAndTitle> GetDocPartNoAndTitle(const QString& number, const QString& sheet) {
    const BorrowedTable documents("NEWMAIN", "CRVDB");
    auto row = documents->read(
        "SELECT [PARTNO],[TITLE] FROM " + documents.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
        {number, sheet});
    if (!row.next()) return {};
    return PartNoAndTitle{row.text(0).trimmed(), row.text(1).trimmed()};
}

QStringList errLoadExistNewMainValues(const QString& column, const QString& source, const QString& condition,
                                      const QVariantList& values) {
    QStringList found;
    attempt("errLoadExistNewMainValues:", [&] {
        const BorrowedTable documents("NEWMAIN", source);
        const QString name = database::Connection::quoted(column);
        auto row =
            documents->read("SELECT DISTINCT " + name + " FROM " + documents.quoted() +
                                (condition.isEmpty() ? "" : " WHERE " + condition) + " ORDER BY " + name,
                            values);
        while (row.next())
            if (const QString value = row.text(0).trimmed(); !value.isEmpty()) found.append(value);
    });
    return found;
}

std::optional<RevisionFound> FindLatestRevisionDoc(const QString& number, const QString& sheet,
                                                   const QString& legend) {
    const QString dwgno = fnSafeTrim(number), sheetno = fnSafeTrim(sheet), ending = fnSafeTrim(legend);
    if (dwgno.isEmpty()) return {};
    const QString stem = ending.size() < dwgno.size() ? dwgno.chopped(ending.size()) : dwgno;
    const QString pattern = likeText(stem) + QString(ending.size(), '%');
    // A wildcard may stand in the number itself, and legends may differ in length: C4 comes before D. Where a
    // number tells no revision, as A-101-7 at revision C, it is that of another drawing than A-101-B.
    const auto isRevision = [&](const QString& found, const QString& own) {
        const QString its = own.section('~', 0, 0).trimmed();
        return values::same(found, dwgno) ||
               (found.startsWith(stem, Qt::CaseInsensitive) && found.endsWith(its, Qt::CaseInsensitive) &&
                (found.size() == dwgno.size() ||
                 (!ending.isEmpty() && found.size() == stem.size() + its.size())));
    };
    for (const char* source : {"CRVDB", "ARCHDB"}) {
        const BorrowedTable documents("NEWMAIN", source);
        auto row = documents->read(
            "SELECT [DWGNO],[SHEETNO],[REVDESCRIPTION],[REV],[DRAWINGREGISTER],[TMPOS] FROM " +
                documents.quoted() + " WHERE [DWGNO] LIKE ? AND [SHEETNO] = ? ORDER BY [REVDESCRIPTION] DESC",
            {pattern, sheetno});
        const DocMembers members = membersOf(row);
        QList<DocRecord> revisions;
        while (row.next())
            if (const DocRecord one = documentOf(row, source, members);
                isRevision(one.DWGNO.trimmed(), one.REVDESCRIPTION.trimmed()))
                revisions.append(one);
        if (revisions.isEmpty()) continue;
        const DocRecord& latest = latestOf(revisions);
        return RevisionFound{GetDocKey(latest), latest.REVDESCRIPTION.trimmed()};
    }
    return {};
}
