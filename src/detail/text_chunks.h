#pragma once

#include <QStringList>

/// A text in pieces of at most five lines, each without line breaks at its ends.
[[nodiscard]] QStringList SplitTextBy5Lines(const QString& text);
