#pragma once

#include <functional>

#include "foundation/provided.h"

class Folfound;

/// What a subsystem's install function receives: it provides the interfaces of the subsystems below it, and
/// says what it adds to the desktop window. Installing happens before the log-on and opens no database.
class Installer : public Providers {
public:
    using Step = std::function<void(Folfound& desktop)>;

    /// The step runs when a desktop window is loaded, after the log-on. Its panels are there by then and take
    /// pages, desks and outline loaders; desktop.context().commands takes commands.
    void onDesktop(Step step) { m_steps.push_back(std::move(step)); }
    void addTo(Folfound& desktop) const {
        for (const Step& step : m_steps) step(desktop);
    }

private:
    std::vector<Step> m_steps;
    Provided<Installer> m_provided{*this};
};
