#include "platform/windows/choice_box.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QSignalBlocker>
#include <QWheelEvent>
#include <QWindow>
#include <algorithm>

#include "platform/windows/accessible.h"

namespace {
bool before(const QString& one, const QString& other) {
    return one.compare(other, Qt::CaseInsensitive) < 0;
}

/// To what lies at that place on the screen, as if the list had not been in front. The release follows by
/// itself, unless it has gone to the list already: both are there at once after a quick click, or a busy
/// moment.
void pressThere(const QMouseEvent& press) {
    QWidget* widget = QApplication::widgetAt(press.globalPosition().toPoint());
    QWidget* modal = QApplication::activeModalWidget();
    if (!widget || (modal && modal != widget->window())) return;
    QWindow* window = widget->window()->windowHandle();
    const QPointF place = window->mapFromGlobal(press.globalPosition()), there = press.globalPosition();
    const auto pass = [=, target = QPointer(window), button = press.button(), keys = press.modifiers()] {
        const bool isOver = !(QGuiApplication::mouseButtons() & button);
        QMouseEvent pressed(QEvent::MouseButtonPress, place, there, button, button, keys);
        QCoreApplication::sendEvent(target, &pressed);
        if (!isOver || !target) return;
        QMouseEvent released(QEvent::MouseButtonRelease, place, there, button, Qt::NoButton, keys);
        QCoreApplication::sendEvent(target, &released);
    };
    if (widget->focusPolicy() & Qt::ClickFocus) widget->setFocus(Qt::MouseFocusReason);
    QMetaObject::invokeMethod(window, pass, Qt::QueuedConnection);
}
}  // namespace

ChoiceBox::ChoiceBox(const QString& name, Typing typing, bool sorted, QWidget* parent)
    : QComboBox(parent), m_sorted(sorted) {
    accessible::install();
    setObjectName(name);
    setEditable(typing == Typing::Allowed);
    setInsertPolicy(QComboBox::NoInsert);
    setMaxVisibleItems(20);
    setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(12);
    setFocusPolicy(Qt::StrongFocus);  // the wheel alone must not take the focus here
    if (completer()) {
        completer()->setCompletionMode(QCompleter::PopupCompletion);
        completer()->setCaseSensitivity(Qt::CaseInsensitive);
        completer()->popup()->installEventFilter(this);
    }
    connect(this, &QComboBox::textActivated, this, &ChoiceBox::chosen);
}

void ChoiceBox::setText(const QString& text) {
    const QSignalBlocker quiet(this);
    setCurrentIndex(findText(text, Qt::MatchFixedString));
    if (isEditable()) setEditText(text);
    update();
}

void ChoiceBox::add(const QString& text) {
    const QString kept = this->text();
    const QStringList now = items();
    const auto place = m_sorted ? std::upper_bound(now.begin(), now.end(), text, before) : now.end();
    insertItem(int(place - now.begin()), text);
    setText(kept);
}

void ChoiceBox::setItems(const QStringList& texts) {
    const QString kept = text();
    QStringList ordered = texts;
    if (m_sorted) std::stable_sort(ordered.begin(), ordered.end(), before);
    {
        const QSignalBlocker quiet(this);
        clear();
        addItems(ordered);
    }
    setText(kept);
}

QStringList ChoiceBox::items() const {
    QStringList texts;
    for (int i = 0; i < count(); ++i) texts.append(itemText(i));
    return texts;
}

/// The entry that the field holds, be it typed; -1 for another text.
int ChoiceBox::entry() const {
    return isEditable() ? findText(text(), Qt::MatchFixedString) : currentIndex();
}

void ChoiceBox::showPopup() {
    if (isEditable()) lineEdit()->selectAll();  // also where the list is empty and doesn't open
    view()->window()->installEventFilter(this);
    view()->installEventFilter(this);
    QComboBox::showPopup();
    // Who has only looked has gone to no entry. The toolkit takes the first one, or the one that was chosen
    // before something else was typed, for where he is.
    view()->setCurrentIndex(model()->index(entry(), modelColumn()));
}

/// An open list has the keys. What is typed or pasted belongs into the field all the same, in place of what
/// it holds, and Tab takes the entry that people have gone to.
bool ChoiceBox::takesKey(QKeyEvent& key) {
    const bool tab = key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
    const bool typed = isEditable() && (key.matches(QKeySequence::Paste) ||
                                        (!key.text().isEmpty() && key.text().front().isPrint()));
    if (!tab && !typed) return false;
    if (tab && view()->currentIndex().row() != entry()) {
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
        QCoreApplication::sendEvent(view(), &enter);
    }
    if (typed && view()->isVisible()) lineEdit()->selectAll();
    hidePopup();
    QCoreApplication::sendEvent(this, &key);
    return true;
}

bool ChoiceBox::eventFilter(QObject* watched, QEvent* event) {
    if (watched == view() && event->type() == QEvent::KeyPress)
        return takesKey(static_cast<QKeyEvent&>(*event)) || QComboBox::eventFilter(watched, event);
    // A letter whose accent was typed before it.
    if (watched == view() && event->type() == QEvent::InputMethod) {
        QKeyEvent typed(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier,
                        static_cast<QInputMethodEvent&>(*event).commitString());
        return takesKey(typed);
    }
    auto* list = qobject_cast<QWidget*>(watched);
    // An open list or proposals have the keys, but take no accent by themselves.
    if (isEditable() && event->type() == QEvent::InputMethodQuery &&
        (watched == view() || watched == completer()->popup()))
        return QCoreApplication::sendEvent(lineEdit(), event);
    // A display tells late that the proposals have come to the front. Who has gone on by Tab meanwhile would
    // be taken back here, with the rest of what he types, such as a password.
    if (list && event->type() == QEvent::Show && completer() && list == completer()->popup())
        list->setFocusProxy(nullptr);
    if (!list || list->windowType() != Qt::Popup || event->type() != QEvent::MouseButtonPress)
        return QComboBox::eventFilter(watched, event);
    // An open list takes every click, and would only close for one elsewhere.
    const auto& press = static_cast<const QMouseEvent&>(*event);
    if (list->geometry().contains(press.globalPosition().toPoint())) return false;
    list->setAttribute(Qt::WA_NoMouseReplay);
    const bool isWhole = list == view()->window();
    if (isWhole)
        hidePopup();
    else
        list->hide();
    const bool closes = isWhole && rect().contains(mapFromGlobal(press.globalPosition().toPoint()));
    if (!closes) pressThere(press);
    return true;
}

void ChoiceBox::keyPressEvent(QKeyEvent* event) {
    if (!m_typing.isValid() || m_typing.elapsed() >= QApplication::keyboardInputInterval()) m_typed.clear();
    const bool isLetter = !event->text().isEmpty() && event->text().front().isPrint() &&
                          !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (isEditable() || !isLetter || (event->key() == Qt::Key_Space && m_typed.isEmpty()))
        QComboBox::keyPressEvent(event);
    else
        search(event->text());
}

/// Goes to the next entry that begins with what is being typed. What a choice leads to may take longer than
/// the next letters of the word, which the toolkit would then take for another one.
void ChoiceBox::search(const QString& letter) {
    m_typed += letter;
    const bool next = m_typed.count(letter) == m_typed.size();  // one letter again and again
    const int first = std::max(0, currentIndex() + next);
    for (int step = 0; step < count(); ++step) {
        const int found = (first + step) % count();
        if (!itemText(found).startsWith(next ? letter : m_typed, Qt::CaseInsensitive)) continue;
        if (found == currentIndex()) break;
        setCurrentIndex(found);
        Q_EMIT activated(found);
        Q_EMIT textActivated(itemText(found));
        break;
    }
    m_typing.start();
}

/// Scrolling must not change the value that happens to lie under the pointer, nor replace what was typed
/// there.
void ChoiceBox::wheelEvent(QWheelEvent* event) {
    event->ignore();
}

ListBox::ListBox(const QString& name, bool sorted, QWidget* parent) : QListWidget(parent) {
    setObjectName(name);
    setSortingEnabled(sorted);
}

void ListBox::mousePressEvent(QMouseEvent* event) {
    // A click below the last text must not take the choice away. Nor does it choose what has taken the place
    // of the text that was clicked: it may have ended the edit on which the list depends.
    if (itemAt(event->position().toPoint()) && !m_isJustFilled) QListWidget::mousePressEvent(event);
}

void ListBox::setItems(const QStringList& texts) {
    m_isJustFilled = true;
    QMetaObject::invokeMethod(
        this, [this] { m_isJustFilled = false; }, Qt::QueuedConnection);
    clear();
    addItems(texts);
}

QStringList ListBox::items() const {
    QStringList texts;
    for (int i = 0; i < count(); ++i) texts.append(item(i)->text());
    return texts;
}

QStringList ListBox::selected() const {
    QStringList texts;
    for (int i = 0; i < count(); ++i)
        if (item(i)->isSelected()) texts.append(item(i)->text());
    return texts;
}
