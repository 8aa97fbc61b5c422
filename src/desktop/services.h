#pragma once

#include <QList>

#include "foundation/doc_key.h"

/// What the desktop tells of a document and the public web site.
struct OnWebSite {
    bool publishable = false;  ///< somebody has allowed that
    bool mayBePublic = false;  ///< also if nobody allows it any more
    QString failure{};         ///< what the submission server could not do when it was asked last
};

/// What the desktop asks of electronic submissions, through provided<>().
class DeskSubmissions {
public:
    virtual ~DeskSubmissions() = default;

    /// Puts the documents of a back-office reference on the desk.
    virtual void showApplication(const QString& reference) = 0;
    /// What the document numbers of submissions begin with.
    [[nodiscard]] virtual QString submissionPrefix() = 0;
    /// As it was when the document was selected or last refreshed; asks no database.
    [[nodiscard]] virtual const OnWebSite& currentOnWebSite() const = 0;
    [[nodiscard]] virtual QList<OnWebSite> onWebSite(const QList<DocKey>& documents) = 0;
};
