#pragma once

#include <QAction>
#include <QHash>
#include <QMenu>
#include <QObject>
#include <vector>

/// One thing to choose, known by its key: an entry of a menu or a button of a tool bar. Ticked (a tool
/// button: pressed), enabled and visible are three states of their own: none changes with another, and
/// setting one by code never counts as a click.
class Entry : public QObject {
    Q_OBJECT

public:
    Entry(const QString& key, const QString& caption, QObject* parent);

    [[nodiscard]] QString key() const { return m_key; }
    [[nodiscard]] QString caption() const { return m_action->text(); }
    void setCaption(const QString& caption);
    void setToolTip(const QString& text) { m_action->setToolTip(text); }
    void setPicture(const QString& pictureKey);
    void setIcon(const QIcon& icon) { m_action->setIcon(icon); }
    /// "F5", "Ctrl+D"
    void setShortcut(const QString& keys) { m_action->setShortcut(QKeySequence(keys)); }

    [[nodiscard]] bool ticked() const { return m_ticked; }
    [[nodiscard]] bool enabled() const { return m_enabled; }
    [[nodiscard]] bool visible() const { return m_visible; }
    void setTicked(bool ticked);
    void setEnabled(bool enabled);
    void setVisible(bool visible);
    /// A click turns the tick over before it is reported. Without this only code does.
    void setTwoState(bool twoState);

    /// Chooses the entry as the user would; nothing happens while it is disabled or not visible.
    void click();

    /// A value that belongs to the entry and is not shown.
    QString tag;

    [[nodiscard]] QAction* action() const { return m_action; }

Q_SIGNALS:
    void clicked();

private:
    void chosen();

    QString m_key;
    QAction* m_action;
    bool m_ticked = false, m_enabled = true, m_visible = true, m_twoState = false;
};

/// The entries of one owner by key. Keys are compared without regard to letter case.
class EntrySet {
public:
    /// A Failure when there is no such key.
    [[nodiscard]] Entry& at(const QString& key) const;
    [[nodiscard]] Entry* find(const QString& key) const { return m_entries.value(key.toUpper()); }
    /// A Failure when the key is taken.
    void add(Entry* entry);
    void remove(const QString& key);

private:
    QHash<QString, Entry*> m_entries;
};
