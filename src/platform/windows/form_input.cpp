#include "platform/windows/form_input.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QSessionManager>
#include <QStyleHints>

#include "platform/values/endless_word.h"
#include "platform/wait/depth.h"
#include "platform/windows/composed_letters.h"
#include "platform/windows/form.h"
#include "platform/windows/typed_ahead.h"

namespace {

enum class Input { None, Pointing, Acting };

Input kind(QEvent::Type type) {
    switch (type) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress:
        case QEvent::InputMethod:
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

bool isPress(const QMouseEvent& event) {
    return event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
}

/// Such a text may be stored already, or be pasted.
void breakEndlessWords(QPlainTextEdit& field) {
    const auto look = [&field] {
        if (values::hasEndlessWord(field.toPlainText())) field.setWordWrapMode(QTextOption::WrapAnywhere);
    };
    look();
    // It is told before the lines are divided.
    QObject::connect(field.document(), &QTextDocument::contentsChange, &field, [look](int, int, int added) {
        if (added > values::longestWord) look();
    });
}

/// Whether that is where a list, a tree or a grid has its entries.
bool isList(const QWidget& widget) {
    const auto* list = qobject_cast<const QAbstractItemView*>(widget.parent());
    return list && list->viewport() == &widget && !qobject_cast<const QHeaderView*>(list);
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

FormInput& FormInput::watch() {
    static QPointer<FormInput> watch;
    if (!watch) watch = new FormInput;
    return *watch;
}

void FormInput::expectKeysIn(QWidget& window) {
    watch().m_typedAhead->expect(window);
}

FormInput::FormInput() : QObject(qApp) {
    // The last one is the first that is asked.
    qApp->installEventFilter(this);
    m_typedAhead = new TypedAhead(this);
    // What composes letters in a program of its own, as for Chinese, sends them when it is ready.
    if (const QByteArray method = qgetenv("QT_IM_MODULE"); method.isEmpty() || method == "compose")
        new ComposedLetters(this);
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

/// A hand is never quite still while it clicks. In a list, the entry that is pressed is the one that is
/// clicked, also when the next one is near.
bool FormInput::staysOnPressed(QWidget& widget, const QMouseEvent& event) const {
    if (!isList(widget)) return false;
    if (m_strayed >= QApplication::startDragDistance() || event.globalPosition() == m_pressed) return false;
    if (event.type() == QEvent::MouseMove) return event.buttons() != Qt::NoButton;
    QMouseEvent released(event.type(), widget.mapFromGlobal(m_pressed), m_pressed, event.button(),
                         event.buttons(), event.modifiers(), event.pointingDevice());
    QCoreApplication::sendEvent(&widget, &released);
    return true;
}

void FormInput::followMouse(QWidget& widget, const QMouseEvent& event) {
    if (isPress(event)) {
        m_pressed = event.globalPosition();
        m_strayed = 0;
        // On the way from the window to its list, what was typed elsewhere is stored, or refused by a box.
        // When the button was let go meanwhile, the entry would be marked, but not chosen, and a check box
        // not ticked. A button must not act on what was refused. (What the program presses itself comes
        // through no window.)
        const bool cameByWindow = event.timestamp() > 0 && event.timestamp() <= m_arrived;
        const bool chooses = isList(widget) || qobject_cast<QCheckBox*>(&widget);
        if (cameByWindow && chooses && !(QGuiApplication::mouseButtons() & event.button()))
            QCoreApplication::postEvent(
                &widget, new QMouseEvent(QEvent::MouseButtonRelease, event.position(), event.globalPosition(),
                                         event.button(), Qt::NoButton, event.modifiers()));
    }
    m_strayed = std::max(m_strayed, (event.globalPosition() - m_pressed).manhattanLength());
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
    } else if (event.type() == QEvent::MouseButtonRelease) {
        QLineEdit* line = std::exchange(m_entered, nullptr);
        // The least movement may have marked a letter, which typing would then replace.
        const bool isClick = m_strayed <= QGuiApplication::styleHints()->mouseDoubleClickDistance();
        if (line && line == watched && !line->isReadOnly() && (isClick || !line->hasSelectedText()))
            line->selectAll();
    }
}

bool FormInput::eventFilter(QObject* watched, QEvent* event) {
    const auto* mouse = dynamic_cast<QMouseEvent*>(event);
    if (mouse && watched->isWindowType() && isPress(*mouse)) m_arrived = mouse->timestamp();
    if (mouse && watched->isWidgetType()) {
        followMouse(static_cast<QWidget&>(*watched), *mouse);
        const bool mayStray =
            event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonRelease;
        if (mayStray && staysOnPressed(static_cast<QWidget&>(*watched), *mouse)) return true;
    }
    selectOnEntry(watched, *event);
    if (event->type() == QEvent::Enter && watched->isWidgetType())
        noticeMouseOver(static_cast<QWidget*>(watched));
    // A tool tip shows titles and names as they stand. Taken for HTML, they could have it load any file.
    if (event->type() == QEvent::Polish && watched->inherits("QTipLabel")) {
        auto* tip = static_cast<QLabel*>(watched);
        tip->setTextFormat(Qt::PlainText);
        tip->setMaximumSize(tip->screen()->virtualSize());  // a stranger's text would take all memory
    }
    if (auto* field = event->type() == QEvent::Polish ? qobject_cast<QPlainTextEdit*>(watched) : nullptr)
        breakEndlessWords(*field);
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
