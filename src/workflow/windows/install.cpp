#include "workflow/windows/install.h"

#include "desktop/windows/installer.h"

void installWorkflow(Installer&) {}
