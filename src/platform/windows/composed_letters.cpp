#include "platform/windows/composed_letters.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <utility>
#if __has_include(<xcb/xcb.h>)
#include <xcb/xcb.h>
#endif

ComposedLetters::ComposedLetters(QObject* parent) : QObject(parent) {
    qApp->installNativeEventFilter(this);
    qApp->installEventFilter(this);
}

bool ComposedLetters::nativeEventFilter([[maybe_unused]] const QByteArray& kind,
                                        [[maybe_unused]] void* message, qintptr* /*result*/) {
#if __has_include(<xcb/xcb.h>)
    if (kind != "xcb_generic_event_t") return false;
    const auto* key = static_cast<const xcb_key_press_event_t*>(message);
    const int type = key->response_type & 0x7f;
    if (type == XCB_KEY_PRESS || type == XCB_KEY_RELEASE) m_readBefore = std::exchange(m_read, key->time);
#endif
    return false;
}

bool ComposedLetters::eventFilter(QObject* watched, QEvent* event) {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (isKey && watched->isWindowType() && event->spontaneous()) {
        m_reached = static_cast<const QKeyEvent*>(event)->timestamp();
        handOver(m_reached);
    }
    if (event->type() != QEvent::InputMethod || m_readBefore <= m_reached || m_isHandingOver) return false;
    m_letters.push_back({m_read, std::unique_ptr<QEvent>(event->clone())});
    return true;
}

/// At the latest when the letter's own key is let go, since that comes in its turn.
void ComposedLetters::handOver(quint64 now) {
    constexpr int held = 1000;
    const QScopedValueRollback handing(m_isHandingOver, true);
    while (!m_letters.empty() && m_letters.front().pressed < now) {
        const Letter letter = std::move(m_letters.front());
        m_letters.erase(m_letters.begin());
        // Later than that, a box has come up and taken the keys around it.
        QObject* field = QGuiApplication::focusObject();
        if (field && now - letter.pressed < held) QCoreApplication::sendEvent(field, letter.event.get());
    }
}
