#include "config/field_defs.h"

#include "platform/values/values.h"

std::optional<FieldDef> GetFieldDefByName(const QString& name) {
    for (const FieldDef& field : glb_FieldDefs)
        if (values::same(field.FieldName, name)) return field;
    return std::nullopt;
}
