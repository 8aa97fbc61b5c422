#include "transmittals/inbound/delivery.h"

#include "config/doc_value.h"
#include "config/field_defs.h"
#include "config/state.h"
#include "docfiles/doc_properties.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/text.h"
#include "lifecycle/import/common_description.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "startup/visible_projects.h"
#include "transmittals/inbound/rows.h"

namespace {

/// A hint, and the register, name a drawing by its whole number: A-101-B, which isn't one for the next
/// revision.
QString withoutItsRevision(const QString& number) {
    for (const char* source : {"MAIN", "ARCH"}) {
        const BorrowedTable documents("NEWMAIN", source);
        auto row = documents->read(
            "SELECT [REVDESCRIPTION] FROM " + documents.quoted() + " WHERE [DWGNO] = ?", {number});
        if (row.next()) return withoutLegend(number, row.text(0));
    }
    return number;
}

}  // namespace

bool Delivery::SelectInXmitDocRow(int row) {
    if (row < 0 || row >= m_rows.size()) return false;
    if (!files::exists(m_rows.at(row).file())) {
        tell("Document file not found");
        return false;
    }
    const auto record = ReadImportRec(m_rows.at(row).StagingKey);
    if (!record) return false;
    m_selected = Selected{row, *record};
    const QString before = m_rows.at(row).COMMENTS;
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
    if (clashesOtherwise(row, before)) chooseAgain(row);
    return true;
}

PropertySheet Delivery::selectedProperties() const {
    static const QStringList fixed = {"PARTNO", "DWGNO", "ISSUEBY",  "ISSUEDATE",
                                      "REV",    "REVD",  "FILEDESC", ""};
    if (!m_selected) return {};
    PropertySheet sheet = documentProperties(m_selected->record, DetailFields::Main);
    for (const Property& row : documentProperties(m_selected->record, DetailFields::File))
        if (row.required) sheet.append(row);
    const DocRecord& record = m_selected->record;
    const bool unfit = !objectionToKey(record.DWGNO, record.SHEETNO).isEmpty();
    for (Property& row : sheet) {
        const QString key = row.key.trimmed().toUpper();
        // Without what is required, or with a number that none can have, the document could never be
        // imported.
        row.locked =
            fixed.contains(key) && !(row.required && row.value.isEmpty()) && !(unfit && key == u"DWGNO");
        if (key == u"ISSUE") row.choices = [] { return LoadIssueList(IssueLevels::All); };
        if (key == u"DSIZE" || key == u"BASEDOC")
            row.choices = [] { return LoadBaseDocList(Entries::Enabled) << "[IMPORT]"; };
    }
    // Of "Ground floor.pdf" the number is a guess, and nobody can change it any more once it is registered.
    const QString shortNumber = "SHORTDWGNO";
    if (const Property* whole = findProperty(sheet, "DWGNO"); whole && !findProperty(sheet, shortNumber))
        sheet.insert(
            whole - sheet.constData() + 1,
            {.key = shortNumber,
             .label = GetFieldDefByName(shortNumber).value_or(FieldDef{.FieldLabel = "Number"}).FieldLabel,
             .value = docText(shortNumber)(m_selected->record),
             .length = 30});
    return sheet;
}

void Delivery::editSelected(const QString& key, const QString& value) {
    if (!m_selected) return;
    const int row = m_selected->row;
    DocRecord record = m_selected->record;
    ImportFileRecord entry = m_rows.at(row);
    if (key.startsWith(u"SHORTDWG", Qt::CaseInsensitive)) {
        const QString number = withoutItsRevision(numberAsTyped(value));
        record.DWGNO = number.isEmpty() ? QString() : number + '/' + fnSafeTrim(record.REVDESCRIPTION);
        if (!entry.typed.contains("DWGNO")) entry.typed += "DWGNO";
    } else {
        const DocField* field = memberOfField(key);
        if (field && field->name == u"REVDESCRIPTION" && !fnSafeTrim(record.DWGNO).isEmpty())
            record.DWGNO = numberAt(fnSafeTrim(record.DWGNO), fnSafeTrim(record.REVDESCRIPTION), value);
        if (SetDocValue(record, key, value) && !entry.typed.contains(field->name.toString()))
            entry.typed += field->name.toString();
    }
    entry.describe(record);
    const bool isAnother = sheetOf(entry) != sheetOf(m_rows.at(row));
    const QStringList companions = isAnother ? comingWith(row) : QStringList();
    if (isAnother) {
        // A solution was chosen for one clash, and must not be applied to another document.
        entry.ACTION.clear();
        // It may be one of ours, which nobody has to describe again.
        if (values::same(record.PROJECT, temporaryProject)) record.PROJECT.clear();
        if (!m_application && !values::same(numberOf(entry), numberOf(m_rows.at(row))))
            describeAnew(record, m_selected->record, entry);
        else if (!m_application)
            entry.titledByOurs |= describeByOurs(record);
        if (fnSafeTrim(record.PROJECT).isEmpty()) record.PROJECT = temporaryProject;
    }
    saveStaged(entry, record);
    m_rows[row] = entry;
    numberAlike(companions, record);
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
    solveAnewInProject(row, key, entry.COMMENTS);
    if (isAnother) checkRepeatsAgain();
}

void Delivery::chooseSolution(const QString& solution) {
    if (!m_selected) return;
    const int row = m_selected->row;
    ImportFileRecord entry = m_rows.at(row);
    const bool wasCancelled = isCancelled(entry);
    entry.ACTION = solution;
    SaveFileEntry(entry);
    m_rows[row] = entry;
    m_ticksByHand.remove(entry.StagingKey);
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
    if (isCancelled(entry) == wasCancelled) return;
    for (int other = row + 1; other < m_rows.size(); ++other)
        if (sheetOf(m_rows.at(other)) == sheetOf(entry)) CheckInXmitDocRow(other, repeatsEarlierRow(other));
}
