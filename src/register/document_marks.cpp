#include "register/document_marks.h"

#include <QHash>

#include "foundation/db_access.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "register/doc_key_list.h"
#include "register/read.h"

namespace {

/// What people have drawn stays when they leave, or get another extension. Other side files stay what they
/// are, so each is looked into once.
bool isLeftMarkup(const QString& file) {
    static QHash<QString, bool> known;
    const auto before = known.constFind(file);
    return before != known.cend() ? *before : known[file] = drawing::isMarkupFile(file);
}

}  // namespace

QString redlineExtOf(const QString& stored) {
    static const QStringList types = {"DWG", "DXF", "DGN", "DWF", "IFC", "RVT", "RFA", "SKP", "STP", "PDF",
                                      "TIF", "JPG", "PNG", "BMP", "GIF", "SVG", "DOC", "XLS", "PPT", "ODT",
                                      "ODS", "RTF", "TXT", "CSV", "HTM", "EML", "MSG", "MPP", "ZIP", "VZP",
                                      "XML", "V_I", "HST", "DAT", "PLO", "MPL", "MPF"};
    QString extension = fnSafeTrim(stored);
    if (extension.startsWith(u'.')) extension.remove(0, 1);
    const bool isNone = extension.isEmpty() || types.contains(extension, Qt::CaseInsensitive);
    return isNone ? QString(usualRedlineExt) : extension;
}

QStringList redlineExtsOf(const BorrowedTable& people) {
    QStringList extensions;
    auto row =
        people->read("SELECT DISTINCT [RedlineExt] FROM " + people.quoted() + " ORDER BY [RedlineExt]");
    while (row.next())
        if (const QString extension = redlineExtOf(row.text(0));
            !extensions.contains(extension, Qt::CaseInsensitive))
            extensions.append(extension);
    return extensions;
}

QStringList markupOwners(const QString& extension) {
    QStringList owners;
    const BorrowedTable people("NAMESTBL", "CRVDB");
    auto row = people->read("SELECT [Name],[RedlineExt] FROM " + people.quoted() + " ORDER BY [Name]");
    while (row.next())
        if (values::same('.' + redlineExtOf(row.text(1)), extension)) owners.append(row.text(0).trimmed());
    return owners;
}

QStringList LoadRedlineExts() {
    return redlineExtsOf(BorrowedTable("NAMESTBL", "CRVDB"));
}

bool fnDocHasRedline(const DocRecord& document) {
    const QString file = fnSafeTrim(document.FILEDESC);
    if (file.isEmpty()) return false;
    return !markupExtsBeside(file, fnSafeTrim(document.EXT)).isEmpty();
}

QStringList markupExtsBeside(const QString& file, const QString& extension) {
    QStringList beside = files::extensionsOf(file);
    beside.removeIf([&](const QString& one) { return values::same('.' + one, extension); });
    if (beside.isEmpty()) return {};  // as with most documents: nobody's extension need be asked for
    QStringList found;
    for (const QString& one : LoadRedlineExts())
        if (beside.contains(one, Qt::CaseInsensitive)) found.append(one);
    for (const QString& one : std::as_const(beside))
        if (!found.contains(one, Qt::CaseInsensitive) && isLeftMarkup(file + '.' + one)) found.append(one);
    return found;
}

QString fnGetDocWorkFlowName(const DocRecord& document) {
    const struct {
        const char* table;
        const char* name;
        const QString& value;
    } owners[] = {
        {"PROJECTBL", "[PROJECT]", document.PROJECT},
        {"REGISTERS", "[Register]", document.DRAWINGREGISTER},
        {"DRGTYPETBL", "[Drgtype]", document.DRGTYPE},
        {"CUSTOMERTBL", "[Customer]", document.CUSTOMER},
    };
    // All of them in one statement. A name that stands there twice has one workflow all the same.
    QStringList questions;
    database::Values names;
    for (const auto& [table, name, value] : owners) {
        if (fnSafeTrim(value).isEmpty()) continue;
        questions.append("(SELECT MAX([Workflow]) FROM " + BorrowedTable(table, "CRVDB").quoted() +
                         " WHERE " + name + " = ?)");
        names.append(value.trimmed());
    }
    if (questions.isEmpty()) return {};
    const BorrowedTable any("PROJECTBL", "CRVDB");
    auto row = any->read("SELECT " + questions.join(", "), names);
    if (!row.next()) return {};
    for (int owner = 0; owner < row.columns(); ++owner)
        if (const QString workflow = fnSafeTrim(row.text(owner)); !workflow.isEmpty()) return workflow;
    return {};
}

std::optional<ChangeNote> FindDocEcnWorkflow(const DocRecord& document) {
    const QString previous = fnSafeTrim(document.TMPOS);
    if (previous.isEmpty()) return {};
    const DocKey key{previous, document.SHEETNO, registerKey(document.DBSOURCE)};
    const BorrowedTable notes("WORKFLOWDOCS", "CRVDB");
    auto row = notes->read("SELECT [DocId],[ComApply],[Document] FROM " + notes.quoted() +
                               " WHERE [Type] = 'ECN' AND [Document] LIKE ? ORDER BY [DocId]",
                           {DocKeyList::likePattern(key.DWGNO, key.SHEETNO)});
    while (row.next())
        if (ParseDocList(row.text(2)).contains(key))
            return ChangeNote{fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1))};
    return {};
}
