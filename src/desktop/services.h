#pragma once

#include <QList>

#include "foundation/doc_key.h"

/// What the desktop asks of electronic submissions, through provided<>().
class DeskSubmissions {
public:
    virtual ~DeskSubmissions() = default;

    /// Puts the documents of a back-office reference on the desk.
    virtual void showApplication(const QString& reference) = 0;
    /// What the document numbers of submissions begin with.
    [[nodiscard]] virtual QString submissionPrefix() = 0;
    /// As it was when the document was selected or last refreshed; asks no database.
    [[nodiscard]] virtual bool isCurrentPublishable() const = 0;
    [[nodiscard]] virtual QList<bool> arePublishable(const QList<DocKey>& documents) = 0;
};
