#include "transmittals/send/outgoing.h"

#include "foundation/user.h"

bool glb_blnAutoDistOpen = false;
