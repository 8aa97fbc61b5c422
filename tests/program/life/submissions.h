#pragma once

#include "lifecycle/gates.h"
#include "register/doc_record.h"
#include "transmittals/services.h"

namespace life {

/// What the back office calls the application of this submission.
[[nodiscard]] inline QString referenceOf(const QString& submission) {
    return "BO-" + submission;
}

/// What the applicant has filled in, and not what was added to it.
[[nodiscard]] inline bool isForm(const DocRecord& document) {
    return document.TITLE == u"Application";
}

/// What the program knows of applications wherever documents come, are signed or leave.
class Submissions : public Applications, public Publishing {
public:
    QString fnGetAppContactEmail(const DocKey&) override { return {}; }
    QString applicationReference(const DocRecord& document) override;
    QString subGetNewAttNo(const DocKey& application, const QString& suffix, int offset) override;

    bool isPublishable(const DocRecord& document) override;
    QString backOfficeId(const DocRecord& document, bool unpublish, const QString& application) override;
    void AddPublishRequest(const DocRecord& document, const QString& reference, bool unpublish) override;
};

}  // namespace life
