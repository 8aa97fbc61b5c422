#pragma once

#include <clocale>

/// The libraries below, such as the manager of database drivers, compare names by the machine's language. In
/// Turkish "i" and "I" aren't one letter, and no name with an I is known to them. Call this once the
/// toolkit's application object is there, which sets the machine's language for them. Where people write 2,5,
/// others would read 2.5 as 2.
inline void usePlainLetters() {
#ifndef _WIN32
    std::setlocale(LC_CTYPE, "C.UTF-8");
#endif
    std::setlocale(LC_NUMERIC, "C");
}
