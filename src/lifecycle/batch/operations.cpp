#include "lifecycle/batch/operations.h"

#include "docfiles/document_moves.h"
#include "docfiles/in_use_mark.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/batch/media.h"
#include "lifecycle/gates.h"
#include "lifecycle/properties/properties.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "register/read.h"
#include "startup/operations.h"

namespace {

/// Nothing when it may be archived.
std::optional<BatchOutcome> refusedArchiving(const DocRecord& document) {
    const QList<Objection> against = objectionsTo(Operation::ArchiveInBatch, document);
    if (against.isEmpty()) return {};
    const Objection& first = against.first();
    if (first.kind == Objection::Workflow) return BatchOutcome{.inWorkflow = true};
    return first.kind == Objection::Register ? BatchOutcome() : leftOut(first.text);
}

BatchOutcome archiveBy(const std::function<bool(DocRecord&)>& archive, DocRecord document) {
    if (const auto refusal = refusedArchiving(document)) return *refusal;
    const bool done = archive(document);
    return {.done = done, .remark = done ? noteOnMissingFile(document) : QString()};
}

BatchOutcome moveToArchive(const DocRecord& document, const RelocationOrder& order) {
    const Archiving how{.fileName = order.nameByNumber ? fileNameOf(document, order) : "",
                        .relations = false,
                        .addedNote = " Moved to Archived "};
    return archiveBy([&](DocRecord& record) { return archiveDocument(record, how); }, document);
}

}  // namespace

QStringList relocationNames() {
    return {"Move Documents Offline", "Bring Documents Online", "Move to Archive Database",
            "Re-commission Documents"};
}

bool fits(Relocation operation, const DocRecord& document) {
    if (operation == Relocation::TakeOffline) return fnSafeTrim(document.ONLINE) == u"ONLINE";
    return operation == Relocation::MoveToArchive ? isInRegister(document, u"MAIN") : isOffline(document);
}

bool checkOrder(const RelocationOrder& order) {
    if (order.operation != Relocation::TakeOffline) return true;
    if (order.note.trimmed().isEmpty()) return !refused("You must specify where the documents are going");
    if (const QString folder = order.folder.trimmed();
        !folder.isEmpty() && files::folderExists(fnAddBackslash(folder)))
        return true;
    ask::message("Offline directory not available", ask::Icon::Critical);
    return false;
}

BatchOutcome relocate(const DocRecord& document, const RelocationOrder& order) {
    if (order.operation == Relocation::MoveToArchive) return moveToArchive(document, order);
    const Operation operation =
        order.operation == Relocation::TakeOffline ? Operation::TakeOffline : Operation::MoveFiles;
    if (const QString objection = objectionTo(operation, document); !objection.isEmpty())
        return leftOut(objection);
    std::optional<InUseMark> mark;
    try {
        mark.emplace(document, QStringList{"ONLINE", "LOCATION", "EXT"});
    } catch (const Failure& failure) {
        return leftOut(failure.description());
    }
    if (order.operation == Relocation::TakeOffline) return takeOffline(document, order, *mark);
    return order.operation == Relocation::BringOnline ? bringOnline(document, *mark)
                                                      : recommission(document, *mark);
}

BatchOutcome moveToProject(const DocRecord& document, const QString& project) {
    if (project == fnSafeTrim(document.PROJECT)) return {};
    if (const QString objection = objectionTo(Operation::MoveFiles, document); !objection.isEmpty())
        return leftOut(objection);
    if (fnSafeTrim(fnGetProjectPath(project).value_or(QString())).isEmpty())
        return leftOut("The project " + project + " has no path");
    if (!fnFileExists(fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT)))
        return leftOut("The file of " + sheetName(document) + " could not be found");
    DocRecord moved = document;
    moved.PROJECT = project;
    if (const QString objection = objectionToNewWorkflow(document, moved); !objection.isEmpty())
        return leftOut(objection);
    const bool done = storeInProject(document, moved);
    return {.done = done, .remark = done ? noteOnChangeLeftBehind(moved) : QString()};
}

BatchOutcome archiveInBatch(const DocRecord& document) {
    return archiveBy([](DocRecord& record) { return ArchiveDocumentFull(record, Operation::ArchiveInBatch); },
                     document);
}
