#include "lifecycle/create/pending_part.h"

#include "config/state.h"
#include "foundation/attempt_rest.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "parts/catalogue.h"
#include "parts/part_properties.h"

namespace {

bool CheckPartLookup(const QString& table, const QString& column, const QString& value) {
    const BorrowedTable entries(table, "PARTSDB");
    return entries
        ->read(
            "SELECT 1 FROM " + entries.quoted() + " WHERE " + database::Connection::quoted(column) + " = ?",
            {fnSafeTrim(value)})
        .next();
}

}  // namespace

PartRec partFor(const DocRecord& document) {
    PartRec part = glb_ServerSettings.PartsEnabled ? ReadNewPartRec() : PartRec();
    if (!fnSafeTrim(document.PARTNO).isEmpty()) {
        SetPartFieldValue(part, "DESC", fnSafeTrim(document.TITLE));
        part.Material = notSpecified;
        part.Unitcode.clear();
        part.Group.clear();
    }
    return part;
}

void takeDefaults(PartRec& part, const DocRecord& document) {
    const bool numberedAlike = glb_ServerSettings.MapDwgToPartno || glb_ServerSettings.MapShortDwgToPartno;
    if (numberedAlike && fnSafeTrim(part.PartNo).isEmpty()) part.PartNo = storedPartNo(document.PARTNO);
    if (fnSafeTrim(part.DESC).isEmpty()) SetPartFieldValue(part, "DESC", fnSafeTrim(document.TITLE));
}

PropertySheet newPartRows(const PartRec& part) {
    PropertySheet rows = partProperties(part);
    if (Property* number = findProperty(rows, "PARTNO")) number->locked = false;
    return rows;
}

QString CheckNewPart(const PartRec& part) {
    if (fnSafeTrim(part.DESC).isEmpty()) return "Part Description";
    if (fnSafeTrim(part.PartNo).isEmpty()) return "Part Number";
    const struct {
        QString label, table, column, value;
    } lookups[] = {{"Part Group", "GROUPTBL", "GROUPNAME", part.Group},
                   {"Part Colour", "COLOURTBL", "COLOUR", part.Colour},
                   {"Part Material", "MATERIALTBL", "MATERIAL", part.Material},
                   {"Part Supplier", "SUPPLIERTBL", "SUPPLIERID", part.SupplierID},
                   {"Part Unit Code", "UNITTBL", "UNITCODE", part.Unitcode}};
    for (const auto& [label, table, column, value] : lookups)
        if (!CheckPartLookup(table, column, value)) return label;
    return {};
}

bool mayCreateWithDocument(const PartRec& part) {
    if (const QString label = CheckNewPart(part); !label.isEmpty())
        ask::message("Unable to register because the \r\n\r\n" + label +
                     "\r\n\r\ndoes not have a valid entry");
    else if (!glb_blnSecCreatePart)
        ask::message("You do not have the rights to create parts", ask::Icon::Exclamation);
    else if (fnDoesPartExist(storedPartNo(part.PartNo)))
        ask::message("Part already exists", ask::Icon::Critical, "Vellumark Parts");
    else
        return true;
    return false;
}

void createWithDocument(const PartRec& part) {
    attemptRest("The document has been registered, but its part was not created:\r\n", [&] {
        if (addNewPart(part) != NewPart::Added) throw Failure("Part already exists");
    });
}
