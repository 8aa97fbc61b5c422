#pragma once

#include <QString>

enum class ImportOutcome {
    Imported,
    Dropped,  ///< it has left the list without changing a document, as "Cancel" asks
    Failed    ///< it stays staged, and the user has been told why
};

/// Registers a staged document, or carries out the solution that was chosen for it, and logs it under its
/// inbound transmittal. The received files stay where they are.
[[nodiscard]] ImportOutcome ImportDocument(const QString& stagingKey);

/// Whether a file holds what the reviewers of an online consultation have written.
[[nodiscard]] inline bool isConsultationComments(const QString& fileName) {
    return fileName.contains(u"ConsultationComments", Qt::CaseInsensitive);
}
