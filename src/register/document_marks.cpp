#include "register/document_marks.h"

#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/text.h"

bool fnDocHasRedline(const DocRecord& document) {
    const QString file = fnSafeTrim(document.FILEDESC);
    if (file.isEmpty()) return false;
    const BorrowedTable people("NAMESTBL", "CRVDB");
    auto row = people->read("SELECT DISTINCT [RedlineExt] FROM " + people.quoted() +
                            " WHERE [RedlineExt] IS NOT NULL");
    while (row.next()) {
        QString extension = fnSafeTrim(row.text(0));
        if (extension.startsWith(u'.')) extension.remove(0, 1);
        if (!extension.isEmpty() && fnFileExists(file + "." + extension)) return true;
    }
    return false;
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
