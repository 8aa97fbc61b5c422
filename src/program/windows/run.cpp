#include "program/windows/run.h"

#include <QGuiApplication>
#include <QScreen>

#include "desktop/folfound_settings.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "foundation/connections.h"
#include "foundation/report.h"
#include "foundation/windows/folmsg.h"
#include "lifecycle/session/view_in_place.h"
#include "platform/windows/twips.h"
#include "program/windows/subsystems.h"
#include "startup/start.h"
#include "startup/state.h"
#include "startup/windows/frm_login.h"

namespace {

void UnloadAllForms() {
    // The desktop would have those beside it ask about entries, and nobody can answer any more.
    Form::unloadAll({"frmNewDoc", "frmWorkFlow2", "Follevel", "frmBatch", "FrmPeople", "frmLogin",
                     "frmFolders", "frmTrustee", "FrmAutoDist", "FrmProperties", "Vmitem", "frmTemplate",
                     "Folwused", "FrmTrans", "Folfound", "frmPrinter", "Vm2kView2", "Vm2kView"});
}

/// Where the desktop is, or will be: other windows come up in its middle.
std::optional<QPoint> middleOfDesktop() {
    const QPoint centre(glb_ScreenLayout.CentreX, glb_ScreenLayout.CentreY);
    if (centre.isNull()) return std::nullopt;  // not read yet
    if (Form::loaded<Folfound>()) return centre;
    subLoadFormSettings();
    const QScreen* screen = QGuiApplication::screenAt(twips::toPixels(QRect(centre, QSize())).topLeft());
    if (!glb_FolfoundSettings.maximised || !screen) return centre;
    return twips::fromPixels(screen->availableGeometry()).center();
}

}  // namespace

void runDesktopProgram(const QString& commandLine) {
    setCentrePoint(middleOfDesktop);
    const PleaseWaitForm pleaseWait;
    LoginForm logOn;
    Installer installer;
    installSubsystems(installer);
    const Subsystems subsystems{.logOn = logOn,
                                .desktop = provided<Desktop>(),
                                .sessions = provided<EditSessions>(),
                                .lifeCycle = provided<LifeCycle>(),
                                .viewer = provided<ViewerPreferences>(),
                                .submissions = provided<Submissions>(),
                                .mail = provided<MailClient>()};
    try {
        attempt(
            {}, [&] { Main(subsystems, commandLine); }, ask::Icon::Critical);
    } catch (const EndProgram&) {
    }
    UnloadAllForms();
    leaveViewers();
    CloseAllConnections();
}
