#pragma once

#include <QString>

/// The text as a part of a LIKE pattern. What is special in the LIKE of one engine or another, such as the
/// bracket of "[B] A-102", stands for any one character there, as "_" always does: whoever asks looks at what
/// has been found. What may ask config has columnBeginsWith() for that.
[[nodiscard]] inline QString likeText(QString text) {
    for (QChar& sign : text)
        if (QStringView(u"%*?[\\").contains(sign)) sign = '_';
    return text;
}
