#include "register/save.h"

#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "platform/wait/no_events.h"
#include "register/doc_fields.h"
#include "register/read.h"
#include "register/remote.h"

using database::Column;
using database::RecordSet;
using database::Type;
namespace errors = database::errors;

namespace {

/// Inside a transaction the caller reports, after the rollback.
void tell(const QString& text, ask::Icon icon, const QString& title = ask::productName) {
    if (!waits::inTransaction()) ask::message(text, icon, title);
}

void SetEmptyDocDates(DocRecord& record) {
    if (!record.DATE.isValid()) record.DATE = values::unsetDate();
    if (!record.ISSDATE.isValid()) record.ISSDATE = values::unsetDate();
}

void fillDefaults(DocRecord& record) {
    SetEmptyDocDates(record);

    const std::pair<QString DocRecord::*, const char*> defaults[] = {
        {&DocRecord::LOCATION, "ONLINE"},
        {&DocRecord::LOCATIONNOTE, "n/a"},
        {&DocRecord::DRAWINGREGISTER, "UNKNOWN"},
        {&DocRecord::APPROVED, " "},
        {&DocRecord::DRAWNBY, "UNKNOWN"},
        {&DocRecord::CUSTOMER, "UNKNOWN"},
        {&DocRecord::APP, "INTERNAL"},
        {&DocRecord::DRGTYPE, "UNKNOWN"},
        {&DocRecord::NOTES, "UNKNOWN"},
    };
    for (const auto& [member, value] : defaults)
        if (fnSafeTrim(record.*member).isEmpty()) record.*member = value;
}

/// What a column of the register takes from the record.
QVariant valueFor(const Column& column, const DocField& field, const DocRecord& record) {
    const QVariant value = field.value(record);
    return column.type == Type::Text ? storedText(column, values::text(value)) : value;
}

/// A column that a site has added keeps what it holds.
void fnFillFieldsFromRec(RecordSet& rows, const DocRecord& record) {
    for (const Column& column : rows.columns()) {
        if (column.autoIncrement) continue;
        if (const DocField* field = docField(column.name))
            rows.set(column.name, valueFor(column, *field, record));
        else
            tell(column.name + " is not recognised by fnSetFieldValueByRec", ask::Icon::Exclamation);
    }
}

/// Other tables take their texts from the record, and hold no more of them than the register. Which file it
/// was made from is still asked. Where the database numbers its rows, they haven't got the record's number.
void dropWhatWasNotStored(const RecordSet& rows, DocRecord& record) {
    for (const Column& column : rows.columns()) {
        const DocField* field = docField(column.name);
        if (field && column.autoIncrement) field->set(record, 0);
        if (!field || column.type != Type::Text || column.width <= 0 || field->name == u"SEEDFILE") continue;
        if (fnSafeTrim(values::text(field->value(record))).size() > column.width)
            field->set(record, valueFor(column, *field, record));
    }
}

/// Whether a database's report speaks of a column: 'NEWMAIN.REV' or 'REV', but not 'IREV'.
bool names(const QString& report, const QString& column) {
    return report.contains('.' + column + "'", Qt::CaseInsensitive) ||
           report.contains('\'' + column + "'", Qt::CaseInsensitive);
}

/// Writes the row. A column that refuses an empty text gets a blank, each at most once.
void store(RecordSet& rows) {
    QStringList blanked;
    for (;;) try {
            rows.update();
            return;
        } catch (const database::Error& error) {
            if (error.number() != errors::severalSteps) throw;
            QString refused;
            for (const Column& column : rows.columns())
                if (names(error.description(), column.name) && !blanked.contains(column.name))
                    refused = column.name;
            if (refused.isEmpty()) throw;
            blanked.append(refused);
            rows.set(refused, " ");
        }
}

SaveResult remove(RecordSet& rows, const DocKey& key) {
    if (rows.count() > 1) {
        const QString text =
            "A duplicate record for drawing " + key.DWGNO + " Sht. " + key.SHEETNO + " was found";
        tell(text + "\r\nNotify you system administrator", ask::Icon::Critical,
             "Vellumark - Duplicate Records");
        return {false, text};
    }
    if (rows.count() == 1) rows.remove();
    return {};
}

SaveResult write(RecordSet& rows, DocRecord& record, SaveMode mode, const DocKey& key) {
    const QString document = key.DWGNO + " Sht. " + key.SHEETNO;
    if (mode == SaveMode::New && rows.count() > 0)
        return {false, "An existing record for Document " + document + " was found"};
    if (mode == SaveMode::Old && rows.count() == 0)
        return {false, "Unable to find Document to Update " + document};

    const bool duplicate = rows.count() > 1;
    if (mode == SaveMode::New) rows.add();
    fnFillFieldsFromRec(rows, record);
    store(rows);
    dropWhatWasNotStored(rows, record);
    if (duplicate) return {false, "A duplicate record for Document " + document + " was found"};
    return {};
}

/// Makes the record and its key fit to be saved; gives the reason when they can't be.
std::optional<QString> prepare(DocRecord& record, DocKey& row) {
    if (row.DWGNO.isEmpty())
        row = {fnSafeTrim(record.DWGNO), fnSafeTrim(record.SHEETNO), fnSafeTrim(record.DBSOURCE)};
    if (values::same(fnSafeTrim(record.DBSOURCE), u"IMPORT")) record.DBSOURCE = "MAIN";
    if (!namesRegister(row.DBSOURCE)) return "'" + row.DBSOURCE + "' is not the name of a register";
    row.DBSOURCE = registerKey(row.DBSOURCE);
    if (fnSafeTrim(row.DWGNO).isEmpty()) {
        const QString text = "An update of the Database failed due to an invalid Document Number";
        tell(text, ask::Icon::Critical);
        return text;
    }
    fillDefaults(record);
    return {};
}

RecordSet rowsOf(const BorrowedTable& documents, const DocKey& row) {
    return {*documents, documents.name(), "[DWGNO] = ? AND [SHEETNO] = ?", {row.DWGNO, row.SHEETNO}};
}

/// Saves and reports what went wrong in the name of a routine.
template <typename Save>
SaveResult reported(const QString& routine, Save&& save) {
    SaveResult result;
    try {
        result = save();
    } catch (const Failure& failure) {
        // A database that is full, read-only or damaged has that number, too.
        if (failure.number() == errors::general &&
            failure.description().contains("too long", Qt::CaseInsensitive)) {
            result = {false, "Value to long for field:" + failure.description()};
        } else {
            result = {false, ":" + failure.description()};
            tell(routine + ":" + failure.description() + "\r\nData may not be saved", ask::Icon::Critical,
                 "Vellumark - Error in module " + routine);
        }
    }
    return result;
}

}  // namespace

SaveResult fnSaveDoc(DocRecord& record, SaveMode mode, DocKey row) {
    if (const auto refused = prepare(record, row)) return {false, *refused};
    if (mode == SaveMode::Delete) record.ARCHIVE = row.DBSOURCE == "ARCH";
    return reported("fnSaveDoc", [&] {
        const BorrowedTable documents("NEWMAIN", row.DBSOURCE);
        RecordSet rows = rowsOf(documents, row);
        return mode == SaveMode::Delete ? remove(rows, row) : write(rows, record, mode, row);
    });
}

SaveResult fnRW_WriteToMain(DocRecord& record, SaveMode mode, database::Connection& portable, DocKey row) {
    if (const auto refused = prepare(record, row)) return {false, *refused};
    return reported("fnRW_WriteToMain", [&]() -> SaveResult {
        RecordSet rows = rowsOf(portableTable("NEWMAIN", row.DBSOURCE, portable), row);
        if (mode != SaveMode::Delete)
            return write(rows, record, rows.count() > 0 ? SaveMode::Old : SaveMode::New, row);
        return row.DBSOURCE == "ARCH" ? SaveResult() : remove(rows, row);
    });
}
