#include "docfiles/doc_properties.h"

#include "config/applications.h"
#include "config/doc_value.h"
#include "config/state.h"
#include "startup/visible_projects.h"

namespace {

std::function<QStringList()> choicesFor(const QString& member, bool hasOptions) {
    constexpr Entries enabled = Entries::Enabled;
    if (member == u"APP") return [] { return LoadAppList("EDIT"); };
    if (member == u"CUSTOMER") return [] { return LoadCustomerList(enabled); };
    if (member == u"DSIZE") return [] { return LoadBaseDocList(enabled); };
    if (member == u"DRGTYPE") return [] { return LoadDrgTypeList(enabled); };
    if (member == u"PROJECT") return [] { return LoadProjectList(enabled); };
    if (member == u"DRAWINGREGISTER") return [] { return LoadRegisterList(enabled); };
    if (member.startsWith(u"VMUSER") && hasOptions)
        return [member] { return LoadFieldOptionList(member, enabled); };
    return {};
}

}  // namespace

PropertySheet documentProperties(const DocRecord& document, DetailFields fields) {
    static const QStringList longTexts = {"NOTES", "FILEDESC", "LOCATION", "LOCATIONNOTE", "SEEDFILE"};
    PropertySheet sheet;
    for (const DetailRow& row : docDetails(document, fields)) {
        const DocField* field = memberOfField(row.field);
        const QString member = field ? field->name.toString() : QString();
        // A date that is not set shows as nothing, and a record without a number still has values.
        const DocText text = docText(row.field);
        sheet.append({.key = row.field,
                      .label = row.label,
                      .value = text ? text(document) : QString(),
                      .type = row.type,
                      .choices = choicesFor(member, !row.table.trimmed().isEmpty()),
                      .required = row.required,
                      .length = row.length,
                      .tall = longTexts.contains(member)});
    }
    return sheet;
}
