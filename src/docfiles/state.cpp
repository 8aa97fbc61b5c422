#include "docfiles/state.h"

qint16 glb_intEditSessions = 0;
