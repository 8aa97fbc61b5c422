#pragma once

#include <QString>

namespace database {

/// A text as it is stored, with the mark for the encoding that some programs leave in front: without it, the
/// text would seem to have been changed.
[[nodiscard]] inline QString fromStored(QByteArrayView utf8) {
    const QString text = QString::fromUtf8(utf8);
    return utf8.startsWith("\xEF\xBB\xBF") ? QChar(QChar::ByteOrderMark) + text : text;
}

}  // namespace database
