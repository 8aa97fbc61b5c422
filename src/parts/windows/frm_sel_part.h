#pragma once

#include <QString>

class QWidget;

/// Lets the user search the catalogue, or create a part, and gives the number of the part that he has
/// chosen; empty when he left without one.
[[nodiscard]] QString selectPart(QWidget* owner);
