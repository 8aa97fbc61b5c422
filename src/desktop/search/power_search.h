#pragma once

/// The power search is a program of its own, which not every installation has.
[[nodiscard]] bool hasPowerSearch();

/// Starts the power search for the desk on the screen and waits for its end. It works with the databases, so
/// they are closed meanwhile. Says whether it ran and may have changed the desk.
bool RunPowerSearch();
