#include "platform/windows/typed_ahead.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QWindow>

namespace {

bool takesText(const QWidget* widget) {
    return widget && widget->isEnabled() && widget->testAttribute(Qt::WA_InputMethodEnabled);
}

bool isText(const QKeyEvent& key) {
    const bool commands = key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier);
    return !commands && !key.text().isEmpty() && key.text().front().isPrint();
}

bool isTab(const QKeyEvent& key) {
    return key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
}

bool isModifier(const QKeyEvent& key) {
    return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

}  // namespace

TypedAhead::TypedAhead(QObject* parent) : QObject(parent) {
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &TypedAhead::followFocus);
}

void TypedAhead::expect(QWidget& window) {
    if (!m_opens) return;
    forget();
    m_opened = &window;
    m_before = QGuiApplication::focusWindow();
    m_isThere = m_before && m_before == window.windowHandle();
}

void TypedAhead::forget() {
    m_opened = nullptr;
    m_isRefused = false;
    m_sinceFirst.invalidate();
    m_keys.clear();
}

void TypedAhead::followFocus(const QWindow* now) {
    if (!m_opened || !now || now->type() == Qt::Popup) return;
    if (now == m_opened->windowHandle()) {
        m_isThere = true;
        QMetaObject::invokeMethod(this, &TypedAhead::handOver, Qt::QueuedConnection);
    } else if (m_isThere || now != m_before) {
        forget();  // he has gone on, or is asked something
    }
}

/// Text that follows belongs into the field that was clicked, or that the key has led to.
void TypedAhead::notice(const QWindow& window, const QMouseEvent& press) {
    const QWidget* whole = QWidget::find(window.winId());
    const QWidget* there = whole ? whole->childAt(press.position().toPoint()) : nullptr;
    const QWidget* around = there ? there->parentWidget() : nullptr;  // of several lines, or a list
    const bool isField = takesText(there) || (qobject_cast<const QAbstractItemView*>(around)
                                                  ? press.type() == QEvent::MouseButtonPress
                                                  : takesText(around));
    m_opens = !isField;
    if (isField) forget();
}

void TypedAhead::notice(const QKeyEvent& key) {
    if (isModifier(key)) return;
    const QWidget* popup = QApplication::activePopupWidget();
    m_opens = popup ? qobject_cast<const QMenu*>(popup) != nullptr
                    : !takesText(QApplication::focusWidget()) && !isText(key) && !isTab(key);
}

bool TypedAhead::isLate(const QObject& window, const QKeyEvent& key) {
    if (!m_opened || !m_opened->isVisible()) return false;
    constexpr int pause = 500;  // whoever goes on sooner hasn't looked
    const bool goesOn = m_isRefused && key.timestamp() - m_last < pause;
    if (&window == m_opened->windowHandle()) return goesOn || !m_keys.empty() || m_isHandingOver;
    if (m_isThere) return &window != QGuiApplication::focusWindow();
    constexpr int activation = 1000;  // a display may never give it the keys
    if (!m_sinceFirst.isValid()) m_sinceFirst.start();
    return m_sinceFirst.elapsed() < activation;
}

bool TypedAhead::takes(const QObject& window, const QKeyEvent& key) {
    const bool isTyping =
        isText(key) || isTab(key) || key.key() == Qt::Key_Backspace || key.matches(QKeySequence::Paste);
    if (!isLate(window, key) || (!isTyping && !isModifier(key) && m_keys.empty() && !m_isRefused)) {
        forget();
        return false;
    }
    if (isModifier(key)) return true;
    m_last = key.timestamp();
    m_isRefused |= !isTyping;
    if (!m_isRefused) m_keys.emplace_back(key.clone());
    if (m_isThere) handOver();
    return true;
}

void TypedAhead::handOver() {
    if (m_isHandingOver) return;
    const QScopedValueRollback handing(m_isHandingOver, true);
    while (m_opened && !m_keys.empty()) {
        const std::unique_ptr<QKeyEvent> key = std::move(m_keys.front());
        m_keys.erase(m_keys.begin());
        // A button takes no text, but a blank would press it.
        if (!takesText(m_opened->focusWidget())) {
            m_isRefused = true;
            m_keys.clear();
        } else
            QCoreApplication::sendEvent(m_opened->windowHandle(), key.get());
    }
}

bool TypedAhead::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Shortcut) m_opens = true;
    if (event->type() == QEvent::InputMethod && m_opened && watched->isWidgetType()) {
        const QString letters = static_cast<QInputMethodEvent&>(*event).commitString();
        QKeyEvent typed(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, letters);
        typed.setTimestamp(m_last);
        // It has come to whatever has the keys by now, and says nothing of where the next ones go.
        const QWindow* window = static_cast<QWidget*>(watched)->window()->windowHandle();
        return !letters.isEmpty() && isLate(*window, typed) && takes(*window, typed);
    }
    if (!watched->isWindowType() || !event->spontaneous()) return false;
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick)
        notice(static_cast<const QWindow&>(*watched), static_cast<const QMouseEvent&>(*event));
    if (event->type() != QEvent::KeyPress) return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (takes(*watched, key)) return true;
    notice(key);
    return false;
}
