#include <QApplication>
#include <QTimer>

#include "monitor/windows/frm_main.h"
#include "platform/values/plain_letters.h"
#include "platform/windows/boxes.h"
#include "platform/windows/theme.h"

int main(int argc, char** argv) {
    QApplication program(argc, argv);
    usePlainLetters();
    QApplication::setApplicationName("FlinkMonitor");
    QApplication::setApplicationVersion(VELLUMARK_VERSION);
    QApplication::setQuitOnLastWindowClosed(false);  // it lives in the tray
    Theme::apply();
    Boxes boxes;
    ask::answeredBy(&boxes);

    QTimer::singleShot(0, &program, [] {
        QObject::connect(&Form::of<FrmMain>(), &FrmMain::over, [] { QCoreApplication::exit(); });
    });
    const int result = QApplication::exec();
    Form::unloadAll({"frmMain"});
    return result;
}
