#pragma once

#include <QString>

/// No letter has more accents. Thousands behind one take minutes, and all memory, wherever they are painted
/// or compared.
inline void leaveOutPiledAccents(QString& text) {
    constexpr int most = 30;
    if (text.size() <= most) return;
    int accents = 0;
    QString kept;
    for (qsizetype at = 0, size = 0; at < text.size(); at += size) {
        const QStringView rest = QStringView(text).sliced(at);
        const bool isPair = rest.size() > 1 && rest[0].isHighSurrogate() && rest[1].isLowSurrogate();
        size = isPair ? 2 : 1;
        accents = QChar::isMark(isPair ? QChar::surrogateToUcs4(rest[0], rest[1]) : rest[0].unicode())
                      ? accents + 1
                      : 0;
        if (accents <= most) kept += rest.first(size);
    }
    text = kept;
}
