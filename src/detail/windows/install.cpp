#include "detail/windows/install.h"

#include "desktop/windows/installer.h"

void installDetail(Installer&) {}
