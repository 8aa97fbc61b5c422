#include "transmittals/inbound/delivery.h"

#include <QSet>

#include "config/doc_value.h"
#include "config/field_defs.h"
#include "config/state.h"
#include "docfiles/doc_properties.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "lifecycle/create/import_check.h"
#include "lifecycle/create/register_document.h"
#include "platform/ask/afterwards.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/visible_projects.h"
#include "transmittals/inbound/import_document.h"

namespace {

const QString ok = QStringLiteral("Ok"), repeats = QStringLiteral("Doc No already exists in list"),
              comesAlong = QStringLiteral("Comes along with "),
              packed = QStringLiteral("A package: select it by itself to list its documents");

/// Alike for the rows of one transmittal that would become the same sheet.
QString sheetOf(const ImportFileRecord& entry) {
    return entry.TRANSID + '\n' + matchKey(entry.DWGNO, entry.SHEETNO);
}

/// Nobody wants it: another file of its drawing may take its place.
bool isCancelled(const ImportFileRecord& entry) {
    return entry.ACTION == solutions::cancel;
}

/// Alike for all revisions of a drawing.
QString numberOf(const ImportFileRecord& entry) {
    return entry.DWGNO.chopped(legendAtEnd(entry.DWGNO, entry.REVD));
}

/// Alike for all revisions of a sheet.
QString drawingOf(const ImportFileRecord& entry) {
    return matchKey(numberOf(entry), entry.SHEETNO);
}

/// The staging keys. Of several revisions of a sheet the later one is to replace the earlier one, whichever
/// stands first in the list: 10 does before 9.
QStringList inOrderOfRevisions(const QList<ImportFileRecord>& entries) {
    QStringList keys;
    QHash<QString, QList<qsizetype>> drawings;
    for (const ImportFileRecord& entry : entries) {
        drawings[drawingOf(entry)] += keys.size();
        keys += entry.StagingKey;
    }
    for (const QList<qsizetype>& places : std::as_const(drawings)) {
        if (places.size() < 2) continue;
        const auto first = ReadImportRec(keys.at(places.first()));
        const RevisionOrder order(first ? first->DRAWINGREGISTER : QString());
        QList<const ImportFileRecord*> revisions;
        for (const qsizetype place : places) {
            qsizetype at = revisions.size();
            while (at > 0 && order.legends(entries.at(place).REVD, revisions.at(at - 1)->REVD) < 0) --at;
            revisions.insert(at, &entries.at(place));
        }
        for (qsizetype at = 0; at < places.size(); ++at) keys[places.at(at)] = revisions.at(at)->StagingKey;
    }
    return keys;
}

}  // namespace

QString CheckMinimumData(const DocRecord& record) {
    QStringList empty;
    bool hasProject = true;
    if (fnSafeTrim(record.DWGNO).isEmpty())
        empty.append(GetFieldDefByName("DWGNO").value_or(FieldDef{.FieldLabel = "Number"}).FieldLabel);
    for (const FieldDef& field : std::as_const(glb_FieldDefs)) {
        if (!field.FieldRequired || !field.FieldEnabled) continue;
        const DocText text = docText(field.FieldName);  // without a number the others still count
        const QString value = text ? text(record) : QString();
        if (value.isEmpty() && !empty.contains(field.FieldLabel)) empty.append(field.FieldLabel);
        hasProject &= !values::same(value, temporaryProject);
    }
    if (!empty.isEmpty()) return "Minimum data not entered: " + empty.join(", ");
    return hasProject ? ok : "Invalid Project";
}

void Delivery::LoadInXmitDocList() {
    // First, so that a failure leaves no rows of another transmittal under this header.
    m_selected.reset();
    m_rows.clear();
    m_rows = stagedFiles(m_header.TransID);
}

bool Delivery::isTicked(int row) const {
    return m_ticksByHand.value(m_rows.at(row).StagingKey, m_rows.at(row).COMPLIANT);
}

void Delivery::toggleTick(int row) {
    if (const QString& comment = m_rows.at(row).COMMENTS; comment.startsWith(comesAlong))
        return tell(comment);
    m_ticksByHand.insert(m_rows.at(row).StagingKey, !isTicked(row));
}

bool Delivery::hasLostItsFile(int row) const {
    return row >= 0 && row < m_rows.size() && !files::exists(m_rows.at(row).file());
}

void Delivery::removeLostRow(int row) {
    if (!hasLostItsFile(row)) return;
    const ImportFileRecord entry = m_rows.at(row);
    if (!ask::confirmed("Document file not found\r\n" + entry.file() + "\r\nRemove it from the list ?",
                        ask::Icon::Question, ask::productName, 2))
        return;
    DeleteImportRec(entry.StagingKey);
    LoadInXmitDocList();
    CheckInXmitDocList();  // a later row may have been its duplicate
}

int Delivery::comingAlong() const {
    return int(std::ranges::count_if(
        m_rows, [](const ImportFileRecord& entry) { return entry.COMMENTS.startsWith(comesAlong); }));
}

bool Delivery::repeatsEarlierRow(int row) const {
    const QString sheet = sheetOf(m_rows.at(row));
    return std::any_of(m_rows.begin(), m_rows.begin() + row, [&](const ImportFileRecord& other) {
        return !isCancelled(other) && sheetOf(other) == sheet;
    });
}

/// Senders give a drawing as several files of one name, such as .DWG and .PDF. The first becomes the
/// document, and the others come along.
QString Delivery::bringerOf(int row) const {
    const ImportFileRecord& entry = m_rows.at(row);
    if (!entry.ACTION.isEmpty()) return {};
    const auto brings = [&](const ImportFileRecord& other) {
        return !isCancelled(other) && sharesName(other, entry) && sheetOf(other) == sheetOf(entry);
    };
    const auto end = m_rows.begin() + row, found = std::find_if(m_rows.begin(), end, brings);
    return found == end ? QString() : found->SHORTFILE;
}

QStringList Delivery::comingWith(int row) const {
    QStringList keys;
    for (int other = row + 1; other < m_rows.size(); ++other)
        if (sharesName(m_rows.at(other), m_rows.at(row)) && bringerOf(other) == m_rows.at(row).SHORTFILE)
            keys += m_rows.at(other).StagingKey;
    return keys;
}

void Delivery::numberAlike(const QStringList& keys, const DocRecord& document) {
    for (ImportFileRecord& entry : m_rows) {
        auto record = keys.contains(entry.StagingKey) ? ReadImportRec(entry.StagingKey) : std::nullopt;
        if (!record) continue;
        record->DWGNO = document.DWGNO;
        record->SHEETNO = document.SHEETNO;
        record->REVDESCRIPTION = document.REVDESCRIPTION;
        entry.describe(*record);
        saveStaged(entry, *record);
    }
}

void Delivery::CheckInXmitDocRow(int row, bool repeated) {
    ImportFileRecord entry = m_rows.at(row);
    auto record = ReadImportRec(entry.StagingKey);
    if (!record) return;
    // A sender's sheet "1" is the "01" that the drawing has here.
    const QString sheet = sheetAsWritten(record->DWGNO, record->REVDESCRIPTION, record->SHEETNO);
    if (sheet != std::exchange(record->SHEETNO, sheet)) SaveImportRec(entry.StagingKey, *record);
    entry.describe(*record);
    if (m_selected && m_selected->row == row) m_selected = Selected{row, *record};

    const QString bringer = repeated ? bringerOf(row) : QString();
    QString verdict = bringer.isEmpty() ? CheckMinimumData(*record) : comesAlong + bringer;
    // As a document it would keep what it holds from everybody.
    const bool isPacked = isPackage(entry.SHORTFILE) && entry.folder.DWGNO.isEmpty();
    if (isPacked) verdict = packed;
    bool solved = !entry.ACTION.isEmpty();
    if ((isPacked || !bringer.isEmpty()) && m_selected && m_selected->row == row)
        m_selected->solutions = {solutions::cancel};
    if (verdict == ok)
        if (const QString why = objectionToKey(entry.DWGNO, entry.SHEETNO); !why.isEmpty()) verdict = why;
    if (verdict == ok && !registeredBefore(entry, *record)) {
        record->SEEDFILE = entry.file();                      // the staged one may be cut
        const QString project = fnSafeTrim(record->PROJECT);  // a sender's may be unknown here
        // A file that was described by our drawing has its project. The delivery may be of another.
        if (!m_header.Project.isEmpty() && !entry.typed.contains("PROJECT"))
            record->PROJECT = m_header.Project;
        const auto status = subCheckImportStatus(*record);
        verdict = status ? status->status : "The registers could not be checked";
        if (verdict.isEmpty()) verdict = "A scanned document has this number, or another has this file name";
        if (status && !status->notice.isEmpty()) verdict.prepend(status->notice + "\r\n");
        if (verdict == ok && fnGetProjectPath(project).value_or(QString()).isEmpty())
            verdict = "The project " + project + " has no folder here";
        if (status && m_selected && m_selected->row == row) m_selected->solutions = status->solutions;
        solved &= !(status && status->withheld.contains(entry.ACTION));
    }
    entry.COMMENTS = verdict == ok && repeated ? repeats : verdict;
    entry.COMPLIANT = entry.COMMENTS == ok || solved;
    if (m_ticksByHand.value(entry.StagingKey)) m_ticksByHand.remove(entry.StagingKey);

    if (entry != m_rows.at(row)) SaveFileEntry(entry);
    m_rows[row] = entry;
}

void Delivery::checkRepeatsAgain() {
    for (int row = 0; row < m_rows.size(); ++row)
        if (m_rows.at(row).COMMENTS == repeats || m_rows.at(row).COMMENTS.startsWith(comesAlong))
            CheckInXmitDocRow(row, repeatsEarlierRow(row));
}

void Delivery::CheckInXmitDocList() {
    QSet<QString> above;
    for (int row = 0; row < m_rows.size(); ++row) {
        checkRow(row, above);
        showProgress(row + 1, m_rows.size());
    }
}

void Delivery::checkRow(int row, QSet<QString>& above) {
    attempt(
        "CheckInXmitDocRow:", [&] { CheckInXmitDocRow(row, above.contains(sheetOf(m_rows.at(row)))); },
        ask::Icon::Exclamation);
    if (!isCancelled(m_rows.at(row))) above.insert(sheetOf(m_rows.at(row)));
}

QSet<QString> Delivery::listedSheets() const {
    QSet<QString> sheets;
    for (const ImportFileRecord& entry : m_rows)
        if (!isCancelled(entry)) sheets.insert(sheetOf(entry));
    return sheets;
}

void Delivery::SetInXmitDocsValue(const QString& key, const QString& value) {
    qsizetype reached = 0;
    for (const ImportFileRecord& entry : std::as_const(m_rows)) {
        showProgress(reached++, m_rows.size());
        auto record = files::exists(entry.file()) ? ReadImportRec(entry.StagingKey) : std::nullopt;
        if (!record) continue;
        SetDocValue(*record, key, value);
        SaveImportRec(entry.StagingKey, *record);
    }
    CheckInXmitDocList();
}

bool Delivery::SelectInXmitDocRow(int row) {
    if (row < 0 || row >= m_rows.size()) return false;
    if (!files::exists(m_rows.at(row).file())) {
        tell("Document file not found");
        return false;
    }
    const auto record = ReadImportRec(m_rows.at(row).StagingKey);
    if (!record) return false;
    m_selected = Selected{row, *record};
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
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
        record.DWGNO = value.isEmpty() ? QString() : value + '/' + fnSafeTrim(record.REVDESCRIPTION);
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
            describeAnew(record, m_selected->record, entry.file());
        else if (!m_application)
            describeByOurs(record);
        if (fnSafeTrim(record.PROJECT).isEmpty()) record.PROJECT = temporaryProject;
    }
    saveStaged(entry, record);
    m_rows[row] = entry;
    numberAlike(companions, record);
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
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

Delivery::Counts Delivery::RunImport(Stopping stopping) {
    QList<ImportFileRecord> ticked;
    for (int row = 0; row < m_rows.size(); ++row)
        if (isTicked(row)) ticked += m_rows.at(row);
    const QStringList keys = inOrderOfRevisions(ticked);
    if (!mayRegister(false)) return {0, int(keys.size())};
    // Before the documents, so that none is logged under a transmittal that can't be found.
    SaveGridXmitIn();

    Counts counts;
    QList<ask::Message> told;
    QSet<QString> drawings;  // of which a revision has come already
    for (qsizetype at = 0; at < keys.size(); ++at) {
        if (stopping == Stopping::Allowed && stopWanted()) break;
        if (!ReadFileEntry(keys.at(at))) continue;  // it has come along with one before it
        const QString drawing =
            drawingOf(*std::ranges::find(m_rows, keys.at(at), &ImportFileRecord::StagingKey));
        ImportOutcome outcome = ImportOutcome::Failed;
        told += ask::toldBy([&] {
            attempt("ImportDocument:", [&] {
                if (stillFits(keys.at(at), !drawings.contains(drawing)))
                    outcome = ImportDocument(keys.at(at));
            });
        });
        if (outcome == ImportOutcome::Imported) drawings += drawing;
        counts.imported += outcome == ImportOutcome::Imported;
        counts.failed += outcome == ImportOutcome::Failed;
        showProgress(at + 1, keys.size());
    }
    ask::tellTogether(told);
    LoadInXmitDocList();
    checkRepeatsAgain();
    return counts;
}

/// The row before it, or a colleague, may have registered another revision since the list was checked. What
/// clashes now stays in the list, with its solutions. So does what clashes with another revision than the one
/// for which its solution was chosen, unless that came with this delivery. A file that has just come is never
/// replaced, though: the person wanted to replace the one before it.
bool Delivery::stillFits(const QString& key, bool isFirst) {
    const auto entry = std::ranges::find(m_rows, key, &ImportFileRecord::StagingKey);
    const int row = int(entry - m_rows.begin());
    if (!entry->COMPLIANT) return true;  // ticked by hand: the import says why not
    const ImportFileRecord before = *entry;
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
    if (before.COMMENTS == ok && m_rows.at(row).COMMENTS != ok) numberAnew(row);
    const ImportFileRecord& now = m_rows.at(row);
    if ((isFirst || now.ACTION == solutions::replace) && now.COMMENTS != before.COMMENTS &&
        now.COMMENTS != ok && !isCancelled(now)) {
        m_rows[row].ACTION.clear();
        CheckInXmitDocRow(row, repeatsEarlierRow(row));
        SaveFileEntry(m_rows.at(row));
    }
    return m_rows.at(row).COMPLIANT;
}

void Delivery::showProgress(qsizetype done, qsizetype all) {
    const int percent = int(100 * done / all);
    if (!m_status || std::exchange(m_percent, percent) == percent) return;
    m_status->progress(percent, done < all ? QString("%1%").arg(percent) : QString());
}

bool Delivery::stopWanted() const {
    return m_status && m_status->stopWanted();
}

void Delivery::tell(const QString& message) const {
    if (m_status) m_status->show(message);
}
