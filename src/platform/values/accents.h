#pragma once

#include <QString>

/// No letter has more accents. Thousands behind one take minutes, and all memory, wherever they are painted.
inline void leaveOutPiledAccents(QString& text) {
    constexpr int most = 30;
    int accents = 0;
    text.removeIf([&](QChar sign) {
        accents = sign.isMark() ? accents + 1 : 0;
        return accents > most;
    });
}
