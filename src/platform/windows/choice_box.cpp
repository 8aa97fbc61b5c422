#include "platform/windows/choice_box.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QLineEdit>
#include <QMouseEvent>
#include <QSignalBlocker>
#include <QWheelEvent>
#include <algorithm>

#include "platform/windows/accessible.h"

namespace {
bool before(const QString& one, const QString& other) {
    return one.compare(other, Qt::CaseInsensitive) < 0;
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

bool ChoiceBox::eventFilter(QObject* watched, QEvent* event) {
    if (!completer() || watched != completer()->popup() || event->type() != QEvent::MouseButtonPress)
        return QComboBox::eventFilter(watched, event);
    // The list of proposals takes every click while it is open, and would only close for one on a button.
    QWidget* list = completer()->popup();
    const QPoint place = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
    if (list->geometry().contains(place)) return false;
    list->hide();
    if (auto* button = qobject_cast<QAbstractButton*>(QApplication::widgetAt(place)))
        QMetaObject::invokeMethod(button, &QAbstractButton::click, Qt::QueuedConnection);
    return true;
}

void ChoiceBox::wheelEvent(QWheelEvent* event) {
    // Scrolling a page must not change the value that happens to lie under the pointer.
    if (hasFocus())
        QComboBox::wheelEvent(event);
    else
        event->ignore();
}

ListBox::ListBox(const QString& name, bool sorted, QWidget* parent) : QListWidget(parent) {
    setObjectName(name);
    setSortingEnabled(sorted);
}

void ListBox::mousePressEvent(QMouseEvent* event) {
    // A click below the last text must not take the choice away.
    if (itemAt(event->position().toPoint())) QListWidget::mousePressEvent(event);
}

void ListBox::setItems(const QStringList& texts) {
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
