#pragma once

#include <QDateTime>
#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// The queue of requests for the submission server, which removes each when it has dealt with it.

struct TaskRecord {
    QString TASKID, SUBID;
    QDateTime TaskDateTime;
    QString TaskType;     ///< CHECKSUBS, SYNC, BC-SYNC or RESULT
    QString TaskSubType;  ///< who asked, or the outcome of a workflow
};

// The queue itself. Failures are thrown.

/// Adds the task, or rewrites the one with its id; by submission, the one with its submission, type and
/// subtype.
void AddTask(const TaskRecord& task, bool bySubmission = false);
void AddTaskDoc(const QString& taskId, const DocKey& document);
/// What is asked for a document is asked for it under its new number.
void moveTaskDocs(const DocKey& before, const DocKey& now);
/// When a waiting task of the type was queued; nothing when none waits.
[[nodiscard]] std::optional<QDateTime> fnDoesTaskExist(const QString& type);
/// Whether such a registration waits already. The document counts for the type SYNC only.
[[nodiscard]] bool fnDoesSubTaskExist(const QString& subId, const QString& type, const DocKey& document);
/// Tells the server that a workflow has APPROVED or REJECTED a document, if that belongs to a submission.
void addResultTask(const DocRecord& document, const QString& outcome);

// What users ask for. These test the rights, ask their questions and report their own failures.

/// Has the application registered with the building or development control system.
void requestRegistration(const DocRecord& application);
void requestCheckForApplications();
