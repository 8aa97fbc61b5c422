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

/// By which the document was issued, or is to be. Other notes may only name it: one that isn't approved, or
/// that was for another path. Of several the newest counts.
WorkflowDocRecord noteOf(const DocRecord& document, const QList<WorkflowDocRecord>& notes) {
    const auto isApproved = [](const WorkflowDocRecord& note) { return note.Complete && !note.Rejected; };
    const auto path =
        std::ranges::count_if(notes, isApproved) > 1 ? workflow::issuePathOf(document) : std::nullopt;
    const auto rankOf = [&](const WorkflowDocRecord& note) {
        return isApproved(note) ? 1 + int(workflow::runsOn(note, path)) : 0;
    };
    return *std::ranges::max_element(notes, [&](const auto& one, const auto& other) {
        const int rank = rankOf(one), its = rankOf(other);
        return rank == its ? submittedBefore(one, other) : rank < its;
    });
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
    const QList<WorkflowEntryRecord> entries = notes.isEmpty()
                                                   ? QList<WorkflowEntryRecord>(1)
                                                   : vmReadWorkFlowEntries(noteOf(document, notes).DocId);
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
