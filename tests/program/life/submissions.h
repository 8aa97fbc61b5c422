#pragma once

#include "register/doc_record.h"

namespace life {

/// What the back office calls the application of this submission.
[[nodiscard]] inline QString referenceOf(const QString& submission) {
    return "BO-" + submission;
}

/// What the applicant has filled in, and not what was added to it.
[[nodiscard]] inline bool isForm(const DocRecord& document) {
    return document.TITLE == u"Application";
}

}  // namespace life
