#include "docfiles/windows/install.h"

#include "foundation/provided.h"

void installDocFiles(Providers&) {}
