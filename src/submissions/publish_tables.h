#pragma once

#include <QList>

#include "desktop/services.h"
#include "foundation/doc_key.h"
#include "platform/database/connection.h"

/// What may be published, what the submission server is asked to do, and what somebody has taken off the web
/// site. Failures are thrown.

inline const QString publishRequests = QStringLiteral("PublishRequest");
/// Finds a document's row in any of the tables.
inline const QString whereDocument =
    QStringLiteral(" WHERE [DWGNO] = ? AND [SHEETNO] = ? AND [DBSOURCE] = ?");
[[nodiscard]] database::Values keyValues(const DocKey& document);

void CreatePublishTagTable(const QString& name);
void CreatePublishRequestTable(const QString& name);

void subSetPublishTag(const DocKey& document, bool publishable);
/// Of what was asked for only the publishing: what was to be withdrawn still is, also if it was to be
/// published anew instead. False when nothing waited.
[[nodiscard]] bool takeBackRequest(const DocKey& document);
/// Whether its request to be published took the place of one to take it off, which the server hadn't met.
[[nodiscard]] bool replacesWithdrawal(const DocKey& document);
void setReplacesWithdrawal(const DocKey& document, bool replaces);
[[nodiscard]] bool fnIsDocPublishable(const DocKey& document);
/// The same for a whole list, in a few statements.
[[nodiscard]] QList<bool> arePublishable(const QList<DocKey>& documents);
/// With what became of the latest requests.
[[nodiscard]] QList<OnWebSite> onWebSite(const QList<DocKey>& documents);

/// What was asked to be published is on the web site until somebody asks to take it off.
void setPublished(const DocKey& document, bool isOn);
[[nodiscard]] bool wasPublished(const DocKey& document);
/// What was taken off the web site by itself, and not with its application.
void setTakenOff(const DocKey& document, bool isOff);
[[nodiscard]] QSet<QString> takenOff(const QStringList& numbers);
