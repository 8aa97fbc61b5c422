#include "submissions/windows/install.h"

#include <QPointer>
#include <QWindow>

#include "desktop/services.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "docfiles/services.h"
#include "foundation/report.h"
#include "lifecycle/gates.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/services.h"
#include "startup/state.h"
#include "submissions/applications.h"
#include "submissions/counters.h"
#include "submissions/general_settings.h"
#include "submissions/publishing.h"
#include "submissions/tasks.h"
#include "submissions/windows/commands.h"
#include "submissions/windows/display.h"
#include "transmittals/services.h"
#include "workflow/result_tasks.h"

namespace {

class ForStartUp : public Submissions {
public:
    void LoadGeneralSettings() override { ::LoadGeneralSettings(); }

    void CreatePublishTagTable(const QString& name) override {
        attempt("CreatePublishTagTable:", [&] { ::CreatePublishTagTable(name); });
    }
};

class ForDesktop : public DeskSubmissions {
public:
    void follow(Folfound& desktop) {
        QObject::connect(&desktop.context().document, &CurrentDocument::changed, &desktop, [this] {
            m_publishable = false;
            if (glb_blnTesser && CurrentDocument::isSelected())
                quietly([this] { m_publishable = fnIsDocPublishable(CurrentDocument::key()); });
        });
    }

    void showApplication(const QString& reference) override {
        // The list gets its final size, and so can be scrolled, only once the window is on the screen.
        const QPointer<Folfound> desktop = &Form::of<Folfound>();
        waits::until([&] { return !desktop || desktop->windowHandle()->isExposed(); },
                     std::chrono::seconds(2));
        waits::yield();
        if (desktop && desktop->isLoaded()) subDisplayBcDoc(*desktop, reference);
    }

    QString submissionPrefix() override { return GetTesserPrefix("SUB").value_or(TesserCounter()).prefix; }

    bool isCurrentPublishable() const override { return m_publishable; }

    QList<bool> arePublishable(const QList<DocKey>& documents) override {
        return ::arePublishable(documents);
    }

private:
    bool m_publishable = false;
};

class ForLifeCycle : public Publishing {
public:
    bool isPublishable(const DocRecord& document) override { return fnIsDocPublishable(GetDocKey(document)); }

    QString backOfficeId(const DocRecord& document, bool unpublish, const QString& application) override {
        const QString own = backOfficeIdOf(document);
        if (!own.isEmpty()) return own;
        if (!application.isEmpty()) return application;
        const QString related = subGetRelatedBoID(GetDocKey(document), unpublish);
        if (!related.isEmpty()) return related;
        // Another revision has taken its place in the application, which may be closed by now.
        for (const DocRecord& other : othersEverInForce(document))
            if (const QString its = subGetRelatedBoID(GetDocKey(other), unpublish); !its.isEmpty())
                return its;
        return {};
    }

    void AddPublishRequest(const DocRecord& document, const QString& backOfficeId, bool unpublish) override {
        ::AddPublishRequest(GetDocKey(document), "", backOfficeId, unpublish);
    }
};

class ForDeletion : public WebSite {
public:
    std::function<void()> withdrawalOf(const DocRecord& document) override {
        if (!glb_blnTesser) return {};
        const QString reference = provided<Publishing>()->backOfficeId(document, true, {});
        if (reference.isEmpty()) return {};
        // Also without its mark: that may have been taken away since it was published.
        return [=, key = GetDocKey(document)] { AddPublishRequest(key, "", reference, true); };
    }
};

class ForWorkflow : public ResultTasks {
public:
    void addResult(const DocRecord& document, const QString& subtype) override {
        addResultTask(document, subtype);
    }
};

class ForTransmittals : public Applications {
public:
    QString fnGetAppContactEmail(const DocKey& document) override { return ::fnGetAppContactEmail(document); }

    QString applicationReference(const DocRecord& document) override {
        const QString reference = backOfficeIdOf(document);
        return reference.isEmpty() ? submissionIdOf(document) : reference;
    }

    QString subGetNewAttNo(const DocKey& application, const QString& suffix, int offset) override {
        return ::subGetNewAttNo(application, suffix, offset);
    }
};

}  // namespace

void installSubmissions(Installer& installer) {
    installer.provide<Submissions, ForStartUp>();
    installer.provide<Publishing, ForLifeCycle>();
    installer.provide<WebSite, ForDeletion>();
    installer.provide<ResultTasks, ForWorkflow>();
    installer.provide<Applications, ForTransmittals>();
    auto& forDesktop = installer.provide<DeskSubmissions, ForDesktop>();
    installer.onDesktop([&forDesktop](Folfound& desktop) {
        forDesktop.follow(desktop);
        addSubmissionCommands(desktop);
        if (glb_blnTesser) fnInitFlinkObject(desktop);
    });
}
