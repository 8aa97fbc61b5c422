#pragma once

#include "docfiles/services.h"
#include "lifecycle/gates.h"
#include "transmittals/services.h"
#include "workflow/result_tasks.h"

/// What other subsystems ask of applications (see foundation/provided.h).

class ForLifeCycle : public Publishing {
public:
    bool isPublishable(const QList<DocKey>& documents) override;
    bool mayBePublic(const QList<DocKey>& documents) override;
    QString backOfficeId(const DocRecord& document, bool unpublish, const QString& application) override;
    bool AddPublishRequest(const DocRecord& document, const QString& backOfficeId, bool unpublish) override;
    std::optional<QString> referenceFor(const DocRecord& document, bool unpublish,
                                        const QString& application) override;
    void prevent(const DocRecord& document) override;
    bool takeBackRequest(const DocRecord& document) override;
    void requestsFollow(const DocKey& before, const DocKey& now) override;
    void staysOffWebSite(const DocKey& before, const DocKey& next) override;
};

class ForDeletion : public WebSite {
public:
    std::function<void()> withdrawalOf(const DocRecord& document) override;
};

class ForWorkflow : public ResultTasks {
public:
    void addResult(const DocRecord& document, const QString& subtype) override;
};

class ForTransmittals : public Applications {
public:
    QString fnGetAppContactEmail(const DocKey& document) override;
    QString applicationReference(const DocRecord& document) override;
    QString subGetNewAttNo(const DocKey& application, const QString& suffix, int offset) override;
};
