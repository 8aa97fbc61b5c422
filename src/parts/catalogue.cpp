#include "parts/catalogue.h"

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "parts/lookup_tables.h"
#include "platform/database/record_set.h"
#include "register/read.h"

namespace {

QString allColumns() {
    QStringList columns;
    for (const PartField& field : partFields()) columns.append(database::Connection::quoted(field.column));
    return columns.join(',');
}

/// Of a row that has allColumns().
PartRec partOf(const database::Reader& row) {
    PartRec part;
    int column = 0;
    for (const PartField& field : partFields())
        part.*field.member = fnSafeTrim(row.text(column++)).left(field.width);
    return part;
}

std::optional<PartRec> readFrom(const QString& source, const QString& partNo) {
    const QList<PartRec> found = findParts(columnIs("PARTNO", partNo), source);
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

/// Blanks in front belong to the values of the site's own fields.
QString storedValue(const PartRec& part, const PartField& field) {
    const QString text = (part.*field.member).left(field.width), trimmed = fnSafeTrim(text);
    if (trimmed.isEmpty() || !field.column.startsWith("USER")) return trimmed;
    return text.left(text.indexOf(trimmed) + trimmed.size());
}

/// False when a part has the number and may not be replaced.
bool store(const PartRec& part, const QString& source, bool replace, const PartRec* read = nullptr) {
    const QString partNo = storedPartNo(part.PartNo);
    if (partNo.isEmpty()) throw Failure("A part needs a number", failures::invalidArgument);
    const BorrowedTable table("PARTS", partsAlias(source));
    database::Transaction whole(*table);
    database::RecordSet rows(*table, table.name(), "[PARTNO] = ?", {partNo});
    const bool isNew = rows.count() == 0;
    if (isNew) {
        rows.add();
        rows.set(u"PARTNO", partNo);
    }
    if (isNew || replace) {
        for (const PartField& field : partFields().subspan(1)) {
            const QString value = storedValue(part, field);
            const bool untouched = read && !isNew && value == storedValue(*read, field);
            const bool isLacking = value == notSpecified && fnSafeTrim(rows.text(field.column)).isEmpty();
            if (!untouched || isLacking) rows.set(field.column, value);
        }
        rows.update();
    }
    whole.commit();
    return isNew || replace;
}

}  // namespace

QString partsAlias(const QString& source) {
    return registerKey(fnSafeTrim(source)) == "ARCH" ? "ARCHDB" : "PARTSDB";
}

QList<PartRec> findParts(const Condition& wanted, const QString& source) {
    return findParts(BorrowedTable("PARTS", partsAlias(source)), wanted);
}

QList<PartRec> findParts(const BorrowedTable& table, const Condition& wanted) {
    auto row =
        table->read("SELECT " + allColumns() + " FROM " + table.quoted() +
                        (wanted.isEmpty() ? QString() : " WHERE " + wanted.text) + " ORDER BY [PARTNO]",
                    wanted.values);
    QList<PartRec> parts;
    while (row.next()) parts.append(partOf(row));
    return parts;
}

Condition partsLike(const PartRec& pattern) {
    Condition all;
    for (const PartField& field : partFields()) {
        const QString value = fnSafeTrim(pattern.*field.member);
        if (value.isEmpty()) continue;
        if (partChoices(field.column))
            all = all && columnIs(field.column, value);
        else
            all =
                all && columnFits(field.column, field.column.startsWith("USER") ? value : '*' + value + '*');
    }
    return all;
}

bool archiveHasParts() {
    return glb_ServerSettings.MapDwgToPartno && DoesTableExist("ARCHDB", "PARTS");
}

std::optional<PartRec> ReadPartRec(const QString& partNo) {
    const QString number = fnSafeTrim(partNo);
    if (number.isEmpty()) return {};
    if (auto part = readFrom("MAIN", number)) return part;
    return archiveHasParts() ? readFrom("ARCH", number) : std::nullopt;
}

bool ReadCurrentPart(const QString& partNo) {
    const QString number = fnSafeTrim(partNo);
    if (number.isEmpty()) {
        glb_CurrentPart = {};
        return false;
    }
    const auto part = readFrom("MAIN", number);
    if (part) glb_CurrentPart = *part;
    return part.has_value();
}

bool fnDoesPartExist(const QString& partNo) {
    const QString number = fnSafeTrim(partNo);
    return !number.isEmpty() && readFrom("MAIN", number);
}

QStringList missingParts(const QStringList& partNos) {
    QSet<QString> known = {matchKey({})};
    rowsOf(BorrowedTable("PARTS", partsAlias("MAIN")), "[PARTNO]", "PARTNO", partNos,
           [&](const database::Reader& row) { known.insert(matchKey(row.text(0))); });
    QStringList missing;
    for (const QString& partNo : partNos) {
        if (known.contains(matchKey(partNo))) continue;
        known.insert(matchKey(partNo));
        missing.append(partNo);
    }
    return missing;
}

void WritePartRec(const PartRec& part, const QString& source) {
    store(part, source, true);
}

bool fnSavePart(PartRec& part, const QString& source, const PartRec* read) {
    PartRec before = read ? *read : PartRec();
    for (PartRec* record : {&part, &before})
        for (QString* value : {&record->SupplierID, &record->Material, &record->Colour})
            *value = fnSafeTrim(*value).isEmpty() ? notSpecified : fnSafeTrim(*value);
    for (const QString& required : {part.PartNo, part.DESC, part.Group})
        if (fnSafeTrim(required).isEmpty()) return false;
    AddPartGroup(storedValue(part, *partField("GROUP")), "Auto created group", {}, false);
    store(part, source, true, read ? &before : nullptr);
    return true;
}

NewPart addNewPart(const PartRec& part) {
    if (!glb_blnSecCreatePart) return NewPart::NotAllowed;
    if (storedPartNo(part.PartNo).isEmpty()) return NewPart::NoNumber;
    return store(part, "MAIN", false) ? NewPart::Added : NewPart::Exists;
}

void PartDupe(const QString& partNo, const QString& newPartNo) {
    auto part = ReadPartRec(partNo);
    if (!part) return;
    part->PartNo = newPartNo;
    WritePartRec(*part);
}

bool ArchivePart(const QString& partNo) {
    auto part = readFrom("MAIN", fnSafeTrim(partNo));
    if (!part || !fnSavePart(*part, "ARCH")) return false;
    const BorrowedTable table("PARTS", "PARTSDB");
    return table->execute("DELETE FROM " + table.quoted() + " WHERE [PARTNO] = ?", {part->PartNo}) > 0;
}

void AddPartGroup(const QString& name, const QString& description, const QString& prefix, bool overwrite) {
    const BorrowedTable table("GROUPTBL", "PARTSDB");
    database::RecordSet rows(*table, table.name(), "[GroupName] = ?", {name});
    if (rows.count() > 0 && !overwrite) return;
    if (rows.count() == 0) {
        rows.add();
        rows.set(u"GroupName", name);
    }
    rows.set({{u"GroupDesc", description}, {u"Gpfix", prefix.isEmpty() ? "  " : prefix}});
    rows.update();
}

QString GetPartUnit(const QString& code) {
    const BorrowedTable table("UNITTBL", "PARTSDB");
    auto row =
        table->read("SELECT [Unit] FROM " + table.quoted() + " WHERE [Unitcode] = ?", {fnSafeTrim(code)});
    return row.next() ? row.text(0) : "0";
}
