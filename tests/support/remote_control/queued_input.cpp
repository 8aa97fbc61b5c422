#include "queued_input.h"

#include <QEvent>

/// The toolkit's entrance for displays. Its headers for displays are a package of their own, and its support
/// for tests can only hand over input that is handled at once.
class QWindowSystemInterface {
public:
    struct AsynchronousDelivery {};

    template <typename Delivery>
    static bool handleMouseEvent(QWindow* window, ulong time, const QPointF& local, const QPointF& global,
                                 Qt::MouseButtons pressed, Qt::MouseButton button, QEvent::Type type,
                                 Qt::KeyboardModifiers modifiers, Qt::MouseEventSource source);
    template <typename Delivery>
    static bool handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                               const QString& text, bool repeated, ushort count);
};

using Display = QWindowSystemInterface;

void QueuedInput::click(QPoint point) {
    if (!m_window) return;
    m_time += 1000;  // no double click
    for (const bool down : {true, false})
        Display::handleMouseEvent<Display::AsynchronousDelivery>(
            m_window, m_time, point, m_window->mapToGlobal(point), down ? Qt::LeftButton : Qt::NoButton,
            Qt::LeftButton, down ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, Qt::NoModifier,
            Qt::MouseEventNotSynthesized);
}

void QueuedInput::press(QKeyCombination key, const QString& text) {
    if (!m_window) return;
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        Display::handleKeyEvent<Display::AsynchronousDelivery>(m_window, type, key.key(),
                                                               key.keyboardModifiers(), text, false, 1);
}
