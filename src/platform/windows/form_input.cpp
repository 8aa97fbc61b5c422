#include "platform/windows/form_input.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QListView>
#include <QMouseEvent>
#include <QSessionManager>
#include <QStyleHints>

#include "platform/wait/depth.h"
#include "platform/windows/form.h"

namespace {

enum class Input { None, Pointing, Acting };

Input kind(QEvent::Type type) {
    switch (type) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress:
        case QEvent::Shortcut:
        case QEvent::TouchBegin:
        case QEvent::TabletPress:
            return Input::Acting;
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::ShortcutOverride:
        case QEvent::ContextMenu:
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::Drop:
            return Input::Pointing;
        default:
            return Input::None;
    }
}

bool isInList(const QWidget& editor) {
    const QWidget* area = editor.parentWidget();
    return area && qobject_cast<const QAbstractItemView*>(area->parentWidget());
}

/// The last loaded first. False when a window refused; those before it stay.
bool unloadAtSessionEnd() {
    while (!Form::all().isEmpty())
        if (!Form::all().constLast()->unload(CloseReason::SessionEnd)) return false;
    return true;
}

}  // namespace

void FormInput::watch() {
    static QPointer<FormInput> watch;
    if (!watch) watch = new FormInput;
}

FormInput::FormInput() : QObject(qApp) {
    qApp->installEventFilter(this);
    // The program ends when its main routine does, not with whatever window closes last.
    QGuiApplication::setQuitOnLastWindowClosed(false);
    connect(qApp, &QGuiApplication::commitDataRequest, this, [](QSessionManager& session) {
        if (session.allowsInteraction() && !unloadAtSessionEnd()) session.cancel();
        session.release();
    });
}

/// While a menu's command runs, the toolkit loses sight of what the mouse comes upon. That would never hear
/// that the mouse has left it, and look as if it were still there.
void FormInput::noticeMouseOver(QWidget* widget) {
    if (widget->window()->windowType() == Qt::Popup) return;
    QWidget* left = m_mouseOver;
    m_mouseOver = widget;
    for (; left && left->underMouse() && left != widget && !left->isAncestorOf(widget);
         left = left->parentWidget()) {
        QEvent leave(QEvent::Leave);
        QApplication::sendEvent(left, &leave);
        left->update();
    }
}

/// Whether the mouse has moved only as a hand does that is never quite still. That alone must neither mark a
/// letter, which typing would then replace, nor the next entry of a list.
bool FormInput::isStill(const QMouseEvent& event) const {
    const QPointF way = event.globalPosition() - m_pressed;
    return way.manhattanLength() <= QGuiApplication::styleHints()->mouseDoubleClickDistance();
}

/// Typing replaces what a field held, as it does after Tab. An arrow key or a second click goes on with it.
void FormInput::selectOnEntry(QObject* watched, const QEvent& event) {
    if (!watched->isWidgetType()) return;  // the style hears of the focus as well
    if (event.type() == QEvent::FocusIn) {
        const auto* list = qobject_cast<QComboBox*>(watched);
        QLineEdit* line = list ? list->lineEdit() : qobject_cast<QLineEdit*>(watched);
        const Qt::FocusReason reason = static_cast<const QFocusEvent&>(event).reason();
        if (reason == Qt::MouseFocusReason) m_entered = line;
        // Where the window itself leads. A cell's editor may have been opened by a first letter, and keeps
        // it.
        if (reason == Qt::OtherFocusReason && line && !isInList(*line)) line->selectAll();
    } else if (event.type() == QEvent::MouseButtonPress) {
        m_pressed = static_cast<const QMouseEvent&>(event).globalPosition();
    } else if (event.type() == QEvent::MouseButtonRelease) {
        QLineEdit* line = std::exchange(m_entered, nullptr);
        const bool still = isStill(static_cast<const QMouseEvent&>(event));
        if (line && line == watched && !line->isReadOnly() && (still || !line->hasSelectedText()))
            line->selectAll();
    }
}

bool FormInput::eventFilter(QObject* watched, QEvent* event) {
    selectOnEntry(watched, *event);
    if (event->type() == QEvent::MouseMove && qobject_cast<QListView*>(watched->parent())) {
        const auto& mouse = static_cast<const QMouseEvent&>(*event);
        if (mouse.buttons() != Qt::NoButton && isStill(mouse)) return true;
    }
    if (event->type() == QEvent::Enter && watched->isWidgetType())
        noticeMouseOver(static_cast<QWidget*>(watched));
    // A tool tip shows titles and names as they stand. Taken for HTML, they could have it load any file.
    if (event->type() == QEvent::Polish && watched->inherits("QTipLabel"))
        static_cast<QLabel*>(watched)->setTextFormat(Qt::PlainText);
    if (event->type() == QEvent::Quit && !unloadAtSessionEnd()) return event->ignore(), true;
    const Input input = kind(event->type());
    if (input == Input::None) return false;

    // A shortcut goes to its action, whose windows may be several: the active one counts.
    const QWidget* widget = qobject_cast<QWidget*>(watched);
    if (event->type() == QEvent::Shortcut) widget = QApplication::activeWindow();
    if (!widget) return false;

    // The second half of a double click must not press a button while the first is still at work.
    if (event->type() == QEvent::MouseButtonPress) m_pressedAt = waits::depth();
    if (event->type() == QEvent::MouseButtonDblClick && qobject_cast<const QAbstractButton*>(widget) &&
        waits::depth() > m_pressedAt)
        return true;

    const auto* form = qobject_cast<const Form*>(widget->window());
    // Clicks and keys that had to wait for a window's last command arrive when it is closed already.
    if (form && !form->isLoaded()) return true;
    if (!form || !form->isBlocked()) return false;
    if (QWidget* front = Form::front(); front && input == Input::Acting) {
        front->raise();
        front->activateWindow();
    }
    event->setAccepted(event->type() != QEvent::DragEnter && event->type() != QEvent::DragMove &&
                       event->type() != QEvent::Drop);
    return true;
}
