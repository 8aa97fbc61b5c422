#pragma once

#include <QList>

#include "desktop/services.h"
#include "foundation/doc_key.h"

/// Publishing takes two steps: a document is marked as publishable, and then the submission server is asked
/// to publish it or to take it off again.

// The tables. Failures are thrown.

/// What was taken off the web site by itself, and not with its application.
inline const QString takenOffTable = QStringLiteral("PublishOff");

void CreatePublishTagTable(const QString& name);
void CreatePublishRequestTable(const QString& name);
void subSetPublishTag(const DocKey& document, bool publishable);
[[nodiscard]] bool fnIsDocPublishable(const DocKey& document);
/// The same for a whole list, in a few statements.
[[nodiscard]] QList<bool> arePublishable(const QList<DocKey>& documents);
/// With what became of the latest requests.
[[nodiscard]] QList<OnWebSite> onWebSite(const QList<DocKey>& documents);
/// Replaces the document's earlier request, if it has one. False when the person was asked about that and
/// said No.
bool AddPublishRequest(const DocKey& document, const QString& subId, const QString& backOfficeId,
                       bool unpublish);

// The commands. These test the rights and report their own failures.

enum class PublishScope {
    Single,    ///< the current document
    Selected,  ///< the ticked documents of the tray
    Folder     ///< the entries of the current document, and then itself
};
/// Marks or unmarks the documents. False when the user may not.
bool subSetPrivacy(PublishScope scope, bool allow);
/// Asks the submission server. False when that could be done for none of them.
bool subPublishDocs(PublishScope scope, bool unpublish);
