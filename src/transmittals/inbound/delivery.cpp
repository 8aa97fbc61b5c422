#include "transmittals/inbound/delivery.h"

#include <QSet>

#include "config/doc_value.h"
#include "config/field_defs.h"
#include "config/state.h"
#include "docfiles/arrival.h"
#include "docfiles/incoming_files.h"
#include "docfiles/known_drawings.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "transmittals/inbound/import_document.h"
#include "transmittals/inbound/records.h"
#include "transmittals/inbound/rows.h"

namespace {

const QString repeats = QStringLiteral("Doc No already exists in list"),
              comesAlong = QStringLiteral("Comes along with "),
              packed = QStringLiteral("A package: select it without other files to list its documents");

/// Whether it goes into an application's folder.
bool isFiled(const ImportFileRecord& entry) {
    return !entry.folder.DWGNO.isEmpty();
}

/// What is wrong with the file itself, whatever its document is called. Notes in the entry which file was
/// found whole, so that a later one of that name isn't taken for it.
QString objectionToFile(ImportFileRecord& entry, bool comesAlone) {
    // It would take the place of the drawing in force. What an applicant sends stays as it came, also packed,
    // but nobody could go on with an empty file.
    const bool staysAsItCame = isFiled(entry) && files::exists(entry.file()) && files::size(entry.file()) > 0;
    const QString notArrived = comesAlone && !staysAsItCame ? whyNotArrived(entry.file()) : QString(),
                  mark = notArrived.isEmpty() ? entry.markNow() : QString();
    if (entry.fileMark.isEmpty() || !notArrived.isEmpty()) entry.fileMark = mark;
    return mark.isEmpty() || mark == entry.fileMark ? notArrived : isAnotherFile;
}

/// What the list says of a complete row, once the registers have been asked.
QString verdictOf(const std::optional<ImportStatus>& status, const QString& project) {
    if (!status) return "The registers could not be checked";
    const QString verdict = status->status.isEmpty()
                                ? "A scanned document has this number, or another has this file name"
                                : status->status;
    if (!status->notice.isEmpty()) return status->notice + "\r\n" + verdict;
    if (verdict == ok && fnGetProjectPath(project).value_or(QString()).isEmpty())
        return "The project " + project + " has no folder here";
    return verdict;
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
    if (!glb_ServerSettings.DocumentSecurity && !glb_ServerSettings.ProjectSecurity) return;
    QHash<QString, bool> isOwn;  // of each transmittal: who has listed its files knows what was said of them
    for (ImportFileRecord& entry : m_rows) {
        if (!isOwn.contains(entry.TRANSID)) {
            const auto header = entry.TRANSID == m_header.TransID ? std::optional(m_header)
                                                                  : ReadTransmittalInRec(entry.TRANSID);
            isOwn[entry.TRANSID] = header && values::same(header->ImportedBy, glb_strUserName.trimmed());
        }
        // A colleague may have gone on with them since, who may not know of the drawing.
        if (isOwn[entry.TRANSID] ? entry.titledByOurs && entry.TITLE == noTitle
                                 : entry.titledByOurs || entry.COMMENTS.contains('\n'))
            leaveHiddenTitle(entry);
    }
}

bool Delivery::isTicked(int row) const {
    return m_ticksByHand.value(m_rows.at(row).StagingKey, m_rows.at(row).COMPLIANT);
}

void Delivery::toggleTick(int row) {
    ImportFileRecord& entry = m_rows[row];
    if (entry.COMMENTS.startsWith(comesAlong)) return tell(entry.COMMENTS);
    if (entry.COMMENTS != isAnotherFile) {
        m_ticksByHand.insert(entry.StagingKey, !isTicked(row));
        return;
    }
    m_ticksByHand.remove(entry.StagingKey);
    entry.fileMark = entry.markNow();
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
}

bool Delivery::hasLostItsFile(int row) const {
    return row >= 0 && row < m_rows.size() && !files::exists(m_rows.at(row).file());
}

void Delivery::removeLostRow(int row) {
    if (!hasLostItsFile(row)) return;
    const ImportFileRecord entry = m_rows.at(row);
    if (!ask::confirmed(
            "Document file not found\r\n" + legibleName(entry.file()) + "\r\nRemove it from the list ?",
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
    if (!entry.ACTION.isEmpty() || isMissingPlot(entry.file())) return {};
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
    const AsksOnce once;
    ImportFileRecord entry = m_rows.at(row);
    auto record = ReadImportRec(entry.StagingKey);
    if (!record) return;
    // A sender's sheet "1" is the "01" that the drawing has here.
    const QString sheet = sheetAsWritten(record->DWGNO, record->REVDESCRIPTION, record->SHEETNO);
    if (sheet != std::exchange(record->SHEETNO, sheet)) SaveImportRec(entry.StagingKey, *record);
    entry.describe(*record);
    const bool isSelected = m_selected && m_selected->row == row;
    if (isSelected) m_selected = Selected{row, *record};

    const QString bringer = repeated ? bringerOf(row) : QString(),
                  objection = objectionToFile(entry, bringer.isEmpty());
    bool solved = !entry.ACTION.isEmpty() && (objection.isEmpty() || isCancelled(entry));
    QString hint, verdict = objection;
    // As a document it would keep what it holds from everybody.
    if (verdict.isEmpty() && isPackage(entry.SHORTFILE) && !isFiled(entry)) verdict = packed;
    if (verdict.isEmpty() && !bringer.isEmpty()) verdict = comesAlong + legibleName(bringer);
    if (!verdict.isEmpty() && isSelected) m_selected->solutions = {solutions::cancel};

    if (verdict.isEmpty()) verdict = CheckMinimumData(*record);
    if (verdict == ok)
        if (const QString why = objectionToKey(entry.DWGNO, entry.SHEETNO); !why.isEmpty()) verdict = why;
    if (verdict == ok && !registeredBefore(entry, *record)) {
        record->SEEDFILE = entry.file();                      // the staged one may be cut
        const QString project = fnSafeTrim(record->PROJECT);  // a sender's may be unknown here
        // A file that was described by our drawing has its project. The delivery may be of another.
        if (!m_header.Project.isEmpty() && !entry.typed.contains("PROJECT"))
            record->PROJECT = m_header.Project;
        const auto status = subCheckImportStatus(*record, entry.folder, entry.typed, entry.TRANSID);
        if (isFiled(entry) && status && status->status != ok && numberAnew(row)) return;
        verdict = verdictOf(status, project);
        if (status) {
            hint = status->hint;
            solved &= !status->withheld.contains(entry.ACTION);
            if (isSelected) m_selected->solutions = status->solutions;
        }
    }
    entry.COMMENTS = verdict == ok && repeated ? repeats : verdict;
    if (entry.COMMENTS == ok && !hint.isEmpty()) entry.COMMENTS += ". " + hint;
    entry.COMPLIANT = isOk(entry) || solved;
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
    const QList<ImportFileRecord> before = m_rows;
    qsizetype reached = 0;
    for (const ImportFileRecord& entry : std::as_const(m_rows)) {
        showProgress(reached++, m_rows.size());
        auto record = files::exists(entry.file()) ? ReadImportRec(entry.StagingKey) : std::nullopt;
        if (!record) continue;
        SetDocValue(*record, key, value);
        SaveImportRec(entry.StagingKey, *record);
    }
    CheckInXmitDocList();
    for (int row = 0; row < m_rows.size(); ++row) solveAnewInProject(row, key, before.at(row).COMMENTS);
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
