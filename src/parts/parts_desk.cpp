#include "parts/parts_desk.h"

#include "desktop/desk_documents.h"
#include "desktop/list_loading.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "parts/catalogue.h"
#include "parts/lookup_tables.h"
#include "parts/lookups.h"
#include "parts/part_properties.h"
#include "register/trays.h"
#include "startup/access_rights.h"

namespace {

constexpr qsizetype atOnce = 1000;

database::Connection& withDeskTable() {
    database::Connection& desk = desktopDb();
    if (!desk.catalogue().table("PARTSEARCH"))
        desk.catalogue().createTable("PARTSEARCH", {{"PARTNO", database::Type::Text, 30},
                                                    {"DBSOURCE", database::Type::Text, 30},
                                                    {"SELECTED", database::Type::Boolean}});
    return desk;
}

struct Entry {
    QString partNo;
    bool ticked = false;
};

QList<Entry> readDesk(const Condition& which = {}) {
    auto row = withDeskTable().read("SELECT [PARTNO],[SELECTED] FROM [PARTSEARCH]" +
                                        (which.isEmpty() ? QString() : " WHERE " + which.text) +
                                        " ORDER BY [PARTNO]",
                                    which.values);
    QList<Entry> entries;
    while (row.next()) {
        const QString partNo = fnSafeTrim(row.text(0));
        if (entries.isEmpty() || !values::same(entries.last().partNo, partNo))
            entries.append({partNo, row.boolean(1)});
    }
    return entries;
}

void addAll(const QStringList& partNos, const QString& source) {
    QSet<QString> present;
    for (const Entry& entry : readDesk()) present.insert(matchKey(entry.partNo));
    database::Transaction whole(desktopDb());
    for (const QString& partNo : partNos) {
        if (partNo.isEmpty() || present.contains(matchKey(partNo))) continue;
        present.insert(matchKey(partNo));
        desktopDb().execute("INSERT INTO [PARTSEARCH] ([PARTNO],[DBSOURCE],[SELECTED]) VALUES (?,?,?)",
                            {partNo, source.isEmpty() ? "MAIN" : source, false});
    }
    whole.commit();
}

/// The rows to show. The numbers of the others are added to `unwanted`.
QList<PartDeskRow> rowsFor(const QList<Entry>& entries, QStringList& unwanted) {
    QStringList partNos;
    for (const Entry& entry : entries) partNos.append(entry.partNo);
    const QHash<QString, QStringList> parts = partColumns(partNos, {"PARTNO", "DESC"});
    const QHash<QString, PartDocument> drawings = documentsOfParts(partNos, Among::KnownToUser);
    QList<PartDeskRow> rows;
    for (const Entry& entry : entries) {
        const QString key = matchKey(entry.partNo);
        const PartDocument drawing = drawings.value(key);
        const QStringList part = parts.value(key, {entry.partNo, QString()});
        const bool exists = parts.contains(key) || drawings.contains(key);
        if (exists && maySeeStatus(drawing.status))
            rows.append({{.PartNo = part[0], .DESC = part[1]}, drawing.document, entry.ticked});
        else
            unwanted.append(entry.partNo);
    }
    return rows;
}

void load(const std::function<void(const QList<PartDeskRow>&)>& add) {
    ListLoading loading("parts");
    const QList<Entry> entries = readDesk();
    const std::optional<qsizetype> count = loading.howMany(entries.size());
    if (!count) return;
    loading.begin(*count);
    for (qsizetype done = 0; done < *count && !loading.stops();) {
        const QList<Entry> some = entries.mid(done, std::min(atOnce, *count - done));
        QStringList unwanted;
        add(rowsFor(some, unwanted));
        for (const QString& partNo : unwanted) removeFromDesk(partsDesk, partNo);
        done += some.size();
        loading.reached(done);
    }
    loading.finish();
}

Condition conditionFor(const Criterion& criterion) {
    const PartField* field = partField(criterion.field);
    if (!field) throw Failure("Parts have no field " + criterion.field);
    const QString value = criterion.value.trimmed();
    const bool picked =
        partChoices(field->column) || (field->column.startsWith("USER") && criterion.type == "SELECT");
    return picked ? columnIs(field->column, value) : columnFits(field->column, '*' + value + '*');
}

}  // namespace

void AddToPartSearch(const QString& partNo, const QString& source) {
    addAll({fnSafeTrim(partNo)}, source);
}

void LoadPartDesktop(const std::function<void(const QList<PartDeskRow>&)>& add) {
    attempt(
        "An error reading search titles\r\n", [&] { load(add); }, ask::Icon::Exclamation,
        "Unable to carry out request");
}

std::optional<PartDeskRow> partDeskRow(const QString& partNo) {
    QStringList unwanted;
    const QList<PartDeskRow> rows = rowsFor(readDesk(columnIs("PARTNO", partNo)), unwanted);
    return rows.isEmpty() ? std::nullopt : std::optional(rows.first());
}

DocKey visibleDrawingOf(const QString& partNo) {
    return documentsOfParts({partNo}, Among::KnownToUser).value(matchKey(partNo)).document;
}

QList<Criterion> LoadPartSearchFields() {
    QList<Criterion> fields;
    attempt("LoadPartSearchFields:", [&] {
        for (const PartFieldDef& field : partFieldDefs())
            if (field.SEARCH) fields.append({field.Label, {}, field.Type, field.PField, field.Table});
    });
    return fields;
}

bool PartQuerySearch(const QList<Criterion>& criteria, const QString& source) {
    QStringList found;
    const bool searched = attempt("The query you tried to perform is Invalid\r\n", [&] {
        Condition wanted;
        for (const Criterion& criterion : criteria)
            if (!criterion.value.trimmed().isEmpty()) wanted = wanted && conditionFor(criterion);
        for (const PartRec& part : findParts(wanted, source)) found.append(part.PartNo);
        addAll(found, source);
    });
    showStatus(searched && found.isEmpty() ? "No matching Parts Found" : "");
    return searched && !found.isEmpty();
}

CriteriaSet partCriteria() {
    CriteriaSet parts{"PARTS", LoadPartSearchFields, {}, [](const QList<Criterion>& criteria) {
                          return PartQuerySearch(criteria);
                      }};
    for (const PartField& field : partFields())
        if (const auto choices = partChoices(field.column)) parts.lists.insert(field.column, choices);
    return parts;
}
