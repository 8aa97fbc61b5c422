#include "parts/part_properties.h"

#include <QMap>

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/numbering.h"
#include "foundation/db_access.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "foundation/wrong_entry.h"
#include "parts/catalogue.h"
#include "parts/lookup_tables.h"
#include "parts/parts_desk.h"
#include "parts/rights.h"
#include "parts/services.h"
#include "platform/values/typed_number.h"
#include "register/meanwhile.h"
#include "startup/operations.h"

namespace {

const QString title = "Vellumark Parts";

void showWindow(const PartRec& part) {
    if (auto* window = provided<PartPropertiesWindow>()) window->show(part);
}

/// Where somebody else has changed the same fields since the part was read, the person decides.
bool mayReplaceOthersChanges(PartRec& read, const PartRec& wanted) {
    const auto now = findParts(columnIs("PARTNO", storedPartNo(wanted.PartNo))).value(0);
    if (now.PartNo.isEmpty()) return true;
    QHash<QString, QString> labels;
    for (const PartFieldDef& definition : partFieldDefs()) labels.insert(definition.PField, definition.Label);
    Meanwhile others;
    for (const PartField& field : partFields().subspan(1)) {
        const auto text = [&](const PartRec& part) {
            const QString value = fnSafeTrim(part.*field.member);
            return value == notSpecified ? QString() : value;
        };
        QString before = text(read);
        others.compare(labels.value(field.column, field.column), before, text(now), text(wanted));
        if (before != text(read)) read.*field.member = before;
    }
    return others.mayBeReplaced("Part " + now.PartNo);
}

/// Which field holds the unit cost is each site's choice: it is the one that a parts list shows as money.
bool isMoney(const QString& column) {
    const BorrowedTable table("PLDEF", "PARTSDB");
    return table
        ->read("SELECT [COL] FROM " + table.quoted() + " WHERE [TYPE] = 'MONEY' AND [FIELD] = ?", {column})
        .next();
}

/// Empty when there is none.
QString askForNumber() {
    if (!glb_ServerSettings.MapDwgToPartno && !glb_ServerSettings.MapShortDwgToPartno) {
        // The beginning alone may be that of another part, which differs at the end.
        QString typed;
        do {
            const auto answer = ask::input({"Please enter new part Number", title, typed});
            if (!answer) return {};
            typed = fnSafeTrim(inOneLine(*answer));
        } while (refused(objectionToLength("part number", typed, u"PARTNO", "PARTS", "PARTSDB")));
        return typed;
    }
    DocRecord numbered;
    const QString number =
        NumberDocument(numbered, NumberFor::Part) ? storedPartNo(numbered.PARTNO) : QString();
    if (number.isEmpty())
        ask::message("Vellumark was unable to find a new part number", ask::Icon::Exclamation, title);
    return number;
}

}  // namespace

QList<PartFieldDef> partFieldDefs() {
    const BorrowedTable table("PARTDEF", "PARTSDB");
    auto row = table->read("SELECT [PField],[Label],[Type],[Table],[SEARCH],[Required],[ORDER] FROM " +
                           table.quoted() + " WHERE [ENABLED] <> 0");
    const auto text = [&](int column) { return fnSafeTrim(row.text(column)); };
    QList<PartFieldDef> definitions;
    while (row.next())
        definitions.append(
            {text(0), text(1), text(2), text(3), row.boolean(4), row.boolean(5), int(row.integer(6))});
    std::ranges::stable_sort(definitions, {}, &PartFieldDef::ORDER);
    return definitions;
}

PropertySheet partProperties(const PartRec& part) {
    QMap<int, Property> places;  // of two fields in one place, the later is shown
    for (const PartFieldDef& definition : partFieldDefs()) {
        Property row{.label = definition.Label, .type = definition.Type, .locked = true};
        if (const PartField* field = partField(definition.PField)) {
            row.key = field->key;
            row.value = fnSafeTrim(part.*field->member);
            row.choices = partChoices(field->column);
            row.alsoTyped = field->column == "GROUP";  // saving adds a new one
            row.required = definition.Required;
            row.locked = field->column == "PARTNO";
            row.length = field->width;
        }
        places.insert(definition.ORDER, row);
    }
    return places.values();
}

bool enterPartValue(PartRec& part, const QString& name, const QString& typed) {
    return attempt(
        {},
        [&] {
            const PartField* field = partField(name);
            if (field && partText(*field, typed).size() > field->width) throw WrongEntry("Entry is too long");
            if (field && isMoney(field->column)) values::typedAmount(typed);
            SetPartFieldValue(part, name, typed);
        },
        ask::Icon::Exclamation);
}

bool subSavePartProperties(PartRec& part, const PartRec* read) {
    bool saved = false;
    const auto save = [&] {
        const bool exists = fnDoesPartExist(storedPartNo(part.PartNo));
        if (!heldOrTold(exists ? glb_blnSecEditPart : glb_blnSecCreatePart)) return;
        PartRec known = read ? *read : PartRec();
        if (read && !mayReplaceOthersChanges(known, part)) return;
        saved = fnSavePart(part, "MAIN", read ? &known : nullptr);
        if (!saved)
            ask::message("A part needs a number, a description and a group", ask::Icon::Exclamation, title);
    };
    attempt("fnSavePart:", save, ask::Icon::Exclamation);
    if (!saved) return false;
    attempt("AddToPartSearch:", [&] {
        AddToPartSearch(storedPartNo(part.PartNo));
        if (auto* display = provided<PartsDisplay>()) display->partSaved(storedPartNo(part.PartNo));
    });
    return true;
}

void ShowPartProperties(const QString& partNo, const QString& description) {
    if (fnSafeTrim(partNo).isEmpty()) return;
    if (const auto part = ReadPartRec(partNo)) return showWindow(*part);
    if (!heldOrTold(glb_blnSecCreatePart)) return;
    PartRec part{.PartNo = storedPartNo(partNo)};
    SetPartFieldValue(part, "DESC", fnSafeTrim(description));
    showWindow(part);
}

bool createPartNumbered(const QString& partNo, const QString& description) {
    if (!heldOrTold(glb_blnSecCreatePart)) return false;
    const QString number = storedPartNo(partNo);
    if (fnDoesPartExist(number)) {
        ask::message("Part already exists", ask::Icon::Critical, title);
        return false;
    }
    PartRec part{.PartNo = number};
    SetPartFieldValue(part, "DESC", description);
    showWindow(part);
    return fnDoesPartExist(number);
}

QString CreateNewPart() {
    if (!heldOrTold(glb_blnSecCreatePart)) return {};
    const QString number = askForNumber();
    return !number.isEmpty() && createPartNumbered(number) ? number : QString();
}
