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

waits::Idle::Idle() : m_wasBusy(pointerThere() && QGuiApplication::overrideCursor()) {
    if (m_wasBusy) QGuiApplication::setOverrideCursor(Qt::ArrowCursor);
}

waits::Idle::~Idle() {
    if (m_wasBusy) QGuiApplication::restoreOverrideCursor();
}
