#include "transmittals/inbound/staging.h"

#include "docfiles/incoming_files.h"
#include "docfiles/packages.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "foundation/text.h"
#include "platform/database/record_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"
#include "startup/state.h"

using database::RecordSet;

namespace {

const QString ofDataSet = QStringLiteral("([DataSet] = ? OR [DataSet] IS NULL)");
const QString ofKey = "[UI] = ? AND " + ofDataSet;

/// The key's row, or a new one.
RecordSet rowToWrite(const QString& table, const QString& key) {
    if (key.trimmed().isEmpty()) throw Failure("The staged document has no ID", failures::invalidArgument);
    RecordSet rows(desktopDb(), table, ofKey, {key, glb_strDataSetName});
    if (rows.count() == 0) {
        rows.add();
        rows.set({{u"UI", key}, {u"DataSet", glb_strDataSetName}});
    }
    return rows;
}

/// The column UI holds the staging key, not the record's member of that name.
const DocField* memberFor(const QString& column) {
    return values::same(column, u"UI") ? nullptr : docField(column);
}

QVariant storedValue(const database::Column& column, const DocField& member, const DocRecord& record) {
    const QVariant value = member.value(record);
    if (column.type == database::Type::Date && !value.toDateTime().isValid()) return values::unsetDate();
    if (column.type != database::Type::Text || column.width == 0) return value;
    return cutText(column, fnSafeTrim(value.toString()));
}

QList<ImportFileRecord> entriesWhere(const QString& condition, const database::Values& values) {
    auto row = desktopDb().read("SELECT * FROM [ImportFile] WHERE " + condition + " ORDER BY [UI]", values);
    QList<ImportFileRecord> entries;
    while (row.next())
        entries.append({row.text(u"SHORTFILE"),
                        row.text(u"PATH"),
                        row.text(u"UI").trimmed(),
                        row.text(u"TRANSID"),
                        row.boolean(u"COMPLIANT"),
                        row.text(u"COMMENTS"),
                        row.text(u"ACTION"),
                        row.text(u"DWGNO"),
                        row.text(u"SHEETNO"),
                        row.text(u"REVD"),
                        row.text(u"TITLE"),
                        row.text(u"TYPED").split(' ', Qt::SkipEmptyParts),
                        {row.text(u"FDWGNO"), row.text(u"FSHEETNO"), row.text(u"FDBSOURCE")},
                        row.boolean(u"PROPOSED"),
                        row.boolean(u"RESTRICTED"),
                        row.boolean(u"OURTITLE"),
                        row.text(u"FILEMARK")});
    // The keys are numbers kept as text: 9 was received before 10.
    std::ranges::stable_sort(entries, {},
                             [](const ImportFileRecord& entry) { return entry.StagingKey.size(); });
    return entries;
}

}  // namespace

QString ImportFileRecord::file() const {
    return PATH.isEmpty() ? SHORTFILE : fnAddBackslash(PATH) + SHORTFILE;
}

QString ImportFileRecord::markNow() const {
    if (!files::exists(file())) return {};
    // Memory sticks keep local time, which differs by such steps in summer and elsewhere.
    constexpr qint64 quarterOfAnHour = 15 * 60 * 1000;
    return QString("%1 %2")
        .arg(files::size(file()))
        .arg(files::modified(file()).toMSecsSinceEpoch() % quarterOfAnHour);
}

void ImportFileRecord::describe(const DocRecord& record) {
    constexpr qsizetype most = 255;  // no more is staged, whatever a sender has written
    DWGNO = fnSafeTrim(record.DWGNO).left(most);
    SHEETNO = fnSafeTrim(record.SHEETNO).left(most);
    REVD = fnSafeTrim(record.REVDESCRIPTION).section('~', 0, 0).left(most);
    TITLE = fnSafeTrim(record.TITLE).left(most);
}

void completeStaging() {
    using database::Type;
    addMissingFields("DESKTOP", "ImportFile",
                     {{"TYPED", Type::Memo},
                      {"PROPOSED", Type::Boolean},
                      {"RESTRICTED", Type::Boolean},
                      {"OURTITLE", Type::Boolean},
                      {"FILEMARK", Type::Text, 50}});
}

std::optional<DocRecord> ReadImportRec(const QString& key) {
    auto row = desktopDb().read("SELECT * FROM [ImportMain] WHERE " + ofKey, {key, glb_strDataSetName});
    if (!row.next()) return {};
    DocRecord record;
    for (int column = 0; column < row.columns(); ++column)
        if (const DocField* member = memberFor(row.name(column)); member && !row.null(column))
            member->set(record, row.value(column));
    record.TIMETAKEN = 0;
    record.DBSOURCE = "IMPORT";
    record.DWGFILE = fnSafeTrim(record.FILEDESC) + fnSafeTrim(record.EXT);
    return record;
}

void SaveImportRec(const QString& key, const DocRecord& record) {
    QStringList unchanged = {"ARCHIVE", "CHECKED", "VOLUME"};
    if (fnSafeTrim(record.SCALE).isEmpty()) unchanged += "SCALE";
    RecordSet rows = rowToWrite("ImportMain", key);
    for (const database::Column& column : rows.columns())
        if (const DocField* member = memberFor(column.name); member && !unchanged.contains(member->name))
            rows.set(column.name, storedValue(column, *member, record));
    rows.update();
}

void DeleteImportRec(const QString& key) {
    const auto entry = ReadFileEntry(key);
    database::Transaction both(desktopDb());
    desktopDb().execute("DELETE FROM [ImportMain] WHERE " + ofKey, {key, glb_strDataSetName});
    desktopDb().execute("DELETE FROM [ImportFile] WHERE " + ofKey, {key, glb_strDataSetName});
    both.commit();
    if (entry) quietly([&] { removeIfImported(entry->PATH); });
}

std::optional<ImportFileRecord> ReadFileEntry(const QString& key) {
    const QList<ImportFileRecord> found = entriesWhere(ofKey, {key, glb_strDataSetName});
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

void SaveFileEntry(const ImportFileRecord& entry) {
    if (entry.TRANSID.trimmed().isEmpty())
        throw Failure("The inbound transmittal has no ID", failures::invalidArgument);
    RecordSet rows = rowToWrite("ImportFile", entry.StagingKey);
    rows.set({{u"SHORTFILE", entry.SHORTFILE},
              {u"PATH", entry.PATH.trimmed()},
              {u"COMMENTS", entry.COMMENTS},
              {u"ACTION", entry.ACTION.trimmed()},
              {u"COMPLIANT", entry.COMPLIANT},
              {u"DWGNO", entry.DWGNO.trimmed()},
              {u"SHEETNO", entry.SHEETNO.trimmed()},
              {u"REVD", entry.REVD.trimmed()},
              {u"TITLE", entry.TITLE.trimmed()},
              {u"TYPED", entry.typed.join(' ')},
              {u"TRANSID", entry.TRANSID.trimmed()},
              {u"FDWGNO", entry.folder.DWGNO},
              {u"FSHEETNO", entry.folder.SHEETNO},
              {u"FDBSOURCE", entry.folder.DBSOURCE},
              {u"PROPOSED", entry.proposed},
              {u"RESTRICTED", entry.restricted},
              {u"OURTITLE", entry.titledByOurs},
              {u"FILEMARK", entry.fileMark}});
    rows.update();
}

QList<ImportFileRecord> stagedFiles(const QString& transmittal) {
    if (transmittal.isEmpty()) return entriesWhere(ofDataSet, {glb_strDataSetName});
    return entriesWhere("[TRANSID] = ? AND " + ofDataSet, {transmittal, glb_strDataSetName});
}

bool sharesName(const ImportFileRecord& one, const ImportFileRecord& other) {
    // A package may have the name of the sheet that lists what it holds.
    return !isPackage(one.SHORTFILE) && !isPackage(other.SHORTFILE) &&
           values::same(baseOnArrival(one.file()), baseOnArrival(other.file()));
}

QList<ImportFileRecord> stagedBeside(const ImportFileRecord& entry) {
    QList<ImportFileRecord> found =
        entriesWhere("[TRANSID] = ? AND [DWGNO] = ? AND [SHEETNO] = ? AND " + ofDataSet,
                     {entry.TRANSID, entry.DWGNO, entry.SHEETNO, glb_strDataSetName});
    found.removeIf([&](const ImportFileRecord& other) {
        return other.StagingKey == entry.StagingKey || !sharesName(other, entry);
    });
    return found;
}

void saveStaged(const ImportFileRecord& entry, const DocRecord& record) {
    database::Transaction both(desktopDb());
    SaveImportRec(entry.StagingKey, record);
    SaveFileEntry(entry);
    both.commit();
}
