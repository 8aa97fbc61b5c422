#include "desktop/state.h"

bool glb_blnDesktopOpen = false;
bool glb_blnClosing = false;
bool glb_blnBusy = false;
bool glbInterrupt = false;
bool glb_blnWholeList = false;
bool glb_blnMailWaiting = false;
