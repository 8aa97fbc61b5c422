#pragma once

#include "lifecycle/import/check.h"

class QWidget;

/// Shows a conflict and gives the resolution that the user applies; empty when the window is just closed.
[[nodiscard]] QString ChooseImportSolution(QWidget* owner, const ImportStatus& conflict);
