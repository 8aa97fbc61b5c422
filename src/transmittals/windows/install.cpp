#include "transmittals/windows/install.h"

#include "desktop/windows/installer.h"
#include "transmittals/windows/install_centre.h"
#include "transmittals/windows/send/install_mail.h"

void installTransmittals(Installer& installer) {
    installMail(installer);
    installCentre(installer);
}
