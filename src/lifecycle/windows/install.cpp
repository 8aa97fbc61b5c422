#include "lifecycle/windows/install.h"

#include "desktop/windows/installer.h"

void installLifeCycle(Installer&) {}
