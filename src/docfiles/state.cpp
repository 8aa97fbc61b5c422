#include "docfiles/state.h"

DocRecord glb_RecoverDoc;
