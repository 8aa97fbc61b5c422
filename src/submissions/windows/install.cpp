#include "submissions/windows/install.h"

#include <QPointer>
#include <QWindow>

#include "desktop/services.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "foundation/report.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "startup/services.h"
#include "startup/state.h"
#include "submissions/counters.h"
#include "submissions/general_settings.h"
#include "submissions/providers.h"
#include "submissions/publish_tables.h"
#include "submissions/windows/commands.h"
#include "submissions/windows/display.h"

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
            m_current = {};
            if (glb_blnTesser && CurrentDocument::isSelected())
                quietly([this] { m_current = ::onWebSite({CurrentDocument::key()}).first(); });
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

    const OnWebSite& currentOnWebSite() const override { return m_current; }

    QList<OnWebSite> onWebSite(const QList<DocKey>& documents) override { return ::onWebSite(documents); }

private:
    OnWebSite m_current;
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
