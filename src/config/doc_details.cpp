#include "config/doc_details.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"

namespace {

bool belongs(const FieldDef& field, DetailFields fields) {
    switch (fields) {
        case DetailFields::Query:
            return field.FieldQsearch;
        case DetailFields::Main:
            return values::same(field.FieldDispType, u"MAIN");
        case DetailFields::File:
            return values::same(field.FieldDispType, u"FILE");
        case DetailFields::Full:
            break;
    }
    return true;
}

QString shownValue(const QString& field, const DocRecord& document) {
    const DocField* found = memberOfField(field);
    const auto* date = found ? std::get_if<QDateTime DocRecord::*>(&found->member) : nullptr;
    return date && values::isUnset(document.*(*date)) ? QString() : GetDocValue(field, document);
}

}  // namespace

QList<DetailRow> docDetails(const DocRecord& document, DetailFields fields) {
    QList<DetailRow> rows;
    for (const FieldDef& field : glb_FieldDefs)
        if (field.FieldEnabled && belongs(field, fields))
            rows.append({field.FieldLabel, shownValue(field.FieldName, document), field.FieldType,
                         field.FieldName, field.Fieldtable, field.FieldRequired, field.Fieldlen});
    return rows;
}
