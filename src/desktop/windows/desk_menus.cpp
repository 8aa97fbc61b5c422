#include "desktop/windows/desk_menus.h"

#include "desktop/switches.h"
#include "desktop/windows/menu_table.h"
#include "platform/values/failure.h"

namespace {

/// Lines and headings.
bool isOrnament(const MenuItem& item) {
    return item.key.isEmpty();
}

/// The items that have a command, and the menus that hold any. The toolkit leaves out lines that part
/// nothing.
std::vector<MenuItem> available(const std::vector<MenuItem>& items, const desk::Commands& commands) {
    std::vector<MenuItem> found;
    for (MenuItem item : items) {
        item.items = available(item.items, commands);
        if (isOrnament(item) || !item.items.empty() || commands.has(item.key)) found.push_back(item);
    }
    return std::all_of(found.begin(), found.end(), isOrnament) ? std::vector<MenuItem>() : found;
}

MenuItem* findItem(std::vector<MenuItem>& items, const QString& key) {
    for (MenuItem& item : items) {
        if (item.key == key) return &item;
        if (MenuItem* below = findItem(item.items, key)) return below;
    }
    return nullptr;
}

/// The menu table with the entries that commands bring along. A command that nobody could reach is a Failure.
std::vector<MenuItem> menusFor(const desk::Commands& commands) {
    std::vector<MenuItem> menus = desktopMenus();
    for (const desk::Command& command : commands.all()) {
        if (MenuItem* menu = command.menu.isEmpty() ? nullptr : findItem(menus, command.menu))
            menu->items.push_back({command.name, command.caption});
        else if (!findItem(menus, command.name) && !desk::hasButton(command.name))
            throw Failure("The command " + command.name + " is in no menu and on no tool bar");
    }
    return available(menus, commands);
}

}  // namespace

DeskMenus::DeskMenus(Menus& menus, const DeskContext& context)
    : QObject(&menus), m_menus(menus), m_commands(context.commands), m_items(menusFor(context.commands)) {
    for (const MenuItem& top : m_items) m_menus.add(top);
    connect(&m_menus, &Menus::clicked, this, context.run);
}

void DeskMenus::showState(const desk::Situation& now) {
    showState(m_items, true, now);
}

bool DeskMenus::showState(const std::vector<MenuItem>& items, bool allowed, const desk::Situation& now) {
    bool any = false;
    for (const MenuItem& item : items) {
        if (isOrnament(item)) continue;
        const desk::State state =
            item.items.empty() ? m_commands.state(item.key, now) : desk::menuState(item.key, now);
        bool visible = allowed && state.visible;
        // An entry of a menu that is not shown has no shortcut either.
        if (!item.items.empty()) visible = showState(item.items, visible, now);
        Entry& entry = m_menus[item.key];
        entry.setVisible(visible && item.visible);
        entry.setEnabled(state.enabled);
        const auto isSwitch = desk::switchOf(item.key);
        const bool ticked = isSwitch ? isSwitch->isOn() : state.ticked;
        if (isSwitch || ticked != entry.ticked()) entry.setTicked(ticked);
        any = any || visible;
    }
    return any;
}

void DeskMenus::popUp(const QString& key, const QPoint& place) {
    const Entry* menu = m_menus.find(key);
    if (!menu || !menu->action()->menu()) return;
    const QList<QAction*> entries = menu->action()->menu()->actions();
    const bool any = std::any_of(entries.begin(), entries.end(), [](const QAction* entry) {
        return entry->isVisible() && !entry->isSeparator();
    });
    if (any) m_menus.popUp(key, place);
}
