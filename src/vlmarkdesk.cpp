#include <QApplication>
#include <QTimer>

#include "platform/windows/boxes.h"
#include "platform/windows/theme.h"

int main(int argc, char** argv) {
    QApplication program(argc, argv);
    QApplication::setApplicationName("Vellumark");
    QApplication::setApplicationVersion(VELLUMARK_VERSION);
    Theme::apply();
    Boxes boxes;
    ask::answeredBy(&boxes);

    // The program's own routine runs inside the event loop, so that ending the session ends every wait in it.
    QTimer::singleShot(0, &program, [] { QCoreApplication::exit(); });
    return QApplication::exec();
}
