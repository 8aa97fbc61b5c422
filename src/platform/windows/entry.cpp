#include "platform/windows/entry.h"

#include <QAbstractButton>
#include <QApplication>
#include <QPointer>

#include "platform/values/failure.h"
#include "platform/windows/pictures.h"

namespace {

/// Tools and menus don't take the focus, so a field that somebody is still typing in would tell of its new
/// text only when the command has run.
void finishField() {
    const QPointer<QWidget> field = QApplication::focusWidget();
    if (!field || qobject_cast<QAbstractButton*>(field)) return;
    field->clearFocus();
    if (field && field->isVisible()) field->setFocus(Qt::OtherFocusReason);
}

}  // namespace

Entry::Entry(const QString& key, const QString& caption, QObject* parent)
    : QObject(parent), m_key(key), m_action(new QAction(caption, this)) {
    setObjectName(key);
    m_action->setObjectName(key);
    connect(m_action, &QAction::triggered, this, &Entry::chosen);
}

void Entry::setCaption(const QString& caption) {
    m_action->setText(caption);
}

void Entry::setPicture(const QString& pictureKey) {
    m_action->setIcon(pictures::icon(pictureKey));
}

void Entry::setTicked(bool ticked) {
    m_ticked = ticked;
    m_action->setCheckable(true);
    m_action->setChecked(ticked);
}

void Entry::setEnabled(bool enabled) {
    m_enabled = enabled;
    m_action->setEnabled(enabled);
}

void Entry::setVisible(bool visible) {
    m_visible = visible;
    m_action->setVisible(visible);
}

void Entry::setTwoState(bool twoState) {
    m_twoState = twoState;
    m_action->setCheckable(true);
}

void Entry::click() {
    if (m_enabled && m_visible) m_action->trigger();
}

void Entry::chosen() {
    // The toolkit has turned the tick over by itself; whether it stays so is ours to say.
    if (m_action->isCheckable()) setTicked(m_twoState ? !m_ticked : m_ticked);
    finishField();
    Q_EMIT clicked();
}

Entry& EntrySet::at(const QString& key) const {
    if (Entry* entry = find(key)) return *entry;
    throw Failure(QStringLiteral("Element not found: %1").arg(key), 35601);
}

void EntrySet::add(Entry* entry) {
    const QString key = entry->key().toUpper();
    if (m_entries.contains(key))
        throw Failure(QStringLiteral("Key is not unique in collection: %1").arg(key), 35602);
    m_entries.insert(key, entry);
}

void EntrySet::remove(const QString& key) {
    Entry* entry = m_entries.take(key.toUpper());
    if (!entry) return;
    for (QObject* shownBy : entry->action()->associatedObjects())
        if (auto* widget = qobject_cast<QWidget*>(shownBy)) widget->removeAction(entry->action());
    entry->setParent(nullptr);
    entry->deleteLater();  // it may be removed by what its own click runs
}
