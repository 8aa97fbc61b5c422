#pragma once

#include <QCursor>
#include <QMenuBar>

#include "platform/windows/entry.h"

/// How a menu is written down:
///     {"mnuDeskTop", "&Desktop", "", {{"mnuDocRefresh", "Refresh", "F5"}, MenuItem::line, ...}}
struct MenuItem {
    QString key{};
    QString caption{};
    QString shortcut{};
    std::vector<MenuItem> items{};
    bool visible = true;

    static const MenuItem line;
    /// A text that can't be chosen, above the entries that it is about.
    static MenuItem heading(const QString& text) { return {{}, text}; }
};

/// The menus of a window: those of its bar, and those that only pop up (top menus that are not visible).
/// Entries are named by key, wherever they stand.
class Menus : public QObject {
    Q_OBJECT

public:
    explicit Menus(QMenuBar* bar);

    void add(const MenuItem& top) { add(QString(), top); }
    /// Adds an entry at the end of the menu of that key; the menu bar has the empty key.
    Entry& add(const QString& menuKey, const MenuItem& item);
    void remove(const QString& key);
    /// Takes everything out of a menu, lines included.
    void clear(const QString& menuKey);

    [[nodiscard]] Entry& operator[](const QString& key) const { return m_entries.at(key); }
    [[nodiscard]] Entry* find(const QString& key) const { return m_entries.find(key); }

    /// Shows a menu at the pointer, or where it is told, until something is chosen or it is left. What was
    /// chosen has run when this returns.
    void popUp(const QString& key, const QPoint& screenPlace = QCursor::pos());

Q_SIGNALS:
    /// Any entry without a submenu was chosen.
    void clicked(const QString& key);

private:
    QMenu* menuOf(const QString& key);

    QMenuBar* m_bar;
    EntrySet m_entries;
};
