#pragma once

#include <QString>

/// Writes a PDF document of a hundred sheets of A1 with some thousand lines and words each.
void writePlans(const QString& file);
