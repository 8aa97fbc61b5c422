#include "register/document_marks.h"

#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "register/doc_key_list.h"
#include "register/read.h"

QStringList redlineExtsOf(const BorrowedTable& people) {
    QStringList extensions;
    auto row =
        people->read("SELECT DISTINCT [RedlineExt] FROM " + people.quoted() + " ORDER BY [RedlineExt]");
    while (row.next()) {
        QString extension = fnSafeTrim(row.text(0));
        if (extension.startsWith(u'.')) extension.remove(0, 1);
        if (extension.isEmpty()) extension = usualRedlineExt;
        if (!extensions.contains(extension, Qt::CaseInsensitive)) extensions.append(extension);
    }
    return extensions;
}

QStringList LoadRedlineExts() {
    return redlineExtsOf(BorrowedTable("NAMESTBL", "CRVDB"));
}

bool fnDocHasRedline(const DocRecord& document) {
    const QString file = fnSafeTrim(document.FILEDESC);
    if (file.isEmpty()) return false;
    const QStringList extensions = LoadRedlineExts();
    return std::any_of(extensions.begin(), extensions.end(),
                       [&](const QString& extension) { return fnFileExists(file + "." + extension); });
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
    for (const auto& [table, name, value] : owners) {
        if (fnSafeTrim(value).isEmpty()) continue;
        const BorrowedTable owner(table, "CRVDB");
        const QString workflow = fnSafeTrim(values::text(owner->value(
            "SELECT [Workflow] FROM " + owner.quoted() + " WHERE " + name + " = ?", {value.trimmed()})));
        if (!workflow.isEmpty()) return workflow;
    }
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
        if (DocKeyList::parse(row.text(2)).contains(key))
            return ChangeNote{fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1))};
    return {};
}
