#include "workflow/store.h"

#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/text.h"
#include "startup/user_directory.h"

namespace {

using Columns = QList<std::pair<QString, QVariant>>;

void saveRow(const QString& tableName, const Columns& key, const Columns& rest) {
    const auto listed = [](const Columns& columns, const QString& form, const QString& separator) {
        QStringList items;
        for (const auto& column : columns) items.append(form.arg(column.first));
        return items.join(separator);
    };
    const auto valuesOf = [](const Columns& columns) {
        database::Values values;
        for (const auto& column : columns) values.append(column.second);
        return values;
    };
    const BorrowedTable table(tableName, "CRVDB");
    const QString where = " WHERE " + listed(key, "[%1] = ?", " AND ");
    const Columns all = rest + key;
    if (table->value("SELECT count(*) FROM " + table.quoted() + where, valuesOf(key)).toInt() > 0)
        table->execute("UPDATE " + table.quoted() + " SET " + listed(rest, "[%1] = ?", ",") + where,
                       valuesOf(all));
    else
        table->execute("INSERT INTO " + table.quoted() + " (" + listed(all, "[%1]", ",") + ") VALUES (" +
                           QStringList(all.size(), "?").join(',') + ')',
                       valuesOf(all));
}

WorkflowDocRecord docOf(const database::Reader& row) {
    const auto word = [&](QStringView column) { return fnSafeTrim(row.text(column)); };
    return {word(u"DocId"),
            word(u"Workflow"),
            word(u"WorkPath"),
            word(u"Type"),
            row.boolean(u"Complete"),
            row.boolean(u"Rejected"),
            word(u"Waiting"),
            word(u"WorkflowState"),
            word(u"ComApply"),
            word(u"ComReject"),
            word(u"Document"),
            word(u"RedlineDoc"),
            row.date(u"LastAction"),
            word(u"SubMit"),
            row.date(u"DateSubMit"),
            word(u"LinkDoc"),
            row.boolean(u"TesserEnabled"),
            word(u"WORKPATHPOS")};
}

QString counterOf(const QString& type) {
    if (values::same(type, workflow::issueNote)) return "ISSUENO";
    if (values::same(type, workflow::changeRequest)) return "CHANGEREQ";
    if (values::same(type, workflow::changeNote)) return "CHANGENOTE";
    throw Failure("There is no counter for workflow documents of type \"" + type + '"');
}

}  // namespace

std::optional<WorkflowDefinition> ReadWorkFlowDef(const QString& name) {
    if (name.isEmpty()) return {};
    const BorrowedTable table("WORKFLOWS", "CRVDB");
    auto row = table->read(
        "SELECT [Description],[Prepath],[Postpath],[Supervisor] FROM " + table.quoted() + " WHERE [NAME] = ?",
        {name});
    if (!row.next()) return {};
    return WorkflowDefinition{fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), fnSafeTrim(row.text(2)),
                              fnSafeTrim(row.text(3))};
}

QList<WorkflowStateRecord> vmReadWorkFlowPath(const QString& path) {
    const BorrowedTable table("WORKFLOWPATHS", "CRVDB");
    auto row = table->read(
        "SELECT [NAME],[StateName],[StatePos],[StateSignGroup],[Notify],[AutoUpstate],[PROMPTDAYS],"
        "[TIMESPANDAYS] FROM " +
            table.quoted() + " WHERE [NAME] = ? ORDER BY [StatePos]",
        {path});
    QList<WorkflowStateRecord> states;
    while (row.next())
        states.append({fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), qint16(row.integer(2)),
                       fnSafeTrim(row.text(3)), fnSafeTrim(row.text(4)), row.boolean(5),
                       qint16(row.integer(6)), qint16(row.integer(7))});
    return states;
}

std::optional<WorkflowDocRecord> vmReadWorkFlowDoc(const QString& id) {
    if (id.isEmpty()) return {};
    const auto found = readWorkFlowDocs(columnIs("DocId", id), "[DocId]");
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

QList<WorkflowDocRecord> readWorkFlowDocs(const Condition& condition, const QString& order) {
    const BorrowedTable table("WORKFLOWDOCS", "CRVDB");
    auto row = table->read("SELECT * FROM " + table.quoted() +
                               (condition.isEmpty() ? QString() : " WHERE " + condition.text) +
                               (order.isEmpty() ? QString() : " ORDER BY " + order),
                           condition.values);
    QList<WorkflowDocRecord> docs;
    while (row.next()) docs.append(docOf(row));
    return docs;
}

QList<WorkflowEntryRecord> vmReadWorkFlowEntries(const QString& id) {
    QList<WorkflowEntryRecord> entries;
    {
        const BorrowedTable table("WORKFLOWENTRIES", "CRVDB");
        auto row = table->read("SELECT [SignBy],[Position],[SignDate],[Comment],[Signed],[StateName] FROM " +
                                   table.quoted() + " WHERE [DocId] = ? ORDER BY [Position]",
                               {id});
        while (row.next())
            entries.append({id, fnSafeTrim(row.text(0)), qint32(row.integer(1)), row.date(2), row.text(3),
                            fnSafeTrim(row.text(4)), fnSafeTrim(row.text(5))});
    }
    for (WorkflowEntryRecord& entry : entries) entry.SignByType = GetUserType(entry.SignBy);
    return entries;
}

std::optional<WorkflowNote> readNote(const QString& id) {
    const auto doc = vmReadWorkFlowDoc(id);
    if (!doc) return {};
    return WorkflowNote{*doc, vmReadWorkFlowEntries(doc->DocId)};
}

void vmSaveWorkFlowDoc(const WorkflowDocRecord& doc) {
    saveRow("WORKFLOWDOCS", {{"DocId", doc.DocId}},
            {{"Workflow", doc.Workflow},
             {"WorkPath", doc.WorkPath},
             {"Type", doc.Type},
             {"Complete", doc.Complete},
             {"Rejected", doc.Rejected},
             {"Waiting", QString(fnSafeTrim(doc.Waiting) + ' ')},
             {"WorkflowState", doc.WorkflowState.isEmpty() ? workflow::pending : doc.WorkflowState},
             {"ComApply", doc.ComApply},
             {"ComReject", doc.ComReject},
             {"Document", doc.Document},
             {"RedlineDoc", doc.RedlineDoc},
             {"LastAction", doc.LastAction},
             {"SubMit", doc.SubMit},
             {"DateSubMit", doc.DateSubMit},
             {"LinkDoc", doc.LinkDoc},
             {"TesserEnabled", doc.TesserEnabled},
             {"WORKPATHPOS", doc.WorkPathPos}});
}

void vmSaveWorkFlowEntry(const WorkflowEntryRecord& entry) {
    saveRow("WORKFLOWENTRIES", {{"DocId", entry.DocId}, {"Position", entry.Position}},
            {{"SignBy", entry.SignBy},
             {"SignDate", entry.SignDate},
             {"Comment", entry.Comment},
             {"Signed", entry.Signed},
             {"StateName", entry.StateName}});
}

void saveNote(const WorkflowNote& note) {
    vmSaveWorkFlowDoc(note.doc);
    for (const WorkflowEntryRecord& entry : note.entries) vmSaveWorkFlowEntry(entry);
}

void DeleteWorkFlowDoc(const QString& id) {
    const BorrowedTable entries("WORKFLOWENTRIES", "CRVDB"), docs("WORKFLOWDOCS", "CRVDB");
    database::Transaction whole(*docs);
    entries->execute("DELETE FROM " + entries.quoted() + " WHERE [DocId] = ?", {id});
    docs->execute("DELETE FROM " + docs.quoted() + " WHERE [DocId] = ?", {id});
    whole.commit();
}

QString nextNoteNumber(const QString& type, const QString& prefix) {
    QString id;
    do {
        id = (prefix.isEmpty() ? QString() : prefix + '-') + GetNumber(counterOf(type));
    } while (vmReadWorkFlowDoc(id));
    return id;
}
