#pragma once

#include <functional>
#include <optional>

#include "lifecycle/gates.h"

/// Releasing an issued document for change: the next revision is made beside it, and both stay in the main
/// register until the new one is issued.

struct Release {
    DocRecord document;
    QString number, legend;  ///< of the new revision
    qint16 revision = 0;
    QList<WorkflowGates::Note> changeNotes{};  ///< the approved ones
    bool citesNotes = false;                   ///< they are shown, and named in the history
    QString reason{}, drawnBy{};

    [[nodiscard]] QString noteNumbers() const;
    [[nodiscard]] QString noteComments() const;
};

/// What the change requests and notes of a document say about changing it.
struct ChangeVerdict {
    QString refusal{};   ///< why it can't be changed
    QString question{};  ///< why the person should think again
    QList<WorkflowGates::Note> approved{};
};
[[nodiscard]] ChangeVerdict CheckChangeRequests(const DocRecord& document);

/// Checks that a change is allowed, lets the caller show where the document is used, and has the person
/// confirm the new legend and number. Nothing when it was refused or cancelled. Writes nothing.
[[nodiscard]] std::optional<Release> PrepareRevision(const DocRecord& document,
                                                     const std::function<void()>& showUses = {});

/// The numbered file name of the next revision, whose last two letters count.
[[nodiscard]] QString nextNumberedName(const QString& name, int revision);

/// Copies the files, then stores both rows and what the new revision inherits in one transaction. On False
/// the person has been told why, and nothing has changed.
[[nodiscard]] bool Releasedb(
    const Release& release, const std::function<void(const QString&)>& progress = [](const QString&) {});
