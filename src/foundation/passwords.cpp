#include "foundation/passwords.h"

namespace {

struct Range {
    int first, count;
};
// Each character stays in its own range, so the stored form fits wherever the typed one does. Blanks and
// control characters stay as they are: a stored text may lose blanks at its ends.
constexpr Range ranges[] = {{0x21, 94},      {0xA1, 95},       {0x100, 0xD700}, {0xD800, 0x400},
                            {0xDC00, 0x400}, {0xE000, 0x1EFF}, {0xFF00, 0xF0}};

QString turned(const QString& text, int direction) {
    QString result = text;
    for (qsizetype at = 0; at < result.size(); ++at) {
        const int code = result[at].unicode();
        const int step = 1 + int((17 + 31 * at) % 93);  // never a whole turn, so no character stays
        for (const auto& [first, count] : ranges)
            if (code >= first && code < first + count)
                result[at] = QChar(first + (code - first + direction * step + count) % count);
    }
    return result;
}

}  // namespace

QString fnScramblePassword(const QString& plain) {
    return turned(plain, 1);
}

QString fnUnscramblePassword(const QString& stored) {
    return turned(stored, -1);
}
