#include <QApplication>
#include <QSettings>
#include <QStandardPaths>
#include <QTimer>

#include "foundation/report.h"
#include "platform/clock/clock.h"
#include "platform/files/drives.h"
#include "platform/values/plain_letters.h"
#include "platform/windows/boxes.h"
#include "platform/windows/report_view.h"
#include "platform/windows/theme.h"
#include "program/windows/run.h"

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

}  // namespace

int main(int argc, char** argv) {
    clocks::settleTimeZone();
    // The toolkit's window for choosing a file begins where the last one was chosen, perhaps on such a drive.
    // It reads that from settings that other programs share, which stay as they are.
    if (files::leaveOutSilentDrives())
        QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope,
                           QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation));
    Program program(argc, argv);
    // It ends when its main routine does, not with whatever window closes last: that may be a first message.
    QApplication::setQuitOnLastWindowClosed(false);
    usePlainLetters();
    QApplication::setApplicationName("Vellumark");
    QApplication::setApplicationVersion(VELLUMARK_VERSION);
    Theme::apply();
    Boxes boxes;
    ask::answeredBy(&boxes);
    useDefaultPrintersPaper();

    // The program's own routine runs inside the event loop, so that ending the session ends every wait in it.
    QTimer::singleShot(0, &program, [] {
        runDesktopProgram(QCoreApplication::arguments().mid(1).join(' '));
        QCoreApplication::exit();
    });
    return QApplication::exec();
}
