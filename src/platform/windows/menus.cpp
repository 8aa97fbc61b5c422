#include "platform/windows/menus.h"

#include "platform/values/failure.h"

const MenuItem MenuItem::line{{}, QStringLiteral("-")};

Menus::Menus(QMenuBar* bar) : QObject(bar), m_bar(bar) {}

Entry& Menus::add(const QString& menuKey, const MenuItem& item) {
    QWidget* place = menuKey.isEmpty() ? static_cast<QWidget*>(m_bar) : menuOf(menuKey);
    auto* entry =
        new Entry(item.key, item.caption == MenuItem::line.caption ? QString() : item.caption, place);
    if (!item.key.isEmpty()) m_entries.add(entry);
    if (!item.shortcut.isEmpty()) entry->setShortcut(item.shortcut);
    entry->action()->setSeparator(item.key.isEmpty());
    // A menu takes its width from its entries alone, and a heading is a separator.
    if (item.key.isEmpty() && !entry->action()->text().isEmpty()) {
        const QFontMetrics font = place->fontMetrics();
        place->setMinimumWidth(
            std::max(place->minimumWidth(), font.horizontalAdvance(item.caption) + 3 * font.height()));
    }
    entry->setVisible(item.visible);
    connect(entry, &Entry::clicked, this, [this, entry] { Q_EMIT clicked(entry->key()); });
    place->addAction(entry->action());
    if (menuKey.isEmpty()) menuOf(item.key);
    for (const MenuItem& below : item.items) add(item.key, below);
    return *entry;
}

void Menus::remove(const QString& key) {
    if (const Entry* entry = m_entries.find(key); entry && entry->action()->menu()) clear(key);
    m_entries.remove(key);
}

void Menus::clear(const QString& menuKey) {
    for (Entry* entry : menuOf(menuKey)->findChildren<Entry*>(Qt::FindDirectChildrenOnly)) {
        if (entry->key().isEmpty())
            delete entry;
        else
            remove(entry->key());
    }
}

void Menus::popUp(const QString& key, const QPoint& screenPlace) {
    menuOf(key)->exec(screenPlace);
}

QMenu* Menus::menuOf(const QString& key) {
    const Entry& entry = m_entries.at(key);
    if (!entry.action()->menu()) {
        auto* menu = new QMenu(m_bar);
        menu->setObjectName(key);
        menu->setToolTipsVisible(true);
        entry.action()->setMenu(menu);
        connect(entry.action(), &QObject::destroyed, menu, &QObject::deleteLater);
    }
    return entry.action()->menu();
}
