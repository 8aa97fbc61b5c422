#pragma once

#include <QStringList>

/// Asks on which base document a draft is to be made. Empty when none was chosen.
[[nodiscard]] QString chooseDraftBase(const QStringList& sizes);
