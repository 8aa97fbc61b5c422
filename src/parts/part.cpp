#include "parts/part.h"

#include "config/doc_value.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

PartRec glb_CurrentPart;

namespace {

const PartField* knownField(const QString& name) {
    const PartField* field = partField(name);
    if (!field) ask::message("Part Field : " + name + "\t Not Found", ask::Icon::Exclamation);
    return field;
}

}  // namespace

std::span<const PartField> partFields() {
    static const PartField fields[] = {
        {"PARTNO", "PARTNO", 25, &PartRec::PartNo},
        {"DESC", "PARTDESC", 50, &PartRec::DESC},
        {"SUPPLIERID", "PARTSUPPLIER", 10, &PartRec::SupplierID},
        {"MATERIAL", "PARTMATERIAL", 25, &PartRec::Material},
        {"COLOUR", "PARTCOLOUR", 15, &PartRec::Colour},
        {"UNITCODE", "PARTUNITCODE", 50, &PartRec::Unitcode},
        {"NOTES", "PARTNOTES", 100, &PartRec::Notes},
        {"GROUP", "PARTGROUP", 20, &PartRec::Group},
        {"USER1", "PARTUSER1", 50, &PartRec::User1},
        {"USER2", "PARTUSER2", 50, &PartRec::User2},
        {"USER3", "PARTUSER3", 50, &PartRec::User3},
        {"USER4", "PARTUSER4", 50, &PartRec::User4},
        {"USER5", "PARTUSER5", 50, &PartRec::User5},
        {"USER6", "PARTUSER6", 50, &PartRec::User6},
        {"USER7", "PARTUSER7", 50, &PartRec::User7},
        {"USER8", "PARTUSER8", 50, &PartRec::User8},
        {"USER9", "PARTUSER9", 50, &PartRec::User9},
        {"USER10", "PARTUSER10", 50, &PartRec::User10},
    };
    return fields;
}

const PartField* partField(const QString& name) {
    for (const PartField& field : partFields())
        if (name == field.column || name == field.key) return &field;
    return nullptr;
}

QString storedPartNo(const QString& partNo) {
    return fnSafeTrim(fnSafeTrim(partNo).left(partFields().front().width));
}

QString partText(const PartField& field, const QString& text) {
    return field.column == u"NOTES" ? withoutHidden(text) : inOneLine(text);
}

void SetPartFieldValue(PartRec& part, const QString& name, const QString& value) {
    if (const PartField* field = knownField(name))
        part.*field->member = partText(*field, value).left(field->width);
}

void SetPartFieldValue(PartRec& part, const QString& name, const PartRec& source) {
    if (const PartField* field = knownField(name)) part.*field->member = source.*field->member;
}

PartRec ReadNewPartRec() {
    const QString path = glb_strLocalPath.trimmed() + "\\NEWPAR2K.BIN";
    if (!files::exists(path)) return {};
    const QByteArray bytes = files::read(path);
    files::remove(path);
    // Every field is filled to its width, with nothing in between.
    PartRec part;
    qsizetype start = 0;
    for (const PartField& field : partFields()) {
        part.*field.member = fnSafeTrim(files::fromWindows1252(bytes.mid(start, field.width)));
        start += field.width;
    }
    return part;
}
