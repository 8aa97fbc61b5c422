#include "config/field_defs.h"

#include "config/settings.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "platform/values/values.h"

namespace {

QString recordField(const QString& name) {
    return values::same(name, u"REVD") ? QStringLiteral("REVDESCRIPTION") : name;
}

}  // namespace

std::optional<FieldDef> GetFieldDefByName(const QString& name) {
    for (const FieldDef& field : glb_FieldDefs)
        if (values::same(field.FieldName, name)) return field;
    return std::nullopt;
}

void LoadDataFields() {
    attempt("LoadDataFields:", [] {
        const BorrowedTable fields("FIELDS", "CRVDB");
        auto row = fields->read("SELECT * FROM " + fields.quoted() + " ORDER BY [FIELDORDER]");
        QList<FieldDef> all;
        while (row.next())
            all.append({recordField(row.text(u"FieldName").trimmed()), row.text(u"FieldLabel").trimmed(),
                        int(row.integer(u"Fieldlen")), row.boolean(u"FieldEnabled"),
                        row.text(u"FieldType").trimmed(), row.boolean(u"FieldQsearch"),
                        row.text(u"Fieldtable").trimmed(), int(row.integer(u"Fieldorder")),
                        row.text(u"FieldDispType").trimmed(), row.boolean(u"FieldRequired")});
        glb_FieldDefs = all;
    });
}
