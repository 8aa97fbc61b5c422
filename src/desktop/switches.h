#pragma once

#include <QString>
#include <optional>

namespace desk {

/// The setting behind a menu entry that is a switch, such as those of the Toolbars menu.
struct Switch {
    bool* setting;
    bool reversed = false;  ///< ticked while the setting is off

    [[nodiscard]] bool isOn() const { return *setting != reversed; }
    void turn() const { *setting = !*setting; }
};
/// Nothing for an entry that is no switch.
[[nodiscard]] std::optional<Switch> switchOf(const QString& name);

}  // namespace desk
