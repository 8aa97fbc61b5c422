#include "workflow/title_keys.h"

#include <QRegularExpression>
#include <algorithm>

#include "foundation/text.h"
#include "workflow/lists.h"
#include "workflow/signed_by.h"
#include "workflow/store.h"

namespace {

constexpr int leastSlots = 11;

struct TitleSignature {
    QString by = ".", date = ".", note = ".";
};

TitleSignature signatureOf(const WorkflowEntryRecord& entry) {
    if (!entry.isSigned()) return {};
    static const QRegularExpression lineBreaks("[\r\n]+");
    const QString note = QString(entry.Comment).replace(lineBreaks, " ").trimmed();
    return {entry.SignBy, values::format(entry.SignDate, u"dd-mm-yyyy"),
            note.isEmpty() ? QString(".") : note};
}

/// The newest note comes last, and behind those that aren't approved: they may name a document that was
/// issued by another one.
bool comesBefore(const WorkflowDocRecord& one, const WorkflowDocRecord& other) {
    const auto isApproved = [](const WorkflowDocRecord& note) { return note.Complete && !note.Rejected; };
    return isApproved(one) == isApproved(other) ? submittedBefore(one, other) : isApproved(other);
}

QStringList linesOf(const QString& suffix, const TitleSignature& signature) {
    return {"WFBY" + suffix, signature.by,      "WFDATE" + suffix,
            signature.date,  "WFNOTE" + suffix, signature.note};
}

}  // namespace

QStringList workflowTitleLines(const DocRecord& document, bool firstRevision) {
    QList<WorkflowDocRecord> notes = workflow::notesThatCount(document);
    notes.removeIf([](const WorkflowDocRecord& note) { return !note.is(workflow::issueNote); });
    // Without a note a title block still finds all its keys, as if there were one unsigned entry.
    const QList<WorkflowEntryRecord> entries =
        notes.isEmpty()
            ? QList<WorkflowEntryRecord>(1)
            : vmReadWorkFlowEntries(std::max_element(notes.cbegin(), notes.cend(), comesBefore)->DocId);
    if (entries.isEmpty()) return {};

    QStringList lines;
    for (qsizetype slot = 0; slot < entries.size(); ++slot) {
        const TitleSignature signature = signatureOf(entries[slot]);
        lines += linesOf(QString::number(slot),
                         {signature.by, signature.date, fnSanitiseText(signature.note, false, false)});
        if (slot == 0) lines += linesOf("FIRST", signature);
        if (slot < entries.size() - 1) continue;
        lines += linesOf("LAST", signature);
        if (firstRevision && entries[slot].isSigned()) lines += linesOf("LAST-ORIGINAL", signature);
    }
    for (qsizetype slot = entries.size(); slot < leastSlots; ++slot)
        lines += linesOf(QString::number(slot), {});
    return lines;
}
