#pragma once

#include <QLocale>

/// What people have typed, in capitals as they write them: in Turkish those of "i" and "ı" are "İ" and "I".
[[nodiscard]] inline QString capitalsOf(const QString& typed) {
    return QLocale::system().toUpper(typed);
}
