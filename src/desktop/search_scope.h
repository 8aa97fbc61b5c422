#pragma once

#include <QString>

/// The word for the registers that a search goes through, by the register buttons of the search tool bar:
/// MAIN, ARCH, SCAN, ACTIVE (main and scanned), MAINARCH, ARCHSCAN or ALL. Without any it is MAIN.
[[nodiscard]] QString GetRegisterScope(bool main, bool archive, bool scan);
