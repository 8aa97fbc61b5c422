#pragma once

#include "register/doc_record.h"

/// How the outcome of a note that takes part in electronic submission reaches the submission server.
class ResultTasks {
public:
    virtual ~ResultTasks() = default;
    /// Writes a task of the type "RESULT" for the document's submission, if it has one. The subtype is
    /// "APPROVED" or "REJECTED". Failures go to the caller.
    virtual void addResult(const DocRecord& document, const QString& subtype) = 0;
};
