#include "lifecycle/import/solution.h"

#include <QRegularExpression>

#include "docfiles/application_papers.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/incoming_files.h"
#include "docfiles/names/received_names.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/in_place.h"
#include "lifecycle/import/incoming_values.h"
#include "lifecycle/import/name_likeness.h"
#include "lifecycle/import/warnings.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/trustees.h"
#include "startup/access_rights.h"
#include "startup/operations.h"

namespace {

using Next = ImportPlan::Next;
using Fate = Predecessor::Fate;

const QString upIssue = QStringLiteral("Up Issue Document");

/// Its sender may have given it none. Then it is called like the other sheets, but for a calculation or a
/// "Part 2", as far as its name tells that.
QString titleOfSheet(const DocRecord& incoming, const DocRecord& other) {
    static const QRegularExpression word("\\p{L}{3}");
    const QString given = fnSafeTrim(incoming.TITLE), name = GetFileNameOfPath(incoming.SEEDFILE),
                  title = titleIn(name);
    const bool tellsNone = !title.contains(word) || !sheetIn(name).isEmpty() ||
                           title == titleIn(other.SEEDFILE) || title == titleIn(other.TITLE + '.');
    return !given.isEmpty() ? given
           : tellsNone      ? fnSafeTrim(other.TITLE)
                            : RemoveExtension(nameWithoutRevision(legibleName(name)));
}

ImportPlan subImportNextSheet(const DocRecord& incoming, const DocRecord& latest, const QStringList& typed) {
    DocRecord sheet = madeFrom(latest, MadeAs::Sheet);
    sheet.SHEETNO = GetNextSheetNo(latest.DWGNO, latest.REVDESCRIPTION);
    sheet.TITLE = titleOfSheet(incoming, latest);
    sheet.NOTES = importNotes(incoming);
    if (const QString sender = fnSafeTrim(incoming.DRAWNBY); !sender.isEmpty()) sheet.DRAWNBY = sender;
    if (!values::isUnset(incoming.DATE)) sheet.DATE = incoming.DATE;
    if (!fnSafeTrim(incoming.ISSUE).isEmpty()) sheet.ISSUE = statusOnArrival(fnSafeTrim(incoming.ISSUE));
    // It would go out as a sheet that is in force, also after the drawing's next revision.
    if (isIssued(sheet) && !typed.contains("ISSUE") && !whyWithRemarks(incoming.SEEDFILE, latest).isEmpty())
        sheet.ISSUE = "REGISTERED";
    takeIssuer(sheet, incoming);
    takeFile(sheet, incoming);
    return {Next::Register, sheet};
}

/// A copy of the earlier revision for the main register, still under the old number.
DocRecord successorOf(const DocRecord& earlier, const DocRecord& incoming) {
    DocRecord record = madeFrom(earlier, MadeAs::Revision);
    record.ISSUE = statusOnArrival(isInRegister(earlier, u"MAIN") ? earlier.ISSUE : incoming.ISSUE);
    takeFile(record, incoming);
    return record;
}

void takeNextRevision(DocRecord& record, const DocRecord& earlier) {
    const NextRevision next = GetNextRevision(earlier);
    if (next.legend.isEmpty()) throw Failure("There is no telling which revision follows " + earlier.DWGNO);
    record.DWGNO = numberAt(fnSafeTrim(earlier.DWGNO), earlier.REVDESCRIPTION, next.legend);
    record.REVDESCRIPTION = next.legend;
    record.REV = next.number;
}

ImportPlan planned(DocRecord record, const DocRecord& incoming, std::optional<Predecessor> predecessor) {
    if (isIssued(record) &&
        waitsForItsIssue(record, predecessor ? GetDocKey(predecessor->document) : DocKey())) {
        record.ISSUE = statusOnArrival("RELEASED_FOR_CHANGE");
        // Its legend may count as the earlier one. What is in force stays so until the new one is issued.
        if (predecessor && isInRegister(predecessor->document, u"MAIN") && isIssued(predecessor->document)) {
            predecessor->fate = Fate::UnderChange;
            record.ISSUE = "RELEASED_FOR_CHANGE";
            record.TMPOS = predecessor->document.DWGNO;
        }
    }
    takeIssuer(record, incoming);
    // What was applied for is given at the next issue.
    if (isIssued(record) || record.ARCHIVE) record.APPROVED.clear();
    if (predecessor && !isInRegister(predecessor->document, u"MAIN")) predecessor.reset();
    if (predecessor && !mayBeSuperseded(predecessor->document, operationFor(predecessor->fate)))
        return ImportPlan::cancelled();
    record.DRGNO = GetNewFileNo({}, record.DWGNO, record.SHEETNO, record.REVDESCRIPTION);
    if (record.DRGNO.isEmpty()) return ImportPlan::cancelled();
    return {Next::Register, record, predecessor};
}

/// The file's name may tell that its sender calls it P02, or has left out B.
void takeNamedRevision(DocRecord& record, const DocRecord& earlier) {
    const QString number = fnSafeTrim(earlier.DWGNO), before = fnSafeTrim(earlier.REVDESCRIPTION);
    const ParsedFileName named = drawingNamed(GetFileNameOfPath(record.SEEDFILE));
    const bool isOfDrawing =
        values::same(withoutLegend(named.number, named.revision), withoutLegend(number, before));
    if (!isOfDrawing || earlier.APPROVED.contains(']') ||
        !RevisionOrder(earlier.DRAWINGREGISTER).goesOnFrom(before, named.revision))
        return;
    record.DWGNO = numberAt(number, before, named.revision);
    record.REVDESCRIPTION = named.revision;
}

ImportPlan subImportArchiveOldRev(const DocRecord& incoming, const DocRecord& earlier) {
    DocRecord record = successorOf(earlier, incoming);
    takeNextRevision(record, earlier);
    takeNamedRevision(record, earlier);
    return planned(record, incoming, Predecessor{earlier, Fate::Archived});
}

/// The latest revision is a change that somebody here has under way, and the sender's is later still. That
/// becomes the change, and replaces what is in force once it is issued here.
ImportPlan relieveChange(DocRecord record, const DocRecord& incoming, const DocRecord& change,
                         const DocRecord& inForce) {
    record.ISSUE = "RELEASED_FOR_CHANGE";
    record.TMPOS = inForce.DWGNO;
    ImportPlan plan = planned(record, incoming, Predecessor{change, Fate::Relieved});
    if (plan.next == Next::Register && isIssued(incoming)) (void)waitsForItsIssue(plan.record, {});
    return plan;
}

ImportPlan subImportRevision(const QString& solution, const DocRecord& incoming, const DocRecord& latest) {
    // What isn't issued leaves the latest revision in force, and replaces it when it is issued here.
    const bool issued = statusOf(incoming) == Status::Issued;
    const auto changed = isIssued(latest) ? std::nullopt : previousVersionOf(latest);
    const bool isFirstInForce = followsDrafts(incoming, changed);
    const Predecessor predecessor{latest, isFirstInForce ? Fate::ArchivedWithDrafts
                                          : issued       ? Fate::Archived
                                                         : Fate::UnderChange};
    DocRecord record = successorOf(latest, incoming);
    record.DSIZE = fnSafeTrim(incoming.DSIZE);
    if (issued) {
        record.ISSUE = "ISSUED";
    } else if (isInRegister(latest, u"MAIN")) {
        record.ISSUE = "RELEASED_FOR_CHANGE";
        record.TMPOS = latest.DWGNO;
    }

    if (solution != solutions::statedRevision && solution != solutions::latestAtStated) {
        takeNextRevision(record, latest);
        return planned(record, incoming, predecessor);
    }
    record.REVDESCRIPTION = fnSafeTrim(incoming.REVDESCRIPTION);
    // What is X/B here comes as X-C. All revisions have the same sign, and are found by that. The end of
    // "X-1" is no legend, though, when X-1/3 comes.
    const QString number = fnSafeTrim(latest.DWGNO);
    record.DWGNO = fnSafeTrim(incoming.DWGNO);
    if (!record.DWGNO.startsWith(number + '/', Qt::CaseInsensitive))
        record.DWGNO = numberAt(number, latest.REVDESCRIPTION, record.REVDESCRIPTION);
    record.REV = values::toInt16(latest.REV + 1);
    if (!isEarlier(incoming, latest))
        return changed && !isFirstInForce && isInRegister(latest, u"MAIN")
                   ? relieveChange(record, incoming, latest, *changed)
                   : planned(record, incoming, predecessor);
    // An older revision goes straight to the archive, and takes nobody's place.
    record.ARCHIVE = true;
    record.DBSOURCE = "ARCH";
    record.ISSUE = "ARCHIVED";
    record.REV = qint16(std::max(1, latest.REV - 1));
    record.TMPOS.clear();
    return planned(record, incoming, {});
}

ImportPlan apply(const QString& solution, const DocRecord& incoming, const QString& conflict,
                 const QStringList& typed, const TypesDelivered& delivered) {
    const bool replaces = solution == solutions::replace || solution == u"Replace";
    const bool upIssues = solution == upIssue;
    const bool revises =
        QStringList{solutions::nextRevision, solutions::statedRevision, solutions::latestAtStated,
                    "Up Issue Document at Next Rev", "Replace and Archive Old"}
            .contains(solution);
    const bool known =
        replaces || upIssues || revises ||
        QStringList{solutions::markUps, solutions::nextSheet, solutions::archiveOld}.contains(solution);
    if (!known) return ImportPlan::cancelled(solution + " Not Handled");

    // The conflict names the document of the incoming number where there is one, and else its latest
    // revision.
    std::optional<DocRecord> other;
    if (replaces || upIssues)
        other = findDocument(fnSafeTrim(incoming.DWGNO), fnSafeTrim(incoming.SHEETNO), "MAIN");
    // It may have been superseded since the conflict was shown; its successor is not what was meant.
    if (!other && replaces)
        other = findDocument(fnSafeTrim(incoming.DWGNO), fnSafeTrim(incoming.SHEETNO), "ARCH");
    // Remarks go to the latest revision, but the .PDF of the one in force lies beside that, also while
    // somebody makes the next.
    if (solution == solutions::markUps)
        if (const auto named = findDocument(fnSafeTrim(incoming.DWGNO), fnSafeTrim(incoming.SHEETNO), "MAIN");
            named && isOtherTypeOf(*named, incoming))
            other = named;
    if (!other && !upIssues) {
        other = latestRevisionOf(incoming);
        const auto same = other && replaces ? sameRevisionOf(incoming, *other) : std::nullopt;
        if (same) other = same;
    }
    if (!other) {
        if (!replaces && solution != solutions::markUps) return {Next::Register, incoming};
        return ImportPlan::cancelled("Document " + sheetName(incoming) + " is not registered");
    }
    other = withoutLeftMark(*other);
    if (!GetDocRights(*other, glb_strUserName).Exist)
        return ImportPlan::cancelled("You do not have the rights to do this");

    if (replaces)
        return subImportReplace(incoming, *other, conflict, typed,
                                delivered ? delivered(*other) : QStringList());
    if (solution == solutions::markUps) return subImportMarkUpFiles(incoming, *other);
    const bool nextSheet = solution == solutions::nextSheet;
    ImportPlan plan = nextSheet ? subImportNextSheet(incoming, *other, typed)
                      : revises ? subImportRevision(solution, incoming, *other)
                                : subImportArchiveOldRev(incoming, *other);
    takeTyped(plan.record, incoming, typed);
    if (!plan.predecessor) {
        const bool isNext = !nextSheet && !plan.record.ARCHIVE;
        plan.original = {GetDocKey(*other), nextSheet,
                         isNext ? fnSafeTrim(other->REVDESCRIPTION) : QString()};
        if (nextSheet && docTrustees(other->DWGNO, other->SHEETNO).isEmpty())
            plan.original.protectedSheet = protectedSheetOf(plan.record);
    }
    return plan;
}

}  // namespace

ImportPlan ImportPlan::cancelled(const QString& why) {
    if (!why.isEmpty()) ask::message(why, ask::Icon::Exclamation);
    return {Next::Cancelled};
}

ImportPlan subApplyImportSolution(const QString& solution, const DocRecord& incoming, const QString& conflict,
                                  const QStringList& typed, const TypesDelivered& delivered) {
    ImportPlan plan = ImportPlan::cancelled();
    if (solution.isEmpty() || solution == solutions::cancel) return plan;
    attempt(
        solution == upIssue ? "subUpIssueDocument:" : "subApplyImportSolution:",
        [&] { plan = apply(solution, incoming, conflict, typed, delivered); }, ask::Icon::Exclamation);
    return plan;
}

ImportPlan planWithoutConflict(const DocRecord& incoming) {
    // A draft puts the issued revision that it is to replace under change.
    const bool replaces = isUnderChange(incoming) && !fnSafeTrim(incoming.TMPOS).isEmpty();
    if (const auto inForce = replaces ? previousVersionOf(incoming) : std::nullopt;
        inForce && statusOf(*inForce) == Status::Issued && !mayBeSuperseded(*inForce))
        return ImportPlan::cancelled();
    ImportPlan plan{Next::Register, incoming};
    // Without the revision that it is to replace, or beside another change of that, it is no change. Nor has
    // it a workflow note or a change, if it comes back from a consultation under a number of its own.
    const auto changed = isUnderChange(incoming) ? previousVersionOf(incoming) : std::nullopt;
    const bool isSecond = changed && nextVersionOf(*changed);
    if (isSecond) plan.record.TMPOS.clear();
    const bool hasOurs = (Status::InWorkflow | Status::IssuedUnderChange).testFlag(statusOf(incoming));
    if (isUnderChange(incoming) ? !changed || isSecond : hasOurs)
        plan.record.ISSUE = statusOnArrival(incoming.ISSUE);
    const auto earlier = latestRevisionOf(incoming);
    if (!earlier) return plan;
    const bool isKnown = GetDocRights(*earlier, glb_strUserName).Exist;
    if (!haveOneNumber(*earlier, incoming)) {  // the person has been told, and leaves it another drawing
        if (isKnown) plan.original = {GetDocKey(*earlier), true};
        return plan;
    }
    plan.original.legend = fnSafeTrim(earlier->REVDESCRIPTION);
    // The sender's count may begin later than ours.
    plan.record.REV = std::max(incoming.REV, values::toInt16(earlier->REV + 1));
    if (isKnown) {
        plan.original.document = GetDocKey(*earlier);
        keepReference(plan.record, *earlier);
    }
    return plan;
}

void applyImportDefaults(DocRecord& record) {
    const QString project = fnSafeTrim(record.PROJECT);
    if (!project.isEmpty() && fnSafeTrim(fnGetProjectPath(project).value_or(QString())).isEmpty())
        record.PROJECT.clear();
    DocRecord defaults;
    ReadDiFile(SplitPath(fnSafeTrim(record.SEEDFILE)).folder + "VM-DEFAULT.DAT", defaults);
    leaveTypeToBeChosen(defaults);
    FillEmptyDocFields(record, defaults);
}
