#include "lifecycle/windows/install.h"

#include "desktop/windows/installer.h"
#include "lifecycle/windows/session/install.h"

void installLifeCycle(Installer& installer) {
    installSessions(installer);
}
