#include <QGuiApplication>

#include "platform/values/plain_letters.h"
#include "reader/bounds.h"
#include "reader/server.h"

/// Reads drawings for another program of Vellumark, in a process that may end over them. It is told what to
/// do through its standard input, and ends with it.
int main(int argc, char** argv) {
    bounds::limitMemory();
    // Letters are drawn, but no window.
    if (qEnvironmentVariableIsEmpty("WINDIR")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication program(argc, argv);
    usePlainLetters();
    return Server().run();
}
