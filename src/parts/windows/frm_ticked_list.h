#pragma once

#include "parts/services.h"

/// The window in which somebody ticks rows of a list.
struct TickedListWindow : TickedList {
    std::optional<QList<qsizetype>> choose(const Question& question) override;
};
