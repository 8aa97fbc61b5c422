#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// What the communications centre asks of electronic submissions, through provided<>().
class Applications {
public:
    virtual ~Applications() = default;
    /// The e-mail address of the applicant behind a document; empty when there is none.
    [[nodiscard]] virtual QString fnGetAppContactEmail(const DocKey& document) = 0;
    /// The document's building-control reference, else its submission id; empty when it has neither.
    [[nodiscard]] virtual QString applicationReference(const DocRecord& document) = 0;
    /// A number for a document that is added to an application. The offset skips numbers that were given out
    /// but aren't registered yet. Empty, and the user has been told, when none can be made.
    [[nodiscard]] virtual QString subGetNewAttNo(const DocKey& application, const QString& suffix,
                                                 int offset) = 0;
};
