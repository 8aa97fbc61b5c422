#include "program/windows/subsystems.h"

#include "desktop/windows/install.h"
#include "desktop/windows/installer.h"
#include "detail/windows/install.h"
#include "docfiles/windows/install.h"
#include "lifecycle/windows/install.h"
#include "maintenance/windows/install.h"
#include "parts/windows/install.h"
#include "submissions/windows/install.h"
#include "transmittals/windows/install.h"
#include "viewer/windows/install.h"
#include "workflow/windows/install.h"

void installSubsystems(Installer& installer) {
    installDocFiles(installer);
    installDesktop(installer);
    installViewer(installer);
    installParts(installer);
    installLifeCycle(installer);
    installDetail(installer);
    installWorkflow(installer);
    installTransmittals(installer);
    installSubmissions(installer);
    installMaintenance(installer);
}
