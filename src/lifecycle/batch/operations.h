#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// What a batch does with each of its documents.

struct [[nodiscard]] BatchOutcome {
    bool done = false;
    /// Why it was left out, to be told after the run. Empty when the operation doesn't apply to it, and after
    /// a failure that has been reported.
    QString reason{};
    bool inWorkflow = false;
    QString remark{};  ///< to be told then about a document that was done all the same
};

[[nodiscard]] inline BatchOutcome leftOut(const QString& reason) {
    return {.reason = reason};
}

enum class Relocation { TakeOffline, BringOnline, MoveToArchive, Recommission };
/// In the order of the enumeration.
[[nodiscard]] QStringList relocationNames();
/// Whether a document is ticked when that operation is picked.
[[nodiscard]] bool fits(Relocation operation, const DocRecord& document);

struct RelocationOrder {
    Relocation operation = Relocation::TakeOffline;
    QString folder{}, note{};  ///< of the offline medium
    bool removable = false;
    bool nameByNumber = true;
};
/// False, and the person has been told, when the run can't begin.
[[nodiscard]] bool checkOrder(const RelocationOrder& order);

BatchOutcome relocate(const DocRecord& document, const RelocationOrder& order);
BatchOutcome moveToProject(const DocRecord& document, const QString& project);
/// With all its relations.
BatchOutcome archiveInBatch(const DocRecord& document);
