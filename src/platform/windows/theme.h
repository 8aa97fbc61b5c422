#pragma once

#include <QColor>

/// The look of every window: the toolkit's own style with one palette, one font and one icon theme, light or
/// dark as the desktop asks.
class Theme {
public:
    enum class Shade { System, Light, Dark };

    /// Dresses the whole program; may be called again while windows are open. The environment variable
    /// VELLUMARK_THEME ("light" or "dark") overrules the system's choice.
    static void apply(Shade wanted = Shade::System);
    [[nodiscard]] static bool isDark();

    /// A colour that data or settings chose for paper-white cells, toned so that the present theme's text
    /// reads on it.
    [[nodiscard]] static QColor cell(const QColor& chosen);

    /// Pixels between controls, and around them.
    static constexpr int gap = 6;
    static constexpr int margin = 10;
};
