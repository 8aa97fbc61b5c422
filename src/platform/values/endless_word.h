#pragma once

#include <QStringView>
#include <algorithm>

namespace values {

inline constexpr qsizetype longestWord = 5000;

/// Whether a text has a word such as a picture that was pasted as a text. Where lines break between words, it
/// is measured to its end for each line that it fills: some hundred thousand letters take minutes.
[[nodiscard]] inline bool hasEndlessWord(QStringView text) {
    qsizetype letters = 0;
    return std::any_of(text.begin(), text.end(), [&](QChar sign) {
        letters = sign.isSpace() ? 0 : letters + 1;
        return letters > longestWord;
    });
}

}  // namespace values
