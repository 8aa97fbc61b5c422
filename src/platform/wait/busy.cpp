#include "platform/wait/busy.h"

#include <QCursor>
#include <QGuiApplication>

namespace {
bool pointerThere() {
    return qobject_cast<QGuiApplication*>(QCoreApplication::instance());
}
}  // namespace

waits::Busy::Busy() {
    if (pointerThere()) QGuiApplication::setOverrideCursor(Qt::WaitCursor);
}

waits::Busy::~Busy() {
    if (pointerThere()) QGuiApplication::restoreOverrideCursor();
}
