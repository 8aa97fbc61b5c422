#pragma once

#include <QDateTime>
#include <QList>

#include "platform/values/values.h"

/// A workflow names two paths of states. A workflow document, a "note", is one run along such a path for some
/// register documents, with one sign-off entry for each state.

namespace workflow {

// Types of notes.
inline const QString issueNote = "ISN", changeRequest = "ECR", changeNote = "ECN";
// States that are on no path.
inline const QString completeState = "Complete", rejectedState = "Rejected",
                     creatorState = "Creator Sign Off";
// What an entry's Signed holds. An unsigned entry of a change request holds "False".
inline const QString pending = "Pending", signedYes = "Yes", signedRejected = "Rejected";

}  // namespace workflow

/// A row of WORKFLOWDOCS.
struct WorkflowDocRecord {
    QString DocId, Workflow, WorkPath, Type;
    bool Complete = false, Rejected = false;
    QString Waiting;  ///< a user or a group, without the blank that follows it in the table
    QString WorkflowState;
    QString ComApply, ComReject;  ///< the reasons for the note and for its rejection
    QString Document;             ///< the text of a DocKeyList
    QString RedlineDoc;
    QDateTime LastAction;
    QString SubMit;
    QDateTime DateSubMit;
    QString LinkDoc;
    bool TesserEnabled = false;  ///< it takes part in electronic submission
    QString WorkPathPos;

    [[nodiscard]] bool is(const QString& type) const { return values::same(Type, type); }
    [[nodiscard]] bool isIn(const QString& state) const { return values::same(WorkflowState, state); }
    bool operator==(const WorkflowDocRecord&) const = default;
};

/// A row of WORKFLOWENTRIES.
struct WorkflowEntryRecord {
    QString DocId;
    QString SignBy;  ///< who is to sign, then who did
    qint32 Position = 0;
    QDateTime SignDate;
    QString Comment, Signed, StateName;
    QString SignByType;  ///< no column: the user type of SignBy, "[FAILED]" for an unknown name

    [[nodiscard]] bool isSigned() const { return values::same(Signed, workflow::signedYes); }
    [[nodiscard]] bool isOpen() const {
        return !isSigned() && !values::same(Signed, workflow::signedRejected);
    }
    bool operator==(const WorkflowEntryRecord&) const = default;
};

/// A row of WORKFLOWPATHS.
struct WorkflowStateRecord {
    QString Name, StateName;
    qint16 StatePos = 0;
    QString StateSignGroup, Notify;
    bool AutoUpstate = true;
    qint16 PromptDays = 0, TimespanDays = 0;
};

/// A row of WORKFLOWS.
struct WorkflowDefinition {
    QString Description;
    QString Prepath, Postpath;  ///< of issue notes and of change requests
    QString Supervisor;
};

/// A workflow document with its entries, in the order of their positions.
struct WorkflowNote {
    WorkflowDocRecord doc;
    QList<WorkflowEntryRecord> entries;

    bool operator==(const WorkflowNote&) const = default;
};
