#include "docfiles/state.h"

DocRecord glb_RecoverDoc;
qint16 glb_intEditSessions = 0;
