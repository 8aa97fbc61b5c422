#include "register/save.h"

#include "foundation/db_access.h"
#include "platform/ask/ask.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"
#include "register/doc_fields.h"
#include "register/read.h"

using database::Column;
using database::Type;
namespace errors = database::errors;

namespace {

void fillDefaults(DocRecord& record) {
    if (!record.DATE.isValid()) record.DATE = values::unsetDate();
    if (!record.ISSDATE.isValid()) record.ISSDATE = values::unsetDate();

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

/// What a column of the register takes from the record: text cut to the column's width.
QVariant valueFor(const Column& column, const DocRecord& record) {
    const DocField* field = docField(column.name);
    if (!field) {
        ask::message(column.name + " is not recognised by fnSetFieldValueByRec", ask::Icon::Exclamation);
        return column.type == Type::Text || column.type == Type::Memo ? QVariant(QString()) : QVariant();
    }
    const QVariant value = field->value(record);
    if (column.type != Type::Text) return value;
    const QString text = values::text(value);
    return (column.width > 0 ? text.left(column.width) : text).trimmed();
}

void fill(database::RecordSet& rows, const DocRecord& record) {
    for (const Column& column : rows.columns())
        if (!column.autoIncrement) rows.set(column.name, valueFor(column, record));
}

/// Writes the row. A column that refuses an empty text gets a blank, each at most once.
void store(database::RecordSet& rows) {
    QStringList blanked;
    for (;;) try {
            rows.update();
            return;
        } catch (const database::Error& error) {
            if (error.number() != errors::severalSteps) throw;
            QString refused;
            for (const Column& column : rows.columns())
                if (error.description().contains(column.name + "'", Qt::CaseInsensitive) &&
                    !blanked.contains(column.name))
                    refused = column.name;
            if (refused.isEmpty()) throw;
            blanked.append(refused);
            rows.set(refused, " ");
        }
}

SaveResult remove(database::RecordSet& rows, const DocKey& key) {
    if (rows.count() > 1) {
        const QString text =
            "A duplicate record for drawing " + key.DWGNO + " Sht. " + key.SHEETNO + " was found";
        ask::message(text + "\r\nNotify you system administrator", ask::Icon::Critical,
                     "Vellumark - Duplicate Records");
        return {false, text};
    }
    if (rows.count() == 1) rows.remove();
    return {};
}

SaveResult write(database::RecordSet& rows, const DocRecord& record, SaveMode mode, const DocKey& key) {
    const QString document = key.DWGNO + " Sht. " + key.SHEETNO;
    if (mode == SaveMode::New && rows.count() > 0)
        return {false, "An existing record for Document " + document + " was found"};
    if (mode == SaveMode::Old && rows.count() == 0)
        return {false, "Unable to find Document to Update " + document};

    const bool duplicate = rows.count() > 1;
    if (mode == SaveMode::New) rows.add();
    fill(rows, record);
    store(rows);
    if (duplicate) return {false, "A duplicate record for Document " + document + " was found"};
    return {};
}

}  // namespace

SaveResult fnSaveDoc(DocRecord& record, SaveMode mode, DocKey row) {
    if (row.DWGNO.isEmpty())
        row = {record.DWGNO.trimmed(), record.SHEETNO.trimmed(), record.DBSOURCE.trimmed()};
    if (values::same(record.DBSOURCE.trimmed(), u"IMPORT")) record.DBSOURCE = "MAIN";
    const QString source = registerKey(row.DBSOURCE);
    if (fnSafeTrim(row.DWGNO).isEmpty()) {
        const QString text = "An update of the Database failed due to an invalid Document Number";
        ask::message(text, ask::Icon::Critical);
        return {false, text};
    }
    fillDefaults(record);
    if (mode == SaveMode::Delete) record.ARCHIVE = source == "ARCH";

    SaveResult result;
    try {
        const BorrowedTable documents("NEWMAIN", source);
        database::RecordSet rows(*documents, documents.name(), "[DWGNO] = ? AND [SHEETNO] = ?",
                                 {row.DWGNO, row.SHEETNO});
        result = mode == SaveMode::Delete ? remove(rows, row) : write(rows, record, mode, row);
    } catch (const Failure& failure) {
        if (failure.number() == errors::general) {
            result = {false, "Value to long for field:" + failure.description()};
        } else {
            result = {false, ":" + failure.description()};
            ask::message("fnSaveDoc:" + failure.description() + "\r\nData may not be saved",
                         ask::Icon::Critical, "Vellumark - Error in module fnSaveDoc");
        }
    }
    waits::yield();
    return result;
}
