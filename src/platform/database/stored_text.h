#pragma once

#include <QString>

#include "platform/values/accents.h"

namespace database {

/// A text as it is stored, with the mark for the encoding that some programs leave in front: without it, the
/// text would seem to have been changed. Any tool can store one that keeps each window from answering which
/// shows it.
[[nodiscard]] inline QString fromStored(QByteArrayView utf8) {
    QString text = QString::fromUtf8(utf8);
    constexpr qsizetype harmless = 1000;
    if (text.size() > harmless) leaveOutPiledAccents(text);
    return utf8.startsWith("\xEF\xBB\xBF") ? QChar(QChar::ByteOrderMark) + text : text;
}

}  // namespace database
