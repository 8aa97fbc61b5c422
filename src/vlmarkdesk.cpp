#include <QApplication>
#include <QScreen>
#include <QTimer>

#include "desktop/folfound_settings.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "foundation/connections.h"
#include "foundation/report.h"
#include "foundation/windows/folmsg.h"
#include "platform/clock/clock.h"
#include "platform/windows/boxes.h"
#include "platform/windows/report_view.h"
#include "platform/windows/theme.h"
#include "platform/windows/twips.h"
#include "program/windows/subsystems.h"
#include "startup/start.h"
#include "startup/state.h"
#include "startup/windows/frm_login.h"

namespace {

/// A rule that can't go on may be called from anywhere, also from a window that something waits for. Leaving
/// the event loop ends all waits, and the program in order. Any other failure that nobody caught ends what
/// was being done, and nothing else: people have work open in other windows.
class Program : public QApplication {
public:
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override {
        try {
            return QApplication::notify(receiver, event);
        } catch (const EndProgram&) {
            exit();
            return true;
        } catch (const std::exception& error) {
            tell(QString::fromUtf8(error.what()));
            return true;
        }
    }

private:
    /// Only after the event, which may have been a painting. What fails again meanwhile isn't told again.
    void tell(const QString& problem) {
        if (std::exchange(m_tells, true)) return;
        QTimer::singleShot(0, this, [this, problem] {
            ask::message(problem, ask::Icon::Critical);
            m_tells = false;
        });
    }

    bool m_tells = false;
};

void UnloadAllForms() {
    Form::unloadAll({"frmNewDoc", "frmWorkFlow2", "Follevel", "Folfound", "frmBatch", "FrmPeople", "frmLogin",
                     "frmFolders", "frmTrustee", "FrmAutoDist", "FrmProperties", "Vmitem", "frmTemplate",
                     "Folwused", "FrmTrans", "frmPrinter", "Vm2kView2", "Vm2kView"});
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

/// The parts of the program, put together for one run.
void run() {
    setCentrePoint(middleOfDesktop);
    const PleaseWaitForm pleaseWait;
    LoginForm logOn;
    Installer installer;
    installSubsystems(installer);
    const Rooms rooms{.logOn = logOn,
                      .desktop = provided<Desktop>(),
                      .sessions = provided<EditSessions>(),
                      .lifeCycle = provided<LifeCycle>(),
                      .viewer = provided<ViewerPreferences>(),
                      .submissions = provided<Submissions>(),
                      .mail = provided<MailClient>()};
    const QString commandLine = QCoreApplication::arguments().mid(1).join(' ');
    try {
        attempt(
            {}, [&] { Main(rooms, commandLine); }, ask::Icon::Critical);
    } catch (const EndProgram&) {
    }
    UnloadAllForms();
    CloseAllConnections();
}

}  // namespace

int main(int argc, char** argv) {
    clocks::settleTimeZone();
    Program program(argc, argv);
    QApplication::setApplicationName("Vellumark");
    QApplication::setApplicationVersion(VELLUMARK_VERSION);
    Theme::apply();
    Boxes boxes;
    ask::answeredBy(&boxes);
    useDefaultPrintersPaper();

    // The program's own routine runs inside the event loop, so that ending the session ends every wait in it.
    QTimer::singleShot(0, &program, [] {
        run();
        QCoreApplication::exit();
    });
    return QApplication::exec();
}
