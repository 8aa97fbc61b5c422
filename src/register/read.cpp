#include "register/read.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"

namespace {

constexpr const char* ofDocument = " WHERE [DWGNO] = ? AND [SHEETNO] = ?";

/// The documents of a register that meet a condition, in the order given. Ends when the visitor says so.
template <typename Visitor>
void eachDocument(const QString& source, const QString& columns, const QString& rest,
                  const QVariantList& values, Visitor&& visit) {
    const BorrowedTable documents("NEWMAIN", source);
    auto row = documents->read("SELECT " + columns + " FROM " + documents.quoted() + rest, values);
    while (row.next() && visit(row)) continue;
}

/// Other programs may have written what the column can't hold. One such number must not hide its document, or
/// the whole list that it stands in.
qint16 nearest(double number) {
    constexpr double least = std::numeric_limits<qint16>::min(), most = std::numeric_limits<qint16>::max();
    return values::toInt16(std::isnan(number) ? 0 : std::clamp(number, least, most));
}

}  // namespace

QString registerKey(const QString& word) {
    if (word == "MAIN") return word;
    const QString key = fnSafeTrim(word).toUpper();
    if (key.startsWith("ARCH")) return "ARCH";
    if (key.startsWith("SCAN")) return "SCAN";
    return "MAIN";
}

bool namesRegister(const QString& word) {
    static const QStringList main = {"", "MAIN", "MAINDB", "CRVDB", "IMPORT"};
    return registerKey(word) != "MAIN" || main.contains(fnSafeTrim(word), Qt::CaseInsensitive);
}

DocMembers membersOf(const database::Reader& row) {
    DocMembers members;
    for (int column = 0; column < row.columns(); ++column) members.append(docField(row.name(column)));
    return members;
}

DocRecord documentOf(const database::Reader& row, const QString& source, const DocMembers& members) {
    DocRecord document;
    bool hasApproved = false;
    for (int column = 0; column < members.size(); ++column) {
        const DocField* field = members[column];
        if (!field) continue;
        if (const auto* text = std::get_if<QString DocRecord::*>(&field->member))
            document.*(*text) = row.text(column);
        else if (const auto* whole = std::get_if<qint16 DocRecord::*>(&field->member))
            document.*(*whole) = nearest(row.value(column).toDouble());
        else
            field->set(document, row.value(column));
        hasApproved |= field->name == u"APPROVED";
    }
    document.DBSOURCE = registerKey(source);
    completeRead(document, hasApproved);
    return document;
}

void completeRead(DocRecord& document, bool hasApproved) {
    if (!document.DATE.isValid()) document.DATE = values::unsetDate();
    if (!document.ISSDATE.isValid()) document.ISSDATE = values::unsetDate();
    if (hasApproved) {
        const QString approved = fnSafeTrim(document.APPROVED);
        if (approved.isEmpty() || values::same(approved, u"NO")) document.APPROVED = "Not Approved";
    }
    if (leadsAway(document.EXT)) document.EXT.clear();  // rows come from outside, too
    document.DWGFILE = fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT);
}

DocRecord documentOf(const database::Reader& row, const QString& source) {
    return documentOf(row, source, membersOf(row));
}

std::optional<DocRecord> findDocument(const BorrowedTable& documents, const QString& number,
                                      const QString& sheet, const QString& source) {
    auto row = documents->read("SELECT * FROM " + documents.quoted() + ofDocument,
                               {fnSafeTrim(number), sheet.trimmed()});
    return row.next() ? std::optional(documentOf(row, source)) : std::nullopt;
}

std::optional<DocRecord> findDocument(const QString& number, const QString& sheet, const QString& source) {
    return findDocument(BorrowedTable("NEWMAIN", registerKey(source)), number, sheet, source);
}

QList<std::optional<DocRecord>> findDocuments(const QList<DocKey>& keys) {
    QList<std::optional<DocRecord>> found(keys.size());
    QMap<QString, QMultiHash<QString, qsizetype>> wanted;  // by register and sheet, their places in the list
    for (qsizetype at = 0; at < keys.size(); ++at)
        wanted[registerKey(keys[at].DBSOURCE)].insert(matchKey(keys[at].DWGNO, keys[at].SHEETNO), at);
    for (const auto& [source, places] : wanted.asKeyValueRange()) {
        QStringList numbers;
        for (const qsizetype at : places) numbers.append(keys[at].DWGNO.trimmed());
        rowsOf(BorrowedTable("NEWMAIN", source), "*", "DWGNO", numbers, [&](const database::Reader& row) {
            const DocRecord document = documentOf(row, source);
            for (const qsizetype at : places.values(matchKey(document.DWGNO, document.SHEETNO)))
                if (!found[at]) found[at] = document;
        });
    }
    return found;
}

std::optional<DocRecord> ReadRdb(const QString& number, const QString& sheet, const QString& source) {
    try {
        return findDocument(number, sheet, source);
    } catch (const Failure& failure) {
        if (failure.number() == database::errors::pathNotValid)
            ask::message("Unable to locate Main Database\r\n" + failure.description(), ask::Icon::Exclamation,
                         "Database Read Error");
        else
            ask::message("ReadRdb:" + failure.description(), ask::Icon::Exclamation);
    }
    return {};
}

DocKey GetDocKey(const DocRecord& document) {
    const QString number = fnSafeTrim(document.DWGNO);
    return {number == "...." ? QString() : number, fnSafeTrim(document.SHEETNO),
            fnSafeTrim(document.DBSOURCE)};
}

QString FindDocRegister(const QString& number, const QString& sheet) {
    for (const char* source : {"MAIN", "ARCH", "SCAN"}) {
        bool found = false;
        eachDocument(source, "[DWGNO]", ofDocument, {number, sheet}, [&](const auto&) {
            found = true;
            return false;
        });
        if (found) return source;
    }
    return {};
}

std::optional<DocRecord> FindDocInRegisters(const QString& number, const QString& sheet) {
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        if (auto document = ReadRdb(number, sheet, source)) return document;
    return {};
}

QString GetDocProject(const QString& number, const QString& sheet, const QString& source) {
    QString project;
    eachDocument(source, "[PROJECT]", ofDocument, {number, sheet}, [&](const auto& row) {
        project = row.text(0).trimmed();
        return false;
    });
    return project;
}

std::optional<QString> GetDocTitle(const QString& number, const QString& sheet, const QString& source) {
    std::optional<QString> title;
    eachDocument(source, "[TITLE]", ofDocument, {number, sheet}, [&](const auto& row) {
        title = fnSafeTrim(row.text(0));
        return false;
    });
    return title;
}

std::optional<QString> fnGetProjectPath(const QString& project) {
    const BorrowedTable projects("PROJECTBL", "CRVDB");
    auto row = projects->read("SELECT [PATH] FROM " + projects.quoted() + " WHERE [PROJECT] = ?",
                              {project.trimmed()});
    if (!row.next()) return {};
    const QString path = row.text(0).trimmed();
    return isWholePath(path) ? path : QString();
}

std::optional<ProjectInfo> GetProjectInfo(const QString& project) {
    std::optional<ProjectInfo> info;
    const bool read = attempt(
        "GetProjectInfo:",
        [&] {
            const BorrowedTable projects("PROJECTBL", "CRVDB");
            auto row =
                projects->read("SELECT * FROM " + projects.quoted() + " WHERE [PROJECT] = ?", {project});
            if (!row.next()) return;
            const auto text = [&](QStringView name) { return row.text(name).trimmed(); };
            info = ProjectInfo{text(u"DESCRIPTION"), text(u"PATH"),           text(u"CODE"),
                               text(u"REGISTER"),    text(u"CUSTOMER"),       text(u"DELIVERYDATE"),
                               text(u"WORKFLOW"),    row.boolean(u"ENABLED"), text(u"MANAGER")};
        },
        ask::Icon::Exclamation);
    return read ? info : std::nullopt;
}
