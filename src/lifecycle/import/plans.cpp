#include "lifecycle/import/plans.h"

#include "docfiles/arrival.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/predecessor.h"
#include "lifecycle/import/counterparts.h"
#include "platform/ask/ask.h"
#include "register/document_state.h"
#include "register/made_from.h"
#include "register/revisions.h"

namespace {

using Next = ImportPlan::Next;

/// The window that follows shows what is known of the selected document, and nothing of the file.
bool mayBeItsRevision(const DocRecord& selected, const QString& file) {
    const DocRecord named = PrepareImportRec(file);
    const auto other = latestRevisionOf(named);
    return !other || !haveOneNumber(named, *other) || haveOneNumber(*other, selected) ||
           ask::confirmed(nameToShow(file) + " has the name of another drawing, " + sheetName(*other) +
                              ".\r\nMake it the next revision of " + sheetName(selected) + " all the same ?",
                          ask::Icon::Question, ask::productName, 2);
}

}  // namespace

ImportPlan planImport(DocRecord record, const ChooseSolution& choose, const QStringList& typed) {
    record.SHEETNO = sheetAsWritten(record.DWGNO, record.REVDESCRIPTION, record.SHEETNO);
    // Until the person has chosen, a colleague may have changed what is named there.
    for (QString seen, solution;;) {
        auto status = subCheckImportStatus(record, {}, typed);
        if (!status) return {Next::Cancelled};
        if (!status->isConflict()) return planWithoutConflict(record);
        if (const QString why = whyNotArrived(record.SEEDFILE); !why.isEmpty())
            return ImportPlan::cancelled(why + "\r\n" + legibleName(record.SEEDFILE));
        if (status->status == seen) return subApplyImportSolution(solution, record, seen, typed);
        seen = status->status;
        if (const QStringList with = companionsOf(record.SEEDFILE); !with.isEmpty())
            status->description += "\r\nComes with " + with.join(", ");
        solution = choose(*status);
        if (solution.isEmpty() || solution == solutions::cancel) return {Next::Cancelled};
    }
}

ImportPlan planNextRevision(const DocRecord& document, const QString& file, const ChooseSolution& choose) {
    if (!mayBeItsRevision(document, file)) return {Next::Cancelled};
    DocRecord record = madeFrom(document, MadeAs::Revision);
    record.SEEDFILE = file;
    bool notIssued = false;
    const auto solve = [&](const ImportStatus& status) {
        const QString problem = status.status.section("\r\n", 0, 0);
        notIssued = problem == u"Document Exists (Non-Issued)";
        return notIssued || problem == u"Document Exists (Issued)" ? solutions::archiveOld
               : problem == u"Document Exists (Archived)"          ? solutions::statedRevision
                                                                   : choose(status);
    };
    ImportPlan plan = planImport(record, solve);
    if (plan.next == Next::Register && notIssued &&
        ask::confirmed("Would you like to import the new document as ISSUED")) {
        if (waitsForItsIssue(plan.record, {})) return plan;
        plan.record.ISSUE = "ISSUED";
        plan.record.APPROVED.clear();
    }
    return plan;
}
